import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { setSelectedUser } from "../../kit/clinic/patient-search.ts";
import { restoreDocuments } from "../../kit/clinic/upload-document.ts";
import { kitView } from "../../kit/kit-view.tsx";
import { loadWhenIdle } from "../../kit/late-part.ts";
import { t } from "../../phrases/translator.ts";
import { setAvailabilitySelected, setPolicyUserId } from "../../records/policies-state.ts";
import { lookUpOwner } from "../../records/user-requests.ts";
import { history } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import { leaveLatestRequest } from "../../visit/deferred/latest-request.ts";
import { withLastInsurance } from "../../visit/payer.ts";
import type { Availability } from "../../visit/slot.ts";
import {
  type AvailabilitiesStore,
  changeInsertRetry,
  handOffToLogin,
  hasSearchFailed,
  loadAvailabilitiesSearch,
  rememberTime,
  type SearchCriteria,
  searchRoute,
  setBookingData,
  setBookingMode,
  setCouponCode,
  setCouponError,
  setLoader,
  setPreviousAvailability,
  setRequests,
  setSelectedAvailabilities,
  setSelectedId,
} from "../../visit/store/index.ts";
import { buildBookingData, withClientIds } from "./booking-data.ts";
import { validateCoupon } from "./coupon/coupon.ts";
import { findSlots, hasPassed } from "./find-slots.ts";
import { staysUnanswered } from "./finding.ts";
import { findOut, hasArrivedSince, insertReservation, untilSettled } from "./insert.ts";
import {
  findSent,
  forgetSent,
  pageOfSent,
  patientOfSent,
  recallBooked,
  refilled,
  type SentBooking,
  takeKeptBooking,
  takeRequestsToSend,
} from "./kept-booking.ts";
import { bookedBeforeAlert } from "./next-page.ts";
import { awaitEarlierBooking } from "./outcome.ts";
import { changePerson, followPrescription, followRequest } from "./patient/choose-patient.ts";
import {
  isForOtherCaller,
  patientPrescribedTo,
  patientToBookFor,
  searchedCaller,
} from "./patient/patient-to-book-for.ts";
import { CHOSEN_PERSON } from "./patient/person-choice.tsx";
import { leaveGoneTime } from "./refusals.ts";
import { getInitialBookingMode, isCardMissing, isPaymentCompulsory, offersCoupon } from "./rules.ts";
import { advance } from "./steps.ts";
import { BookingSummary } from "./summary.tsx";
import { showField } from "./validation.ts";

export interface SummaryOptions {
  /** Slot, or solution of a booking of several appointments. */
  id: Id;
  isMultiple: boolean;
  querystring_obj: SearchCriteria;
}

/**
 * A booking that is on its way in this store comes first: its outcome must not meet another slot's form. Only who was
 * still asked whether to wait for the platform has decided by opening something else.
 */
function untilFree({ dispatch, getState, subscribe }: AvailabilitiesStore): Promise<void> {
  if (getState().retryInsertReservation.showDialog) {
    dispatch(changeInsertRetry({ showDialog: false }));
    dispatch(advance("giveUp"));
  }
  const isFree = () => ["form", "booked", "away"].includes(getState().bookingStep);
  return new Promise((resolve) => {
    if (isFree()) return resolve();
    const stop = subscribe(() => {
      if (!isFree()) return;
      stop();
      resolve();
    });
  });
}

/** What is sent for the caller before goes on in a state of its own, and the next one's form stands at once. */
function leaveToEarlierCaller(KIV: Kiv, id: Id, patient: Id | null): void {
  const app = KIV.AvailabilitiesApp;
  const before = app.store?.getState();
  if (!before || !["checking", "sending", "unknown"].includes(before.bookingStep)) return;
  if (!isForOtherCaller(KIV, before.bookingData.userid, patient)) return;
  rememberTime(KIV, before, id);
  app.store = undefined;
}

/**
 * After a reload in the middle of a booking, in another window, or after another search once the connection broke:
 * whether that appointment exists is known before any other form is shown, or the patient books a second visit.
 */
async function settleSent(KIV: Kiv, store: AvailabilitiesStore, id: Id, sent: SentBooking): Promise<void> {
  const isOther = String(sent.id) !== String(id);
  if (sent.isTold && isOther) return forgetSent(KIV, sent);
  // Another window may only just have sent it, and hears of it by itself.
  if (isOther && !pageOfSent(KIV, sent) && !(await staysUnanswered(KIV, sent))) return;
  if (sent.isMissing && !(await hasArrivedSince(KIV, sent.requests))) return;
  const requests = Object.values(sent.requests);
  store.dispatch(setSelectedId(sent.id));
  store.dispatch(setRequests(sent.requests));
  const booking = pageOfSent(KIV, sent);
  store.dispatch(setBookingData(booking?.bookingData ?? { userid: requests[0]?.userid as Id }));
  store.dispatch(restoreDocuments(booking?.uploadDocument.documents.data ?? []));
  // The requests name the slots that they are for, which this search may not have found.
  store.dispatch(setSelectedAvailabilities(booking?.selectedAvailabilities ?? (requests as unknown as Availability[])));
  store.dispatch(advance("reopen"));
  await store.dispatch(findOut(KIV, undefined, undefined, isOther));
  await untilFree(store);
  if (store.getState().bookingStep === "booked") return;
  store.dispatch(setSelectedId(id));
  store.dispatch(setSelectedAvailabilities([]));
}

/** Fills the form, or goes on with the booking that the clinic's demands have interrupted. */
async function prepareForm(
  KIV: Kiv,
  store: AvailabilitiesStore,
  found: Availability[],
  options: SummaryOptions,
  isShown: () => boolean,
): Promise<void> {
  const { id, isMultiple, querystring_obj } = options;
  const slots = withClientIds(found);
  const patient = await patientToBookFor(KIV, querystring_obj, slots);
  const prescribed = await patientPrescribedTo(KIV, slots, patient);
  if (!isShown()) return;
  const left = takeKeptBooking(KIV, id, slots, patient);
  const requests = takeRequestsToSend(KIV, id);
  const hasFiles = left?.documents.length === left?.files.length;
  const paysLater = left?.bookingMode === "BOOK" && !slots.some(isPaymentCompulsory);
  const mode = paysLater ? "BOOK" : getInitialBookingMode(KIV, isMultiple, slots);
  const booking = { isMultiple, bookingMode: mode, selectedAvailabilities: slots };
  const goesOn = requests && left && hasFiles && !isCardMissing(KIV, booking);
  // Requests that are sent without another question are for the person whom they were made for.
  const userid = goesOn ? (left.bookingData.userid ?? null) : patient;
  const bookingData = refilled(buildBookingData(KIV, userid, slots, isMultiple), left?.bookingData);
  const before = left ? left.bookingData.userid : userid;
  const isOther = String(before ?? "") !== String(userid ?? "");
  store.dispatch(setBookingData({ ...bookingData, userid, ...prescribed }));
  store.dispatch(restoreDocuments(left?.documents ?? []));
  if (isOther) store.dispatch(changePerson(KIV, before));
  await store.dispatch(followRequest(KIV));
  if (!isShown()) return;
  const { selectedUser } = store.getState().searchPatient;
  if (selectedUser && !empty(userid) && String(selectedUser.memberid) !== String(userid)) {
    store.dispatch(setSelectedUser(null));
  }
  store.dispatch(setBookingMode(mode));
  store.dispatch(setPreviousAvailability(null));
  store.dispatch(setCouponError(false));
  store.dispatch(setCouponCode(left?.coupon ?? ""));
  store.dispatch(setSelectedAvailabilities(slots));
  store.dispatch(followPrescription(KIV));
  store.dispatch(setPolicyUserId(userid));
  store.dispatch(setAvailabilitySelected({ ...slots[0] }));
  if (goesOn && store.dispatch(advance("resume"))) {
    store.dispatch(setRequests(requests));
    await store.dispatch(insertReservation(KIV));
    return;
  }
  if (left?.coupon && offersCoupon(KIV, isMultiple, slots)) void store.dispatch(validateCoupon(KIV, left.coupon));
  store.dispatch(setLoader(false));
  // Somebody who was added for this booking is seen to be chosen before the button is pressed.
  if (isOther) requestAnimationFrame(() => showField(CHOSEN_PERSON));
  if (!hasFiles) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Booking Files Again") });
}

/** Going back from the next page leads to the slots then; here, the patient would only be sent on once more. */
function leaveOutOfHistory(KIV: Kiv): void {
  const slots = KIV.getCurrentRoute()?.replace(/\/summary\/[^/]*$/, "");
  if (slots) KIV.navigate(slots, { trigger: false, replace: true }, true);
}

/** Shows the booking summary of a chosen slot. */
export async function showBookingSummary(KIV: Kiv, options: SummaryOptions): Promise<void> {
  const { id, isMultiple, querystring_obj } = options;
  const app = KIV.AvailabilitiesApp;
  const isFromList = app.store !== undefined || Boolean(window.history.state?.isFromList);
  const patient = KIV.isAdminLoggedIn() ? searchedCaller(KIV, querystring_obj) : null;
  leaveLatestRequest(KIV);
  leaveToEarlierCaller(KIV, id, patient);
  if (!app.store) loadAvailabilitiesSearch(KIV, querystring_obj, isMultiple);
  const store = app.store;
  if (!store) return;
  const view = kitView(KIV, <BookingSummary />, store);
  const isShown = () => app.store === store && KIV.mainRegion.currentView === view;
  const step = () => store.getState().bookingStep;
  const leavePassedTime = () => {
    leaveOutOfHistory(KIV);
    store.dispatch(leaveGoneTime(KIV));
  };
  KIV.mainRegion.show(view, async () => {
    const isOver = () => isShown() && step() === "form" && hasPassed(KIV, id);
    // Where the session is over as well, its person reads so once they have signed in.
    if (isOver() && !(await lookUpOwner(KIV))) return false;
    if (isOver()) leavePassedTime();
    return true;
  });
  const wasBooked = step() === "booked";
  awaitEarlierBooking(isShown);
  await untilFree(store);
  await untilSettled(KIV, patient);
  awaitEarlierBooking(() => false);
  if (!isShown()) return;
  // A booking that was still under way leads on to its appointment.
  if (step() === "booked" && (!wasBooked || String(store.getState().id) === String(id))) return;

  const before = store.getState();
  // Whoever comes back by the browser's button may find the list in another week than the slot's.
  const left = !wasBooked && String(before.id) === String(id) ? before.selectedAvailabilities : [];
  store.dispatch(advance("open"));
  store.dispatch(setSelectedAvailabilities([]));
  store.dispatch(setSelectedId(id));
  const found = await findSlots(KIV, store, id);
  const slots = found.length > 0 ? found : [...left];
  if (!isShown()) return;
  store.dispatch(setLoader(true));
  const isOver = hasPassed(KIV, id);
  if (!isOver && !KIV.isLoggedIn()) {
    leaveOutOfHistory(KIV);
    store.dispatch(handOffToLogin(KIV, id, isFromList));
    return;
  }
  for (const sent of findSent(KIV)) {
    if (!isForOtherCaller(KIV, patientOfSent(sent), patient)) await settleSent(KIV, store, id, sent);
    if (!isShown() || step() === "booked") return;
  }
  if (isOver) return leavePassedTime();
  const booked = slots.length === 0 ? recallBooked(KIV, id) : undefined;
  if (booked) {
    const alert = await bookedBeforeAlert(KIV, booked);
    if (!isShown()) return;
    const goOn = () => KIV.goToMyReservations(booked.userid ?? undefined, alert);
    if (isFromList) return history.leadOn(goOn);
    leaveOutOfHistory(KIV);
    goOn();
    return;
  }
  if (slots.length === 0 && hasSearchFailed(store.getState())) {
    showFailedPage(KIV, app.page, KIV.getCurrentRoute() ?? "");
    return;
  }
  if (slots.length === 0) {
    leaveOutOfHistory(KIV);
    const msg = t(KIV.isAdminLoggedIn() ? "Kiv Operator No Availabilities" : "No availabilities");
    KIV.changePage("search", searchRoute(KIV), { alert: { type: "danger", msg }, replace: isFromList });
    return;
  }
  if (withLastInsurance(KIV, querystring_obj) !== querystring_obj) {
    const { opensWithInsurance } = await KIV.retryLoad(() => import("./own-insurance.ts"));
    if (await opensWithInsurance(KIV, store, slots, options, isShown)) return;
  }
  await prepareForm(KIV, store, slots, options, isShown);
  // The page of the booked appointment comes while the patient still reads.
  if (!KIV.isAdminLoggedIn() && !KIV.isKioskKiv()) loadWhenIdle(() => KIV.pageLoader(KIV, "reservations"));
}
