/*
 * Pairs each key of `BookingState` with a reducer and exports action creators to which these
 * reducers react. The setters for form fields share one action, which carries a path to the field
 * and the properties to change; `bookingDataReducer` follows that path and copies the objects
 * along it. Where a key has an extra action of its own, its reducer first runs the reducer of the
 * field and then applies the extra change to that result.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/platform-data.ts";
import type { Availability } from "../slot.ts";
import type { BookingData, BookingField, BookingFormFieldName, BookingState } from "./booking-state.ts";
import { createRecordField, createValueField, type FieldReducer } from "./field-reducers.ts";

/**
 * Actions and reducers for the state of the booking summary. A field that gets a value is no longer marked as wrong.
 */

const selectedSlotsField = createValueField<Availability[]>("selectedAvailabilities", []);
export const setSelectedAvailabilities = selectedSlotsField.set;
export const updateSelectedAvailability = createAction<{ id: string; data: Partial<Availability> }>(
  "selectedAvailabilities/update",
);
/**
 * Merges `data` into the slot whose `client_availabilityid` equals `id` and keeps the other slots
 * as the same objects. The merge is shallow, so a nested object in `data` replaces the old one as
 * a whole. An unknown `id` changes no slot.
 */
const selectedAvailabilitiesReducer: FieldReducer<Availability[]> = (previousSlots, action) => {
  const slots = selectedSlotsField.reducer(previousSlots, action);
  if (!updateSelectedAvailability.match(action)) return slots;
  const { id, data } = action.payload;
  return slots.map((slot) => (slot.client_availabilityid === id ? { ...slot, ...data } : slot));
};

/**
 * Two fields work on the same part of the state: this one changes single properties, such as
 * `userid`, and the next one sets the whole value. `bookingDataReducer` has to run both.
 */
const bookingDataMergeField = createRecordField<BookingData>("bookingData", {});
const bookingDataField = createValueField<BookingData>("bookingData", {});
export const setBookingData = bookingDataField.set;
export const setBookingUserId = (userid: Id | null) => bookingDataMergeField.change({ userid });

/**
 * The key that is present tells the reducer which kind of field is meant. A custom field also
 * needs its slot, because names such as `custom_0` occur again for each slot.
 */
type BookingFormFieldPath =
  | { field: BookingFormFieldName }
  | { custom: string; slot: string }
  /** `note` is the `client_availabilityid` of the slot to which the note belongs. */
  | { note: string };
const updateBookingFormField = createAction<{ path: BookingFormFieldPath; change: Partial<BookingField> }>(
  "bookingData/changeField",
);

/**
 * Sends the value and `error: false` in one change, so there is no state in between with the new
 * value and the old error mark.
 */
const createSetValueAction = (path: BookingFormFieldPath, data: unknown) =>
  updateBookingFormField({ path, change: { data, error: false } });
/**
 * Leaves `data` out of the change, so the value that the user has entered stays in the field.
 */
const createSetErrorAction = (path: BookingFormFieldPath) => updateBookingFormField({ path, change: { error: true } });
const createFormFieldSetter = (field: BookingFormFieldName) => (value: unknown) =>
  createSetValueAction({ field }, value);

export const setWaitingList = createFormFieldSetter("waiting_list");
export const setInsuranceCardNumber = createFormFieldSetter("insurance_card_number");
export const setContactEmail = createFormFieldSetter("communication_email");
export const setContactPhone = createFormFieldSetter("communication_phone");
export const setPrescriptionCode = createFormFieldSetter("prescription_code");
export const setPrescriptionPriority = createFormFieldSetter("prescription_priority");
export const setPrescriptionSummary = createFormFieldSetter("prescription_summary");
export const setPrescriptionDoctor = createFormFieldSetter("prescription_doctor");
export const setPrivacy = createFormFieldSetter("privacy");
/**
 * For example, `{ id: "a1", name: "custom_0", data: "x" }` changes `customFields.a1.custom_0`.
 * Here `id` is the slot's `client_availabilityid`, not the `id` of the form element.
 */
export const setCustomFields = ({ id, name, data }: { id: string; name: string; data: unknown }) =>
  createSetValueAction({ custom: name, slot: id }, data);
export const setReservationNote = ({ id, text }: { id: string; text: string }) =>
  createSetValueAction({ note: id }, text);
export const setBookingFieldError = (field: BookingFormFieldName) => createSetErrorAction({ field });
export const setCustomFieldError = ({ id, field }: { id: string; field: string }) =>
  createSetErrorAction({ custom: field, slot: id });
export const setReservationNoteError = (id: string) => createSetErrorAction({ note: id });

/**
 * Changes one field. Returns the fields unchanged if this field does not exist, because the platform may report an
 * error in a field that this booking does not have.
 */
function updateFieldIfPresent<Fields extends object>(
  fields: Fields | undefined,
  name: string,
  change: object,
): Fields | undefined {
  // `Reflect.get` throws if its target is undefined, so missing `fields` must be caught first.
  const field: unknown = fields && Reflect.get(fields, name);
  // Merges the change into the old field, so that `required`, `validation` and the other
  // properties survive. A missing field is not created, since it would lack them.
  return field ? ({ ...fields, [name]: { ...field, ...change } } as Fields) : fields;
}

/**
 * Applies the general changes of the booking data first and then the change of a single form
 * field, if the action is one.
 */
const bookingDataReducer: FieldReducer<BookingData> = (previousData, action) => {
  const data = bookingDataMergeField.reducer(bookingDataField.reducer(previousData, action), action);
  if (!updateBookingFormField.match(action)) return data;
  const { path, change } = action.payload;
  // The fallback only satisfies the return type: the helper returns undefined only for undefined
  // `fields`, and `data` is always an object here.
  if ("field" in path) return updateFieldIfPresent(data, path.field, change) ?? data;
  if ("note" in path) return { ...data, summary: updateFieldIfPresent(data.summary, path.note, change) };
  // Only a custom field is left at this point. If the slot has no custom fields, the result is
  // undefined and `data` is returned as it is, so no empty entry appears for an unknown slot.
  const slotFields = updateFieldIfPresent(data.customFields?.[path.slot], path.custom, change);
  return slotFields ? { ...data, customFields: { ...data.customFields, [path.slot]: slotFields } } : data;
};

const couponField = createRecordField<BookingState["coupon"]>("coupon", { isLoading: false, error: false });
/**
 * Always sends both properties. A later call with only `error` therefore also resets
 * `isWorseThanDiscount`, and the reason for an earlier refusal does not stick to a new result.
 */
export const setCouponError = (error: boolean, isWorseThanDiscount = false) =>
  couponField.change({ error, isWorseThanDiscount });
export const setCouponCode = (code: string) => couponField.change({ code });
export const setCouponLoading = (isLoading: boolean) => couponField.change({ isLoading });

const slotBeforeCouponField = createValueField<BookingState["previousAvailability"]>("previousAvailability", null);
export const setPreviousAvailability = slotBeforeCouponField.set;
const bookableUsersField = createValueField<BookingState["usersList"]>("usersList", []);
export const setBookableUsers = bookableUsersField.set;
const selectedSlotIdField = createValueField<BookingState["id"]>("id", null);
export const setSelectedId = selectedSlotIdField.set;
const bookingRequestsField = createValueField<BookingState["requests"]>("requests", null);
export const setRequests = bookingRequestsField.set;
const bookingModeField = createValueField<BookingState["bookingMode"]>("bookingMode", null);
export const setBookingMode = bookingModeField.set;
const bookingStepField = createValueField<BookingState["bookingStep"]>("bookingStep", "form");
export const setBookingStep = bookingStepField.set;

const retryInsert = createRecordField<BookingState["retryInsertReservation"]>("retryInsertReservation", {
  enabled: false,
  attempts: 0,
  maxAttempts: 0,
  showDialog: false,
});
export const updateBookingRetry = retryInsert.change;
export const incrementBookingRetries = createAction("retryInsertReservation/count");
/**
 * Counts from the attempts in the state, not from a number that the caller has read earlier. Two
 * increments in a row thus lead from 0 to 2. The count is not limited to `maxAttempts` here.
 */
const bookingRetryReducer: FieldReducer<BookingState["retryInsertReservation"]> = (previousRetry, action) => {
  const retry = retryInsert.reducer(previousRetry, action);
  return incrementBookingRetries.match(action) ? { ...retry, attempts: retry.attempts + 1 } : retry;
};

const sincro = createRecordField<BookingState["sincro"]>("sincro", {
  alert: null,
  run: false,
  reservation: {},
  error: false,
});

/**
 * The mapped type demands a reducer for every key of `BookingState`, with the matching value type.
 * A new key in the state does not compile until it has an entry here.
 */
export const bookingStateReducers: { [Name in keyof BookingState]: FieldReducer<BookingState[Name]> } = {
  selectedAvailabilities: selectedAvailabilitiesReducer,
  usersList: bookableUsersField.reducer,
  bookingData: bookingDataReducer,
  coupon: couponField.reducer,
  previousAvailability: slotBeforeCouponField.reducer,
  id: selectedSlotIdField.reducer,
  retryInsertReservation: bookingRetryReducer,
  requests: bookingRequestsField.reducer,
  bookingMode: bookingModeField.reducer,
  bookingStep: bookingStepField.reducer,
  sincro: sincro.reducer,
};
