import { notifyIfOffline } from "../../core/device/offline-dialog.ts";
import type { Kiv } from "../../core/kiv.ts";
import { HandledException } from "../../core/requests/response-check.ts";
import { addAccountHolderContacts } from "../../records/account-holder-contacts.ts";
import { type AvailabilitiesState, type StoreThunk, setLoader, setRequests } from "../../scheduling/store/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { createBookingContext } from "./booking-context.ts";
import { applyBookingEvent } from "./booking-steps.ts";
import { insertReservation } from "./insert-reservation.ts";
import { fetchPatientRecord } from "./requests.ts";
import { buildReservationRequests } from "./reservation-request.ts";
import { isPaymentCardMissing, isSummaryShown } from "./rules.ts";
import {
  allowResumeOnReturn,
  openProfileFromBooking,
  replacePhoneCallFormsWithSentForm,
  saveRequestsToResume,
} from "./saved-booking.ts";
import { validateBookingData } from "./validation.ts";

/**
 * Returns the route of the profile page where the patient has to complete something before booking. Returns "" if
 * nothing is missing, or if the clinic's settings or the kind of user require no check.
 */
async function getRequiredProfileRoute(KIV: Kiv, { bookingData }: AvailabilitiesState): Promise<string> {
  const isChecked = KIV.config.isSettingOn("forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven");
  if (!isChecked || KIV.isOneTimeUser() || KIV.isAdminLoggedIn()) return "";
  const userid = bookingData.userid ?? "";
  if (String(userid) === String(KIV.getLoggedUserId())) {
    return KIV.getProfileFieldToUpdate().length > 0 ? "profile/complete" : "";
  }
  const familyMember = await fetchPatientRecord(KIV, userid);
  if (!familyMember) throw new Error("The patient's record cannot be read");
  const missingFields = KIV.getProfileFieldToUpdate(addAccountHolderContacts(KIV.getLoggedUserData(), familyMember));
  return missingFields.length > 0 ? `profile/complete/${encodePathSegment(userid)}` : "";
}

const goToPaymentMethodProfile =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    allowResumeOnReturn(KIV);
    dispatch(openProfileFromBooking(KIV, "profile/payment_method"));
  };

/** Books the chosen slots. Checks the form first, and opens the profile if data are missing there. */
export const book =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (!dispatch(applyBookingEvent("book"))) return;
    const cancel = () => {
      dispatch(applyBookingEvent("stop"));
      dispatch(setLoader(false));
    };
    if (
      !dispatch(validateBookingData(KIV)) ||
      empty(getState().bookingData.userid) ||
      notifyIfOffline(KIV, t("Kiv Booking Not Made"))
    )
      return cancel();

    dispatch(setLoader(true));
    const state = getState();
    const requests = buildReservationRequests(KIV, state);
    const requestContext = createBookingContext(KIV, state);
    try {
      const profileRoute = await getRequiredProfileRoute(KIV, state);
      // Cancels the booking and notifies the user, because the user has left the summary during the check of the
      // profile.
      if (!isSummaryShown(KIV, getState())) {
        requestContext.notify({ type: "warning", msg: t("Kiv Booking Left") });
        return cancel();
      }
      if (profileRoute || isPaymentCardMissing(KIV, state)) {
        saveRequestsToResume(KIV, requests);
        dispatch(applyBookingEvent("leave"));
        dispatch(profileRoute ? openProfileFromBooking(KIV, profileRoute) : goToPaymentMethodProfile(KIV));
        return;
      }
    } catch (error) {
      KIV.log(error);
      // Shows no error if the session has expired, because the sign-in page is open already, or if the user has already
      // seen the platform's error message.
      if (KIV.isLoggedIn() && !(error instanceof HandledException))
        requestContext.notify({ type: "danger", msg: t("Service Not Reachable") });
      return cancel();
    }
    dispatch(setRequests(requests));
    if (!dispatch(applyBookingEvent("send"))) return;
    dispatch(replacePhoneCallFormsWithSentForm(KIV));
    await dispatch(insertReservation(KIV));
  };
