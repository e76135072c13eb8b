import type { Kiv } from "../core/kiv.ts";
import { deleteDraft, loadDraft } from "../core/storage/drafts.ts";
import type { UserFields } from "../records/user-fields.ts";
import { isSamePhoneNumber } from "../utilities/phone-number.ts";
import { normalizeForSearch } from "../utilities/search-text.ts";

const CURRENT_DRAFT_ID_STORAGE_KEY = "newPatientForm";
const NEW_PATIENT_DRAFT_NAME_PREFIX = "patient-new";

/**
 * Makes the next form for a new patient start with an empty draft. Otherwise the form would contain the data of the
 * previous caller.
 */
export const startNewPatientDraft = (KIV: Kiv): void =>
  void KIV.localStorage.set(CURRENT_DRAFT_ID_STORAGE_KEY, String(Date.now()));

/**
 * Returns the name under which the form for a new patient saves its draft, and saves the name in the history entry.
 * Each history entry has its own draft, so that going back leads to the unfinished patient. After a new sign-in,
 * returns the latest draft.
 */
export function getOrAssignNewPatientDraftName(KIV: Kiv): string {
  const newPatient = window.history.state?.newPatient ?? KIV.localStorage.get(CURRENT_DRAFT_ID_STORAGE_KEY) ?? "";
  return assignDraftToHistoryEntry(`${NEW_PATIENT_DRAFT_NAME_PREFIX}${newPatient}`);
}

export function assignDraftToHistoryEntry(draft: string): string {
  window.history.replaceState(
    { ...window.history.state, newPatient: draft.slice(NEW_PATIENT_DRAFT_NAME_PREFIX.length) },
    "",
  );
  return draft;
}

const normalizeText = (value: unknown) => normalizeForSearch(String(value ?? "").trim());

/**
 * Deletes the drafts of a patient whom the clinic already has, so that staff do not register the patient twice. A draft
 * stays if any value differs, because it may be for another patient with the same name.
 */
export function deleteDraftsOfRegisteredPatient(KIV: Kiv, patient: UserFields): void {
  const isSameValue = ([name, value]: [string, unknown]) =>
    !value ||
    (name === "phone"
      ? isSamePhoneNumber(value, patient.phone)
      : normalizeText(value) === normalizeText(Reflect.get(patient, name)));
  for (const draft of Object.keys(KIV.localStorage.get("drafts") ?? {})) {
    const typedFields = loadDraft(KIV, draft);
    if (
      draft.startsWith(NEW_PATIENT_DRAFT_NAME_PREFIX) &&
      typedFields.lname &&
      Object.entries(typedFields).every(isSameValue)
    )
      deleteDraft(KIV, draft);
  }
}

/**
 * Returns the latest unfinished draft of another new patient. Staff may have left it only to check whether the clinic
 * already has that patient.
 */
export function findUnfinishedPatientDraft(
  KIV: Kiv,
  currentDraftName: string,
): { draft: string; name: string } | undefined {
  const drafts = Object.entries(KIV.localStorage.get("drafts") ?? {}).map(([draft, { savedAt }]) => {
    const { fname, lname } = loadDraft(KIV, draft);
    return { draft, savedAt, name: [fname, lname].filter(Boolean).join(" ") };
  });
  return drafts
    .filter(({ draft, name }) => draft.startsWith(NEW_PATIENT_DRAFT_NAME_PREFIX) && draft !== currentDraftName && name)
    .sort((firstDraft, secondDraft) => secondDraft.savedAt - firstDraft.savedAt)[0];
}
