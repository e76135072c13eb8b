import { hasAccount, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";

/** Rules for recognising a person. The duplicate check, the registration and the sign-in all use them. */

export const isSameText = (first: unknown, second: unknown): boolean =>
  toText(first).trim() !== "" && toText(first).trim().toLowerCase() === toText(second).trim().toLowerCase();

const getLocalDigits = (value: unknown) =>
  toText(value)
    .replace(/\D/g, "")
    .replace(/^(00)?39(?=\d{9,})/, "");

/**
 * Returns whether two phone numbers have the same digits, with or without the Italian country code. Always false for
 * email addresses and for numbers with fewer than seven digits.
 */
export const isSamePhoneNumber = (first: unknown, second: unknown): boolean =>
  getLocalDigits(first).length > 6 && !toText(first).includes("@") && getLocalDigits(first) === getLocalDigits(second);

/** Returns the entered phone number or email address that also belongs to this person, or undefined. */
export const findSharedContact = (person: Person, data: Fields): string | undefined => {
  if (isSamePhoneNumber(data.phone, person.phone)) return toText(data.phone);
  return isSameText(data.email, person.email) ? toText(data.email) : undefined;
};

/** Finds the person with this ID number. Ignores one-time users, whose ID number is not verified. */
export const findPersonByIdNumber = (clinic: Clinic, data: Fields, ownId = ""): Person | undefined =>
  [...people(clinic).values()].find(
    (person) => person.id !== ownId && !isFlagOn(person.onetime_user) && isSameText(data.idnumber, person.idnumber),
  );

/**
 * Finds accounts with this phone number or email address. Ignores people without an account, such as relatives, and
 * one-time users, because they may share the contact.
 */
export const findAccountsByContact = (clinic: Clinic, data: Fields, ownId = ""): Person[] =>
  [...people(clinic).values()].filter(
    (person) => person.id !== ownId && hasAccount(person) && findSharedContact(person, data) !== undefined,
  );
