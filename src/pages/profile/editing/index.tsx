import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { sendAppEvents } from "../../../core/requests/app-events.ts";
import { createKitView, useKiv } from "../../../kit/index.ts";
import type { UserFields } from "../../../records/user.ts";
import { PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { useRestoredListPosition } from "../../../shell/list-position.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { type FormSettings, ProfileForm } from "../form/index.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { getEditingFormSettings } from "./editing-settings.ts";
import { ProfileOverview } from "./profile-overview.tsx";
import { saveEditedProfile } from "./save-edited-profile.ts";
import { canSavePaymentCard, StoredCardRow } from "./stored-card-row.tsx";

const TITLE_KEYS = declareTranslationKeys({
  details: "Kiv Profile My Details",
  password: "Kiv Profile Change Password",
});

/** Edits one part of a patient's profile, or the whole profile of staff, who have only a few fields. */
function EditProfile({ user, part }: { user: UserFields; part?: FormSettings["part"] }) {
  const KIV = useKiv();
  useRestoredListPosition(KIV);
  const goBack = () => KIV.trigger("profile:edit");
  useHeaderBackButton(part && goBack);
  const form = (
    <ProfileForm
      settings={{ ...getEditingFormSettings(KIV, user), part }}
      user={user}
      draft={part === "password" ? "password" : "profile"}
      onSubmit={(submission, form) => saveEditedProfile(KIV, submission, form)}
      slots={{
        top: (
          <h1 className="qv-card__title">{t(part ? TITLE_KEYS[part] : "Change My Profile Information/Password")}</h1>
        ),
        afterPayment: !part && canSavePaymentCard(KIV, user) && <StoredCardRow user={user} />,
      }}
    />
  );
  if (!part) return form;
  return (
    <div className="qv-page-stack">
      <PageBackButton onClick={goBack}>{t("Back To Profile")}</PageBackButton>
      {form}
    </div>
  );
}

/** Returns whether there are unread notifications. Also resets this flag, so that the profile marks them only once. */
function takeUnreadNotificationsFlag(KIV: Kiv): boolean {
  const hasUnread = Number(KIV.localStorage.get("unreadNotifications")) > 0;
  KIV.localStorage.unset("unreadNotifications");
  return hasUnread;
}

export const editProfile: CreateScreen<void> = (KIV) => {
  if (isMobileApp(true)) {
    const { device_uuid } = KIV.MAM.getDeviceDatas(["uuid"]);
    const memberid = KIV.getLoggedUserId() ?? "";
    const eventType = constants.APP_EVENT_SHOW_PROFILE;
    sendAppEvents(KIV, { eventType, device_uuid: device_uuid ?? undefined, memberid });
  }
  KIV.trigger("showBack", false);
  const user = KIV.getLoggedUserData() ?? {};
  const hasNewNotifications = takeUnreadNotificationsFlag(KIV);
  if (KIV.isAdminLoggedIn()) return [createKitView(KIV, <EditProfile user={user} />), "never ages"];
  return [createKitView(KIV, <ProfileOverview hasNewNotifications={hasNewNotifications} />), "never ages"];
};

export const editProfilePart: CreateScreen<NonNullable<FormSettings["part"]>> = (KIV, part) => {
  const page = <EditProfile user={KIV.getLoggedUserData() ?? {}} part={KIV.isAdminLoggedIn() ? undefined : part} />;
  return [createKitView(KIV, page), "never ages"];
};
