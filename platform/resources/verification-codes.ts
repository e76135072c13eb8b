/*
 * Sends and checks the codes that confirm a phone number or email address, and resolves the person
 * in a path for other handlers too. Sending delivers nothing: it notes the time and the receiving
 * contact on the person, and the checks here compare the entered code with the fixed demo code.
 * The noted time is what the resend call measures its waiting period from.
 */
import { demoVerificationCode, mayManage, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall, service } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { findAccountsByContact } from "./person-matching.ts";
import { findToken, tokenReasons } from "./tokens-store.ts";

const MIN_SECONDS_BETWEEN_VERIFICATION_CODES = 20;

/** Returns the person whose id is in the path. Throws a refusal if the user does not manage this person's record. */
export const requireManagedPerson = ({ clinic, person, path }: SignedInCall): Person => {
  const requestedPerson = people(clinic).get(path.id ?? "");
  // An unknown id and a record that the user does not manage get the same answer, so the caller
  // cannot tell which of the two it was.
  if (!requestedPerson || !mayManage(person, requestedPerson)) throw refusal("We could not find this person.");
  return requestedPerson;
};

/**
 * Sends a verification code to the changed contact. Without a `changedField`, the code goes to the contact that
 * received the previous one, or otherwise to the phone number or email address. Returns the contact.
 */
export const sendVerificationCode = (clinic: Clinic, person: Person, changedField?: "phone" | "email"): string => {
  person.last_sent_vcode = clinic.unixSeconds();
  if (changedField) person.code_receiver = changedField;
  // code_receiver holds the name of a field of the person. If it is "email" but the person has no
  // email address, the phone number is used.
  return toText(person[toText(person.code_receiver)]) || person.phone || person.email;
};

export const verificationCodeEndpoints: Endpoint[] = [
  rest("PUT", "users/:id/_vcode", "signedIn", { accepts: "userid newPhone" }, (call) => {
    const person = requireManagedPerson(call);
    const secondsSinceLastCode = call.clinic.unixSeconds() - Number(person.last_sent_vcode ?? 0);
    const newContact = toText(call.data.newPhone);
    // A second request after 12 seconds is refused, one after 20 is not. A new contact skips the
    // wait. Somebody who was never sent a code counts as having waited since time zero.
    if (secondsSinceLastCode < MIN_SECONDS_BETWEEN_VERIFICATION_CODES && !newContact) {
      throw refusal(
        "We have just sent you a code. Please wait a moment before asking for another one.",
        "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND",
      );
    }
    if (newContact) {
      const field = newContact.includes("@") ? "email" : "phone";
      // Runs before the assignment below, so a contact that is already in use never reaches the
      // record.
      if (findAccountsByContact(call.clinic, { [field]: newContact }, person.id).length) {
        throw refusal(
          "Somebody else already uses this telephone number, email address or document.",
          "VELQUIN_USER_DUPLICATE",
        );
      }
      person[field] = newContact;
    }
    const receiver = sendVerificationCode(call.clinic, person);
    return ok({ receiver: newContact || receiver });
  }),

  rest("PUT", "users/:id/_validate", "signedIn", { accepts: "vcode userid" }, (call) => {
    const person = requireManagedPerson(call);
    if (toText(call.data.vcode) !== demoVerificationCode) throw refusal("This code is not right.");
    person.validated = call.clinic.unixSeconds();
    return ok({ validated: person.validated });
  }),

  service(
    "GET",
    "token.php/user/validateSecondaryContact",
    "unchecked",
    { accepts: "token vcode" },
    ({ clinic, data }) => {
      const isKnownToken =
        toText(data.token) === "demo-contact" || findToken(clinic, toText(data.token), tokenReasons.secondaryContact);
      if (!isKnownToken) throw refusal("This link can no longer be used.");
      if (toText(data.vcode) !== demoVerificationCode) throw refusal("This code is not right.");
      return ok();
    },
  ),
];
