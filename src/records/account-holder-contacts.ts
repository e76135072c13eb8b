import type { UserFields } from "./user-fields.ts";

const CONTACT_FIELDS = ["phone", "email", "hometel"] as const;

/** Returns the account holder's contacts. The clinic uses them for family members who have none of their own. */
export const pickContactFields = (holder: UserFields): Partial<UserFields> =>
  Object.fromEntries(CONTACT_FIELDS.map((name) => [name, holder[name]]));

/** Adds the account holder's contacts to a family member's record, where the family member has none. */
export const addAccountHolderContacts = (holder: UserFields | undefined, relative: UserFields): UserFields => {
  const missingContacts = Object.entries(pickContactFields(holder ?? {})).filter(
    ([name]) => !relative[name as keyof UserFields],
  );
  return { ...relative, ...Object.fromEntries(missingContacts) };
};
