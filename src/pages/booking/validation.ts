import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { UploadedDocument } from "../../kit/clinic/documents-slice.ts";
import {
  type AvailabilitiesState,
  type BookingField,
  type StoreThunk,
  setBookingFieldError,
  setCustomFieldError,
  setReservationNoteError,
} from "../../scheduling/store/index.ts";
import { empty } from "../../utilities/emptiness.ts";

const { CUSTOM_FIELD_CONSENT, CUSTOM_FIELD_UPLOAD } = appConstants;

const LENGTH_COMPARISONS: Record<string, (length: number, expectedLength: number) => boolean> = {
  "=": (length, wanted) => length === wanted,
  "!=": (length, wanted) => length !== wanted,
  ">": (length, wanted) => length > wanted,
  "<": (length, wanted) => length < wanted,
  ">=": (length, wanted) => length >= wanted,
  "<=": (length, wanted) => length <= wanted,
};

function checkValidationRule(
  { type, rule, value: expectedValue }: BookingField["validation"],
  value: unknown,
): boolean {
  if (type === "!empty") return !empty(value);
  if (type === "empty") return empty(value);
  if (type !== "length") return false;
  const { length } = typeof value === "string" || Array.isArray(value) ? value : String(value ?? "");
  return LENGTH_COMPARISONS[rule ?? ""]?.(length, Number(expectedValue)) ?? false;
}

/** "0" is a valid value, such as for a number of children. Blanks are not. */
function hasValidValue({ type, validation }: BookingField, value: unknown): boolean {
  const isText = type !== CUSTOM_FIELD_CONSENT && (typeof value === "string" || typeof value === "number");
  if (isText && validation.type === "!empty") return String(value).trim() !== "";
  return checkValidationRule(validation, value);
}

type StateWithFiles = Pick<AvailabilitiesState, "uploadDocument">;

/** Returns the files of an upload field, which contain the field's id. */
export const getDocumentsOfField = ({ uploadDocument }: StateWithFiles, { id }: BookingField): UploadedDocument[] =>
  uploadDocument.documents.data.filter((uploadedDocument) => uploadedDocument.id === id);

/** Whether a required field has no valid value. */
export const isValueMissing = (state: StateWithFiles, field: BookingField): boolean =>
  field.required &&
  !hasValidValue(field, field.type === CUSTOM_FIELD_UPLOAD ? getDocumentsOfField(state, field) : field.data);

type SetErrorAction = ReturnType<typeof setBookingFieldError>;
interface MissingField {
  id: string;
  showError: SetErrorAction;
}

const FIELD_ORDER = [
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

/** Returns the missing fields in the order of `FIELD_ORDER`. The page scrolls to the first one. */
export function findMissingFields(state: AvailabilitiesState): MissingField[] {
  const { bookingData, selectedAvailabilities } = state;
  const getSlotIndex = (id: string) => selectedAvailabilities.findIndex((slot) => slot.client_availabilityid === id);
  /** Sorts by the slots' order on the page, because objects sort numeric keys by number. */
  const sortBySlot = <SlotValues>(record: Record<string, SlotValues> = {}) =>
    Object.entries(record).sort(([slotId], [otherSlotId]) => getSlotIndex(slotId) - getSlotIndex(otherSlotId));
  const missingFields: MissingField[] = [];
  const checkField = (field: BookingField | undefined, showError: SetErrorAction) => {
    if (field && isValueMissing(state, field)) missingFields.push({ id: field.id, showError });
  };
  for (const name of FIELD_ORDER) {
    if (name === "customFields") {
      for (const [id, fields] of sortBySlot(bookingData.customFields)) {
        for (const [key, field] of Object.entries(fields)) checkField(field, setCustomFieldError({ id, field: key }));
      }
    } else if (name === "summary") {
      for (const [id, note] of sortBySlot(bookingData.summary)) checkField(note, setReservationNoteError(id));
    } else {
      checkField(bookingData[name], setBookingFieldError(name));
    }
  }
  return missingFields;
}

/** Matches elements that can get the focus. Leaves out the hidden file input, because a button opens it. */
const FOCUSABLE_SELECTOR = "input:not([hidden]), textarea, select, button, [tabindex]";

/** Scrolls to a section of the form and focuses its first control, after the page has rendered it. */
export function scrollToFieldAndFocus(id: string): void {
  setTimeout(() => {
    const section = document.getElementById(id);
    if (!section) return;
    section.scrollIntoView({ behavior: "smooth", block: "center" });
    const focusableElement = section.matches(FOCUSABLE_SELECTOR) ? section : section.querySelector(FOCUSABLE_SELECTOR);
    if (focusableElement instanceof HTMLElement) focusableElement.focus({ preventScroll: true });
  });
}

/** Shows errors at missing fields. Returns true if the form is complete. */
export const validateBookingData =
  (_KIV: Kiv): StoreThunk<boolean> =>
  (dispatch, getState) => {
    const missingFields = findMissingFields(getState());
    for (const { showError } of missingFields) dispatch(showError);
    const [firstField] = missingFields;
    if (firstField) scrollToFieldAndFocus(firstField.id);
    return !firstField;
  };
