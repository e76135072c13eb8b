import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user.ts";
import { fetchUserIfPossible } from "../../../records/user-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isSamePhoneNumber } from "../../../utilities/phone-number.ts";

const COMPARED_FIELDS = ["email", "idnumber", "fname", "lname", "lname_2", "social_name"] as const;
export type ConflictField = "phone" | (typeof COMPARED_FIELDS)[number];

export interface Conflict {
  user: UserFields;
  /** Fields that are equal to the data that are being saved. */
  fields: ConflictField[];
}

export function getConflict(user: UserFields, data: UserFields): Conflict {
  const hasSamePhone = isSamePhoneNumber(user.phone, data.phone);
  const equalFields = COMPARED_FIELDS.filter((name) => !empty(user[name]) && user[name] === data[name]);
  return { user, fields: [...(hasSamePhone ? (["phone"] as const) : []), ...equalFields] };
}

/** Fetches all patients, each a second time if the first attempt fails. Returns undefined unless all are found. */
export async function fetchPatients(KIV: Kiv, ids: readonly Id[]): Promise<UserFields[] | undefined> {
  const attempts = await Promise.all(
    ids.map(async (id) => (await fetchUserIfPossible(KIV, id)) ?? fetchUserIfPossible(KIV, id)),
  );
  const patients = attempts.filter((user) => user !== undefined);
  return patients.length === ids.length ? patients : undefined;
}
