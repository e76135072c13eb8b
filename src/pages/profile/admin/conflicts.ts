import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { UserFields } from "../../../records/user.ts";
import { findUser } from "../../../records/user-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isSameNumber } from "../../../utilities/phone-number.ts";

const EQUAL = ["email", "idnumber", "fname", "lname", "lname_2", "social_name"] as const;
export type ConflictField = "phone" | (typeof EQUAL)[number];

export interface Conflict {
  user: UserFields;
  /** What this patient has in common with the data being saved. */
  fields: ConflictField[];
}

export function conflictOf(user: UserFields, data: UserFields): Conflict {
  const hasSamePhone = isSameNumber(user.phone, data.phone);
  const same = EQUAL.filter((name) => !empty(user[name]) && user[name] === data[name]);
  return { user, fields: [...(hasSamePhone ? (["phone"] as const) : []), ...same] };
}

/** All of them, each asked for a second time when the first attempt fails; nothing when one cannot be had. */
export async function fetchPatients(KIV: Kiv, ids: readonly Id[]): Promise<UserFields[] | undefined> {
  const attempts = await Promise.all(ids.map(async (id) => (await findUser(KIV, id)) ?? findUser(KIV, id)));
  const found = attempts.filter((user) => user !== undefined);
  return found.length === ids.length ? found : undefined;
}
