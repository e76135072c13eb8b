/*
 * Holds the actions that change the booking summary and the reducers that apply them, one reducer
 * for each part of the state, collected in `bookingReducers`. Simple parts are replaced as a
 * whole. The fields of the form all go through a single action, which says where the field is and
 * what changes in it, so that `bookingReducer` can handle ordinary fields, custom fields and notes
 * in one place. Nothing is changed in place: a reducer returns copies of what it changes.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/platform-data.ts";
import type { Availability } from "../slot.ts";
import type { BookingData, BookingField, BookingFieldName, BookingState } from "./booking-state.ts";
import { createRecordField, type FieldReducer, valueField } from "./field-reducers.ts";

/**
 * Actions and reducers for the state of the booking summary. A field that gets a value is no longer marked as wrong.
 */

const selected = valueField<Availability[]>("selectedAvailabilities", []);
export const setSelectedAvailabilities = selected.set;
export const updateSelectedAvailability = createAction<{ id: string; data: Partial<Availability> }>(
  "selectedAvailabilities/update",
);
/**
 * Handles both actions: the field's own reducer replaces the whole list, and an update then merges
 * `data` into the slot with this `client_availabilityid`. The other slots stay the same objects,
 * and an unknown id changes none of them.
 */
const selectedAvailabilitiesReducer: FieldReducer<Availability[]> = (previousSlots, action) => {
  const slots = selected.reducer(previousSlots, action);
  if (!updateSelectedAvailability.match(action)) return slots;
  const { id, data } = action.payload;
  return slots.map((slot) => (slot.client_availabilityid === id ? { ...slot, ...data } : slot));
};

/**
 * Two helpers work on the same part of the state: this one changes single properties, such as the
 * user's id, and the next one replaces all the data.
 */
const booking = createRecordField<BookingData>("bookingData", {});
const bookingValueField = valueField<BookingData>("bookingData", {});
export const setBookingData = bookingValueField.set;
export const setBookingUserId = (userid: Id | null) => booking.change({ userid });

/**
 * Says where a field is: directly in the booking data, among the custom fields of one slot, or
 * among the notes. The reducer tells the three apart by the property that is present.
 */
type BookingFieldPath =
  | { field: BookingFieldName }
  | { custom: string; slot: string }
  /** `note` is the `client_availabilityid` of the slot to which the note belongs. */
  | { note: string };
const updateBookingField = createAction<{ place: BookingFieldPath; change: Partial<BookingField> }>(
  "bookingData/changeField",
);

const createSetValueAction = (path: BookingFieldPath, data: unknown) =>
  updateBookingField({ place: path, change: { data, error: false } });
/**
 * Contains no `data`, so what the user has typed stays in the field when it is marked as wrong.
 */
const createSetErrorAction = (path: BookingFieldPath) => updateBookingField({ place: path, change: { error: true } });
const createFieldSetter = (field: BookingFieldName) => (value: unknown) => createSetValueAction({ field }, value);

export const setWaitingList = createFieldSetter("waiting_list");
export const setInsuranceCardNumber = createFieldSetter("insurance_card_number");
export const setContactEmail = createFieldSetter("communication_email");
export const setContactPhone = createFieldSetter("communication_phone");
export const setPrescriptionCode = createFieldSetter("prescription_code");
export const setPrescriptionPriority = createFieldSetter("prescription_priority");
export const setPrescriptionSummary = createFieldSetter("prescription_summary");
export const setPrescriptionDoctor = createFieldSetter("prescription_doctor");
export const setPrivacy = createFieldSetter("privacy");
/**
 * `id` selects the slot's entry in `customFields`, and `name` the field inside that entry.
 */
export const setCustomFields = ({ id, name, data }: { id: string; name: string; data: unknown }) =>
  createSetValueAction({ custom: name, slot: id }, data);
export const setReservationNote = ({ id, text }: { id: string; text: string }) =>
  createSetValueAction({ note: id }, text);
export const setBookingFieldError = (field: BookingFieldName) => createSetErrorAction({ field });
export const setCustomFieldError = ({ id, field }: { id: string; field: string }) =>
  createSetErrorAction({ custom: field, slot: id });
export const setReservationNoteError = (id: string) => createSetErrorAction({ note: id });

/**
 * Returns the fields unchanged if this one does not exist. The platform may report an error in a field that this
 * booking does not have.
 */
function updateFieldIfPresent<Fields extends object>(
  fields: Fields | undefined,
  name: string,
  change: object,
): Fields | undefined {
  // The name may come from the platform, so it is looked up without the type's list of names.
  // Missing fields give undefined here and are returned as they are.
  const field: unknown = fields && Reflect.get(fields, name);
  // The change is merged into the field, so its other properties survive.
  return field ? ({ ...fields, [name]: { ...field, ...change } } as Fields) : fields;
}

const bookingReducer: FieldReducer<BookingData> = (previousData, action) => {
  // Both helpers see every action, and the result of the first goes into the second. Each one
  // ignores actions that are not its own.
  const data = booking.reducer(bookingValueField.reducer(previousData, action), action);
  if (!updateBookingField.match(action)) return data;
  const { place: path, change } = action.payload;
  if ("field" in path) return updateFieldIfPresent(data, path.field, change) ?? data;
  // If there is no such note, the summary itself stays the same object, although the data around
  // it is copied.
  if ("note" in path) return { ...data, summary: updateFieldIfPresent(data.summary, path.note, change) };
  // For `{ custom: "height", slot: "a" }` this changes `customFields.a.height` and leaves the
  // other slots alone. If slot "a" has no entry, the result is undefined and the data is returned
  // unchanged, so that no empty entry appears.
  const slotFields = updateFieldIfPresent(data.customFields?.[path.slot], path.custom, change);
  return slotFields ? { ...data, customFields: { ...data.customFields, [path.slot]: slotFields } } : data;
};

const coupon = createRecordField<BookingState["coupon"]>("coupon", { isLoading: false, error: false });
/**
 * Without the second argument the flag goes back to false, so `setCouponError(false)` clears both
 * marks.
 */
export const setCouponError = (error: boolean, isWorseThanDiscount = false) =>
  coupon.change({ error, isWorseThanDiscount });
export const setCouponCode = (code: string) => coupon.change({ code });
export const setCouponLoading = (isLoading: boolean) => coupon.change({ isLoading });

const previousSlotField = valueField<BookingState["previousAvailability"]>("previousAvailability", null);
export const setPreviousAvailability = previousSlotField.set;
const bookableUsersField = valueField<BookingState["usersList"]>("usersList", []);
export const setBookableUsers = bookableUsersField.set;
const id = valueField<BookingState["id"]>("id", null);
export const setSelectedId = id.set;
const requests = valueField<BookingState["requests"]>("requests", null);
export const setRequests = requests.set;
const mode = valueField<BookingState["bookingMode"]>("bookingMode", null);
export const setBookingMode = mode.set;
const step = valueField<BookingState["bookingStep"]>("bookingStep", "form");
export const setBookingStep = step.set;

const retryInsert = createRecordField<BookingState["retryInsertReservation"]>("retryInsertReservation", {
  enabled: false,
  attempts: 0,
  maxAttempts: 0,
  showDialog: false,
});
export const updateBookingRetry = retryInsert.change;
/**
 * Counting has its own action, because the new number depends on the old one. The reducer adds 1
 * to the current state, so callers need not read it first and two counts in a row give 2.
 */
export const countBookingRetry = createAction("retryInsertReservation/count");
const bookingRetryReducer: FieldReducer<BookingState["retryInsertReservation"]> = (previousRetry, action) => {
  const retry = retryInsert.reducer(previousRetry, action);
  return countBookingRetry.match(action) ? { ...retry, attempts: retry.attempts + 1 } : retry;
};

const sincro = createRecordField<BookingState["sincro"]>("sincro", {
  alert: null,
  run: false,
  reservation: {},
  error: false,
});

/**
 * The type requires a reducer under the name of each field and ties it to the type of that field.
 * A new required field in `BookingState` therefore fails the type check until it has a reducer
 * here.
 */
export const bookingReducers: { [Name in keyof BookingState]: FieldReducer<BookingState[Name]> } = {
  selectedAvailabilities: selectedAvailabilitiesReducer,
  usersList: bookableUsersField.reducer,
  bookingData: bookingReducer,
  coupon: coupon.reducer,
  previousAvailability: previousSlotField.reducer,
  id: id.reducer,
  retryInsertReservation: bookingRetryReducer,
  requests: requests.reducer,
  bookingMode: mode.reducer,
  bookingStep: step.reducer,
  sincro: sincro.reducer,
};
