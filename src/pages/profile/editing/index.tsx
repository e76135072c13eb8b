import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { sendAppEvents } from "../../../core/requests/app-events.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { useKeptPlace } from "../../../shell/list-place.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { type FormSettings, ProfileForm } from "../form/index.tsx";
import type { Screen } from "../screen.ts";
import { Overview } from "./overview.tsx";
import { saveEditedProfile } from "./save.ts";
import { editingSettings } from "./settings.ts";
import { mayStoreCard, StoredCardRow } from "./stored-card-row.tsx";

const titles = phraseKeys({ details: "Kiv Profile My Details", password: "Kiv Profile Change Password" });

/** Staff have few questions to answer, which stand on one page. */
function EditProfile({ user, part }: { user: UserFields; part?: FormSettings["part"] }) {
  const KIV = useKiv();
  useKeptPlace(KIV);
  const goBack = () => KIV.trigger("profile:edit");
  useHeaderBack(part && goBack);
  const form = (
    <ProfileForm
      settings={{ ...editingSettings(KIV, user), part }}
      user={user}
      draft={part === "password" ? "password" : "profile"}
      onSubmit={(submission, form) => saveEditedProfile(KIV, submission, form)}
      slots={{
        top: <h1 className="qv-card__title">{t(part ? titles[part] : "Change My Profile Information/Password")}</h1>,
        afterPayment: !part && mayStoreCard(KIV, user) && <StoredCardRow user={user} />,
      }}
    />
  );
  if (!part) return form;
  return (
    <div className="qv-page-stack">
      <WayBack onClick={goBack}>{t("Back To Profile")}</WayBack>
      {form}
    </div>
  );
}

/** Told once: whoever opens the profile sees the mark, and the next time there is nothing new. */
function takeUnreadNotifications(KIV: Kiv): boolean {
  const unread = Number(KIV.localStorage.get("unreadNotifications")) > 0;
  KIV.localStorage.unset("unreadNotifications");
  return unread;
}

export const editProfile: Screen<void> = (KIV) => {
  if (isMobileApp(true)) {
    const { device_uuid } = KIV.MAM.getDeviceDatas(["uuid"]);
    const memberid = KIV.getLoggedUserId() ?? "";
    const eventType = constants.APP_EVENT_SHOW_PROFILE;
    sendAppEvents(KIV, { eventType, device_uuid: device_uuid ?? undefined, memberid });
  }
  KIV.trigger("showBack", false);
  const user = KIV.getLoggedUserData() ?? {};
  const hasNewNotifications = takeUnreadNotifications(KIV);
  if (KIV.isAdminLoggedIn()) return [kitView(KIV, <EditProfile user={user} />), "never ages"];
  return [kitView(KIV, <Overview hasNewNotifications={hasNewNotifications} />), "never ages"];
};

export const editPart: Screen<NonNullable<FormSettings["part"]>> = (KIV, part) => {
  const page = <EditProfile user={KIV.getLoggedUserData() ?? {}} part={KIV.isAdminLoggedIn() ? undefined : part} />;
  return [kitView(KIV, page), "never ages"];
};
