/*
 * Works out what the appointment page needs for check-in: the banner, code and message as template
 * values, and two checks that decide whether a button for checking in by position may appear.
 * Settings and the reservation go through `getCheckinValues` once per rendering. The position
 * checks are kept apart because `canCheckInToday` answers at once from known fields, whereas
 * `isNearLocation` has to wait for the device. Callers run them in that order, so a device is
 * asked for its position only when the other conditions hold.
 */
import { constants } from "../../../core/constants.ts";
import { shiftToInstanceTimeZone } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { NumericValue } from "../../../core/platform-data.ts";
import { sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { getCheckinCodeInfo } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getReservationEndDate, isOnSiteReservation, isPatientExpected } from "../../../records/reservation-status.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { myPositionIn } from "../../../utilities/distance.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showCheckinCode: NumericValue;
    checkinCodeType: NumericValue;
    /** HTML that tells patients where to go when they arrive. */
    checkinMsgMobile: string;
    checkinMsgDesktop: string;
  }
}

/**
 * Largest distance from the clinic that still counts as near: 0.25 km, so 250 metres.
 */
const CHECKIN_RADIUS_KM = 0.25;
/** Values of `showCheckinCode` that show the code: 1 always, 2 after the payment. The staff page ignores all others. */
const CHECKIN_CODE_DISPLAY_MODES = [1, 2];

/**
 * The comparison is strict, so an appointment that ends at this very moment is no longer expected.
 */
const isPatientStillExpected = (KIV: Kiv, reservation: ReservationFields): boolean =>
  isPatientExpected(reservation) && getReservationEndDate(KIV, reservation).getTime() > Date.now();

export function getCheckinValues(KIV: Kiv, reservation: ReservationFields) {
  const { config } = KIV;
  // A mode outside the list is passed on as 0. A setting of 2 stays 2, for example, while 3
  // becomes 0.
  const mode = toInteger(config.getInstanceConfig("showCheckinCode"));
  const info = getCheckinCodeInfo(KIV, reservation, {
    showCheckinCode: CHECKIN_CODE_DISPLAY_MODES.includes(mode) ? mode : 0,
    checkinCodeType: config.getInstanceConfig("checkinCodeType"),
    checkinMsgMobile: config.getInstanceConfig("checkinMsgMobile"),
    checkinMsgDesktop: config.getInstanceConfig("checkinMsgDesktop"),
  });
  // With any non-empty `checkin_demo` in the address, the banner shows whatever the settings,
  // place or time of the appointment.
  const isDemo = !empty(KIV.querystring.checkin_demo);
  return {
    showCheckinReservationBanner:
      isDemo || (info.visibility && isOnSiteReservation(reservation) && isPatientStillExpected(KIV, reservation)),
    forceShowCheckinButton: isDemo,
    checkin_code_displayed: info.checkin_code_displayed,
    checkin_code_displayed_size: info.checkin_code_displayed_size,
    checkinMessage: sanitizeHtml(info.msg ?? "").__html,
    checkinPicture: info.checkincode_image_url,
    isCheckinPicture: info.type !== constants.CHECKIN_NUMERIC,
    isCheckinBarcode: info.type === constants.CHECKIN_BARCODE,
  };
}

/** Returns the clinic's current calendar day as the platform writes it: midnight UTC, in Unix seconds. */
export function getClinicDayTimestamp(KIV: Kiv, date = new Date()): number {
  // The shifted date carries the clinic's wall clock in its local getters, so year, month and day
  // must be read with these and not with the UTC ones. If the clinic's clock shows 00:30 on 10
  // March 2024 while it is still 9 March in UTC, the result is 1710028800, midnight UTC of 10
  // March.
  const clinicDate = shiftToInstanceTimeZone(KIV, date);
  return Date.UTC(clinicDate.getFullYear(), clinicDate.getMonth(), clinicDate.getDate()) / 1000;
}

/**
 * Checks whether the appointment is today and can be checked in by GPS. The position itself is checked by
 * `isNearLocation`.
 */
export const canCheckInToday = (KIV: Kiv, reservation: ReservationFields): boolean =>
  (KIV.config.isMobile() || isMobileApp()) &&
  empty(reservation.checked_in) &&
  !empty(reservation.latitude) &&
  !empty(reservation.longitude) &&
  Number(reservation.start_date_timestamp) === getClinicDayTimestamp(KIV);

export async function isNearLocation(KIV: Kiv, { latitude, longitude }: ReservationFields): Promise<boolean> {
  // A refused or failed position request becomes `undefined`, so the method answers false instead
  // of rejecting.
  const position = await KIV.config
    .geolocatorFactory()
    .loadCoordinates()
    .catch(() => undefined);
  const clinicLocation = { latitude: Number(latitude), longitude: Number(longitude) };
  return position !== undefined && myPositionIn(position.coords, clinicLocation, CHECKIN_RADIUS_KM);
}
