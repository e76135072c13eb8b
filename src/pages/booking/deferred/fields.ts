/*
 * Turns a clinic's settings into the three sets of fields that a request form consists of. The
 * builders start without errors and leave out what is not to be asked, so a name that is absent
 * from a set means that the question does not appear. Who is logged in matters too: admins get no
 * prescription or communication fields. asBookingField then converts a single field for the shared
 * form components.
 */
import { type Id, isOn } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { mustAnswer } from "../../../core/session/staff-rights.ts";
import type { CustomReservationField } from "../../../shell/custom-fields/field-settings.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { AreaConfiguration } from "../../../visit/area-configuration.ts";
import type { BookingField } from "../../../visit/store/index.ts";

const { BOOKABILITY_FORM_REDIRECT, CUSTOM_FIELD_SURVEY, CUSTOM_FIELD_UPLOAD } = secondaryConstants;

/** Something that the clinic wants to know with a request. */
export interface RequestField {
  required: boolean;
  value: unknown;
  /**
   * null means no error. asBookingField compares with null, so even an empty message marks the
   * field as wrong.
   */
  error: string | null;
  /** Of a question that the clinic has added. */
  type?: number;
  definition?: CustomReservationField;
  surveyid?: Id;
}

/** By the name under which the platform takes the answer, in the order of the page. */
export type FieldSet = Record<string, RequestField>;
export interface RequestFields {
  customFields: FieldSet;
  prescriptionPolicyFields: FieldSet;
  communicationFields: FieldSet;
}

/**
 * Collects the numeric constants whose names start with CUSTOM_FIELD_. A setting with another type
 * is skipped by buildCustomFields, while a newly added constant of that name is accepted without a
 * change here.
 */
const kinds = new Set<number>(
  Object.entries(secondaryConstants).flatMap(([name, value]) =>
    name.startsWith("CUSTOM_FIELD_") && typeof value === "number" ? [value] : [],
  ),
);

/** The clinic's own questions. */
export function buildCustomFields(
  KIV: Kiv,
  configuration: AreaConfiguration["customsReservationConfigurations"],
  surveyids: Record<string, Id | undefined>,
  bookability: unknown,
): FieldSet {
  // A request that goes to a form elsewhere never asks for files. Otherwise
  // canOperatorUploadDocuments matters just for users for whom isOperatorNotResourceLoggedIn is
  // true; the others may upload.
  const mayUpload =
    wholeNumber(bookability) !== BOOKABILITY_FORM_REDIRECT &&
    (!KIV.isOperatorNotResourceLoggedIn() || KIV.config.canOperatorUploadDocuments(KIV));
  const fields: FieldSet = {};
  for (const [key, definition] of Object.entries(configuration)) {
    const type = wholeNumber(definition?.properties?.type);
    const policy = wholeNumber(definition?.policy);
    const isAsked = isOn(definition?.enabled) && policy !== KIV.constants.FIELD_INVISIBLE;
    const surveyid = surveyids[key];
    if (!isAsked || !kinds.has(type)) continue;
    if ((type === CUSTOM_FIELD_UPLOAD && !mayUpload) || (type === CUSTOM_FIELD_SURVEY && !surveyid)) continue;
    // A compulsory policy is not enough: where mustAnswer says no, the question is still shown but
    // may stay empty.
    const required = policy === KIV.constants.FIELD_COMPULSORY && mustAnswer(KIV);
    fields[key] = { required, value: null, error: null, type, definition, ...(surveyid && { surveyid }) };
  }
  return fields;
}

/** Nothing for a field that the clinic does not show. */
function byPolicy(KIV: Kiv, name: string, policy: unknown, value: unknown): [string, RequestField][] {
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;
  const wanted = wholeNumber(policy);
  // Returns a list of one entry or none, so that callers can spread it into Object.fromEntries.
  // Unlike in buildCustomFields, where a policy other than the invisible one shows the field, an
  // unknown policy hides it here.
  if (wanted !== FIELD_VISIBLE && wanted !== FIELD_COMPULSORY) return [];
  return [[name, { required: wanted === FIELD_COMPULSORY, value, error: null }]];
}

export function buildPrescriptionPolicyFields(
  KIV: Kiv,
  policies: AreaConfiguration["prescriptionPolicy"] = {},
): FieldSet {
  if (KIV.isAdminLoggedIn()) return {};
  // A clinic with classes of urgency of its own does not ask for those of the public health service.
  const priority = KIV.config.isPrescriptionPriorityConvenzionato() ? policies.kivPriority : undefined;
  return Object.fromEntries([
    ...byPolicy(KIV, "prescription_code", policies.kivCode, null),
    ...byPolicy(KIV, "prescription_doctor", policies.kivDoctor, null),
    ...byPolicy(KIV, "prescription_priority", priority, null),
    ...byPolicy(KIV, "prescription_summary", policies.kivSummary, null),
  ]);
}

export function buildCommunicationFields(
  KIV: Kiv,
  flags: AreaConfiguration["addReservationAdditionalFields"] = {},
): FieldSet {
  if (KIV.isAdminLoggedIn()) return {};
  // Contacts start with the user's own data; without user data the fields still appear, with an
  // undefined value.
  const { email, phone } = KIV.getLoggedUserData() ?? {};
  return Object.fromEntries([
    ...byPolicy(KIV, "communication_email", flags.communicationEmail, email),
    ...byPolicy(KIV, "communication_phone", flags.communicationPhone, phone),
  ]);
}

/** The field as the parts of the booking form take it. */
export const asBookingField = (
  name: string,
  { required, value, error, type, surveyid }: RequestField,
): BookingField => ({
  required,
  data: value,
  error: error !== null,
  id: name,
  type,
  options: { surveyid },
  validation: { type: "!empty" },
});
