/*
 * Turns a reservation and the clinic's settings into the strings and map coordinates that the
 * header, information and location blocks display. The functions share no state and can be called
 * in any order. Rules about what may be shown are applied here, so the blocks mostly just test a
 * result for emptiness. Some functions build on others: the specialty rule also shapes the visible
 * service name, and the preparation entry is reused in the list of information before the
 * appointment.
 */
import { getCountryName } from "../../../core/formats/countries.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getPreparationNotice,
  getServiceDescription,
  isAddressVisible,
  resourceNotice,
} from "../../../records/reservation-notices.ts";
import { getInsuranceId } from "../../../records/reservation-patient.ts";
import { isOnSiteReservation } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { areaName } from "../appointment-texts.ts";

/** Texts of the appointment's page. Texts that do not apply are empty. */

const getFirstNonEmptyText = (...texts: (string | null | undefined)[]): string =>
  texts.find((text) => !empty(text)) ?? "";

/**
 * A missing title becomes an empty string too, so callers can test the result directly and use it
 * as text.
 */
export const typologyTitle = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isFromKEZ111() ? "" : (reservation.typologyTitle ?? "");

/** Returns the service's name with its specialty, for places that show no other text about the service. */
export const getVisibleServiceName = (KIV: Kiv, reservation: ReservationFields): string =>
  getServiceName({ ...reservation, typologyTitle: typologyTitle(KIV, reservation) });

/**
 * The location block also relies on this result: a non-empty name tells it that the header shows
 * the address already.
 */
export const getLocationName = (reservation: ReservationFields): string =>
  isOnSiteReservation(reservation) ? areaName(reservation) : "";

export function areaAddress(KIV: Kiv, reservation: ReservationFields): string {
  const { address, city, region, country } = reservation;
  if (!isAddressVisible(KIV, reservation)) return "";
  // Empty parts drop out before joining, so no stray commas appear. For example, "Main Street 1"
  // and "Springfield" without region and country give "Main Street 1, Springfield". The check on
  // country keeps getCountryName from being called without one.
  return [address, city, region, country && getCountryName(t(country))].filter((part) => !empty(part)).join(", ");
}

/** Returns street and city only, so that the address fits into one line on a phone. */
export const formatStreetAddress = (KIV: Kiv, reservation: ReservationFields): string =>
  isAddressVisible(KIV, reservation)
    ? [reservation.address, reservation.city].filter((part) => !empty(part)).join(", ")
    : "";

/**
 * The phone number follows the visibility of the address: where the address is hidden, this is
 * empty as well.
 */
export const getLocationPhone = (KIV: Kiv, reservation: ReservationFields): string =>
  isAddressVisible(KIV, reservation) ? getFirstNonEmptyText(reservation.area_phone) : "";

export function getMapCoordinates(
  KIV: Kiv,
  { latitude, longitude }: ReservationFields,
): { lat: number; lng: number } | null {
  const isHidden = KIV.config.isSettingOn("kivPrintPageHideMap");
  if (isHidden || empty(latitude) || empty(longitude)) return null;
  // The conversion to a string lets numbers and numeric text take the same path: 45.5 and "45.5"
  // both give 45.5.
  return { lat: Number.parseFloat(String(latitude)), lng: Number.parseFloat(String(longitude)) };
}

/**
 * The title is filled in even when the text is empty. BeforeAppointmentInformation compares titles
 * to avoid showing the preparation twice, so both must come from here.
 */
export const getPreparationTitleAndText = (
  KIV: Kiv,
  reservation: ReservationFields,
): { title: string; text: string } => ({
  title: t("Kiv Appointment Service Requirements"),
  text: isPageBlockVisible(KIV, "reservation_preparation_button") ? getPreparationNotice(KIV, reservation) : "",
});

export function getVisibleInsuranceId(KIV: Kiv, reservation: ReservationFields): string {
  if (KIV.isFromKEZ111() || !KIV.config.isSearchWidgetEnabled("insurances")) return "";
  const id = getInsuranceId(KIV, reservation);
  return empty(id) ? "" : String(id);
}

/**
 * Returns the clinic's information about the service, the preparation, the doctor and the insurance. Leaves out empty
 * texts.
 */
export const getBeforeAppointmentInformation = (
  KIV: Kiv,
  reservation: ReservationFields,
): { title: string; text: string }[] =>
  [
    { title: t("Kiv Appointment Service Info"), text: getServiceDescription(KIV, reservation) },
    getPreparationTitleAndText(KIV, reservation),
    { title: t("Kiv Resource Announcement"), text: resourceNotice(KIV, reservation) },
    {
      title: t("Kiv Insurance Instructions Reservation"),
      text: reservation.insurance_instructions_for_appointment ?? "",
    },
  ].filter(({ text }) => !empty(text));
