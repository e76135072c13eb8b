import type { Kiv } from "../../../core/kiv.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import { type CheckinCodeInfo, type CheckinConfiguration, getCheckinCodeInfo } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isOnSiteReservation,
  isPatientExpected,
  isReservationBeforeToday,
} from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { ReservationsState } from "../store.ts";

export interface CheckinDisplay {
  /**
   * Whether the page shows the check-in code. After the check-in, the page shows where the patient has to go instead.
   */
  isCodeVisible: boolean;
  isButtonVisible: boolean;
  /** Whether the patient has to pay first. The page then says that the code will appear after the payment. */
  payBefore: boolean;
  code: CheckinCodeInfo;
}

export const getCheckinConfiguration = (
  KIV: Kiv,
  { resid }: ReservationFields,
  configurations: ReservationsState["checkinConfigs"],
): CheckinConfiguration => configurations[KIV.getDBNameById(resid ?? "")] ?? {};

/**
 * Returns whether the page can show the check-in: only for an appointment at the clinic that has a check-in code, is
 * today or later, and is not cancelled or completed. After the check-in, returns true only if the patient has received
 * further instructions.
 */
const canShowCheckin = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isOnSiteReservation(reservation) &&
  isPatientExpected(reservation) &&
  !isReservationBeforeToday(KIV, reservation) &&
  !(!empty(reservation.checked_in) && empty(reservation.checkin_info)) &&
  !empty(reservation.checkin_code);

export function getCheckinDisplay(
  KIV: Kiv,
  reservation: ReservationFields,
  configurations: ReservationsState["checkinConfigs"],
): CheckinDisplay {
  const configuration = getCheckinConfiguration(KIV, reservation, configurations);
  const code = getCheckinCodeInfo(KIV, reservation, configuration);
  const hiddenDisplay = { isCodeVisible: false, isButtonVisible: false, payBefore: false, code };
  if ((!code.visibility && !code.payBefore) || !canShowCheckin(KIV, reservation)) return hiddenDisplay;

  const isAllowed = (action: "view" | "submit") =>
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "checkin", action);
  const isCheckedIn = !empty(reservation.checkin_info);
  const isButtonEnabled = KIV.isFromKEZ111()
    ? isPageBlockVisible(KIV, "checkin_button")
    : isMobileApp() && !empty(configuration.showCheckinButtonInApp);
  const isCodeVisible =
    isCheckedIn || (!empty(configuration.showCheckinCodeInAppointmentDetailPage) && isAllowed("view"));
  const isButtonVisible = !isCheckedIn && KIV.config.isMobile() && isButtonEnabled && isAllowed("submit");
  return { isCodeVisible, isButtonVisible, payBefore: !code.visibility && (isCodeVisible || isButtonVisible), code };
}

export type CheckinTiming = "open" | "tooEarly" | "tooLate";

/**
 * Returns "open" if the patient can check in now, otherwise whether it is too early or too late. A limit that the
 * clinic has not set is ignored.
 */
export function getCheckinTiming(
  KIV: Kiv,
  reservation: ReservationFields,
  { checkinMaxMinutesBeforeAppointment, checkinMaxAdvanceTime }: CheckinConfiguration,
): CheckinTiming {
  const minutesLeft = (getReservationStartDate(KIV, reservation).getTime() - Date.now()) / 60_000;
  if (minutesLeft > toInteger(checkinMaxMinutesBeforeAppointment)) return "tooEarly";
  return -minutesLeft > toInteger(checkinMaxAdvanceTime) ? "tooLate" : "open";
}
