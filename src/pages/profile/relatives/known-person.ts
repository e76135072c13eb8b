import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import type { Id } from "../../../core/platform-data.ts";
import { saveDraft } from "../../../core/storage/drafts.ts";
import { applyClinicBirthdayFormat, getFullName, type UserFields } from "../../../records/user-fields.ts";
import { showChoiceDialog } from "../../../shell/choice-dialog.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { normalizeName } from "../../../utilities/person-data.ts";
import { normalizeForSearch } from "../../../utilities/search-text.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { removeBlankValues } from "../validation/index.ts";
import { refreshFamily } from "./family-changes.ts";

/**
 * Checks by name whether a typed person is known already. With two records, a patient would not see all appointments.
 */

/** Sorts the words, because people often confuse the fields for first and last name. */
const getSortedWords = (name: string) =>
  normalizeForSearch(normalizeName(name)).split(" ").filter(Boolean).sort().join(" ");

export function hasSameName(person: UserFields, otherPerson: UserFields): boolean {
  const [nameWords, otherNameWords] = [person, otherPerson].map(({ fname = "", lname = "" }) =>
    getSortedWords(`${fname} ${lname}`),
  );
  return nameWords !== "" && nameWords === otherNameWords;
}

function haveDifferentBirthdays(person: UserFields, otherPerson: UserFields): boolean {
  const [day, otherDay] = [person, otherPerson].map((user) => applyClinicBirthdayFormat(user).birthday);
  return !empty(day) && !empty(otherDay) && day !== otherDay;
}

/**
 * Whether the typed person is the account holder. If the names are equal, asks the user, because father and son may
 * share a name. For data from a registration, only asks if the birthdays differ. Returns undefined if the user closes
 * the question.
 */
export async function confirmIsAccountHolder(
  KIV: Kiv,
  typedPerson: UserFields,
  isNewFamilyMember = false,
): Promise<boolean | undefined> {
  const accountHolder = KIV.getLoggedUserData() ?? {};
  if (!hasSameName(accountHolder, typedPerson)) return false;
  if (!isNewFamilyMember && !haveDifferentBirthdays(accountHolder, typedPerson)) return true;
  const name = getFullName(typedPerson).trim();
  const choice = await showChoiceDialog(KIV, t("Kiv Holder Namesake", [escapeHtml(name)]), [
    { action: "other", label: t("Kiv Relative Other", [name]) },
    { action: "same", label: t("Kiv Holder Same") },
  ]);
  return choice && choice === "same";
}

/**
 * Returns the id of a family member with the same name if the user confirms that it is the same person. Returns "" for
 * a new person, and undefined if the user has closed the question or left the page.
 */
export async function findAndConfirmFamilyMember(KIV: Kiv, typedPerson: UserFields): Promise<string | undefined> {
  const requestContext = createRequestContext(KIV, { subjectName: getFullName(typedPerson).trim() });
  // Fetches the family, because another window or the clinic may have added somebody.
  const family = (await refreshFamily(KIV)) ?? KIV.getLoggedUserData()?.parents ?? {};
  const memberRecords = KIV.getLoggedUserData()?.parents_info ?? {};
  const id = Object.keys(family).find((memberId) =>
    hasSameName(
      memberRecords[memberId]?.fname ? memberRecords[memberId] : { fname: family[memberId] ?? "" },
      typedPerson,
    ),
  );
  if (id === undefined) return "";
  if (!requestContext.isStillOnPage()) {
    requestContext.notify({ type: "warning", msg: t("Kiv Profile Left Unsaved") });
    return undefined;
  }
  const choice = await showChoiceDialog(KIV, t("Kiv Relative Known", [escapeHtml(family[id])]), [
    { action: "other", label: t("Kiv Relative Other", [getFullName(typedPerson).trim()]) },
    { action: "same", label: t("Kiv Relative Known Same") },
  ]);
  return choice && (choice === "same" ? id : "");
}

/** Returns the name of the draft for the form that asks for missing data. */
export const getCompletionDraftName = (id: Id) => `completion-${id}`;

/** Saves the typed data as a draft. If a booking asks for missing data later, the user need not type them again. */
export function saveCompletionDraft(KIV: Kiv, id: Id, typedPerson: UserFields): void {
  const filledEntries = Object.entries(removeBlankValues({ ...typedPerson })).filter(
    ([name]) => !name.startsWith("privacy"),
  );
  saveDraft(KIV, getCompletionDraftName(id), Object.fromEntries(filledEntries) as Parameters<typeof saveDraft>[2]);
}
