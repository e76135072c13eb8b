import { formatAppointmentTime } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { isReservationResourceVisible } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";

/** What the list and the page of an appointment both say about it. */

export const startText = (KIV: Kiv, { start_date, startTime }: ReservationFields): string =>
  formatAppointmentTime(KIV, start_date ?? "", startTime);

export const activityTitle = ({ activity_web_title, activityTitle: title }: ReservationFields): string =>
  activity_web_title || title || "";

export const areaName = ({ webTitle, areaTitle }: ReservationFields): string => webTitle || areaTitle || "";

export const resourceName = (KIV: Kiv, reservation: ReservationFields): string =>
  isReservationResourceVisible(KIV, reservation) ? (reservation.name ?? "") : "";

/** The doctor's picture, or the place's where no doctor is named. */
export function pictureAddress(KIV: Kiv, reservation: ReservationFields): string {
  const [picture, standard] = isReservationResourceVisible(KIV, reservation)
    ? [reservation.resource_face_img_link, "doctor-avatar-default.svg"]
    : [reservation.area_face_img_link, "hospital-avatar-default.svg"];
  return picture || `${KIV.config.getKivImageBaseUrl()}/${standard}`;
}

export function insuranceTitle(KIV: Kiv, { insurance_title, insuranceTitle: title }: ReservationFields): string {
  const name = empty(insurance_title) ? title : insurance_title;
  return KIV.config.isSearchWidgetEnabled("insurances") && !empty(name) ? (name ?? "") : "";
}

/** The later visit in whose place an earlier time is offered. */
export const replacedVisit = ({ replaceable_resid }: ReservationFields, all: ReservationFields[]) =>
  all.find(({ resid }) => String(resid) === String(replaceable_resid));
