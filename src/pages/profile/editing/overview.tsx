import type { Kiv } from "../../../core/kiv.ts";
import { isInsurersPortal } from "../../../core/session/insurer-portal.ts";
import { useKiv } from "../../../kit/index.ts";
import { useChanges, useOwnDetails } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { changePageFromList, useKeptPlace } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { SignOutButton } from "../form/index.tsx";
import { LinkRow } from "../link-row.tsx";
import { openPart } from "../parts.ts";
import { listRelatives } from "../relatives/settings.ts";
import { mayStoreCard, StoredCardRow } from "./stored-card-row.tsx";
import "../form/profile-form.css";

function FamilyRow() {
  const KIV = useKiv();
  // Somebody who was added without an answer may be in the family by now.
  useChanges();
  if (!KIV.config.allowFamilies()) return null;
  const relatives = listRelatives(KIV.getLoggedUserData()?.parents);
  return relatives.length > 0 ? (
    <LinkRow
      icon="UserGroupLight"
      about={relatives.map(({ name }) => name).join(", ")}
      onClick={() => openPart(KIV, () => KIV.trigger("profile:family:list"))}
    >
      {t("Family Members")}
    </LinkRow>
  ) : (
    <LinkRow icon="UserPlusLight" onClick={() => openPart(KIV, () => KIV.trigger("profile:family:new"))}>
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

/** On a wide screen the header shows them. */
function NotificationsRow({ hasNew }: { hasNew: boolean }) {
  const KIV = useKiv();
  return (
    <LinkRow
      icon="BellLight"
      className="qv-hidden-lg"
      isMarked={hasNew}
      onClick={() => void changePageFromList(KIV, "notifications", "")}
    >
      {t("App Title Inbox")}
      {hasNew && <span className="qv-visually-hidden">, {t("Unread Messages")}</span>}
    </LinkRow>
  );
}

/** What the clinic's settings leave on the page about privacy. */
function privacyParts(KIV: Kiv): string {
  const parts = [
    t("Kiv Profile Consents"),
    ...(KIV.config.isSettingOn("enableProfileNotificationSettings") ? [t("Kiv Profile Messages")] : []),
    ...(KIV.config.isSettingOn("enableOblivion") ? [t("Kiv Profile Deletion")] : []),
  ];
  return new Intl.ListFormat(document.documentElement.lang || "en", { type: "conjunction" }).format(parts);
}

/** Patients of an insurer's portal look after their consents elsewhere. */
function PrivacyRow({ user }: { user: UserFields }) {
  const KIV = useKiv();
  if (isInsurersPortal(KIV) || !empty(user.cannot_edit)) return null;
  return (
    <LinkRow
      icon="ShieldQuarteredLight"
      about={privacyParts(KIV)}
      onClick={() => openPart(KIV, () => KIV.trigger("profile:advanced_options"))}
      e2eid="goto-profile-advanced-options"
    >
      {t("Kiv Profile Privacy")}
    </LinkRow>
  );
}

/** A patient's profile opens with what it holds; each part has a page of its own. */
export function Overview({ hasNewNotifications }: { hasNewNotifications: boolean }) {
  const KIV = useKiv();
  useOwnDetails();
  const user = KIV.getLoggedUserData() ?? {};
  useKeptPlace(KIV);
  const { fname, lname, lname_2, phone, email } = user;
  const name = [fname, lname, lname_2].filter((part) => !empty(part)).join(" ");
  return (
    <div className="qv-card qv-profile">
      <h1 className="qv-card__title">{t("Change My Profile Information/Password")}</h1>
      <div className="qv-profile__rows">
        <LinkRow
          icon="UserLight"
          about={[name, phone, email].filter((part) => !empty(part)).join("\n")}
          onClick={() => openPart(KIV, () => KIV.navigate("profile/details", { trigger: true }))}
          e2eid="profile-details"
        >
          {t("Kiv Profile My Details")}
        </LinkRow>
        <FamilyRow />
        {mayStoreCard(KIV, user) && <StoredCardRow user={user} />}
        <PrivacyRow user={user} />
        <InsuranceRow />
        <LinkRow
          icon="LockLight"
          onClick={() => openPart(KIV, () => KIV.navigate("profile/password", { trigger: true }))}
          disabled={wholeNumber(user.cannot_edit) === 1}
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
