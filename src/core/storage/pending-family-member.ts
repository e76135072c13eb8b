import { getTimestamp } from "../../utilities/index.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { isRecentTimestamp } from "./recent-timestamp.ts";

/**
 * A person who has tried to register with another patient's contact. The data are saved for half an hour, so that this
 * person can be added to the family when the other patient signs in.
 */

const PENDING_FAMILY_MEMBER_STORAGE_KEY = "familyToAdd";

type FamilyMember = Partial<UserFields>;

/**
 * Saves a person who can be added to another patient's family. `accountHolderLogin` is the other patient's email
 * address or phone number.
 */
export function savePendingFamilyMember(
  KIV: Kiv,
  familyMember: FamilyMember,
  accountHolderLogin: string | undefined,
): void {
  KIV.localStorage.set(PENDING_FAMILY_MEMBER_STORAGE_KEY, {
    ...familyMember,
    savedAt: getTimestamp(),
    accountHolderLogin,
  });
}

/** Returns the contact with which the other patient can sign in, or undefined if no family member is waiting. */
export const getAccountHolderLogin = (KIV: Kiv): string | undefined =>
  loadPendingFamilyMember(KIV)
    ? KIV.localStorage.get(PENDING_FAMILY_MEMBER_STORAGE_KEY)?.accountHolderLogin
    : undefined;

export function loadPendingFamilyMember(KIV: Kiv): FamilyMember | null {
  const {
    savedAt,
    accountHolderLogin: _,
    ...familyMember
  } = KIV.localStorage.get(PENDING_FAMILY_MEMBER_STORAGE_KEY) ?? {};
  if (isRecentTimestamp(savedAt)) return familyMember;
  KIV.localStorage.unset(PENDING_FAMILY_MEMBER_STORAGE_KEY);
  return null;
}
