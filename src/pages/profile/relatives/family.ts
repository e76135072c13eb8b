import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { fullName, type UserFields } from "../../../records/user-fields.ts";
import { findUser } from "../../../records/user-requests.ts";

type Family = Record<string, string>;

const familyOf = (KIV: Kiv): Family => KIV.getLoggedUserData()?.parents ?? {};

/** The family as the platform has it: an answer that was lost, or another window, may have changed it. */
export async function refreshFamily(KIV: Kiv): Promise<Family> {
  const userid = KIV.getLoggedUserId();
  const own = await findUser(KIV, userid ?? "");
  // Somebody else may have signed in meanwhile.
  if (own?.parents && userid === KIV.getLoggedUserId())
    KIV.updateLoggedUserData({ parents_info: own.parents_info, parents: own.parents });
  return familyOf(KIV);
}

const asWritten = (name: string) => name.trim().replace(/\s+/g, " ").toUpperCase();

/** The relative when the platform has added them without this window knowing. */
export async function findAdded(KIV: Kiv, relative: UserFields): Promise<Id | undefined> {
  const known = familyOf(KIV);
  const family = await refreshFamily(KIV);
  const name = asWritten(fullName(relative));
  return Object.keys(family).find((id) => !(id in known) && asWritten(family[id] ?? "") === name);
}
