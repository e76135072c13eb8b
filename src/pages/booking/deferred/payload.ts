import { sharedConstants } from "../../../core/shared-constants.ts";
import type { BookableUser, BookingField } from "../../../scheduling/store/index.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { normalizePhone } from "../../../utilities/person-data.ts";
import type { FieldSet } from "./store.ts";

const getFieldText = (field: BookingField | undefined) => (realEmpty(field?.data) ? "" : field?.data);

/** Returns the clinic's policy for a contact field: 0 for hidden, 1 for optional, 2 for required. */
const getPolicyNumber = (field: BookingField | undefined) => (field ? (field.required ? 2 : 1) : 0);

function getFieldValue(field: BookingField, hasFile: boolean): unknown {
  if (field.type === sharedConstants.CUSTOM_FIELD_UPLOAD) return hasFile ? "1" : "";
  if (field.type === sharedConstants.CUSTOM_FIELD_CONSENT) return empty(field.data) ? "0" : "1";
  return getFieldText(field);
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
  // Leaves out empty fields, because the search may have set them already.
  const filledFields = Object.entries(prescription).filter(([, field]) => getFieldText(field));
  return {
    ...request,
    requested_for_userid: patient.id,
    ...Object.fromEntries(filledFields.map(([name, field]) => [name, getFieldText(field)])),
    communication_email: getPolicyNumber(email),
    email: getFieldText(email),
    communication_phone: getPolicyNumber(phone),
    phone: normalizePhone(String(getFieldText(phone) ?? ""), prefix),
    ...Object.fromEntries(
      Object.entries(customFields).map(([key, field]) => [key, getFieldValue(field, hasFile(field))]),
    ),
  };
}
