/*
 * Describes the registration of a new patient in a form that the change tracker can recognize and
 * check later. The options built here contain a subject that identifies the person, and the data
 * with which the check asks the platform for a matching record. The check depends on the ids of
 * similar patients known beforehand, because only these separate an older record from a newly
 * created one.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { addBirthdayToNameForStaff, getFullName, type UserFields } from "../../../records/user-fields.ts";
import { fetchUserInBackground, isUserDataSaved } from "../../../records/user-requests.ts";
import { t } from "../../../translations/translator.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, getSimilarPatients, parseDuplicateCheckResult } from "../duplicates/duplicate-check.ts";

const IDENTITY_FIELDS = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

/**
 * The search uses all identity fields, but a record found by it only has to agree in these four.
 */
const SAME_PERSON_FIELDS = ["fname", "lname", "birthday", "phone"] as const;

interface NewPatientChangeData {
  person: Pick<UserFields, (typeof IDENTITY_FIELDS)[number]>;
  /** Ids of similar patients who were registered before this one. */
  similarPatientIds: string[];
}

/** Tells the change tracker how to check whether a patient was registered at the front desk. */
export const newPatientChange: ChangeKind<NewPatientChangeData, Id> = {
  name: "newPatientChange",
  invalidates: "patients",
  createsRecord: true,
  isEasilyConfused: () => true,
  // Always true, because the change tracker only compares changes with the same subject, and the subject contains name,
  // birthday and phone number.
  isSameChange: () => true,
  // Undefined means that the result is unknown, because the search or the fetching of a patient
  // failed. Patients known before are skipped: if the search finds "4" and "9" and "4" was known,
  // only "9" is fetched and compared.
  async check(KIV, { person, similarPatientIds }) {
    const response = await checkDuplicates(KIV, person, { background: true });
    if (response?.result !== "OK") return undefined;
    const match = parseDuplicateCheckResult(response.return);
    const similarPatients = (match && getSimilarPatients(match)) ?? [];
    for (const { id } of similarPatients.filter((patient) => !similarPatientIds.includes(patient.id))) {
      const currentPatient = await fetchUserInBackground(KIV, id);
      if (!currentPatient) return undefined;
      if (isUserDataSaved(currentPatient, pickKeys(person, SAME_PERSON_FIELDS)))
        return { isMade: true, currentRecord: id };
    }
    return { isMade: false };
  },
  getAlert: (_KIV, _data, { state }) =>
    state === "made" ? { type: "success", msg: t("Kiv Operator Update Patient Success Banner") } : {},
};

/**
 * Makes spacing and case irrelevant for the subject: " Ana  Maria " and "ana maria" both become
 * "ANA MARIA".
 */
const getNormalizedName = (person: UserFields) => getFullName(person).trim().replace(/\s+/g, " ").toUpperCase();

export function createNewPatientChangeOptions(KIV: Kiv, data: UserFields, similarPatientIds: string[] = []) {
  const identityData = pickKeys(data, IDENTITY_FIELDS);
  return {
    subject: `patient:${[getNormalizedName(identityData), identityData.birthday, identityData.phone].join(":")}`,
    subjectName: addBirthdayToNameForStaff(KIV, getFullName(identityData).trim(), identityData.birthday),
    data: { person: identityData, similarPatientIds },
  };
}
