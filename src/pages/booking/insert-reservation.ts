import type { Kiv } from "../../core/kiv.ts";
import { trackSentChange, untrackChange } from "../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { savePendingChange } from "../../core/page/pending-change-storage.ts";
import { invalidateData, type RequestContext } from "../../core/page/request-context.ts";
import type { Id } from "../../core/platform-data.ts";
import { checkResponseOrUndefined } from "../../core/requests/unchecked-response.ts";
import { SLOT_TAKEN_EXCEPTIONS } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  incrementBookingRetries,
  type StoreThunk,
  setLoader,
  updateBookingRetry,
} from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { retryUntilDefined, waitAfterLostResponse } from "../../utilities/promises.ts";
import { escapeHtml } from "../../utilities/text.ts";
import { createBookingContext, getBookingSubject } from "./booking-context.ts";
import { handleInsertReservationError, showOtherSlots } from "./booking-errors.ts";
import { applyBookingEvent } from "./booking-steps.ts";
import { handleBookingSuccess, saveCommunicationEmailToProfile } from "./booking-success.ts";
import {
  findBookedAppointments,
  getBookingFoundText,
  getBookingResult,
  isBookingInColleagueCalendar,
  sendWithLock,
  sentBookingChange,
} from "./check-booking.ts";
import { isForOtherCaller } from "./patient/initial-patient.ts";
import {
  deletePendingBooking,
  findSendingPageState,
  getOrCreatePendingBooking,
  isBookingPending,
  savePendingBooking,
} from "./pending-bookings.ts";
import {
  type BookedReservation,
  type InsertResponse,
  postReservation,
  postReservations,
  type ReservationRequest,
} from "./requests.ts";

/**
 * Resolves with the platform's response, or with undefined if there is none. Resolves with "withheld" if another user
 * has signed in since, because the app then discards the response.
 */
function send(
  KIV: Kiv,
  { requests, isMultiple }: AvailabilitiesState,
  requestContext: RequestContext,
): Promise<InsertResponse | undefined | "withheld"> {
  const requestList = Object.values(requests ?? {});
  return new Promise((resolve, reject) => {
    const requestOptions = { requestContext, onResponseDiscarded: () => resolve("withheld") };
    const responsePromise = isMultiple
      ? postReservations(KIV, requestList, requestOptions)
      : postReservation(KIV, requestList[0] ?? {}, requestOptions);
    responsePromise.then(resolve, reject);
  });
}

const ONGOING_BOOKING_KEY = "submittedBooking";

/**
 * Finds a booking that is still being sent, perhaps from a previous search. Ignores the booking of a previous caller,
 * so that staff need not wait for it.
 */
function findBookingBeingSent(KIV: Kiv, patient: Id | null) {
  const ongoingBooking = KIV.localStorage.memory.get(ONGOING_BOOKING_KEY);
  return ongoingBooking && isForOtherCaller(KIV, ongoingBooking.patient, patient) ? undefined : ongoingBooking;
}

export const isBookingBeingSent = (KIV: Kiv, patient: Id | null): boolean =>
  findBookingBeingSent(KIV, patient) !== undefined;

/** Waits until no other booking is being sent. Staff do not wait for the booking of a previous caller. */
export async function waitForBookingBeingSent(KIV: Kiv, patient: Id | null): Promise<void> {
  for (
    let ongoingBooking = findBookingBeingSent(KIV, patient);
    ongoingBooking;
    ongoingBooking = findBookingBeingSent(KIV, patient)
  )
    await ongoingBooking.completion;
}

/** Sends the store's `requests`. Dispatch this only after a booking event that leads to the step `sending`. */
export const insertReservation =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const ownerid = KIV.getLoggedUserId();
    const patient = getState().bookingData.userid ?? null;
    const sending = dispatch(sendBookingAndHandleResponse(KIV));
    const completion = sending
      .catch(() => {})
      .then(() => {
        const { memory } = KIV.localStorage.findUserSection(ownerid) ?? {};
        if (memory?.get(ONGOING_BOOKING_KEY)?.completion === completion) memory.unset(ONGOING_BOOKING_KEY);
      });
    KIV.localStorage.memory.set(ONGOING_BOOKING_KEY, { completion, patient });
    await sending;
  };

/** Saves the booking as a pending change, so that the app can check its result after a restart. */
function savePendingBookingChange(KIV: Kiv, booking: AvailabilitiesState): void {
  const change = { ...getBookingSubject(KIV, booking), kind: sentBookingChange.name, ownerid: KIV.getLoggedUserId() };
  // Replaces the pending change of an earlier booking for this patient, because both have the same subject.
  untrackChange(KIV, change.subject);
  savePendingChange(KIV, {
    ...change,
    data: getOrCreatePendingBooking(KIV, booking),
    state: "sent",
    sentAt: Date.now(),
  });
}

/** Stops tracking a booking whose result is known. */
function untrackPendingBooking(KIV: Kiv, booking: AvailabilitiesState): void {
  deletePendingBooking(KIV, booking);
  untrackChange(KIV, getBookingSubject(KIV, booking).subject);
}

const sendBookingAndHandleResponse =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    // Uses the state from before the request for all later steps, because the user may change the form while the
    // booking is being sent.
    const booking = getState();
    const requestContext = createBookingContext(KIV, booking);
    const ownerid = KIV.getLoggedUserId();
    dispatch(setLoader(true));
    // Checks first whether a previous attempt has succeeded late or in another window.
    if (isBookingPending(KIV, booking) && (await findBookedAppointments(KIV, booking.requests ?? {}))?.length !== 0) {
      dispatch(applyBookingEvent("silence"));
      await dispatch(checkPendingBooking(KIV, undefined, requestContext));
      return;
    }
    savePendingBooking(KIV, booking);
    savePendingBookingChange(KIV, booking);
    const rawResponse = await sendWithLock(booking.requests ?? {}, () => send(KIV, booking, requestContext));
    // Another user has signed in since, and must not learn anything about this booking.
    if (rawResponse === "withheld" || !requestContext.isSameUser()) {
      dispatch(applyBookingEvent("refused"));
      return;
    }
    const hasSignedOut = !KIV.isLoggedIn();
    const response = rawResponse && checkResponseOrUndefined(KIV, rawResponse);

    if (response?.result === "OK") {
      untrackPendingBooking(KIV, booking);
      dispatch(applyBookingEvent("accepted"));
      await dispatch(handleBookingSuccess(KIV, booking, response, requestContext));
    } else if (!KIV.isLoggedIn()) {
      // There is no session any more. If it has expired, the booking is saved and checked again after the next sign-in.
      // A user who has signed out only gets an alert, because the appointment may exist all the same.
      dispatch(applyBookingEvent("refused"));
      if (!rawResponse) requestContext.notify(createUnknownResultAlert());
      else if (!hasSignedOut) savePendingBooking(KIV, booking, { isMissing: true, ownerid });
      else requestContext.notify({ type: "danger", msg: response?.msg ?? t("Kiv Booking Signed Out") });
    } else if (!response || SLOT_TAKEN_EXCEPTIONS.includes(response.exception)) {
      // Checks the list of appointments, because a booking without a usable response may have succeeded. If the slot is
      // taken, this may be the patient's own appointment from a previous request or another window.
      dispatch(applyBookingEvent("silence"));
      await dispatch(checkPendingBooking(KIV, response ?? rawResponse, requestContext));
    } else {
      untrackPendingBooking(KIV, booking);
      const isEmailFaulty = Object.keys(response.return ?? {}).includes("communication_email");
      if (!isEmailFaulty) saveCommunicationEmailToProfile(KIV, booking)?.catch(KIV.log);
      dispatch(handleInsertReservationError(KIV, response, retryInsert(KIV), requestContext));
    }
  };

/** Creates the alert for a user who leaves the page before the result of the booking is known. */
const createUnknownResultAlert = (): AlertOptions => ({
  type: "warning",
  msg: t("Kiv Booking Unknown"),
  ignoreTimeout: true,
});

/** Sends the booking again after the platform was too busy. */
export const retryInsert =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch) => {
    if (!dispatch(applyBookingEvent("retry"))) return;
    dispatch(incrementBookingRetries());
    dispatch(updateBookingRetry({ showDialog: false }));
    await dispatch(insertReservation(KIV));
  };

/** Cancels the booking of a patient who does not want to wait for the busy platform. */
export const cancelRetry =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    dispatch(applyBookingEvent("giveUp"));
    dispatch(updateBookingRetry({ showDialog: false }));
    KIV.goToLastPage();
  };

function createResponseFromAppointments(
  foundAppointments: [string, BookedReservation][],
  areFilesLost: boolean,
  subjectName = "",
): InsertResponse {
  const text = getBookingFoundText(foundAppointments, areFilesLost);
  const msg = subjectName ? `${escapeHtml(subjectName)}: ${text}` : text;
  const reservations = foundAppointments.map(([, reservation]) => [reservation.resid, { ...reservation, msg }]);
  return {
    result: "OK",
    msg,
    ...(areFilesLost && { warnings: msg }),
    resid: foundAppointments[0]?.[1].resid ?? "",
    sincro_on: foundAppointments[0]?.[1].sincro_on ? 1 : 0,
    additional_return: { reservations: Object.fromEntries(reservations) },
    client_return: Object.fromEntries(
      foundAppointments.map(([slotId, reservation]) => [slotId, reservation.resid ?? ""]),
    ),
  };
}

/**
 * Whether a booking without a response has created appointments after all. Returns false if the appointments cannot be
 * fetched.
 */
export const checkForCreatedAppointments = async (
  KIV: Kiv,
  requests: Record<string, ReservationRequest>,
): Promise<boolean> => Boolean((await findBookedAppointments(KIV, requests))?.length);

/**
 * Running checks by subject. A new check aborts the previous one, because both would upload the files and show an
 * alert.
 */
const runningChecks = new Map<string, AbortController>();

/** A booking whose result was checked in the list of appointments, with the data for the next step. */
interface CheckedBooking {
  booking: AvailabilitiesState;
  bookingSubject: ReturnType<typeof getBookingSubject>;
  requestContext: RequestContext;
  refusal: InsertResponse | undefined;
  isSignedIn: () => boolean;
}

/**
 * Tracks a booking whose result is unknown, and shows an alert if the user has left the page. Stops tracking if only a
 * colleague can see the appointment (`isUnseen`), because a new check would not find the appointment either.
 */
const keepBookingPending =
  (
    KIV: Kiv,
    { booking, bookingSubject, requestContext, refusal, isSignedIn }: CheckedBooking,
    isUnseen: boolean,
  ): StoreThunk =>
  (dispatch, getState) => {
    dispatch(setLoader(false));
    const isStillUnknown = () => getState().requests === booking.requests && getState().bookingStep === "unknown";
    if (isUnseen) untrackChange(KIV, bookingSubject.subject);
    // Tracks the booking unless the user's session has ended. In that case the saved change is checked after the next
    // sign-in.
    else if (isSignedIn())
      trackSentChange(KIV, sentBookingChange, {
        ...bookingSubject,
        data: getOrCreatePendingBooking(KIV, booking),
        continueWithResult({ state, currentRecord }) {
          if (isStillUnknown()) void dispatch(checkPendingBooking(KIV, refusal, requestContext));
          // The page shows another booking by now, such as that of the next caller. The result is therefore handled in
          // the background.
          else if (state === "made" && currentRecord) {
            untrackPendingBooking(KIV, booking);
            void dispatch(
              handleBookingSuccess(KIV, booking, createResponseFromAppointments(currentRecord, false), requestContext),
            );
          } else return false;
          return true;
        },
      });
    if (!requestContext.isStillOnPage())
      requestContext.notify(
        isUnseen ? { ...createUnknownResultAlert(), msg: t("Kiv Booking With Colleague") } : createUnknownResultAlert(),
      );
  };

/**
 * Handles the found appointments like the response to a successful booking. `isOtherSlotChosen`: the user has chosen
 * another slot since, so the alert has to name the found appointment.
 */
const continueWithFoundAppointments =
  (
    KIV: Kiv,
    { booking, bookingSubject, requestContext }: CheckedBooking,
    foundAppointments: [string, BookedReservation][],
    isOtherSlotChosen: boolean,
  ): StoreThunk<Promise<void>> =>
  async (dispatch) => {
    const areFilesLost = !findSendingPageState(KIV, booking) && !!getOrCreatePendingBooking(KIV, booking).hasFiles;
    // For staff, the alert names the patient instead.
    const subjectName = isOtherSlotChosen && !KIV.isAdminLoggedIn() ? bookingSubject.subjectName : "";
    untrackPendingBooking(KIV, booking);
    dispatch(applyBookingEvent("found"));
    await dispatch(
      handleBookingSuccess(
        KIV,
        booking,
        createResponseFromAppointments(foundAppointments, areFilesLost, subjectName),
        requestContext,
      ),
    );
  };

const allowBookingAgain =
  (KIV: Kiv, { booking, bookingSubject, requestContext, refusal }: CheckedBooking): StoreThunk =>
  (dispatch) => {
    untrackChange(KIV, bookingSubject.subject);
    savePendingBooking(KIV, booking, { isMissing: true });
    dispatch(applyBookingEvent("missing"));
    dispatch(setLoader(false));
    // Lets the app fetch the appointments again later, because the lost request may still arrive.
    invalidateData(KIV, "appointments");
    // Shows no alert after an exception, because the user has already seen the exception's message.
    if (!refusal) requestContext.notify({ type: "warning", msg: t("Kiv Booking Not Made") });
  };

/**
 * Checks in the list of appointments whether a booking without a response exists. If the list cannot be fetched either,
 * the page offers to check again, but not to book. `isOtherSlotChosen`: the user was about to book another slot.
 */
export const checkPendingBooking =
  (
    KIV: Kiv,
    refusal?: InsertResponse,
    previousContext?: RequestContext,
    isOtherSlotChosen = false,
  ): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { requests, bookingStep } = getState();
    if (bookingStep !== "unknown" || !requests) return;
    // Uses the number of requests, because `isMultiple` in the store may belong to a later search.
    const booking = { ...getState(), isMultiple: Object.keys(requests).length > 1 };
    const requestContext = previousContext ?? createBookingContext(KIV, booking);
    const ownerid = KIV.getLoggedUserId();
    const isSignedIn = () => KIV.getLoggedUserId() === ownerid;
    const isRefused = refusal?.result === "ERROR";
    const bookingSubject = getBookingSubject(KIV, booking);
    savePendingBookingChange(KIV, booking);
    runningChecks.get(bookingSubject.subject)?.abort();
    const abortController = new AbortController();
    runningChecks.set(bookingSubject.subject, abortController);
    // Only fetches appointments while the same user is signed in, because another user's list does not contain this
    // booking.
    const findAppointments = async () => (isSignedIn() ? findBookedAppointments(KIV, requests) : undefined);
    dispatch(setLoader(true));
    let foundAppointments = await retryUntilDefined(findAppointments);
    if (foundAppointments?.length === 0 && !isRefused) {
      await waitAfterLostResponse();
      foundAppointments = await findAppointments();
    }
    if (abortController.signal.aborted || !requestContext.isSameUser()) return;

    const checkedBooking: CheckedBooking = { booking, bookingSubject, requestContext, refusal, isSignedIn };
    const result = getBookingResult(foundAppointments, isRefused, isBookingInColleagueCalendar(KIV, booking));
    if (result === "booked")
      await dispatch(continueWithFoundAppointments(KIV, checkedBooking, foundAppointments ?? [], isOtherSlotChosen));
    else if (result === "missing") dispatch(allowBookingAgain(KIV, checkedBooking));
    else if (result === "refused" && refusal) {
      dispatch(applyBookingEvent("missing"));
      untrackPendingBooking(KIV, booking);
      dispatch(handleInsertReservationError(KIV, refusal, retryInsert(KIV), requestContext));
    } else dispatch(keepBookingPending(KIV, checkedBooking, result === "unseen"));
  };

/**
 * Stops checking a booking that a doctor has made in a colleague's calendar, and returns to the slots. The doctor
 * cannot see whether that appointment exists.
 */
export const leavePendingBooking =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    untrackPendingBooking(KIV, getState());
    // Opens the slots before the event, because the closing page then still saves that the result is unknown.
    dispatch(showOtherSlots(KIV));
    dispatch(applyBookingEvent("leave"));
  };
