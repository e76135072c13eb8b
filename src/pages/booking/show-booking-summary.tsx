import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import type { Id } from "../../core/platform-data.ts";
import { appRouter } from "../../framework/index.ts";
import { replaceDocuments } from "../../kit/clinic/documents-slice.ts";
import { setSelectedUser } from "../../kit/clinic/patient-search.ts";
import { createKitView } from "../../kit/create-kit-view.tsx";
import { loadWhenIdle } from "../../kit/lazy-component.ts";
import { setAvailabilitySelected, setPolicyUserId } from "../../records/insurance-cards-state.ts";
import { fetchSignedInUser } from "../../records/user-requests.ts";
import { clearLatestRequestAlert } from "../../scheduling/deferred/latest-request-alert.ts";
import { addLastInsurance } from "../../scheduling/search-insurance.ts";
import type { Availability } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesStore,
  getSearchRoute,
  handOffToLogin,
  hasSearchFailed,
  loadAvailabilitiesSearch,
  type SearchCriteria,
  saveChosenSlotById,
  setBookingData,
  setBookingMode,
  setCouponCode,
  setCouponError,
  setLoader,
  setPreviousAvailability,
  setRequests,
  setSelectedAvailabilities,
  setSelectedId,
  updateBookingRetry,
} from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { setWaitingSummaryCheck } from "./booking-context.ts";
import { addClientAvailabilityIds, buildBookingData } from "./booking-data.ts";
import { leaveUnavailableSlot } from "./booking-errors.ts";
import { applyBookingEvent } from "./booking-steps.ts";
import { isBookingPendingAfterWait } from "./check-booking.ts";
import { validateCoupon } from "./coupon/coupon.ts";
import { findOrFetchChosenSlots, hasSlotPassed } from "./find-slots.ts";
import {
  checkForCreatedAppointments,
  checkPendingBooking,
  insertReservation,
  waitForBookingBeingSent,
} from "./insert-reservation.ts";
import { createLastBookingAlert } from "./next-page.ts";
import { PATIENT_OPTIONS_ELEMENT_ID } from "./patient/family-patient-choice.tsx";
import {
  getInitialPatientId,
  getPrescriptionOwnership,
  getSearchedPatientId,
  isForOtherCaller,
} from "./patient/initial-patient.ts";
import { fillPrescriptionCode, fillWebsiteRequestValues, switchPersonalFields } from "./patient/select-patient.ts";
import {
  deletePendingBooking,
  findSendingPageState,
  getPendingBookings,
  getRequestedPatientId,
  type PendingBooking,
} from "./pending-bookings.ts";
import { canUseCoupon, getInitialBookingMode, isPaymentCardMissing, isPaymentCompulsory } from "./rules.ts";
import { findLastBooking, restoreFormValues, takeRequestsToResume, takeSavedForm } from "./saved-booking.ts";
import { BookingSummary } from "./summary.tsx";
import { scrollToFieldAndFocus } from "./validation.ts";

export interface BookingSummaryOptions {
  /** Id of the slot, or of the solution if several appointments are booked together. */
  id: Id;
  isMultiple: boolean;
  querystring_obj: SearchCriteria;
}

/**
 * Waits until the store has finished its previous booking, because that booking's result must not change another slot's
 * form. If the retry dialog of the previous booking is still shown, closes the dialog and cancels that booking.
 */
function waitForIdleStore({ dispatch, getState, subscribe }: AvailabilitiesStore): Promise<void> {
  if (getState().retryInsertReservation.showDialog) {
    dispatch(updateBookingRetry({ showDialog: false }));
    dispatch(applyBookingEvent("giveUp"));
  }
  const isIdle = () => ["form", "booked", "away"].includes(getState().bookingStep);
  return new Promise((resolve) => {
    if (isIdle()) return resolve();
    const unsubscribe = subscribe(() => {
      if (!isIdle()) return;
      unsubscribe();
      resolve();
    });
  });
}

/** Removes the store if it is still sending the previous caller's booking, so that the next caller gets a new store. */
function detachPreviousBooking(KIV: Kiv, id: Id, patient: Id | null): void {
  const app = KIV.AvailabilitiesApp;
  const previousState = app.store?.getState();
  if (!previousState || !["checking", "sending", "unknown"].includes(previousState.bookingStep)) return;
  if (!isForOtherCaller(KIV, previousState.bookingData.userid, patient)) return;
  saveChosenSlotById(KIV, previousState, id);
  app.store = undefined;
}

/**
 * Checks whether a booking without a response has created an appointment, before another form is shown. Otherwise the
 * patient might book twice after a reload, in another window or after another search.
 */
async function resolvePendingBooking(
  KIV: Kiv,
  store: AvailabilitiesStore,
  id: Id,
  pendingBooking: PendingBooking,
): Promise<void> {
  const isOtherSlot = String(pendingBooking.id) !== String(id);
  if (pendingBooking.isNotified && isOtherSlot) return deletePendingBooking(KIV, pendingBooking);
  // Skips a booking from another window that has a response by now, because that window handles the response.
  if (
    isOtherSlot &&
    !findSendingPageState(KIV, pendingBooking) &&
    !(await isBookingPendingAfterWait(KIV, pendingBooking))
  )
    return;
  if (pendingBooking.isMissing && !(await checkForCreatedAppointments(KIV, pendingBooking.requests))) return;
  const requests = Object.values(pendingBooking.requests);
  store.dispatch(setSelectedId(pendingBooking.id));
  store.dispatch(setRequests(pendingBooking.requests));
  const sentState = findSendingPageState(KIV, pendingBooking);
  store.dispatch(setBookingData(sentState?.bookingData ?? { userid: requests[0]?.userid as Id }));
  store.dispatch(replaceDocuments(sentState?.uploadDocument.documents.data ?? []));
  // After a reload, the slots of the sent booking are lost. Uses its saved requests instead, because this search may
  // not have found those slots.
  store.dispatch(
    setSelectedAvailabilities(sentState?.selectedAvailabilities ?? (requests as unknown as Availability[])),
  );
  store.dispatch(applyBookingEvent("reopen"));
  await store.dispatch(checkPendingBooking(KIV, undefined, undefined, isOtherSlot));
  await waitForIdleStore(store);
  if (store.getState().bookingStep === "booked") return;
  store.dispatch(setSelectedId(id));
  store.dispatch(setSelectedAvailabilities([]));
}

/** Fills in the form, or resumes a booking that had to wait until the profile was complete. */
async function prepareFormOrResume(
  KIV: Kiv,
  store: AvailabilitiesStore,
  foundSlots: Availability[],
  options: BookingSummaryOptions,
  isShown: () => boolean,
): Promise<void> {
  const { id, isMultiple, querystring_obj } = options;
  const slots = addClientAvailabilityIds(foundSlots);
  const patient = await getInitialPatientId(KIV, querystring_obj, slots);
  const prescribed = await getPrescriptionOwnership(KIV, slots, patient);
  if (!isShown()) return;
  const savedForm = takeSavedForm(KIV, id, slots, patient);
  const requests = takeRequestsToResume(KIV, id);
  const hasFiles = savedForm?.documents.length === savedForm?.files.length;
  const paysLater = savedForm?.bookingMode === "BOOK" && !slots.some(isPaymentCompulsory);
  const mode = paysLater ? "BOOK" : getInitialBookingMode(KIV, isMultiple, slots);
  const booking = { isMultiple, bookingMode: mode, selectedAvailabilities: slots };
  const canResume = requests && savedForm && hasFiles && !isPaymentCardMissing(KIV, booking);
  // A booking that resumes automatically keeps the patient who was chosen when the user clicked the book button.
  const userid = canResume ? (savedForm.bookingData.userid ?? null) : patient;
  const bookingData = restoreFormValues(buildBookingData(KIV, userid, slots, isMultiple), savedForm?.bookingData);
  const previousUserid = savedForm ? savedForm.bookingData.userid : userid;
  const isOtherPatient = String(previousUserid ?? "") !== String(userid ?? "");
  store.dispatch(setBookingData({ ...bookingData, userid, ...prescribed }));
  store.dispatch(replaceDocuments(savedForm?.documents ?? []));
  if (isOtherPatient) store.dispatch(switchPersonalFields(KIV, previousUserid));
  await store.dispatch(fillWebsiteRequestValues(KIV));
  if (!isShown()) return;
  const { selectedUser } = store.getState().searchPatient;
  if (selectedUser && !empty(userid) && String(selectedUser.memberid) !== String(userid)) {
    store.dispatch(setSelectedUser(null));
  }
  store.dispatch(setBookingMode(mode));
  store.dispatch(setPreviousAvailability(null));
  store.dispatch(setCouponError(false));
  store.dispatch(setCouponCode(savedForm?.coupon ?? ""));
  store.dispatch(setSelectedAvailabilities(slots));
  store.dispatch(fillPrescriptionCode(KIV));
  store.dispatch(setPolicyUserId(userid));
  store.dispatch(setAvailabilitySelected({ ...slots[0] }));
  if (canResume && store.dispatch(applyBookingEvent("resume"))) {
    store.dispatch(setRequests(requests));
    await store.dispatch(insertReservation(KIV));
    return;
  }
  if (savedForm?.coupon && canUseCoupon(KIV, isMultiple, slots))
    void store.dispatch(validateCoupon(KIV, savedForm.coupon));
  store.dispatch(setLoader(false));
  // Scrolls to the patient if another one is selected now, such as a new family member, so that the user notices the
  // change.
  if (isOtherPatient) requestAnimationFrame(() => scrollToFieldAndFocus(PATIENT_OPTIONS_ELEMENT_ID));
  if (!hasFiles) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Booking Files Again") });
}

/**
 * Replaces the summary in the browser history with the list of slots. Otherwise going back would open the summary,
 * which redirects again.
 */
function replaceSummaryInHistory(KIV: Kiv): void {
  const slotsRoute = KIV.getCurrentRoute()?.replace(/\/summary\/[^/]*$/, "");
  if (slotsRoute) KIV.navigate(slotsRoute, { trigger: false, replace: true }, true);
}

export async function showBookingSummary(KIV: Kiv, options: BookingSummaryOptions): Promise<void> {
  const { id, isMultiple, querystring_obj } = options;
  const app = KIV.AvailabilitiesApp;
  const isFromList = app.store !== undefined || Boolean(window.history.state?.isFromList);
  const patient = KIV.isAdminLoggedIn() ? getSearchedPatientId(KIV, querystring_obj) : null;
  clearLatestRequestAlert(KIV);
  detachPreviousBooking(KIV, id, patient);
  if (!app.store) loadAvailabilitiesSearch(KIV, querystring_obj, isMultiple);
  const store = app.store;
  if (!store) return;
  const view = createKitView(KIV, <BookingSummary />, store);
  const isShown = () => app.store === store && KIV.mainRegion.currentView === view;
  const getStep = () => store.getState().bookingStep;
  const leavePassedSlot = () => {
    replaceSummaryInHistory(KIV);
    store.dispatch(leaveUnavailableSlot(KIV));
  };
  KIV.mainRegion.show(view, async () => {
    const isShownSlotPassed = () => isShown() && getStep() === "form" && hasSlotPassed(KIV, id);
    // If the session has expired too, the sign-in comes first, and the user is told about the passed slot afterwards.
    if (isShownSlotPassed() && !(await fetchSignedInUser(KIV))) return false;
    if (isShownSlotPassed()) leavePassedSlot();
    return true;
  });
  const wasBooked = getStep() === "booked";
  setWaitingSummaryCheck(isShown);
  await waitForIdleStore(store);
  await waitForBookingBeingSent(KIV, patient);
  setWaitingSummaryCheck(() => false);
  if (!isShown()) return;
  // Stops here, because the booking that was still being sent has succeeded and opens its appointment.
  if (getStep() === "booked" && (!wasBooked || String(store.getState().id) === String(id))) return;

  const previousState = store.getState();
  // Keeps the previously chosen slots, in case `findOrFetchChosenSlots` does not find them. After the browser's back
  // button, the list may show another week.
  const previousSlots =
    !wasBooked && String(previousState.id) === String(id) ? previousState.selectedAvailabilities : [];
  store.dispatch(applyBookingEvent("open"));
  store.dispatch(setSelectedAvailabilities([]));
  store.dispatch(setSelectedId(id));
  const foundSlots = await findOrFetchChosenSlots(KIV, store, id);
  const slots = foundSlots.length > 0 ? foundSlots : [...previousSlots];
  if (!isShown()) return;
  store.dispatch(setLoader(true));
  const isPassed = hasSlotPassed(KIV, id);
  if (!isPassed && !KIV.isLoggedIn()) {
    replaceSummaryInHistory(KIV);
    store.dispatch(handOffToLogin(KIV, id, isFromList));
    return;
  }
  for (const pendingBooking of getPendingBookings(KIV)) {
    if (!isForOtherCaller(KIV, getRequestedPatientId(pendingBooking), patient))
      await resolvePendingBooking(KIV, store, id, pendingBooking);
    if (!isShown() || getStep() === "booked") return;
  }
  if (isPassed) return leavePassedSlot();
  const lastBooking = slots.length === 0 ? findLastBooking(KIV, id) : undefined;
  if (lastBooking) {
    const alert = await createLastBookingAlert(KIV, lastBooking);
    if (!isShown()) return;
    const openAppointments = () => KIV.goToMyReservations(lastBooking.userid ?? undefined, alert);
    if (isFromList) return appRouter.runWithRedirects(openAppointments);
    replaceSummaryInHistory(KIV);
    openAppointments();
    return;
  }
  if (slots.length === 0 && hasSearchFailed(store.getState())) {
    showErrorPage(KIV, app.page, KIV.getCurrentRoute() ?? "");
    return;
  }
  if (slots.length === 0) {
    replaceSummaryInHistory(KIV);
    const msg = t(KIV.isAdminLoggedIn() ? "Kiv Operator No Availabilities" : "No availabilities");
    KIV.changePage("search", getSearchRoute(KIV), { alert: { type: "danger", msg }, replace: isFromList });
    return;
  }
  if (addLastInsurance(KIV, querystring_obj) !== querystring_obj) {
    const { reopenWithOwnInsurance } = await KIV.retryLoad(() => import("./own-insurance.ts"));
    if (await reopenWithOwnInsurance(KIV, store, slots, options, isShown)) return;
  }
  await prepareFormOrResume(KIV, store, slots, options, isShown);
  // Loads the code of the appointment page while the patient reads the summary.
  if (!KIV.isAdminLoggedIn() && !KIV.isKioskKiv()) loadWhenIdle(() => KIV.pageLoader(KIV, "reservations"));
}
