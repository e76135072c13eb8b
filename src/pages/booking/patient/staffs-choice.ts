import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { restoreDocuments } from "../../../kit/clinic/upload-document.ts";
import { coverPage } from "../../../shell/cover-page.ts";
import { answeredRequest } from "../../../staff/linked-request.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { type StoreAction, setBookingData } from "../../../visit/store/index.ts";
import { nameOfForm, refilled, saveSummaryBookingData, takeKeptBooking } from "../kept-booking.ts";
import { followRequest, hasAnswers, selectPatient } from "./choose-patient.ts";
import { keepPrescriptionFor, prescribedByStaff } from "./patient-to-book-for.ts";

/** Staff choose among all patients, and each keeps what was written about them. */

/** The first patient whom staff choose for a prescription is the one that it is for, unless they say otherwise. */
const notePrescribedTo =
  (KIV: Kiv, userid: Id | null): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    const prescribedid = prescribedByStaff(KIV, selectedAvailabilities, userid);
    if (prescribedid !== bookingData.prescribedid) dispatch(setBookingData({ ...bookingData, prescribedid }));
  };

export const bookWithPrescription =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    const prescribedid = keepPrescriptionFor(KIV, selectedAvailabilities, bookingData.userid ?? "");
    dispatch(setBookingData({ ...bookingData, prescribedid }));
  };

/** Before staff choose another patient. */
const keepForPatient =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    if (nameOfForm(KIV, bookingData.userid, selectedAvailabilities)) dispatch(saveSummaryBookingData(KIV));
  };

/** What staff have written about the patient whom they have chosen again. */
const recallForPatient =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { id, bookingData, selectedAvailabilities, uploadDocument } = getState();
    const left = takeKeptBooking(KIV, id ?? "", selectedAvailabilities, bookingData.userid ?? null);
    if (!left) return;
    dispatch(setBookingData(refilled(bookingData, left.bookingData)));
    dispatch(restoreDocuments([...left.documents, ...uploadDocument.documents.data]));
  };

/** Nobody books before the answers of the request from the website are there. */
export const takeAnswers =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  (dispatch) => {
    const follow = () => dispatch(followRequest(KIV));
    return answeredRequest(KIV).booking_requestid ? coverPage(KIV, follow) : follow();
  };

/** Nothing leaves the operator without a patient. */
export const selectStaffsPatient =
  (KIV: Kiv, userid: Id | null): StoreAction =>
  (dispatch, getState) => {
    if (String(getState().bookingData.userid ?? "") !== String(userid ?? "")) dispatch(keepForPatient(KIV));
    const written: StoreAction = () => {
      const state = getState();
      // What staff have typed for whom they choose now counts more than what they had written before.
      const isEmpty = !hasAnswers(state) && realEmpty(state.bookingData.insurance_card_number?.data);
      if (isEmpty) dispatch(recallForPatient(KIV));
      dispatch(notePrescribedTo(KIV, userid));
      if (!empty(userid)) void dispatch(takeAnswers(KIV));
    };
    dispatch(selectPatient(KIV, userid, written));
  };
