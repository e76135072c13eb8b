/*
 * Lets signed-in users request a contact code and confirm it, and confirms a secondary contact
 * through a token. Both signed-in endpoints first pass through `managedPerson`; the time and
 * receiver of the last code are kept on the person's record.
 */
import { demoCode, mayManage, type Person, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall, service } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { holdersOfContact } from "./likeness.ts";
import { findToken, tokenReason } from "./tokens-store.ts";

const secondsBetweenCodes = 20;

/** The person that the path names, when the caller looks after that record. */
export const managedPerson = ({ clinic, person, path }: SignedInCall): Person => {
  const named = people(clinic).get(path.id ?? "");
  // An unknown id and a record that the caller may not manage get the same refusal, so the answer
  // does not reveal whether the person exists.
  if (!named || !mayManage(person, named)) throw refusal("We could not find this person.");
  return named;
};

/** Later codes go where the last one went. */
export const sendContactCode = (clinic: Clinic, person: Person, changed?: "phone" | "email"): string => {
  // This time starts the wait that the `_vcode` endpoint checks.
  person.last_sent_vcode = clinic.unix();
  if (changed) person.code_receiver = changed;
  // With no stored receiver or an empty field, the phone number comes first, then the email
  // address.
  return text(person[text(person.code_receiver)]) || person.phone || person.email;
};

export const contactCodes: Endpoint[] = [
  rest("PUT", "users/:id/_vcode", "signedIn", { accepts: "userid newPhone" }, (call) => {
    const person = managedPerson(call);
    // A person who never got a code counts from 0, so the wait is long over.
    const waited = call.clinic.unix() - Number(person.last_sent_vcode ?? 0);
    const corrected = text(call.data.newPhone);
    // Twelve seconds after a code, a plain repeat is refused, but a request with a corrected
    // contact goes through.
    if (waited < secondsBetweenCodes && !corrected) {
      throw refusal(
        "We have just sent you a code. Please wait a moment before asking for another one.",
        "VELQUIN_VCODE_MIN_WAITING_TIME_TO_RESEND",
      );
    }
    if (corrected) {
      // Despite its name, `newPhone` can carry an email address; the "@" decides which field is
      // checked and changed.
      const field = corrected.includes("@") ? "email" : "phone";
      // The check comes before any change, so a refused correction leaves both the contact and the
      // time of the last code as they were.
      if (holdersOfContact(call.clinic, { [field]: corrected }, person.id).length) {
        throw refusal(
          "Somebody else already uses this telephone number, email address or document.",
          "VELQUIN_USER_DUPLICATE",
        );
      }
      person[field] = corrected;
    }
    const receiver = sendContactCode(call.clinic, person);
    return ok({ receiver: corrected || receiver });
  }),

  rest("PUT", "users/:id/_validate", "signedIn", { accepts: "vcode userid" }, (call) => {
    const person = managedPerson(call);
    if (text(call.data.vcode) !== demoCode) throw refusal("This code is not right.");
    person.validated = call.clinic.unix();
    return ok({ validated: person.validated });
  }),

  service(
    "GET",
    "token.php/user/validateSecondaryContact",
    "unchecked",
    { accepts: "token vcode" },
    ({ clinic, data }) => {
      const known =
        text(data.token) === "demo-contact" || findToken(clinic, text(data.token), tokenReason.secondaryContact);
      if (!known) throw refusal("This link can no longer be used.");
      if (text(data.vcode) !== demoCode) throw refusal("This code is not right.");
      return ok();
    },
  ),
];
