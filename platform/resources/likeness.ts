import { hasAccount, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";

/** Who is taken for whom: the check before a registration, the registration and the sign-in follow one rule. */

export const same = (one: unknown, other: unknown): boolean =>
  text(one).trim() !== "" && text(one).trim().toLowerCase() === text(other).trim().toLowerCase();

const digits = (value: unknown) =>
  text(value)
    .replace(/\D/g, "")
    .replace(/^(00)?39(?=\d{9,})/, "");

/** With or without the country's code, in groups or not. */
export const isSameNumber = (one: unknown, other: unknown): boolean =>
  digits(one).length > 6 && !text(one).includes("@") && digits(one) === digits(other);

/** Which of the typed contacts the person has. */
export const sharedContact = (person: Person, data: Fields): string | undefined => {
  if (isSameNumber(data.phone, person.phone)) return text(data.phone);
  return same(data.email, person.email) ? text(data.email) : undefined;
};

/** A document is one person's, but for those who came once and were not asked who they are. */
export const holderOfDocument = (clinic: Clinic, data: Fields, self = ""): Person | undefined =>
  [...people(clinic).values()].find(
    (person) => person.id !== self && !flag(person.onetime_user) && same(data.idnumber, person.idnumber),
  );

/** A contact is that of one account. Relatives and whoever came once may have it too. */
export const holdersOfContact = (clinic: Clinic, data: Fields, self = ""): Person[] =>
  [...people(clinic).values()].filter(
    (person) => person.id !== self && hasAccount(person) && sharedContact(person, data) !== undefined,
  );
