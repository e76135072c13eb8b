import { isOffline } from "../../core/device/offline-dialog.ts";
import type { Kiv } from "../../core/kiv.ts";
import { HandledException } from "../../core/requests/answer-check.ts";
import { t } from "../../phrases/translator.ts";
import { withHoldersContacts } from "../../records/holder-contacts.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { type AvailabilitiesState, type StoreAction, setLoader, setRequests } from "../../visit/store/index.ts";
import { insertReservation } from "./insert.ts";
import { keepRequests, leaveForProfile, proceedOnReturn } from "./kept-booking.ts";
import { bookingOutcome } from "./outcome.ts";
import { getPatientRecord } from "./requests.ts";
import { buildRequests } from "./reservation-request.ts";
import { isCardMissing, isSummaryOpen } from "./rules.ts";
import { advance } from "./steps.ts";
import { validateBookingData } from "./validation.ts";

/** The page of the profile where the patient has to add something first; "" when nothing is missing. */
async function profileDetour(KIV: Kiv, { bookingData }: AvailabilitiesState): Promise<string> {
  const isChecked = KIV.config.isSettingOn("forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven");
  if (!isChecked || KIV.isOneTimeUser() || KIV.isAdminLoggedIn()) return "";
  const userid = bookingData.userid ?? "";
  if (String(userid) === String(KIV.getLoggedUserId())) {
    return KIV.getProfileFieldToUpdate().length > 0 ? "profile/complete" : "";
  }
  const relative = await getPatientRecord(KIV, userid);
  if (!relative) throw new Error("The patient's record cannot be read");
  const missing = KIV.getProfileFieldToUpdate(withHoldersContacts(KIV.getLoggedUserData(), relative));
  return missing.length > 0 ? `profile/complete/${pathSegment(userid)}` : "";
}

const goToPaymentMethodProfile =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    proceedOnReturn(KIV);
    dispatch(leaveForProfile(KIV, "profile/payment_method"));
  };

/** What the book button does: checks the form, leads through the profile where that is needed, and books. */
export const book =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    if (!dispatch(advance("book"))) return;
    const stop = () => {
      dispatch(advance("stop"));
      dispatch(setLoader(false));
    };
    if (
      !dispatch(validateBookingData(KIV)) ||
      empty(getState().bookingData.userid) ||
      isOffline(KIV, t("Kiv Booking Not Made"))
    )
      return stop();

    dispatch(setLoader(true));
    const state = getState();
    const requests = buildRequests(KIV, state);
    const outcome = bookingOutcome(KIV, state);
    try {
      const profile = await profileDetour(KIV, state);
      // Whoever has left the summary meanwhile has also left the wish to book, and must not rely on it.
      if (!isSummaryOpen(KIV, getState())) {
        outcome.tell({ type: "warning", msg: t("Kiv Booking Left") });
        return stop();
      }
      if (profile || isCardMissing(KIV, state)) {
        keepRequests(KIV, requests);
        dispatch(advance("leave"));
        dispatch(profile ? leaveForProfile(KIV, profile) : goToPaymentMethodProfile(KIV));
        return;
      }
    } catch (error) {
      KIV.log(error);
      // An ended session has led to the sign-in page already.
      if (KIV.isLoggedIn() && !(error instanceof HandledException))
        outcome.tell({ type: "danger", msg: t("Service Not Reachable") });
      return stop();
    }
    dispatch(setRequests(requests));
    if (dispatch(advance("send"))) await dispatch(insertReservation(KIV));
  };
