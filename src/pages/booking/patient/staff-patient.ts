import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { replaceDocuments } from "../../../kit/clinic/documents-slice.ts";
import { type StoreThunk, setBookingData } from "../../../scheduling/store/index.ts";
import { runWithLoadingMask } from "../../../shell/run-with-loading-mask.ts";
import { getWebsiteRequestOfBooking } from "../../../staff/website-request.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { restoreFormValues, saveSummaryBookingData, takeSavedForm } from "../saved-booking.ts";
import { getOrSavePrescriptionPatientId, savePrescriptionPatientId } from "./initial-patient.ts";
import { fillWebsiteRequestValues, hasFormValuesOrCardNumber, selectPatient } from "./select-patient.ts";

/**
 * This file changes the patient of a booking that staff make. The texts that staff have typed are saved for each
 * patient.
 */

/** Assigns the prescription to the first patient whom staff choose. Staff can change that later. */
const assignPrescriptionToFirstPatient =
  (KIV: Kiv, userid: Id | null): StoreThunk =>
  (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    const prescribedPatientId = getOrSavePrescriptionPatientId(KIV, selectedAvailabilities, userid);
    if (prescribedPatientId !== bookingData.prescribedPatientId)
      dispatch(setBookingData({ ...bookingData, prescribedPatientId }));
  };

export const assignPrescriptionToCurrentPatient =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    const prescribedPatientId = savePrescriptionPatientId(KIV, selectedAvailabilities, bookingData.userid ?? "");
    dispatch(setBookingData({ ...bookingData, prescribedPatientId }));
  };

/** Restores the form if staff choose a patient again. */
const restoreFormOfPatient =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { id, bookingData, selectedAvailabilities, uploadDocument } = getState();
    const savedForm = takeSavedForm(KIV, id ?? "", selectedAvailabilities, bookingData.userid ?? null);
    if (!savedForm) return;
    dispatch(setBookingData(restoreFormValues(bookingData, savedForm.bookingData)));
    dispatch(replaceDocuments([...savedForm.documents, ...uploadDocument.documents.data]));
  };

/** Covers the page until the values of the website request are loaded, so that staff do not book without them. */
export const fillWebsiteRequestValuesWithMask =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  (dispatch) => {
    const fillValues = () => dispatch(fillWebsiteRequestValues(KIV));
    return getWebsiteRequestOfBooking(KIV).booking_requestid ? runWithLoadingMask(KIV, fillValues) : fillValues();
  };

/**
 * Changes the patient of a booking that staff make. Saves the previous patient's form first, because the change clears
 * the form.
 */
export const selectPatientAsStaff =
  (KIV: Kiv, userid: Id | null): StoreThunk =>
  (dispatch, getState) => {
    const { userid: previousUserid } = getState().bookingData;
    if (!empty(previousUserid) && String(previousUserid) !== String(userid)) dispatch(saveSummaryBookingData(KIV));
    const restoreDraft: StoreThunk = () => {
      // Restores the saved form only if the current form is empty, so that new texts are not replaced by older ones.
      if (!hasFormValuesOrCardNumber(getState())) dispatch(restoreFormOfPatient(KIV));
      dispatch(assignPrescriptionToFirstPatient(KIV, userid));
      if (!empty(userid)) void dispatch(fillWebsiteRequestValuesWithMask(KIV));
    };
    dispatch(selectPatient(KIV, userid, restoreDraft));
  };
