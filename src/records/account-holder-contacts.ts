import type { UserFields } from "./user-fields.ts";

const CONTACT_FIELDS = ["phone", "email", "hometel"] as const;

/** Returns the account holder's contacts. The clinic uses them for family members who have none of their own. */
export const pickContactFields = (holder: UserFields): Partial<UserFields> =>
  Object.fromEntries(CONTACT_FIELDS.map((name) => [name, holder[name]]));

/** Returns a copy of the family member's record, in which the account holder's contacts fill the missing ones. */
export const addAccountHolderContacts = (holder: UserFields | undefined, familyMember: UserFields): UserFields => {
  const missingContacts = Object.entries(pickContactFields(holder ?? {})).filter(
    ([name]) => !familyMember[name as keyof UserFields],
  );
  return { ...familyMember, ...Object.fromEntries(missingContacts) };
};
