import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { normalizeCode } from "../utilities/text.ts";
import { getUserIdentityDocument, hasMatchingIdNumber, type IdentityDocument } from "./prescription-search.ts";
import { fetchUserInBackground } from "./user-requests.ts";

/**
 * Returns the family member's identity document. Fetches the family member's record if the user's record does not
 * contain the identity number.
 */
async function fetchFamilyMemberIdentity(KIV: Kiv, userid: string): Promise<IdentityDocument> {
  const knownFamilyMember = KIV.getLoggedUserData()?.parents_info?.[userid];
  return (
    (knownFamilyMember?.idnumber
      ? knownFamilyMember
      : await fetchUserInBackground(KIV, userid).catch(() => undefined)) ?? {}
  );
}

/**
 * Finds the person in the user's family, including the user, who has the identity number of a prescription (`owner`).
 * `others` have a different number, and are only returned if the number is not the user's own. People whose number is
 * unknown are in neither.
 */
export async function compareFamilyIdNumbers(
  KIV: Kiv,
  idNumber: unknown,
): Promise<{ owner?: Id | undefined; others: Id[] }> {
  if (!normalizeCode(idNumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return { others: [] };
  const hasOwnNumber = hasMatchingIdNumber(getUserIdentityDocument(KIV), idNumber);
  const userid = KIV.getLoggedUserId() ?? "";
  if (hasOwnNumber) return { owner: userid, others: [] };
  const familyMemberIds = Object.keys({ ...KIV.getLoggedUserData()?.parents });
  const numberMatches = await Promise.all(
    familyMemberIds.map(async (id) => hasMatchingIdNumber(await fetchFamilyMemberIdentity(KIV, id), idNumber)),
  );
  const otherFamilyMembers = familyMemberIds.filter((_, position) => numberMatches[position] === false);
  return {
    owner: familyMemberIds[numberMatches.indexOf(true)],
    others: hasOwnNumber === false ? [userid, ...otherFamilyMembers] : otherFamilyMembers,
  };
}

/**
 * Returns the user or family member to whom a prescription belongs. Returns null if its identity number matches none of
 * them, so that the user has to choose the patient. Returns undefined for visitors, staff and users who cannot book for
 * family members, or if the prescription has no identity number.
 */
export async function findPrescriptionPatient(KIV: Kiv, idnumber: unknown): Promise<Id | null | undefined> {
  if (!normalizeCode(idnumber) || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return undefined;
  return (await compareFamilyIdNumbers(KIV, idnumber)).owner ?? null;
}
