import type { Kiv } from "../../../core/kiv.ts";
import { type CheckinCodeInfo, type CheckinConfiguration, getCheckinCodeInfo } from "../../../records/checkin-code.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStartDate,
  isOnSiteReservation,
  isPatientExpected,
  isReservationBeforeToday,
} from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { ReservationsState } from "../store.ts";

export interface CheckinDisplay {
  /** The code, or where to go for a patient who has checked in. */
  showsCode: boolean;
  showsButton: boolean;
  /** There will be a code once the appointment is paid. */
  payBefore: boolean;
  code: CheckinCodeInfo;
}

export const checkinConfiguration = (
  KIV: Kiv,
  { resid }: ReservationFields,
  configurations: ReservationsState["checkinConfigs"],
): CheckinConfiguration => configurations[KIV.getDBNameById(resid ?? "")] ?? {};

/** Not where there is nothing to arrive at any more, or the patient is there already without having been told more. */
const isOpenForCheckin = (KIV: Kiv, reservation: ReservationFields): boolean =>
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
  const configuration = checkinConfiguration(KIV, reservation, configurations);
  const code = getCheckinCodeInfo(KIV, reservation, configuration);
  const nothing = { showsCode: false, showsButton: false, payBefore: false, code };
  if ((!code.visibility && !code.payBefore) || !isOpenForCheckin(KIV, reservation)) return nothing;

  const may = (action: "view" | "submit") =>
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "checkin", action);
  const isCheckedIn = !empty(reservation.checkin_info);
  const isButtonOn = KIV.isFromKEZ111()
    ? isBlockAllowed(KIV, "checkin_button")
    : isMobileApp() && !empty(configuration.showCheckinButtonInApp);
  const showsCode = isCheckedIn || (!empty(configuration.showCheckinCodeInAppointmentDetailPage) && may("view"));
  const showsButton = !isCheckedIn && KIV.config.isMobile() && isButtonOn && may("submit");
  return { showsCode, showsButton, payBefore: !code.visibility && (showsCode || showsButton), code };
}

export type CheckinMoment = "open" | "tooEarly" | "tooLate";

/** Whether a patient can check in now; without a limit the window is open on that side. */
export function checkinMoment(
  KIV: Kiv,
  reservation: ReservationFields,
  { checkinMaxMinutesBeforeAppointment, checkinMaxAdvanceTime }: CheckinConfiguration,
): CheckinMoment {
  const minutesLeft = (getReservationStartDate(KIV, reservation).getTime() - Date.now()) / 60_000;
  if (minutesLeft > wholeNumber(checkinMaxMinutesBeforeAppointment)) return "tooEarly";
  return -minutesLeft > wholeNumber(checkinMaxAdvanceTime) ? "tooLate" : "open";
}
