import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { plainCode } from "../utilities/text.ts";
import { hasNumber, type IdentityDocument, ownDocument } from "./prescription-search.ts";
import { lookUpUser } from "./user-requests.ts";

/** The platform need not tell the numbers of relatives with the patient's own record. */
async function relative(KIV: Kiv, userid: string): Promise<IdentityDocument> {
  const known = KIV.getLoggedUserData()?.parents_info?.[userid];
  return (known?.idnumber ? known : await lookUpUser(KIV, userid).catch(() => undefined)) ?? {};
}

/** Who of the signed-in patient's family has the identity number of a prescription, and who is known to have another. */
export async function familyWithNumber(KIV: Kiv, wanted: unknown): Promise<{ owner?: Id | undefined; others: Id[] }> {
  if (!plainCode(wanted) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return { others: [] };
  const owns = hasNumber(ownDocument(KIV), wanted);
  const userid = KIV.getLoggedUserId() ?? "";
  if (owns) return { owner: userid, others: [] };
  const relatives = Object.keys({ ...KIV.getLoggedUserData()?.parents });
  const verdicts = await Promise.all(relatives.map(async (id) => hasNumber(await relative(KIV, id), wanted)));
  const others = relatives.filter((_, position) => verdicts[position] === false);
  return { owner: relatives[verdicts.indexOf(true)], others: owns === false ? [userid, ...others] : others };
}

/**
 * Whom a prescription is for where the patient may book for the family. Null when nobody is known to have its number: only
 * the patient can tell. Nothing where there is no choice.
 */
export async function prescribedPatient(KIV: Kiv, idnumber: unknown): Promise<Id | null | undefined> {
  if (!plainCode(idnumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return undefined;
  return (await familyWithNumber(KIV, idnumber)).owner ?? null;
}
