import { formatAppointmentDateTime } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { isReservationResourceVisible } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Texts that both the list and the appointment's page show. */

export const formatAppointmentStart = (KIV: Kiv, { start_date, startTime }: ReservationFields): string =>
  formatAppointmentDateTime(KIV, start_date ?? "", startTime);

export const activityTitle = ({ activity_web_title, activityTitle: title }: ReservationFields): string =>
  activity_web_title || title || "";

export const areaName = ({ webTitle, areaTitle }: ReservationFields): string => webTitle || areaTitle || "";

export const resourceName = (KIV: Kiv, reservation: ReservationFields): string =>
  isReservationResourceVisible(KIV, reservation) ? (reservation.name ?? "") : "";

/**
 * Returns the URL of the doctor's picture, or of the location's picture if the doctor is hidden. If there is no
 * picture, returns the URL of a default one.
 */
export function getDoctorOrLocationPictureUrl(KIV: Kiv, reservation: ReservationFields): string {
  const [picture, defaultImage] = isReservationResourceVisible(KIV, reservation)
    ? [reservation.resource_face_img_link, "doctor-avatar-default.svg"]
    : [reservation.area_face_img_link, "hospital-avatar-default.svg"];
  return picture || `${KIV.config.getKivImageBaseUrl()}/${defaultImage}`;
}

export function insuranceTitle(KIV: Kiv, { insurance_title, insuranceTitle: title }: ReservationFields): string {
  const name = empty(insurance_title) ? title : insurance_title;
  return KIV.config.isSearchWidgetEnabled("insurances") && !empty(name) ? (name ?? "") : "";
}

/** Returns the later appointment that an offered slot would replace, or undefined if the list does not contain it. */
export const findReplaceableReservation = (
  { replaceable_resid }: ReservationFields,
  reservations: ReservationFields[],
) => reservations.find(({ resid }) => String(resid) === String(replaceable_resid));
