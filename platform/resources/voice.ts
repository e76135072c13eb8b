/*
 * Gives back-office users a demo call token built from their own id, provided that their record
 * allows calls.
 */
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { isFlagOn } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";

export const voiceEndpoints: Endpoint[] = [
  rest("POST", "voice/_jwt", "backOffice", {}, ({ person }) => {
    if (!isFlagOn(person.is_operator_kiv_allowed_voip_calls)) throw refusal("You may not call patients from here.");
    return ok(`demo.${person.id}.call`);
  }),
];
