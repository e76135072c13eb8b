import { type Id, isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import { mustAnswer } from "../../core/session/staff-rights.ts";
import { isPortalInstancePrivacyEnabled } from "../../services/instance.ts";
import { choices, type FieldKeys, keysOf } from "../../shell/custom-fields/field-settings.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { makeRandomID } from "../../utilities/text.ts";
import { getAreaConfiguration } from "../../visit/area-configuration.ts";
import type { Availability } from "../../visit/slot.ts";
import type { BookingData, BookingField } from "../../visit/store/index.ts";
import { canSpecifyContacts } from "./rules.ts";

const {
  BOOKABILITY_FORM_REDIRECT,
  CUSTOM_FIELD_CONSENT,
  CUSTOM_FIELD_INPUT,
  CUSTOM_FIELD_SELECT,
  CUSTOM_FIELD_SURVEY,
  CUSTOM_FIELD_UPLOAD,
} = secondaryConstants;

export const makeBookingField = <Value>(data: Value, field: Partial<BookingField> = {}): BookingField<Value> => ({
  required: false,
  error: null,
  type: null,
  id: makeRandomID(8),
  options: {},
  validation: { type: "!empty", rule: null, value: null },
  ...field,
  data,
});

/** Names the slots of one booking: by their service, and apart where two ids run together to the same text. */
export function withClientIds(slots: readonly Availability[]): (Availability & { client_availabilityid: string })[] {
  const taken = new Set<string>();
  return slots.map((slot) => {
    const name = `${slot.typologyid ?? ""}${slot.activityid}`;
    let client_availabilityid = name;
    for (let copy = 2; taken.has(client_availabilityid); copy += 1) client_availabilityid = `${name}_${copy}`;
    taken.add(client_availabilityid);
    return { ...slot, client_availabilityid };
  });
}

/** A free time, or a service that a patient asks the clinic for: what is to be filled in depends on service and place. */
interface AskedService {
  areaid?: Id;
  member_name?: string;
  res_custom_policy?: FieldKeys;
  res_custom_survey_field?: Record<string, Id | undefined> | null;
  kivBookability?: unknown;
}

/** The clinic's own questions, without those that nobody could answer. */
export function buildCustomFields(KIV: Kiv, service: AskedService): Record<string, BookingField> {
  const { FIELD_COMPULSORY, FIELD_INVISIBLE } = KIV.constants;
  const mayUpload =
    wholeNumber(service.kivBookability) !== BOOKABILITY_FORM_REDIRECT &&
    (!KIV.isOperatorNotResourceLoggedIn() || KIV.config.canOperatorUploadDocuments(KIV));
  const settings =
    getAreaConfiguration(KIV, "customsReservationConfigurations", service.areaid, service.member_name) ?? {};
  const keys = keysOf(service.res_custom_policy);
  const fields: Record<string, BookingField> = {};
  for (const [key, setting] of Object.entries(settings)) {
    const policy = wholeNumber(setting?.policy);
    const type = wholeNumber(setting?.properties?.type);
    const surveyid = service.res_custom_survey_field?.[key];
    const isKnown = type >= CUSTOM_FIELD_INPUT && type <= CUSTOM_FIELD_CONSENT;
    if (!isKnown || !isOn(setting?.enabled) || policy === FIELD_INVISIBLE || !keys.includes(key)) continue;
    if ((type === CUSTOM_FIELD_SURVEY && empty(surveyid)) || (type === CUSTOM_FIELD_UPLOAD && !mayUpload)) continue;
    fields[key] = makeBookingField<unknown>(null, {
      required: mustAnswer(KIV) && policy === FIELD_COMPULSORY,
      type,
      options: {
        ...(type === CUSTOM_FIELD_SURVEY && { surveyid }),
        ...(type === CUSTOM_FIELD_SELECT && { choices: choices(setting?.properties ?? {}) }),
      },
    });
  }
  return fields;
}

type Policy = number | string | undefined;

/** A field that the clinic shows or demands; nothing when it does neither. */
function fieldByPolicy(KIV: Kiv, policy: Policy, data: unknown, filledIn?: unknown): BookingField | undefined {
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;
  const value = wholeNumber(policy);
  if (value !== FIELD_VISIBLE && value !== FIELD_COMPULSORY) return undefined;
  return makeBookingField(data, { required: value === FIELD_COMPULSORY, filledIn });
}

export function buildCommunicationFields(KIV: Kiv, { areaid, member_name }: AskedService) {
  const policies = getAreaConfiguration(KIV, "addReservationAdditionalFields", areaid, member_name);
  const { email, phone } = (!KIV.isAdminLoggedIn() && KIV.getLoggedUserData()) || {};
  return {
    communication_email: fieldByPolicy(KIV, policies?.communicationEmail, email, email),
    communication_phone: fieldByPolicy(KIV, policies?.communicationPhone, phone, phone),
  };
}

export function buildPrescriptionPolicyFields(KIV: Kiv, { areaid, member_name }: AskedService) {
  const policies = getAreaConfiguration(KIV, "prescriptionPolicy", areaid, member_name);
  // A clinic with classes of urgency of its own does not ask for those of the public health service.
  const priority = KIV.config.isPrescriptionPriorityConvenzionato() ? policies?.kivPriority : undefined;
  return {
    prescription_code: fieldByPolicy(KIV, policies?.kivCode, ""),
    prescription_doctor: fieldByPolicy(KIV, policies?.kivDoctor, ""),
    prescription_priority: fieldByPolicy(KIV, priority, ""),
    prescription_summary: fieldByPolicy(KIV, policies?.kivSummary, ""),
  };
}

/** The clinic may want the box ticked from the start; who unticks it has decided. */
function waitingListField(
  isMultiple: boolean,
  slot: Availability | undefined,
  kept: unknown,
): BookingField | undefined {
  if (isMultiple) return makeBookingField<unknown>(kept);
  if (wholeNumber(slot?.kivClientsWaitingList) !== 1) return undefined;
  const isTicked = !empty(kept) || wholeNumber(slot?.kivClientsWaitingListDefaultValue) === 1;
  return makeBookingField<unknown>(isTicked ? true : "");
}

function insuranceCardField(KIV: Kiv, slot: Availability): BookingField {
  const digits = wholeNumber(slot.insurance_card_auth_digit_number);
  return makeBookingField("", {
    required: mustAnswer(KIV),
    ...(digits > 0 && { validation: { type: "length", rule: "=", value: digits } }),
  });
}

const present = (fields: BookingData): BookingData =>
  Object.fromEntries(Object.entries(fields).filter(([, field]) => field !== undefined && !isEmptyRecord(field)));
const isEmptyRecord = (value: unknown) =>
  typeof value === "object" && value !== null && Object.keys(value).length === 0;

/** Every field of the booking form, for slots that `withClientIds` has named. */
export function buildBookingData(
  KIV: Kiv,
  userid: Id | null,
  slots: readonly Availability[],
  isMultiple: boolean,
): BookingData {
  const [first] = slots;
  const waiting = KIV.localStorage.take("last_availability_waiting_list") ?? "";
  const note = isMultiple ? "" : (KIV.localStorage.take("last_availability_summary") ?? "");
  const isPatientsSingle = !isMultiple && !KIV.isAdminLoggedIn();
  const hasNotes = !KIV.config.isSettingOn("disableReservationsNotes");

  const data: BookingData = { customFields: {}, summary: {} };
  for (const slot of slots) {
    const id = slot.client_availabilityid ?? "";
    const fields = buildCustomFields(KIV, slot);
    if (!isEmptyRecord(fields)) data.customFields = { ...data.customFields, [id]: fields };
    if (canSpecifyContacts(KIV)) {
      const contacts = buildCommunicationFields(KIV, slot);
      data.communication_email ??= contacts.communication_email;
      data.communication_phone ??= contacts.communication_phone;
    }
    if (hasNotes) data.summary = { ...data.summary, [id]: makeBookingField(note) };
  }
  return {
    userid,
    ...present({
      ...data,
      ...(isPatientsSingle && first && buildPrescriptionPolicyFields(KIV, first)),
      waiting_list: waitingListField(isMultiple, first, waiting),
      insurance_card_number:
        first && wholeNumber(first.insurance_card_auth_enabled) === 1 ? insuranceCardField(KIV, first) : undefined,
      privacy: isPortalInstancePrivacyEnabled({ KIV }) ? makeBookingField(false, { required: true }) : undefined,
    }),
  };
}
