/*
 * Builds the screens that list, add and edit the family members of the signed-in user. `newFamily`
 * chooses between the list and an empty form, and `editFamily` loads one member after checking
 * that the id belongs to the family. The family itself lives in the logged-in user's data on
 * `KIV`, not in React state, so the list has to be told to render again after a change. Selecting
 * or adding a member triggers `KIV` events, while the form hands its submission to
 * `saveFamilyMember`.
 */
import { useEffect, useState } from "react";
import { getPendingChanges } from "../../../core/page/pending-change-storage.ts";
import { NEW_FAMILY_MEMBER_DRAFT_NAME } from "../../../core/storage/drafts.ts";
import { createKitView, useKiv } from "../../../kit/index.ts";
import { useRerenderOnFamilyChange } from "../../../kit/use-rerender.ts";
import type { UserFields } from "../../../records/user.ts";
import { fetchUserWithAlerts } from "../../../records/user-requests.ts";
import { PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { ProfileForm } from "../form/index.tsx";
import { LinkRow } from "../link-row.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { newFamilyMemberChange, refreshFamily } from "./family-changes.ts";
import { canGoBackFromFamily, goBackFromFamily } from "./family-navigation.ts";
import { canAddFamilyMember, getFamilyMemberFormSettings, getFamilyMembers } from "./family-settings.ts";
import { removeFamilyMember, saveFamilyMember } from "./save-family-member.ts";
import "../form/profile-form.css";

function FamilyList() {
  const KIV = useKiv();
  // Without permission to go back, undefined is passed instead of skipping the call, because hooks
  // must run in the same order at each render.
  useHeaderBackButton(canGoBackFromFamily(KIV) ? () => goBackFromFamily(KIV) : undefined);
  // The number itself is never read. Raising it only forces a new render, since React cannot
  // notice that the data on `KIV` has changed.
  const [, rerender] = useState(0);
  useRerenderOnFamilyChange();
  useEffect(() => {
    // Fetches the family again, because a family member whose registration got no response may have been added
    // meanwhile.
    if (getPendingChanges(KIV).some(({ kind }) => kind === newFamilyMemberChange.name)) {
      // Runs after the list is shown, so the known members are visible while the request is under
      // way. The updater form raises the current count even if this callback is older than the
      // latest render.
      void refreshFamily(KIV).then(() => rerender((count) => count + 1));
    }
  }, [KIV]);
  // Read at each render, so a render after `refreshFamily` picks up the new members and also
  // renews the count that decides about the add button.
  const familyMembers = getFamilyMembers(KIV.getLoggedUserData()?.parents);
  return (
    <div className="qv-page-stack">
      {canGoBackFromFamily(KIV) && (
        <PageBackButton onClick={() => goBackFromFamily(KIV)}>{t("Go Back")}</PageBackButton>
      )}
      <div className="qv-card qv-profile" id="parentsRow">
        <h1 className="qv-card__title">{t("Family List")}</h1>
        {familyMembers.length > 0 ? (
          <ul className="qv-profile__rows qv-profile__rows--list">
            {familyMembers.map(({ id, name }) => (
              <li key={id}>
                <LinkRow onClick={() => KIV.trigger("profile:family:edit", id)}>{name}</LinkRow>
              </li>
            ))}
          </ul>
        ) : (
          <p>{t("Kiv No Relatives")}</p>
        )}
        <div className="qv-profile__buttons">
          {canAddFamilyMember(KIV, familyMembers.length) && (
            <button
              type="button"
              id="profile_addNewFamilyToggle"
              className="qv-button qv-button--primary"
              onClick={() => KIV.trigger("profile:family:new")}
            >
              {t("Add Relatives")}
            </button>
          )}
        </div>
      </div>
    </div>
  );
}

/**
 * Shows the clinic's banner as an alert when the form opens for a new member. It runs as an
 * effect, because an alert during rendering could be repeated with each render; the dependencies
 * limit it to a change of `KIV` or `isNew`.
 */
function useClinicMessageForNewFamilyMember(isNew: boolean): void {
  const KIV = useKiv();
  useEffect(() => {
    const banner = KIV.config.getInstanceConfig("preChildrenRegistrationBanner");
    if (isNew && !empty(banner))
      KIV.execute("KIV:alert", { type: "info", msg: banner, secondaryAlertName: "relative" });
  }, [KIV, isNew]);
}

/** Shows the form for a new family member if `familyMember` is undefined. */
function FamilyMemberForm({ familyMember }: { familyMember?: UserFields }) {
  const KIV = useKiv();
  useHeaderBackButton(canGoBackFromFamily(KIV) ? () => goBackFromFamily(KIV) : undefined);
  useClinicMessageForNewFamilyMember(!familyMember);
  // The fallback keeps the form usable without user data: nothing is then inherited or proposed.
  const accountHolder = KIV.getLoggedUserData() ?? {};
  // `toInteger` lets 1 and "1" both block the removal. For a new member the result is undefined,
  // so no delete button appears.
  const canRemove = familyMember && toInteger(familyMember.cannot_edit) !== 1;
  // The draft name contains the member's id, so unsaved input for one member does not turn up in
  // the form of another. New members share one draft name, as they have no id yet.
  return (
    <ProfileForm
      settings={getFamilyMemberFormSettings(KIV, accountHolder, familyMember)}
      user={familyMember ?? {}}
      draft={familyMember ? `relative-${familyMember.id}` : NEW_FAMILY_MEMBER_DRAFT_NAME}
      onSubmit={(submission, form) => saveFamilyMember(KIV, familyMember, submission, form)}
      onCancel={() => goBackFromFamily(KIV)}
      slots={{
        top: (
          <h1 className="qv-card__title">
            {familyMember ? `${familyMember.fname ?? ""} ${familyMember.lname ?? ""}` : t("Kiv New Relative")}
          </h1>
        ),
        end: canRemove && (
          <div className="qv-profile__apart">
            <button
              type="button"
              id="profile_deleteParent"
              className="qv-button qv-button--danger qv-button--quiet"
              onClick={() => void removeFamilyMember(KIV, familyMember)}
            >
              {t("Delete")}
            </button>
          </div>
        ),
      }}
    />
  );
}

/**
 * An explicit `showForm` wins: false opens the list and true the form, whatever the family looks
 * like. Without it, a user with one member gets the list and a user with none gets the form.
 */
export const newFamily: CreateScreen<{ showForm?: boolean }> = (KIV, { showForm }) => {
  const hasFamilyMembers = KIV.getLoggedUser().getParentsNumber() > 0;
  // Opens the form at once for a user without family members.
  const isList = showForm === false || (!showForm && hasFamilyMembers);
  return [createKitView(KIV, isList ? <FamilyList /> : <FamilyMemberForm />), "never ages"];
};

export const editFamily: CreateScreen<{ id: string }> = async (KIV, { id }) => {
  // Checks the id from the URL, which may be that of another person or of the user. "Remove" would then delete the
  // wrong person.
  const isFamilyMember = id in (KIV.getLoggedUserData()?.parents ?? {}) || id in ((await refreshFamily(KIV)) ?? {});
  // The member's data is requested only after the check, so a foreign id never reaches the form or
  // its delete button.
  const familyMember = isFamilyMember ? await fetchUserWithAlerts(KIV, id) : undefined;
  if (familyMember) return [createKitView(KIV, <FamilyMemberForm familyMember={familyMember} />), "never ages"];
  // The id was known but its data could not be loaded, so the member may be gone. Refreshing first
  // lets the list that opens next show the current family.
  if (isFamilyMember) await refreshFamily(KIV);
  // Returns a function instead of a view. When called, it opens the list and then reports the
  // error, for a foreign id as well as for a failed request.
  return () => {
    KIV.trigger("profile:family:list");
    KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
  };
};
