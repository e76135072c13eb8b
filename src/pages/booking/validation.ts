import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import type { UploadedDocument } from "../../kit/clinic/upload-document.ts";
import { empty } from "../../utilities/emptiness.ts";
import {
  type AvailabilitiesState,
  type BookingField,
  type StoreAction,
  setBookingFieldError,
  setCustomFieldError,
  setReservationNoteError,
} from "../../visit/store/index.ts";

const { CUSTOM_FIELD_CONSENT, CUSTOM_FIELD_UPLOAD } = secondaryConstants;

const comparisons: Record<string, (length: number, wanted: number) => boolean> = {
  "=": (length, wanted) => length === wanted,
  "!=": (length, wanted) => length !== wanted,
  ">": (length, wanted) => length > wanted,
  "<": (length, wanted) => length < wanted,
  ">=": (length, wanted) => length >= wanted,
  "<=": (length, wanted) => length <= wanted,
};

function checkValidationRule({ type, rule, value: wanted }: BookingField["validation"], value: unknown): boolean {
  if (type === "!empty") return !empty(value);
  if (type === "empty") return empty(value);
  if (type !== "length") return false;
  const { length } = typeof value === "string" || Array.isArray(value) ? value : String(value ?? "");
  return comparisons[rule ?? ""]?.(length, Number(wanted)) ?? false;
}

/** "0" answers a question (how many, how often); only a blank does not. */
function isAnswered({ type, validation }: BookingField, value: unknown): boolean {
  const isText = type !== CUSTOM_FIELD_CONSENT && (typeof value === "string" || typeof value === "number");
  if (isText && validation.type === "!empty") return String(value).trim() !== "";
  return checkValidationRule(validation, value);
}

type Uploads = Pick<AvailabilitiesState, "uploadDocument">;

/** The files chosen for an upload field, which names them by its own id. */
export const documentsOf = ({ uploadDocument }: Uploads, { id }: BookingField): UploadedDocument[] =>
  uploadDocument.documents.data.filter((document) => document.id === id);

/** Whether the clinic needs an answer that is not there. */
export const isMissing = (state: Uploads, field: BookingField): boolean =>
  field.required && !isAnswered(field, field.type === CUSTOM_FIELD_UPLOAD ? documentsOf(state, field) : field.data);

type Mark = ReturnType<typeof setBookingFieldError>;
interface Failure {
  id: string;
  mark: Mark;
}

const order = [
  "waiting_list",
  "communication_phone",
  "communication_email",
  "customFields",
  "prescription_code",
  "prescription_doctor",
  "prescription_priority",
  "prescription_summary",
  "summary",
  "privacy",
  "insurance_card_number",
] as const;

/** What is missing, in the order in which the patient is led to it. */
export function findFailures(state: AvailabilitiesState): Failure[] {
  const { bookingData, selectedAvailabilities } = state;
  const positionOf = (id: string) => selectedAvailabilities.findIndex((slot) => slot.client_availabilityid === id);
  /** As the slots stand on the page: a record begins with the lowest number. */
  const bySlot = <Answers>(record: Record<string, Answers> = {}) =>
    Object.entries(record).sort(([one], [other]) => positionOf(one) - positionOf(other));
  const failures: Failure[] = [];
  const check = (field: BookingField | undefined, mark: Mark) => {
    if (field && isMissing(state, field)) failures.push({ id: field.id, mark });
  };
  for (const name of order) {
    if (name === "customFields") {
      for (const [id, fields] of bySlot(bookingData.customFields)) {
        for (const [key, field] of Object.entries(fields)) check(field, setCustomFieldError({ id, field: key }));
      }
    } else if (name === "summary") {
      for (const [id, note] of bySlot(bookingData.summary)) check(note, setReservationNoteError(id));
    } else {
      check(bookingData[name], setBookingFieldError(name));
    }
  }
  return failures;
}

/** A file is chosen with a button, whose input nobody sees. */
const fieldParts = "input:not([hidden]), textarea, select, button, [tabindex]";

/** Leads the eye and the keyboard to a section of the form, once the page shows it. */
export function showField(id: string): void {
  setTimeout(() => {
    const section = document.getElementById(id);
    if (!section) return;
    section.scrollIntoView({ behavior: "smooth", block: "center" });
    const part = section.matches(fieldParts) ? section : section.querySelector(fieldParts);
    if (part instanceof HTMLElement) part.focus({ preventScroll: true });
  });
}

/** Marks what is missing; true when the form is complete. */
export const validateBookingData =
  (_KIV: Kiv): StoreAction<boolean> =>
  (dispatch, getState) => {
    const failures = findFailures(getState());
    for (const { mark } of failures) dispatch(mark);
    const [first] = failures;
    if (first) showField(first.id);
    return !first;
  };
