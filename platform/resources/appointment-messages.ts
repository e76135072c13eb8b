/*
 * Checks a message's reason, medium and address and answers as if it had been sent, although the
 * handler itself sends nothing.
 */
import { people } from "../demo/people.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { requireAppointment } from "./reservations.ts";

/**
 * The keys are the accepted values of `media`. A medium without a pattern fails the check below
 * and is refused. Phone numbers need at least six digits or spaces after an optional plus sign.
 */
const recipientPatterns: Record<string, RegExp> = {
  email: /^[^\s@]+@[^\s@]+\.[^\s@]+$/,
  sms: /^\+?[\d\s]{6,}$/,
  whatsapp: /^\+?[\d\s]{6,}$/,
};

/** Endpoint with which staff call in a waiting patient, or send the patient the link to a video appointment again. */
export const appointmentMessageEndpoints: Endpoint[] = [
  rest("POST", "reservations/:id/_sendmessage", "backOffice", { accepts: "reason media address" }, (call) => {
    const { clinic, data } = call;
    const patient = people(clinic).get(requireAppointment(call).userid);
    const [reason, media] = [toText(data.reason), toText(data.media)];
    if (reason === "e_summon" && media === "sms")
      return ok(undefined, { msg: `${patient?.fname} has been called in.` });
    if (reason !== "e_resend_join_url") throw refusal("There is no such message.");
    // A push message has no address to check, so it passes without a pattern.
    if (media === "push" || recipientPatterns[media]?.test(toText(data.address)))
      return ok(undefined, { msg: "Sent." });
    throw refusal("We cannot send to this address.", "VELQUIN_SENDING_MESSAGE_ERROR");
  }),
];
