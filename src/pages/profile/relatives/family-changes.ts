import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import { getPendingChanges } from "../../../core/page/pending-change-storage.ts";
import type { Id } from "../../../core/platform-data.ts";
import { getFullName, type UserFields } from "../../../records/user-fields.ts";
import { fetchUserInBackground } from "../../../records/user-requests.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";

/** Kinds of changes to a user's family, for the change tracker. */

type Family = Record<string, string>;

/**
 * Fetches the family without cache and updates the signed-in user's data, because another window or a request without
 * response may have changed the family.
 */
export async function refreshFamily(KIV: Kiv): Promise<Family | undefined> {
  const userid = KIV.getLoggedUserId();
  const accountHolder = await fetchUserInBackground(KIV, userid ?? "").catch(() => undefined);
  // Returns undefined if the request has failed or another user has signed in meanwhile.
  if (!accountHolder || userid !== KIV.getLoggedUserId()) return undefined;
  if (accountHolder.parents)
    KIV.updateLoggedUserData({ parents_info: accountHolder.parents_info, parents: accountHolder.parents });
  return KIV.getLoggedUserData()?.parents ?? {};
}

const IDENTITY_FIELDS = ["fname", "social_name", "lname", "lname_2", "birthday"] as const;

interface NewFamilyMemberChangeData {
  person: Pick<UserFields, (typeof IDENTITY_FIELDS)[number]>;
  /** Ids of the family members who existed before this registration. */
  existingMemberIds: string[];
}

interface AddedFamilyMember {
  id: Id;
  name: string;
}

export const normalizeNameForComparison = (name: string) => name.trim().replace(/\s+/g, " ").toUpperCase();

export const newFamilyMemberChange: ChangeKind<NewFamilyMemberChangeData, AddedFamilyMember> = {
  name: "newFamilyMemberChange",
  invalidates: "family",
  createsRecord: true,
  isEasilyConfused: () => true,
  // Always true, because `confirmIsSamePerson` asks the user if the names differ.
  isSameChange: () => true,
  async check(KIV, { person, existingMemberIds }) {
    const family = await refreshFamily(KIV);
    if (!family) return undefined;
    const name = normalizeNameForComparison(getFullName(person));
    const id = Object.keys(family).find(
      (memberId) =>
        !existingMemberIds.includes(memberId) && normalizeNameForComparison(family[memberId] ?? "") === name,
    );
    return id === undefined ? { isMade: false } : { isMade: true, currentRecord: { id, name: family[id] ?? "" } };
  },
  getAlert(_KIV, _data, { state, response }) {
    if (state === "made") return { msg: response?.msg || t("Successfull Relative Registration") };
    const isDuplicate = response?.exception === "VELQUIN_USER_DUPLICATE";
    return isDuplicate ? { msg: t("Family Member Signup Unique Matching") } : {};
  },
};

/**
 * Returns subject and data of a new family member for the change tracker. Keeps the subject if name or birthday were
 * corrected after an unanswered attempt.
 */
export function createNewFamilyMemberChangeOptions(KIV: Kiv, familyMember: UserFields) {
  const named = pickKeys(familyMember, IDENTITY_FIELDS);
  const name = normalizeNameForComparison(getFullName(named));
  const isSamePerson = ({ person: sentMember }: NewFamilyMemberChangeData) =>
    normalizeNameForComparison(getFullName(sentMember)) === name ||
    (!empty(sentMember.birthday) && sentMember.birthday === named.birthday);
  const pendingChange = getPendingChanges(KIV).find(
    ({ kind, data }) => kind === newFamilyMemberChange.name && isSamePerson(data as NewFamilyMemberChangeData),
  );
  return {
    subject: pendingChange?.subject ?? `relative:${name}`,
    subjectName: getFullName(named).trim(),
    data: { person: named, existingMemberIds: Object.keys(KIV.getLoggedUserData()?.parents ?? {}) },
  };
}

export const removedFamilyMemberChange: ChangeKind<{ id: string }> = {
  name: "removedFamilyMemberChange",
  invalidates: "family",
  async check(KIV, { id }) {
    const family = await refreshFamily(KIV);
    return family && { isMade: !(id in family) };
  },
  getAlert: (_KIV, _data, { state, response }) =>
    state === "made" ? { msg: response?.msg || t("Kiv Relative Removed") } : {},
};
