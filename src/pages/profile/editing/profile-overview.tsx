import { faBell } from "@fortawesome/free-regular-svg-icons";
import type { Kiv } from "../../../core/kiv.ts";
import { isInsurerPortal } from "../../../core/session/insurer-portal.ts";
import { useKiv } from "../../../kit/index.ts";
import { useRerenderOnFamilyChange, useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import type { UserFields } from "../../../records/user.ts";
import { openLazyPageFromList, useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { SignOutButton } from "../form/index.tsx";
import { LinkRow } from "../link-row.tsx";
import { openProfilePart } from "../profile-navigation.ts";
import { getFamilyMembers } from "../relatives/family-settings.ts";
import { canSavePaymentCard, StoredCardRow } from "./stored-card-row.tsx";
import "../form/profile-form.css";

function FamilyRow() {
  const KIV = useKiv();
  // Renders again when the result of a pending change becomes known, because a family member may have been added.
  useRerenderOnPendingChange();
  if (!KIV.config.allowFamilies()) return null;
  const familyMembers = getFamilyMembers(KIV.getLoggedUserData()?.parents);
  return familyMembers.length > 0 ? (
    <LinkRow
      icon="UserGroupLight"
      description={familyMembers.map(({ name }) => name).join(", ")}
      onClick={() => openProfilePart(KIV, () => KIV.trigger("profile:family:list"))}
    >
      {t("Family Members")}
    </LinkRow>
  ) : (
    <LinkRow icon="UserPlusLight" onClick={() => openProfilePart(KIV, () => KIV.trigger("profile:family:new"))}>
      {t("Add Relatives")}
    </LinkRow>
  );
}

function InsuranceRow() {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn("kivAllowPatientsManagePolicySubscriptions")) return null;
  return (
    <div>
      <LinkRow icon="ShieldLight" onClick={() => void KIV.loadPolicySelect(KIV.getLoggedUserId())}>
        {t("Kiv Profile Policies")}
      </LinkRow>
      <div id="qv-policy-number-select" />
    </div>
  );
}

/** Only shown on small screens. On large ones, the header shows the notifications. */
function NotificationsRow({ hasNew }: { hasNew: boolean }) {
  const KIV = useKiv();
  return (
    <LinkRow
      icon={faBell}
      className="qv-hidden-lg"
      hasNews={hasNew}
      onClick={() => void openLazyPageFromList(KIV, "notifications", "")}
    >
      {t("App Title Inbox")}
      {hasNew && <span className="qv-visually-hidden">, {t("Unread Messages")}</span>}
    </LinkRow>
  );
}

/** Lists the options on the privacy page that the clinic's settings allow. */
function getPrivacyDescription(KIV: Kiv): string {
  const parts = [
    t("Kiv Profile Consents"),
    ...(KIV.config.isSettingOn("enableProfileNotificationSettings") ? [t("Kiv Profile Messages")] : []),
    ...(KIV.config.isSettingOn("enableOblivion") ? [t("Kiv Profile Deletion")] : []),
  ];
  return new Intl.ListFormat(document.documentElement.lang || "en", { type: "conjunction" }).format(parts);
}

/**
 * Hidden for patients of an insurer's portal, who manage their consents there, and for users whose data cannot be
 * edited.
 */
function PrivacyRow({ user }: { user: UserFields }) {
  const KIV = useKiv();
  if (isInsurerPortal(KIV) || !empty(user.cannot_edit)) return null;
  return (
    <LinkRow
      icon="ShieldQuarteredLight"
      description={getPrivacyDescription(KIV)}
      onClick={() => openProfilePart(KIV, () => KIV.trigger("profile:advanced_options"))}
      e2eid="goto-profile-advanced-options"
    >
      {t("Kiv Profile Privacy")}
    </LinkRow>
  );
}

/** The start page of a patient's profile, with a row for each part. */
export function ProfileOverview({ hasNewNotifications }: { hasNewNotifications: boolean }) {
  const KIV = useKiv();
  useRerenderOnFamilyChange();
  const user = KIV.getLoggedUserData() ?? {};
  useRestoredListPosition(KIV);
  const { fname, lname, lname_2, phone, email } = user;
  const name = [fname, lname, lname_2].filter((part) => !empty(part)).join(" ");
  return (
    <div className="qv-card qv-profile">
      <h1 className="qv-card__title">{t("Change My Profile Information/Password")}</h1>
      <div className="qv-profile__rows">
        <LinkRow
          icon="UserLight"
          description={[name, phone, email].filter((part) => !empty(part)).join("\n")}
          onClick={() => openProfilePart(KIV, () => KIV.navigate("profile/details", { trigger: true }))}
          e2eid="profile-details"
        >
          {t("Kiv Profile My Details")}
        </LinkRow>
        <FamilyRow />
        {canSavePaymentCard(KIV, user) && <StoredCardRow user={user} />}
        <PrivacyRow user={user} />
        <InsuranceRow />
        <LinkRow
          icon="LockLight"
          onClick={() => openProfilePart(KIV, () => KIV.navigate("profile/password", { trigger: true }))}
          disabled={toInteger(user.cannot_edit) === 1}
          e2eid="profile-password"
        >
          {t("Kiv Profile Change Password")}
        </LinkRow>
        <NotificationsRow hasNew={hasNewNotifications} />
      </div>
      <div className="qv-profile__buttons">
        <SignOutButton />
      </div>
    </div>
  );
}
