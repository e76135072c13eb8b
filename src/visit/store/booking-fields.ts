/*
 * Builds one reducer for each field of the booking state, with the action creators that change it,
 * and gathers the reducers in `bookingReducers`. Plain fields take theirs straight from
 * `valueField` or `recordField`. The chosen slots, the booking data and the retry counter wrap
 * such a reducer: the action goes through the basic one first, which also supplies the initial
 * value, and then the wrapper looks for its own action. The setters of single booking fields share
 * one action, `changeField`, whose `place` tells the reducer where to look.
 */
import { createAction } from "@reduxjs/toolkit";
import type { Id } from "../../core/envelope.ts";
import type { Availability } from "../slot.ts";
import type { BookingData, BookingField, BookingFieldName, BookingState } from "./booking-state.ts";
import { type FieldReducer, recordField, valueField } from "./field.ts";

/** Changes of what the booking summary keeps. A field that gets a value is no longer marked as wrong. */

const selected = valueField<Availability[]>("selectedAvailabilities", []);
export const setSelectedAvailabilities = selected.set;
export const updateSelectedAvailability = createAction<{ id: string; data: Partial<Availability> }>(
  "selectedAvailabilities/update",
);
/**
 * The matching slot is copied with `data` laid over it, while the other slots keep their identity.
 * An id that no slot has changes none of them.
 */
const selectedReducer: FieldReducer<Availability[]> = (before, action) => {
  const slots = selected.reducer(before, action);
  if (!updateSelectedAvailability.match(action)) return slots;
  const { id, data } = action.payload;
  return slots.map((slot) => (slot.client_availabilityid === id ? { ...slot, ...data } : slot));
};

const booking = recordField<BookingData>("bookingData", {});
/**
 * `bookingData` has two basic actions: `set` drops whatever the new value lacks, `change` merges.
 * `setBookingUserId` merges, so the answers given so far stay.
 */
const replaceBooking = valueField<BookingData>("bookingData", {});
export const setBookingData = replaceBooking.set;
export const setBookingUserId = (userid: Id | null) => booking.change({ userid });

/**
 * The reducer tells these shapes apart by the key they have, and takes what has neither `field`
 * nor `note` for a custom field.
 */
type FieldPlace =
  | { field: BookingFieldName }
  | { custom: string; slot: string }
  /** The note of a slot. */
  | { note: string };
const changeField = createAction<{ place: FieldPlace; change: Partial<BookingField> }>("bookingData/changeField");

const filledWith = (place: FieldPlace, data: unknown) => changeField({ place, change: { data, error: false } });
/**
 * Carries no `data`, so what was entered stays beside the mark.
 */
const wrong = (place: FieldPlace) => changeField({ place, change: { error: true } });
const setterOf = (field: BookingFieldName) => (value: unknown) => filledWith({ field }, value);

export const setWaitingList = setterOf("waiting_list");
export const setInsuranceCardNumber = setterOf("insurance_card_number");
export const setContactEmail = setterOf("communication_email");
export const setContactPhone = setterOf("communication_phone");
export const setPrescriptionCode = setterOf("prescription_code");
export const setPrescriptionPriority = setterOf("prescription_priority");
export const setPrescriptionSummary = setterOf("prescription_summary");
export const setPrescriptionDoctor = setterOf("prescription_doctor");
export const setPrivacy = setterOf("privacy");
export const setCustomFields = ({ id, name, data }: { id: string; name: string; data: unknown }) =>
  filledWith({ custom: name, slot: id }, data);
export const setReservationNote = ({ id, text }: { id: string; text: string }) => filledWith({ note: id }, text);
export const setBookingFieldError = (field: BookingFieldName) => wrong({ field });
export const setCustomFieldError = ({ id, field }: { id: string; field: string }) => wrong({ custom: field, slot: id });
export const setReservationNoteError = (id: string) => wrong({ note: id });

/** The platform may find fault with a field that this booking does not have. */
function changed<Fields extends object>(fields: Fields | undefined, name: string, change: object): Fields | undefined {
  // Without a record, or without that name in it, the input comes back as it was, so no half-built
  // field arises. With `{ a: { data: 1, error: true } }`, the name `a` and `{ data: 2, error:
  // false }`, field `a` is copied with both values replaced and its other members kept.
  const field: unknown = fields && Reflect.get(fields, name);
  return field ? ({ ...fields, [name]: { ...field, ...change } } as Fields) : fields;
}

const bookingReducer: FieldReducer<BookingData> = (before, action) => {
  // An action matches one of the two at most, so their order doesn't matter; the inner one turns a
  // missing state into `{}`.
  const data = booking.reducer(replaceBooking.reducer(before, action), action);
  if (!changeField.match(action)) return data;
  const { place, change } = action.payload;
  if ("field" in place) return changed(data, place.field, change) ?? data;
  if ("note" in place) return { ...data, summary: changed(data.summary, place.note, change) };
  // Custom fields lie two levels deep, so each level on the way is copied. A slot without any
  // gives `undefined` here, and the data stays untouched.
  const ofSlot = changed(data.customFields?.[place.slot], place.custom, change);
  return ofSlot ? { ...data, customFields: { ...data.customFields, [place.slot]: ofSlot } } : data;
};

const coupon = recordField<BookingState["coupon"]>("coupon", { isLoading: false, error: false });
/**
 * `isDearer` is written each time: `setCouponError(true, true)` followed by `setCouponError(true)`
 * leaves it false. The code and the loading flag are kept.
 */
export const setCouponError = (error: boolean, isDearer = false) => coupon.change({ error, isDearer });
export const setCouponCode = (code: string) => coupon.change({ code });
export const setCouponLoading = (isLoading: boolean) => coupon.change({ isLoading });

const previous = valueField<BookingState["previousAvailability"]>("previousAvailability", null);
export const setPreviousAvailability = previous.set;
const people = valueField<BookingState["usersList"]>("usersList", []);
export const setPeople = people.set;
const id = valueField<BookingState["id"]>("id", null);
export const setSelectedId = id.set;
const requests = valueField<BookingState["requests"]>("requests", null);
export const setRequests = requests.set;
const mode = valueField<BookingState["bookingMode"]>("bookingMode", null);
export const setBookingMode = mode.set;
const step = valueField<BookingState["bookingStep"]>("bookingStep", "form");
export const setBookingStep = step.set;

const retryInsert = recordField<BookingState["retryInsertReservation"]>("retryInsertReservation", {
  enabled: false,
  attempts: 0,
  maxAttempts: 0,
  showDialog: false,
});
export const changeInsertRetry = retryInsert.change;
export const countInsertRetry = createAction("retryInsertReservation/count");
/**
 * Adds to the stored number instead of one that the caller has read: two counts in a row take
 * `attempts` from 0 to 2.
 */
const retryInsertReducer: FieldReducer<BookingState["retryInsertReservation"]> = (before, action) => {
  const retry = retryInsert.reducer(before, action);
  return countInsertRetry.match(action) ? { ...retry, attempts: retry.attempts + 1 } : retry;
};

const sincro = recordField<BookingState["sincro"]>("sincro", {
  alert: null,
  run: false,
  reservation: {},
  error: false,
});

/**
 * The mapped type demands a reducer for each field of `BookingState`, so a field added there
 * doesn't compile until it has one here.
 */
export const bookingReducers: { [Name in keyof BookingState]: FieldReducer<BookingState[Name]> } = {
  selectedAvailabilities: selectedReducer,
  usersList: people.reducer,
  bookingData: bookingReducer,
  coupon: coupon.reducer,
  previousAvailability: previous.reducer,
  id: id.reducer,
  retryInsertReservation: retryInsertReducer,
  requests: requests.reducer,
  bookingMode: mode.reducer,
  bookingStep: step.reducer,
  sincro: sincro.reducer,
};
