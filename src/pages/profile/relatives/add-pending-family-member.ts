import type { Kiv, UserFields } from "../../../core/kiv.ts";
import {
  getReturnRoute,
  returnsToSlots,
  saveOuterReturnRoute,
  saveReturnRoute,
} from "../../../core/navigation/return-route.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import { getCreatedPersonId, type Id } from "../../../core/platform-data.ts";
import { deleteSentDraft, NEW_FAMILY_MEMBER_DRAFT_NAME, saveDraft } from "../../../core/storage/drafts.ts";
import { t } from "../../../translations/translator.ts";
import { getRouteWithPatient } from "../../../utilities/index.ts";
import { isSamePhoneNumber } from "../../../utilities/phone-number.ts";
import { createNewFamilyMemberChangeOptions, newFamilyMemberChange } from "./family-changes.ts";
import { confirmIsAccountHolder, findAndConfirmFamilyMember, saveCompletionDraft } from "./known-person.ts";

type PersonData = Partial<UserFields>;

const isSameEmail = (email = "", otherEmail = "") =>
  email.trim() !== "" && email.trim().toLowerCase() === otherEmail.trim().toLowerCase();

const hasSharedContact = (accountHolder: PersonData, familyMember: PersonData): boolean =>
  isSameEmail(accountHolder.email, familyMember.email) ||
  [accountHolder.phone, accountHolder.otherphone, accountHolder.hometel].some((phoneNumber) =>
    isSamePhoneNumber(phoneNumber, familyMember.phone),
  );

/**
 * Removes contacts that belong to the account holder. A saved copy would be outdated after the holder's next change.
 */
function removeSharedContacts(accountHolder: PersonData, { phone, email, ...otherFields }: PersonData): PersonData {
  return {
    ...otherFields,
    ...(!isSamePhoneNumber(accountHolder.phone, phone) && { phone }),
    ...(!isSameEmail(accountHolder.email, email) && { email }),
  };
}

/** Selects the family member as the patient of the interrupted booking. */
function setPatientInReturnRoute(KIV: Kiv, id: Id): void {
  if (!returnsToSlots(KIV)) return;
  const { page, route } = getReturnRoute(KIV);
  saveReturnRoute(KIV, { page, route: getRouteWithPatient(route, id) });
}

/**
 * Adds a family member who was saved before the sign-in to the family of the signed-in user. Calls `continueSignIn` if
 * both are the same person.
 */
export async function addPendingFamilyMember(
  KIV: Kiv,
  familyMember: PersonData,
  continueSignIn: () => void,
): Promise<void> {
  KIV.localStorage.unset("familyToAdd");
  if (KIV.isAdminLoggedIn()) return KIV.notUserLandingPageAfterLogin();
  const accountHolder = KIV.getLoggedUserData() ?? {};
  if (!hasSharedContact(accountHolder, familyMember)) {
    const alert = { type: "warning" as const, msg: t("Kiv Relative Of Another Account") };
    return KIV.goToAnchorPage(alert, KIV.getFirstActivePage().page);
  }
  const isSignedInUser = await confirmIsAccountHolder(KIV, familyMember);
  if (isSignedInUser) {
    saveCompletionDraft(KIV, KIV.getLoggedUserId() ?? "", familyMember);
    return continueSignIn();
  }
  // Saves the typed data as a draft, so that the user can correct them in the form.
  saveDraft(KIV, NEW_FAMILY_MEMBER_DRAFT_NAME, familyMember as Parameters<typeof saveDraft>[2]);
  if (KIV.isLoginCodePending()) {
    // Asks for the verification code first, because a password alone must not allow changes to the family.
    saveOuterReturnRoute(KIV);
    return KIV.changePage("login", "otp", { anchor: { page: "profile", route: "profile/family/new" } });
  }

  const existingId = isSignedInUser === false && (await findAndConfirmFamilyMember(KIV, familyMember));
  if (existingId) {
    deleteSentDraft(KIV, NEW_FAMILY_MEMBER_DRAFT_NAME, familyMember);
    saveCompletionDraft(KIV, existingId, familyMember);
    setPatientInReturnRoute(KIV, existingId);
    return KIV.goToAnchorPage(null, "profile");
  }
  // Opens the form if the user has closed one of the questions without an answer.
  if (existingId !== "") return KIV.changePage("profile", "profile/family/new");

  const fields = { ...removeSharedContacts(accountHolder, familyMember), parentid: KIV.getLoggedUserId() };
  const record = KIV.request("user:entity:new");
  await submitChange(KIV, newFamilyMemberChange, {
    ...createNewFamilyMemberChangeOptions(KIV, familyMember),
    async send(requestContext, existingMember) {
      if (existingMember) return { result: "OK", return: existingMember.id };
      const response = await (record.save(fields, true, { requestContext }) || undefined)?.catch(() => undefined);
      if (response) return response;
      const errors = record.validationError as Record<string, string> | undefined;
      return { result: "ERROR", msg: errors ? KIV.TM.validationErrorToString(errors) : t("Something Went Wrong") };
    },
    onOutcomeKnown({ state, response, currentRecord }) {
      const id = currentRecord?.id ?? (response && getCreatedPersonId(response));
      if (state !== "made") return;
      deleteSentDraft(KIV, NEW_FAMILY_MEMBER_DRAFT_NAME, familyMember);
      if (id) KIV.updateLoggedUserDataParents(id, fields);
    },
    show({ state, response, currentRecord }, alert) {
      if (state !== "made") {
        KIV.changePage("profile", "profile/family/new", { alert });
        return;
      }
      const id = currentRecord?.id ?? (response && getCreatedPersonId(response));
      if (id) setPatientInReturnRoute(KIV, id);
      KIV.goToAnchorPage(alert, "profile");
    },
  });
}
