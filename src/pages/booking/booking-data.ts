/*
 * Builds the initial data of the booking form from the chosen slots, the clinic's settings and the
 * logged-in user. `buildBookingData` goes through the slots and collects custom fields and notes
 * under each slot's `client_availabilityid`, while contacts, prescription, waiting list, insurance
 * card and privacy exist once per booking. The smaller builders return undefined or an empty
 * object for a field that does not apply, and such entries are removed at the end. A field is
 * therefore present in the result only if the form needs it.
 */
import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type Id, isFlagOn } from "../../core/platform-data.ts";
import { areRequiredFieldsEnforced } from "../../core/session/staff-rights.ts";
import { getAreaConfiguration } from "../../scheduling/area-configuration.ts";
import type { Availability } from "../../scheduling/slot.ts";
import type { BookingData, BookingField } from "../../scheduling/store/index.ts";
import { isPortalInstancePrivacyEnabled } from "../../services/instance.ts";
import {
  parseFieldKeys,
  parseOptions,
  type ServiceCustomFieldKeys,
} from "../../shell/booking-form-fields/field-settings.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { makeRandomID } from "../../utilities/text.ts";
import { canSpecifyContacts } from "./rules.ts";

const {
  BOOKABILITY_FORM_REDIRECT,
  CUSTOM_FIELD_CONSENT,
  CUSTOM_FIELD_INPUT,
  CUSTOM_FIELD_SELECT,
  CUSTOM_FIELD_SURVEY,
  CUSTOM_FIELD_UPLOAD,
} = appConstants;

/**
 * `field` replaces whole defaults, so a caller that passes `validation` must pass the complete
 * object. `data` comes last and wins over a `data` inside `field`.
 */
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

/**
 * Gives each slot of a booking a unique `client_availabilityid` from the ids of its category and service. Adds a suffix
 * if two are equal, such as 1 + 23 and 12 + 3.
 */
export function addClientAvailabilityIds(
  slots: readonly Availability[],
): (Availability & { client_availabilityid: string })[] {
  // Ids are given in order: the first slot with the name "123" keeps it, the second gets "123_2"
  // and the third "123_3". Suffixed ids are recorded too, so a later name cannot collide with
  // them.
  const usedIds = new Set<string>();
  return slots.map((slot) => {
    const name = `${slot.typologyid ?? ""}${slot.activityid}`;
    let client_availabilityid = name;
    for (let suffix = 2; usedIds.has(client_availabilityid); suffix += 1) client_availabilityid = `${name}_${suffix}`;
    usedIds.add(client_availabilityid);
    return { ...slot, client_availabilityid };
  });
}

/**
 * A slot, or a service that a patient requests from the clinic. Service and location decide which fields the form has.
 */
interface SlotOrService {
  areaid?: Id;
  member_name?: string;
  res_custom_policy?: ServiceCustomFieldKeys;
  res_custom_survey_field?: Record<string, Id | undefined> | null;
  kivBookability?: unknown;
}

/** Creates the clinic's own form fields, without those that are hidden or that the user cannot fill in. */
export function buildCustomFields(KIV: Kiv, service: SlotOrService): Record<string, BookingField> {
  const { FIELD_COMPULSORY, FIELD_INVISIBLE } = KIV.constants;
  // Uploads are left out for services that redirect to a form, and for operators without a
  // resource unless the clinic's settings let them upload.
  const canUpload =
    toInteger(service.kivBookability) !== BOOKABILITY_FORM_REDIRECT &&
    (!KIV.isOperatorNotResourceLoggedIn() || KIV.config.canOperatorUploadDocuments(KIV));
  const settings =
    getAreaConfiguration(KIV, "customsReservationConfigurations", service.areaid, service.member_name) ?? {};
  // The service lists the keys of the fields it uses. A field needs both an entry in the area's
  // settings and its key in this list.
  const keys = parseFieldKeys(service.res_custom_policy);
  const fields: Record<string, BookingField> = {};
  for (const [key, setting] of Object.entries(settings)) {
    const policy = toInteger(setting?.policy);
    const type = toInteger(setting?.properties?.type);
    const surveyid = service.res_custom_survey_field?.[key];
    // The range check relies on the input type having the lowest number of the custom field types
    // and the consent type the highest. A new type outside these bounds would be dropped here.
    const isKnownType = type >= CUSTOM_FIELD_INPUT && type <= CUSTOM_FIELD_CONSENT;
    if (!isKnownType || !isFlagOn(setting?.enabled) || policy === FIELD_INVISIBLE || !keys.includes(key)) continue;
    // A survey field is useless without the service's survey id, so it is skipped rather than
    // shown empty.
    if ((type === CUSTOM_FIELD_SURVEY && empty(surveyid)) || (type === CUSTOM_FIELD_UPLOAD && !canUpload)) continue;
    fields[key] = makeBookingField<unknown>(null, {
      required: areRequiredFieldsEnforced(KIV) && policy === FIELD_COMPULSORY,
      type,
      options: {
        ...(type === CUSTOM_FIELD_SURVEY && { surveyid }),
        ...(type === CUSTOM_FIELD_SELECT && { choices: parseOptions(setting?.properties ?? {}) }),
      },
    });
  }
  return fields;
}

type FieldPolicy = number | string | undefined;

/** Creates a field if the clinic's policy shows or requires it. Otherwise returns undefined. */
function createFieldByPolicy(
  KIV: Kiv,
  policy: FieldPolicy,
  data: unknown,
  prefilledValue?: unknown,
): BookingField | undefined {
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;
  const value = toInteger(policy);
  // Any other policy value gives undefined, which `omitUnusedFields` later removes from the form.
  if (value !== FIELD_VISIBLE && value !== FIELD_COMPULSORY) return undefined;
  return makeBookingField(data, { required: value === FIELD_COMPULSORY, prefilledValue });
}

export function buildCommunicationFields(KIV: Kiv, { areaid, member_name }: SlotOrService) {
  const policies = getAreaConfiguration(KIV, "addReservationAdditionalFields", areaid, member_name);
  // With an admin logged in, the account's contacts are not the patient's, so both fields start
  // without a value.
  const { email, phone } = (!KIV.isAdminLoggedIn() && KIV.getLoggedUserData()) || {};
  return {
    communication_email: createFieldByPolicy(KIV, policies?.communicationEmail, email, email),
    communication_phone: createFieldByPolicy(KIV, policies?.communicationPhone, phone, phone),
  };
}

export function buildPrescriptionPolicyFields(KIV: Kiv, { areaid, member_name }: SlotOrService) {
  const policies = getAreaConfiguration(KIV, "prescriptionPolicy", areaid, member_name);
  // This field only offers the priorities of the public health service, so clinics with their own priorities leave it
  // out.
  const priority = KIV.config.isPrescriptionPriorityConvenzionato() ? policies?.kivPriority : undefined;
  return {
    prescription_code: createFieldByPolicy(KIV, policies?.kivCode, ""),
    prescription_doctor: createFieldByPolicy(KIV, policies?.kivDoctor, ""),
    prescription_priority: createFieldByPolicy(KIV, priority, ""),
    prescription_summary: createFieldByPolicy(KIV, policies?.kivSummary, ""),
  };
}

/**
 * Creates the checkbox for the waiting list. For a single slot, the checkbox is ticked if the user's saved choice says
 * so, or if the clinic wants it ticked by default. Returns undefined if a single slot has no waiting list.
 */
function createWaitingListField(
  isMultiple: boolean,
  slot: Availability | undefined,
  savedValue: unknown,
): BookingField | undefined {
  // A multiple booking takes the saved value as it is and does not look at the slots' own waiting
  // list settings.
  if (isMultiple) return makeBookingField<unknown>(savedValue);
  if (toInteger(slot?.kivClientsWaitingList) !== 1) return undefined;
  // Either source is enough: with nothing saved and a default of 1, the box starts ticked. An
  // unticked box holds "" and not false.
  const isTicked = !empty(savedValue) || toInteger(slot?.kivClientsWaitingListDefaultValue) === 1;
  return makeBookingField<unknown>(isTicked ? true : "");
}

function createInsuranceCardField(KIV: Kiv, slot: Availability): BookingField {
  const digits = toInteger(slot.insurance_card_auth_digit_number);
  // A digit count of 16 replaces the default check with "length = 16". With 0, the default
  // "!empty" check stays.
  return makeBookingField("", {
    required: areRequiredFieldsEnforced(KIV),
    ...(digits > 0 && { validation: { type: "length", rule: "=", value: digits } }),
  });
}

/**
 * Works on the top level only. It removes `customFields` and `summary` if no slot has added
 * anything to them, whereas a real field always has keys and stays, whatever its `data` is.
 */
const omitUnusedFields = (fields: BookingData): BookingData =>
  Object.fromEntries(Object.entries(fields).filter(([, field]) => field !== undefined && !isEmptyObject(field)));
const isEmptyObject = (value: unknown) =>
  typeof value === "object" && value !== null && Object.keys(value).length === 0;

/** Creates all fields of the booking form. Call `addClientAvailabilityIds` for the slots first. */
export function buildBookingData(
  KIV: Kiv,
  userid: Id | null,
  slots: readonly Availability[],
  isMultiple: boolean,
): BookingData {
  // Undefined if there are no slots. The prescription and insurance card fields are then left out.
  const [first] = slots;
  const savedWaitingList = KIV.localStorage.take("last_availability_waiting_list") ?? "";
  // For a multiple booking the saved note is not even read, because it would otherwise appear
  // under every slot.
  const note = isMultiple ? "" : (KIV.localStorage.take("last_availability_summary") ?? "");
  const hasPrescriptionFields = !isMultiple && !KIV.isAdminLoggedIn();
  const hasNotes = !KIV.config.isSettingOn("disableReservationsNotes");

  const data: BookingData = { customFields: {}, summary: {} };
  for (const slot of slots) {
    // This id is the key for the slot's custom fields and note. If two slots had the same id, the
    // later one would overwrite the entries of the earlier one.
    const id = slot.client_availabilityid ?? "";
    const fields = buildCustomFields(KIV, slot);
    if (!isEmptyObject(fields)) data.customFields = { ...data.customFields, [id]: fields };
    if (canSpecifyContacts(KIV)) {
      const contactFields = buildCommunicationFields(KIV, slot);
      // The first slot that yields a contact field decides it, including whether it is required.
      // Later slots only fill in a field that is still undefined.
      data.communication_email ??= contactFields.communication_email;
      data.communication_phone ??= contactFields.communication_phone;
    }
    if (hasNotes) data.summary = { ...data.summary, [id]: makeBookingField(note) };
  }
  // `userid` stays outside the filter, so the key exists even when no patient is chosen yet and
  // the value is null.
  return {
    userid,
    ...omitUnusedFields({
      ...data,
      ...(hasPrescriptionFields && first && buildPrescriptionPolicyFields(KIV, first)),
      waiting_list: createWaitingListField(isMultiple, first, savedWaitingList),
      insurance_card_number:
        first && toInteger(first.insurance_card_auth_enabled) === 1 ? createInsuranceCardField(KIV, first) : undefined,
      privacy: isPortalInstancePrivacyEnabled({ KIV }) ? makeBookingField(false, { required: true }) : undefined,
    }),
  };
}
