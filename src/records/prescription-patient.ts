import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { normalizeCode } from "../utilities/text.ts";
import { getUserIdentityDocument, hasIdNumber, type IdentityDocument } from "./prescription-search.ts";
import { fetchUserInBackground } from "./user-requests.ts";

/** Fetches the family member's own record if the user's record does not contain the family member's identity number. */
async function fetchFamilyMember(KIV: Kiv, userid: string): Promise<IdentityDocument> {
  const knownFamilyMember = KIV.getLoggedUserData()?.parents_info?.[userid];
  return (
    (knownFamilyMember?.idnumber
      ? knownFamilyMember
      : await fetchUserInBackground(KIV, userid).catch(() => undefined)) ?? {}
  );
}

/** Returns the family member who has the identity number of a prescription, and those who have another number. */
export async function findFamilyByIdNumber(
  KIV: Kiv,
  idNumber: unknown,
): Promise<{ owner?: Id | undefined; others: Id[] }> {
  if (!normalizeCode(idNumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return { others: [] };
  const hasOwnNumber = hasIdNumber(getUserIdentityDocument(KIV), idNumber);
  const userid = KIV.getLoggedUserId() ?? "";
  if (hasOwnNumber) return { owner: userid, others: [] };
  const relatives = Object.keys({ ...KIV.getLoggedUserData()?.parents });
  const numberMatches = await Promise.all(
    relatives.map(async (id) => hasIdNumber(await fetchFamilyMember(KIV, id), idNumber)),
  );
  const otherFamilyMembers = relatives.filter((_, position) => numberMatches[position] === false);
  return {
    owner: relatives[numberMatches.indexOf(true)],
    others: hasOwnNumber === false ? [userid, ...otherFamilyMembers] : otherFamilyMembers,
  };
}

/**
 * Returns the patient of a prescription if the user can book for family members. Returns null if nobody in the family
 * has its identity number, so the user has to choose. Returns undefined if there is no choice.
 */
export async function findPrescriptionPatient(KIV: Kiv, idnumber: unknown): Promise<Id | null | undefined> {
  if (!normalizeCode(idnumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return undefined;
  return (await findFamilyByIdNumber(KIV, idnumber)).owner ?? null;
}
