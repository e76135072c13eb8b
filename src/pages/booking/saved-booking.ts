import type { Kiv } from "../../core/kiv.ts";
import type { PageRoute } from "../../core/navigation/page-route.ts";
import { returnsToSlots } from "../../core/navigation/return-route.ts";
import type { Id } from "../../core/platform-data.ts";
import type { UploadedDocument } from "../../kit/clinic/documents-slice.ts";
import { getAreaConfiguration } from "../../scheduling/area-configuration.ts";
import {
  deleteBookingDraft,
  getBookingDraft,
  type SavedBookingForm,
  updateBookingDraft,
  updateBookingDraftCriteria,
} from "../../scheduling/booking-draft.ts";
import type { Availability } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  type BookingField,
  findChosenSlotInDraft,
  type StoreThunk,
  saveBookingHandOff,
} from "../../scheduling/store/index.ts";
import { deleteUnsentForm, findUnsentForm, saveUnsentForm, type UnsentForm } from "../../scheduling/unsent-forms.ts";
import { openLazyPageFromList } from "../../shell/list-position.ts";
import { deleteAnsweredWebsiteRequest } from "../../staff/website-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../utilities/nested-query.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { omitKeys, pickKeys } from "../../utilities/record-keys.ts";
import { getBookingSubject } from "./booking-context.ts";
import { isBookingInColleagueCalendar } from "./check-booking.ts";
import { hasFormValuesOrCardNumber } from "./patient/select-patient.ts";
import { deleteSentForm, getFoundPatientName, getPendingBookings } from "./pending-bookings.ts";
import type { ReservationRequest } from "./requests.ts";
import { canUseCoupon } from "./rules.ts";

/**
 * This file saves booking forms while the user visits another page. A form's values can be restored in any form for the
 * same services.
 */

/** Returns the route of this booking's summary, even if the user has opened another page since. */
function getSummaryRoute(KIV: Kiv, { id, querystring }: AvailabilitiesState): string {
  const route = KIV.getCurrentRoute() ?? "";
  if (route.endsWith(`/summary/${id}`)) return route;
  return `availabilities/query/${encodeQuery(formatNestedQuery(querystring))}/summary/${id}`;
}

export interface LastBooking {
  id: Id | null;
  resids: Id[];
  /** The patient's id. */
  userid?: Id | null | undefined;
  /** The patient's name, if staff have searched for the patient. */
  patientName?: string | undefined;
}

const INTERRUPTED_BOOKING_STORAGE_KEY = "complete_profile_flow_params_to_add_reservation";
const CAN_RESUME_STORAGE_KEY = "complete_profile_flow_proceed";
const LAST_BOOKING_STORAGE_KEY = "last_availability_booked";

/** Returns services, insurance and locations of the slots. They decide which values of a saved form can be restored. */
const getSlotCriteria = (
  slots: readonly Availability[],
): Pick<SavedBookingForm, "activityids" | "insuranceid" | "locations"> => ({
  activityids: slots.map(({ activityid }) => String(activityid)),
  insuranceid: slots[0]?.insuranceid,
  locations: slots.map((slot) => pickKeys(slot, ["areaid", "member_name"])),
});

/**
 * Returns the settings of the clinic's own fields at these locations, as text for comparison. Locations may use the
 * same field name for different questions.
 */
const getComparableQuestions = (KIV: Kiv, locations: SavedBookingForm["locations"]): string =>
  JSON.stringify(
    locations.map(({ areaid, member_name }) =>
      getAreaConfiguration(KIV, "customsReservationConfigurations", areaid, member_name),
    ),
  );

/** `isOnScreen`: a sign-out asks staff about this form even if it is empty, because their caller has chosen a slot. */
export const saveSummaryBookingData =
  (KIV: Kiv, isOnScreen = false): StoreThunk =>
  (_, getState) => {
    const state = getState();
    const { id, bookingData, bookingMode, bookingStep, uploadDocument, selectedAvailabilities: slots } = state;
    // Saves the coupon code if the coupon is applied or still being checked. A code that these slots do not accept is
    // saved too, because the patient may choose a slot that does.
    const isCouponUnusable = !canUseCoupon(KIV, state.isMultiple, slots);
    const isCouponSaved = isCouponUnusable || state.previousAvailability || state.coupon.isLoading;
    const coupon = (isCouponSaved && state.coupon.code) || undefined;
    const files = uploadDocument.documents.data.map((file) => file.id);
    // A doctor cannot see a colleague's calendar, so the app may never find out whether such a booking was made.
    const isResultUnknown =
      bookingStep === "unknown" || (bookingStep === "sending" && isBookingInColleagueCalendar(KIV, state));
    const isUnfinished = (isOnScreen && KIV.isAdminLoggedIn()) || hasFormValuesOrCardNumber(state);
    const work =
      isUnfinished && !isResultUnknown
        ? ({ kind: "booking", route: getSummaryRoute(KIV, state), ...getBookingSubject(KIV, state) } as const)
        : undefined;
    const form: SavedBookingForm = { id, bookingData, bookingMode, coupon, files, work, ...getSlotCriteria(slots) };
    saveUnsentForm(KIV, "booking", bookingData.userid, form, uploadDocument.documents.data);
  };

/**
 * Deletes the drafts of the staff's phone call when its booking is sent, because the caller no longer needs them. Saves
 * the sent form again, in case the platform refuses the booking.
 */
export const replacePhoneCallFormsWithSentForm =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    if (!KIV.isAdminLoggedIn()) return;
    KIV.phoneCallForms?.deleteAll();
    // `completeBooking` then finds only a request that staff begin while the booking is being sent.
    updateBookingDraft(KIV, { request: undefined });
    dispatch(saveSummaryBookingData(KIV));
  };

/**
 * Saves the form when the user goes back to the slots, or leaves a booking whose result is unknown. Saves nothing in
 * other steps.
 */
export const saveFormUnlessSending =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { bookingStep, selectedAvailabilities } = getState();
    const hasForm = ["form", "unknown"].includes(bookingStep) && selectedAvailabilities.length > 0;
    if (hasForm && KIV.isLoggedIn()) dispatch(saveSummaryBookingData(KIV));
  };

/** Saves the form and the search before the page reloads, the user signs in again or a profile page opens. */
export const saveFormAndSearch =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    dispatch(saveSummaryBookingData(KIV, true));
    dispatch(saveBookingHandOff(KIV));
  };

/** Opens a profile page that leads back to this summary. */
export const openProfileFromBooking =
  (KIV: Kiv, route: string): StoreThunk =>
  (dispatch) => {
    dispatch(saveFormAndSearch(KIV));
    const anchor = { page: "availabilities", route: KIV.getCurrentRoute() };
    void openLazyPageFromList(KIV, "profile", route, { anchor });
  };

export interface InterruptedBooking {
  page_route?: Partial<PageRoute>;
  data?: Record<string, ReservationRequest>;
  /** When the patient pressed the book button, in milliseconds. */
  clickedAt?: number;
}

/** After this time, patients no longer expect that an interrupted booking resumes automatically. */
const RESUME_MAX_AGE_MS = 30 * 60_000;

/** Saves the requests of a booking that resumes once the patient has completed the profile. */
export function saveRequestsToResume(KIV: Kiv, data: Record<string, ReservationRequest>): void {
  const page_route = { page: "availabilities", route: KIV.getCurrentRoute() };
  KIV.localStorage.set(INTERRUPTED_BOOKING_STORAGE_KEY, { page_route, data, clickedAt: Date.now() });
}

export const allowResumeOnReturn = (KIV: Kiv): void => void KIV.localStorage.set(CAN_RESUME_STORAGE_KEY, true);

type SavedFormWithFiles = SavedBookingForm & { documents: UploadedDocument[] };

/**
 * Whether a saved form is about another patient, so that its texts must not be restored. They may be restored for a
 * family member who was just added for this booking. If staff have typed notes before choosing a patient, the notes
 * only fit the same slot.
 */
function isFormOfOtherPatient(KIV: Kiv, savedForm: SavedBookingForm, id: Id, userid: Id | null): boolean {
  if (returnsToSlots(KIV)) return false;
  const previousUserid = savedForm.bookingData.userid;
  if (!empty(previousUserid)) return String(previousUserid) !== String(userid);
  return KIV.isAdminLoggedIn() && (!empty(userid) || String(savedForm.id) !== String(id));
}

/** After this time, a note is no longer restored for the patient's next service, because it may have another subject. */
const NOTE_MAX_AGE_MS = 30 * 60_000;

/** Returns the values that also fit another service of the same patient: the general note of a single appointment. */
function getValuesForOtherService(
  { savedAt, bookingData: { userid, summary = {} } }: UnsentForm<"booking">,
  slots: readonly Availability[],
): BookingData {
  const [note, ...otherNotes] = Object.values(summary);
  const [slotId = "", ...otherSlotIds] = slots.map(({ client_availabilityid }) => client_availabilityid);
  const canReuseNote = otherNotes.length + otherSlotIds.length === 0 && Date.now() - savedAt < NOTE_MAX_AGE_MS;
  return { userid, ...(note && canReuseNote && { summary: { [slotId]: note } }) };
}

/**
 * Deletes the saved form, and returns it if it is for the same patient. Leaves out values that do not fit these slots,
 * and files that are gone. Patients only get it back for the same services.
 */
export function takeSavedForm(
  KIV: Kiv,
  id: Id,
  slots: readonly Availability[],
  userid: Id | null,
): SavedFormWithFiles | undefined {
  const savedForm = findUnsentForm(KIV, "booking", userid);
  // Does not use the form of a booking that is still being sent for the patient's next appointment.
  const isSent = getPendingBookings(KIV).some((sent) => !sent.isMissing && String(sent.id) === String(savedForm?.id));
  if (!savedForm || isSent) return undefined;
  deleteUnsentForm(KIV, "booking", userid);
  const { activityids, insuranceid, locations } = getSlotCriteria(slots);
  const hasSameServices = String(savedForm.activityids) === String(activityids);
  if (isFormOfOtherPatient(KIV, savedForm, id, userid) || !(hasSameServices || KIV.isAdminLoggedIn())) return undefined;
  KIV.phoneCallForms?.moveFromPhoneCall(savedForm.phoneCallId);
  const hasSameQuestions =
    hasSameServices && getComparableQuestions(KIV, savedForm.locations) === getComparableQuestions(KIV, locations);
  const hasSameInsurance = String(savedForm.insuranceid) === String(insuranceid);
  // Restores the privacy consent only for the same locations, because the consent to one clinic's terms does not cover
  // another clinic of the portal.
  const hasSameLocations = JSON.stringify(savedForm.locations) === JSON.stringify(locations);
  const bookingData = omitKeys(hasSameServices ? savedForm.bookingData : getValuesForOtherService(savedForm, slots), [
    ...(hasSameQuestions ? [] : (["customFields", "valuesOfOtherPatients"] as const)),
    ...(hasSameInsurance ? [] : (["insurance_card_number", "valuesOfOtherPatients"] as const)),
    ...(hasSameLocations ? [] : (["privacy"] as const)),
  ]);
  const files = hasSameQuestions ? savedForm.files : [];
  const documents = savedForm.uploads?.files.filter((file) => files.includes(file.id)) ?? [];
  return { ...savedForm, bookingData, files, documents };
}

const isBookingField = (field: unknown): field is BookingField =>
  typeof field === "object" && field !== null && "data" in field;

/** Returns the choice at the same position, because another language has other texts for the same choices. */
function translateChoice({ options: { choices = [] } }: BookingField, { data, options }: BookingField): unknown {
  return choices[options.choices?.indexOf(String(data)) ?? -1] ?? data;
}

/**
 * Restores a field's previous value. Values from the profile are not restored, because the profile may have changed.
 */
function restoreValue(field: BookingField, previousField: BookingField): BookingField {
  // Keeps the field's id, because its files refer to that id.
  const { data, prefilledValue, prefilledByRequest, id } = previousField;
  const isFromProfile = data === prefilledValue && !prefilledByRequest;
  return {
    ...field,
    id,
    ...(!isFromProfile && { data: translateChoice(field, previousField), prefilledValue, prefilledByRequest }),
  };
}

function restoreFieldValues<Fields extends object>(newFields: Fields, previousFields: object): Fields {
  const entries = Object.entries(newFields).map(([name, field]) => {
    const previousField: unknown = Reflect.get(previousFields, name);
    if (isBookingField(field))
      return [name, isBookingField(previousField) ? restoreValue(field, previousField) : field];
    const isGroup = [field, previousField].every((value) => typeof value === "object" && value !== null);
    return [name, isGroup ? restoreFieldValues(field, previousField as object) : field];
  });
  return Object.fromEntries(entries) as Fields;
}

/** Returns `newFields` with the previous values of the same fields. */
export const restoreFormValues = (newFields: BookingData, previousFields: BookingData = {}): BookingData => ({
  ...restoreFieldValues(newFields, previousFields),
  ...pickKeys(previousFields, ["hadValuesBefore", "valuesOfOtherPatients"]),
});

/** Returns the requests of an interrupted booking if it may resume now. Deletes them in any case. */
export function takeRequestsToResume(KIV: Kiv, id: Id): Record<string, ReservationRequest> | undefined {
  const canResume = KIV.localStorage.take(CAN_RESUME_STORAGE_KEY);
  const savedBooking = KIV.localStorage.take(INTERRUPTED_BOOKING_STORAGE_KEY);
  const isThisPage = savedBooking?.page_route?.route?.endsWith(`/summary/${id}`) ?? false;
  const isRecent = Date.now() - (savedBooking?.clickedAt ?? 0) < RESUME_MAX_AGE_MS;
  return canResume && isThisPage && isRecent ? savedBooking?.data : undefined;
}

/** Ends the booking draft: deletes its texts, closes its website request and saves which slot was booked. */
export function completeBooking(
  KIV: Kiv,
  booking: Pick<AvailabilitiesState, "id" | "bookingData" | "requests" | "searchPatient">,
  resids: Id[],
): void {
  const { id, bookingData } = booking;
  deleteSentForm(KIV, booking);
  deleteAnsweredWebsiteRequest(KIV, Object.values(booking.requests ?? {})[0]);
  KIV.localStorage.set(LAST_BOOKING_STORAGE_KEY, {
    id,
    resids,
    userid: bookingData.userid,
    patientName: getFoundPatientName(KIV, booking),
  });
  // Keeps the draft if staff have begun a request for the same caller while the booking was being sent.
  const hasNextDeferredRequest = KIV.isAdminLoggedIn() && getBookingDraft(KIV, "request") !== undefined;
  if (!findChosenSlotInDraft(KIV, id) || hasNextDeferredRequest) return;
  // Clears the chosen patient, because the next appointment that the user books from the same list is rarely for the
  // same person.
  const { patient, service } = updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: {} });
  deleteBookingDraft(KIV);
  if (KIV.isAdminLoggedIn()) return;
  updateBookingDraft(KIV, { criteria: { patient, service } });
  KIV.localStorage.unset("unsentForms");
}

/** Finds the booked appointments if the user returns to a slot that they have booked themselves. */
export function findLastBooking(KIV: Kiv, id: Id): LastBooking | undefined {
  const lastBooking = KIV.localStorage.get(LAST_BOOKING_STORAGE_KEY);
  return String(lastBooking?.id) === String(id) ? lastBooking : undefined;
}
