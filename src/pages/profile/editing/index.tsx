import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { sendAppEvents } from "../../../core/requests/app-events.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ProfileForm } from "../form/index.tsx";
import { FormPart } from "../form/section.tsx";
import { LinkRow } from "../link-row.tsx";
import type { Screen } from "../screen.ts";
import { saveEditedProfile } from "./save.ts";
import { editingSettings } from "./settings.ts";
import { mayStoreCard, StoredCardRow } from "./stored-card-row.tsx";

/** Patients of these portals look after their consents elsewhere. */
const PORTALS_WITH_OWN_PRIVACY = ["qv_portal_orvessa", "qv_portal_orvessa_test"];

function FamilyRow() {
  const KIV = useKiv();
  if (!KIV.config.allowFamilies()) return null;
  return KIV.getLoggedUser().getParentsNumber() > 0 ? (
    <LinkRow icon="UserGroupLight" onClick={() => KIV.trigger("profile:family:list")}>
      {t("Family Members")}
    </LinkRow>
  ) : (
    <LinkRow icon="UserPlusLight" onClick={() => KIV.trigger("profile:family:new")}>
      {t("Add Relatives")}
    </LinkRow>
  );
}

function InsuranceRow() {
  const KIV = useKiv();
  if (empty(KIV.config.getInstanceConfig("kivAllowPatientsManagePolicySubscriptions"))) return null;
  return (
    <div>
      <LinkRow icon="ShieldLight" onClick={() => void KIV.loadPolicySelect(KIV.getLoggedUserId())}>
        {t("Kiv Profile Policies")}
      </LinkRow>
      <div id="qv-policy-number-select" />
    </div>
  );
}

/** On a wide screen the header shows them. */
function NotificationsRow({ hasNew }: { hasNew: boolean }) {
  const KIV = useKiv();
  return (
    <LinkRow
      icon="BellLight"
      className="qv-hidden-lg"
      isMarked={hasNew}
      onClick={() => KIV.changePage("notifications")}
    >
      {t("App Title Inbox")}
    </LinkRow>
  );
}

function PrivacyRow({ user }: { user: UserFields }) {
  const KIV = useKiv();
  if (PORTALS_WITH_OWN_PRIVACY.includes(KIV.getDbName()) || !empty(user.cannot_edit)) return null;
  return (
    <FormPart title={t("Privacy")}>
      <div className="qv-profile__field--wide">
        <LinkRow
          icon="LockLight"
          onClick={() => KIV.trigger("profile:advanced_options")}
          e2eid="goto-profile-advanced-options"
        >
          {t("Kiv Profile Privacy Options")}
        </LinkRow>
      </div>
    </FormPart>
  );
}

interface EditProfileProps {
  user: UserFields;
  hasNewNotifications: boolean;
}

function EditProfile({ user, hasNewNotifications }: EditProfileProps) {
  const KIV = useKiv();
  const isPatient = !KIV.isAdminLoggedIn();
  const rows = isPatient && (
    <div className="qv-profile__rows">
      <FamilyRow />
      <InsuranceRow />
      <NotificationsRow hasNew={hasNewNotifications} />
    </div>
  );
  return (
    <ProfileForm
      settings={editingSettings(KIV, user)}
      user={user}
      draft="profile"
      onSubmit={({ changes }, form) => saveEditedProfile(KIV, changes, form)}
      slots={{
        top: <h1 className="qv-card__title">{t("Change My Profile Information/Password")}</h1>,
        afterName: rows,
        afterPayment: mayStoreCard(KIV, user) && <StoredCardRow user={user} />,
        beforePassword: isPatient && <PrivacyRow user={user} />,
      }}
    />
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
  return kitView(KIV, <EditProfile user={user} hasNewNotifications={takeUnreadNotifications(KIV)} />);
};
