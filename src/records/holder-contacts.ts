import type { UserFields } from "./user-fields.ts";

const CONTACTS = ["phone", "email", "hometel"] as const;

/** By what the clinic reaches the relatives who have no contact of their own, also after the holder has changed it. */
export const contactsOf = (holder: UserFields): Partial<UserFields> =>
  Object.fromEntries(CONTACTS.map((name) => [name, holder[name]]));

/** A relative's record with the contacts by which the clinic reaches them. */
export const withHoldersContacts = (holder: UserFields | undefined, relative: UserFields): UserFields => {
  const lacking = Object.entries(contactsOf(holder ?? {})).filter(([name]) => !relative[name as keyof UserFields]);
  return { ...relative, ...Object.fromEntries(lacking) };
};
