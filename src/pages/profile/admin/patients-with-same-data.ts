import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user.ts";
import { fetchUserWithAlerts } from "../../../records/user-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isSamePhoneNumber } from "../../../utilities/phone-number.ts";

const EXACTLY_COMPARED_FIELDS = ["email", "idnumber", "fname", "lname", "lname_2", "social_name"] as const;
export type ComparedField = "phone" | (typeof EXACTLY_COMPARED_FIELDS)[number];

export interface PatientWithSameData {
  user: UserFields;
  /** Fields with the same value as in the data that are being saved. */
  equalFields: ComparedField[];
}

export function comparePatientData(user: UserFields, data: UserFields): PatientWithSameData {
  const hasSamePhone = isSamePhoneNumber(user.phone, data.phone);
  const equalFields = EXACTLY_COMPARED_FIELDS.filter((name) => !empty(user[name]) && user[name] === data[name]);
  return { user, equalFields: [...(hasSamePhone ? (["phone"] as const) : []), ...equalFields] };
}

/**
 * Fetches the patients with these ids. Tries a second time if a patient cannot be fetched. Returns undefined unless all
 * are found.
 */
export async function fetchPatientsByIds(KIV: Kiv, ids: readonly Id[]): Promise<UserFields[] | undefined> {
  const attempts = await Promise.all(
    ids.map(async (id) => (await fetchUserWithAlerts(KIV, id)) ?? fetchUserWithAlerts(KIV, id)),
  );
  const patients = attempts.filter((user) => user !== undefined);
  return patients.length === ids.length ? patients : undefined;
}
