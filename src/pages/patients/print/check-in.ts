import { constants } from "../../../core/constants.ts";
import type { Digits } from "../../../core/envelope.ts";
import { toInstanceClock } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { getCheckinCodeInfo } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getReservationEndDate, isOnSiteReservation, isPatientExpected } from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { myPositionIn } from "../../../utilities/distance.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showCheckinCode: Digits;
    checkinCodeType: Digits;
    /** Where to go on arrival; markup. */
    checkinMsgMobile: string;
    checkinMsgDesktop: string;
  }
}

const RADIUS_KM = 0.25;
/** Never, always, and once paid; the staff's page knows no other rule. */
const MODES = [1, 2];

/** Somebody is still expected, or has just come. */
const isToCome = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPatientExpected(reservation) && getReservationEndDate(KIV, reservation).getTime() > Date.now();

export function checkinValues(KIV: Kiv, reservation: ReservationFields) {
  const { config } = KIV;
  const mode = wholeNumber(config.getInstanceConfig("showCheckinCode"));
  const info = getCheckinCodeInfo(KIV, reservation, {
    showCheckinCode: MODES.includes(mode) ? mode : 0,
    checkinCodeType: config.getInstanceConfig("checkinCodeType"),
    checkinMsgMobile: config.getInstanceConfig("checkinMsgMobile"),
    checkinMsgDesktop: config.getInstanceConfig("checkinMsgDesktop"),
  });
  const isDemo = !empty(KIV.querystring.checkin_demo);
  return {
    showCheckinReservationBanner:
      isDemo || (info.visibility && isOnSiteReservation(reservation) && isToCome(KIV, reservation)),
    forceShowCheckinButton: isDemo,
    checkin_code_displayed: info.checkin_code_displayed,
    checkin_code_displayed_size: info.checkin_code_displayed_size,
    checkinMessage: safeMarkup(info.msg ?? "").__html,
    checkinPicture: info.checkincode_image_url,
    isCheckinPicture: info.type !== constants.CHECKIN_NUMERIC,
    isCheckinBarcode: info.type === constants.CHECKIN_BARCODE,
  };
}

/** The clinic's calendar day, written as appointments have it: midnight in universal time. */
export function clinicDay(KIV: Kiv, moment = new Date()): number {
  const there = toInstanceClock(KIV, moment);
  return Date.UTC(there.getFullYear(), there.getMonth(), there.getDate()) / 1000;
}

/** Whether somebody who stands at the place could be checked in there. */
export const isCheckinDay = (KIV: Kiv, reservation: ReservationFields): boolean =>
  (KIV.config.isMobile() || isMobileApp()) &&
  empty(reservation.checked_in) &&
  !empty(reservation.latitude) &&
  !empty(reservation.longitude) &&
  Number(reservation.start_date_timestamp) === clinicDay(KIV);

export async function isAtPlace(KIV: Kiv, { latitude, longitude }: ReservationFields): Promise<boolean> {
  const position = await KIV.config
    .geolocatorFactory()
    .loadCoordinates()
    .catch(() => undefined);
  const place = { latitude: Number(latitude), longitude: Number(longitude) };
  return position !== undefined && myPositionIn(position.coords, place, RADIUS_KM);
}
