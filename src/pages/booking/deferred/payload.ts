import { secondaryConstants } from "../../../core/secondary-constants.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { writtenPhone } from "../../../utilities/person-data.ts";
import type { BookableUser, BookingField } from "../../../visit/store/index.ts";
import type { FieldSet } from "./store.ts";

const textOf = (field: BookingField | undefined) => (realEmpty(field?.data) ? "" : field?.data);

/** Whether the clinic wants the contact: 0 it does not, 1 it may be left out, 2 it is needed. */
const flagOf = (field: BookingField | undefined) => (field ? (field.required ? 2 : 1) : 0);

function answerOf(field: BookingField, hasFile: boolean): unknown {
  if (field.type === secondaryConstants.CUSTOM_FIELD_UPLOAD) return hasFile ? "1" : "";
  if (field.type === secondaryConstants.CUSTOM_FIELD_CONSENT) return empty(field.data) ? "0" : "1";
  return textOf(field);
}

/** The request as the platform takes it: what is asked for, for whom, and everything that was filled in. */
export function buildDeferredRequestPayload(
  request: DeferredObject,
  prescription: FieldSet,
  custom: FieldSet,
  contacts: FieldSet,
  person: BookableUser,
  hasFile: (field: BookingField) => boolean = () => false,
  /** The clinic's. */
  prefix?: string,
): Record<string, unknown> {
  const { communication_email: email, communication_phone: phone } = contacts;
  // What is left empty may be known from the search.
  const filledIn = Object.entries(prescription).filter(([, field]) => textOf(field));
  return {
    ...request,
    requested_for_userid: person.id,
    ...Object.fromEntries(filledIn.map(([name, field]) => [name, textOf(field)])),
    communication_email: flagOf(email),
    email: textOf(email),
    communication_phone: flagOf(phone),
    phone: writtenPhone(String(textOf(phone) ?? ""), prefix),
    ...Object.fromEntries(Object.entries(custom).map(([key, field]) => [key, answerOf(field, hasFile(field))])),
  };
}
