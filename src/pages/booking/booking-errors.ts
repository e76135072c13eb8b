import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import { updateBookingDraft } from "../../scheduling/booking-draft.ts";
import { SLOT_TAKEN_EXCEPTIONS } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  type BookingFormFieldName,
  bookingFormFieldNames,
  clearFoundSlots,
  findChosenSlotInDraft,
  getSearchRoute,
  type StoreThunk,
  setBookingFieldError,
  setCustomFieldError,
  setLoader,
  setReservationNoteError,
  setSelectedAvailabilities,
  updateBookingRetry,
} from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePlatformQuery } from "../../utilities/query.ts";
import { applyBookingEvent } from "./booking-steps.ts";
import { hasSlotPassed } from "./find-slots.ts";
import type { InsertResponse } from "./requests.ts";
import { isSummaryShown } from "./rules.ts";
import { scrollToFieldAndFocus } from "./validation.ts";

const isBookingFieldName = (name: string): name is BookingFormFieldName =>
  (bookingFormFieldNames as readonly string[]).includes(name);

/**
 * Returns a field that the platform has rejected, with the action that shows its error. Returns undefined if this form
 * does not contain the field.
 */
function findRejectedField({ bookingData, selectedAvailabilities }: AvailabilitiesState, name: string) {
  const slot = selectedAvailabilities[0]?.client_availabilityid ?? "";
  if (name.includes("custom_")) {
    const field = bookingData.customFields?.[slot]?.[name];
    return field && { id: field.id, setError: setCustomFieldError({ id: slot, field: name }) };
  }
  if (name === "summary") {
    const note = bookingData.summary?.[slot];
    return note && { id: note.id, setError: setReservationNoteError(slot) };
  }
  // Leaves out the waiting list, because its checkbox cannot show an error.
  const field = isBookingFieldName(name) && name !== "waiting_list" ? bookingData[name] : undefined;
  return field && { id: field.id, setError: setBookingFieldError(name as BookingFormFieldName) };
}

/** Shows errors at the rejected fields. Returns false if the form contains none of them. */
const showFieldErrors =
  (faultyFields: object): StoreThunk<boolean> =>
  (dispatch, getState) => {
    const fieldErrors = Object.keys(faultyFields).flatMap((name) => findRejectedField(getState(), name) ?? []);
    for (const { setError } of fieldErrors) dispatch(setError);
    const [firstError] = fieldErrors;
    if (firstError) scrollToFieldAndFocus(firstError.id);
    return firstError !== undefined;
  };

/** Delay before the next attempt if the platform is too busy. */
const RETRY_DELAY_MS = 1000;

/**
 * Asks the patient before the first retry. After that, the app retries automatically up to the allowed number of
 * attempts.
 */
const retryOrGiveUp =
  (KIV: Kiv, sendAgain: StoreThunk<unknown>, requestContext: RequestContext): StoreThunk =>
  (dispatch, getState) => {
    const { attempts, maxAttempts } = getState().retryInsertReservation;
    dispatch(applyBookingEvent("crowded"));
    if (attempts === 0) {
      dispatch(updateBookingRetry({ showDialog: true }));
      dispatch(setLoader(false));
    } else if (attempts >= maxAttempts) {
      dispatch(applyBookingEvent("giveUp"));
      dispatch(setLoader(false));
      KIV.goToLastPage({ type: "danger", msg: t("Kiv Reservation Max Retry") });
    } else {
      setTimeout(() => {
        if (isSummaryShown(KIV, getState())) {
          dispatch(sendAgain);
          return;
        }
        dispatch(applyBookingEvent("giveUp"));
        requestContext.notify({ type: "danger", msg: t("Kiv Reservation Max Retry") });
      }, RETRY_DELAY_MS);
    }
  };

/** Returns to the slots of the same search, which are fetched again. */
export const showOtherSlots =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    dispatch(clearFoundSlots(KIV));
    updateBookingDraft(KIV, { chosenSlot: undefined });
    dispatch(setLoader(false));
    KIV.trigger("availabilities:show", encodePlatformQuery(getState().querystring));
    // Clears the chosen slot, so that the browser's forward button does not offer it again.
    dispatch(setSelectedAvailabilities([]));
  };

/**
 * Returns to the list of slots. An alert says whether the slot has passed, is taken, or is still reserved by the user's
 * own previous session.
 */
export const leaveUnavailableSlot =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { id } = getState();
    const { sessionid } = findChosenSlotInDraft(KIV, id) ?? {};
    const isFromPreviousSession = Boolean(sessionid) && sessionid !== KIV.getSessionid();
    const takenKey = isFromPreviousSession ? "Kiv Slot Still Held" : "Kiv Slot Already Taken";
    const msg = t(hasSlotPassed(KIV, id) ? "Kiv Slot Passed" : takenKey);
    KIV.execute("KIV:alert", { type: "warning", msg });
    dispatch(showOtherSlots(KIV));
  };

/** Handles a refused booking: shows an error, retries or opens another page. `retry` sends the same requests again. */
export const handleInsertReservationError =
  (KIV: Kiv, response: InsertResponse, retry: StoreThunk<unknown>, requestContext: RequestContext): StoreThunk =>
  (dispatch, getState) => {
    const { exception = "", msg } = response;
    const state = getState();
    const { enabled, maxAttempts } = state.retryInsertReservation;
    const alert = { type: "danger", msg } as const;
    const showAlertHere = () => {
      dispatch(setLoader(false));
      requestContext.notify(alert);
    };

    // Only shows an alert if the patient has left the summary while the platform was checking the booking.
    if (!isSummaryShown(KIV, state) || !requestContext.isStillOnPage()) {
      dispatch(applyBookingEvent("refused"));
      showAlertHere();
      return;
    }
    if (exception === "VELQUIN_MAX_API_THROUGHPUT_REACHED" && enabled && maxAttempts > 0) {
      dispatch(retryOrGiveUp(KIV, retry, requestContext));
      return;
    }
    dispatch(applyBookingEvent("refused"));
    if (exception === "VELQUIN_VALIDATION_ERROR") {
      const faultyFields = response.return;
      const canShowErrors = !state.isMultiple && !empty(faultyFields) && typeof faultyFields === "object";
      if (canShowErrors && dispatch(showFieldErrors(faultyFields as object))) dispatch(setLoader(false));
      else showAlertHere();
    } else if (exception === "VELQUIN_AGE_LIMIT_VIOLATION") {
      showAlertHere();
    } else if (SLOT_TAKEN_EXCEPTIONS.includes(exception)) {
      dispatch(leaveUnavailableSlot(KIV));
    } else if (exception === "VELQUIN_MAX_RES_BOOKED_ONLINE") {
      KIV.changePage("reservations", null, { alert });
    } else {
      // Opens the search, because another doctor, location or insurance may be possible.
      KIV.changePage("search", getSearchRoute(KIV), { alert });
    }
  };
