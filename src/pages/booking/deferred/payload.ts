import { appConstants } from "../../../core/app-constants.ts";
import type { BookableUser, BookingField } from "../../../scheduling/store/index.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { normalizePhone } from "../../../utilities/person-data.ts";
import type { FieldSet } from "./store.ts";

const getValueOrEmptyString = (field: BookingField | undefined) => (realEmpty(field?.data) ? "" : field?.data);

/** Returns the clinic's policy for a contact field: 0 for hidden, 1 for optional, 2 for required. */
const getContactFieldPolicy = (field: BookingField | undefined) => (field ? (field.required ? 2 : 1) : 0);

function getPayloadValue(field: BookingField, hasFile: boolean): unknown {
  if (field.type === appConstants.CUSTOM_FIELD_UPLOAD) return hasFile ? "1" : "";
  if (field.type === appConstants.CUSTOM_FIELD_CONSENT) return empty(field.data) ? "0" : "1";
  return getValueOrEmptyString(field);
}

/** Creates the data that the platform expects: the requested service, the patient and all values of the form. */
export function buildDeferredRequestPayload(
  request: DeferredRequest,
  prescription: FieldSet,
  customFields: FieldSet,
  contacts: FieldSet,
  patient: BookableUser,
  hasFile: (field: BookingField) => boolean = () => false,
  /** The clinic's default phone prefix. */
  prefix?: string,
): Record<string, unknown> {
  const { communication_email: email, communication_phone: phone } = contacts;
  // Leaves out empty prescription fields, so that they do not replace values that the request already contains.
  const filledFields = Object.entries(prescription).filter(([, field]) => getValueOrEmptyString(field));
  return {
    ...request,
    requested_for_userid: patient.id,
    ...Object.fromEntries(filledFields.map(([name, field]) => [name, getValueOrEmptyString(field)])),
    communication_email: getContactFieldPolicy(email),
    email: getValueOrEmptyString(email),
    communication_phone: getContactFieldPolicy(phone),
    phone: normalizePhone(String(getValueOrEmptyString(phone) ?? ""), prefix),
    ...Object.fromEntries(
      Object.entries(customFields).map(([key, field]) => [key, getPayloadValue(field, hasFile(field))]),
    ),
  };
}
