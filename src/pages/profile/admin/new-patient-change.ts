import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { addBirthdayForStaff, getFullName, type UserFields } from "../../../records/user-fields.ts";
import { fetchUserInBackground, hasStoredData } from "../../../records/user-requests.ts";
import { t } from "../../../translations/translator.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, getListedMatches, parseMatch } from "../duplicates/duplicate-match.ts";

const IDENTITY_FIELDS = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

/** Fields that show whether two records belong to the same person. */
const DECISIVE_FIELDS = ["fname", "lname", "birthday", "phone"] as const;

interface NewPatient {
  person: Pick<UserFields, (typeof IDENTITY_FIELDS)[number]>;
  /** Ids of similar patients who were already registered. */
  known: string[];
}

/** Tells the change tracker how to check whether a patient was registered at the front desk. */
export const newPatientChange: ChangeKind<NewPatient, Id> = {
  name: "newPatientChange",
  invalidates: "patients",
  createsRecord: true,
  isEasilyConfused: () => true,
  // Always true, because the subject already contains name, birthday and phone number.
  isSameChange: () => true,
  async check(KIV, { person, known }) {
    const response = await checkDuplicates(KIV, person, { background: true });
    if (response?.result !== "OK") return undefined;
    const match = parseMatch(response.return);
    const similarPatients = (match && getListedMatches(match)) ?? [];
    for (const { id } of similarPatients.filter((patient) => !known.includes(patient.id))) {
      const currentPatient = await fetchUserInBackground(KIV, id);
      if (!currentPatient) return undefined;
      if (hasStoredData(currentPatient, pickKeys(person, DECISIVE_FIELDS))) return { isMade: true, currentRecord: id };
    }
    return { isMade: false };
  },
  getAlert: (_KIV, _data, { state }) =>
    state === "made" ? { type: "success", msg: t("Kiv Operator Update Patient Success Banner") } : {},
};

const getNormalizedName = (person: UserFields) => getFullName(person).trim().replace(/\s+/g, " ").toUpperCase();

/** Returns subject and data of a new patient for the change tracker. */
export function createNewPatientChange(KIV: Kiv, data: UserFields, known: string[] = []) {
  const identityData = pickKeys(data, IDENTITY_FIELDS);
  return {
    subject: `patient:${[getNormalizedName(identityData), identityData.birthday, identityData.phone].join(":")}`,
    subjectName: addBirthdayForStaff(KIV, getFullName(identityData).trim(), identityData.birthday),
    data: { person: identityData, known },
  };
}
