/*
 * Derives the texts and values that the appointment's page shows about service, place, insurance
 * and preparation. The visibility rules are applied here: what must not be shown comes back as an
 * empty text, or as null for the map, so that components need to test only for that. The address
 * functions and the phone share one check, so they appear and disappear together. The list of
 * information texts at the end drops the entries whose text is empty.
 */
import { countryName } from "../../../core/formats/countries.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  isAddressVisible,
  preparationNotice,
  resourceNotice,
  serviceDescription,
} from "../../../records/reservation-notices.ts";
import { insuranceOf } from "../../../records/reservation-patient.ts";
import { isOnSiteReservation } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { areaName } from "../appointment-texts.ts";

/** What the appointment's page says about place and preparation. Texts that do not apply are empty. */

const firstText = (...texts: (string | null | undefined)[]): string => texts.find((text) => !empty(text)) ?? "";

/**
 * serviceTitle puts this result over the record's own field, so a title that is withheld here is
 * missing from the combined service name too.
 */
export const typologyTitle = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isFromKEZ111() ? "" : (reservation.typologyTitle ?? "");

/** Where it stands alone. */
export const serviceTitle = (KIV: Kiv, reservation: ReservationFields): string =>
  serviceName({ ...reservation, typologyTitle: typologyTitle(KIV, reservation) });

/**
 * PlaceBlock leaves the address off its card whenever this is not empty.
 */
export const siteName = (reservation: ReservationFields): string =>
  isOnSiteReservation(reservation) ? areaName(reservation) : "";

export function areaAddress(KIV: Kiv, reservation: ReservationFields): string {
  const { address, city, region, country } = reservation;
  if (!isAddressVisible(KIV, reservation)) return "";
  // Missing parts leave no stray commas: "Via Roma 1", "Roma", no region and a country shown as
  // "Italy" give "Via Roma 1, Roma, Italy". The country is translated only if there is one.
  return [address, city, region, country && countryName(t(country))].filter((part) => !empty(part)).join(", ");
}

/** What somebody on the way needs, on one line of a phone. */
export const streetAddress = (KIV: Kiv, reservation: ReservationFields): string =>
  isAddressVisible(KIV, reservation)
    ? [reservation.address, reservation.city].filter((part) => !empty(part)).join(", ")
    : "";

/**
 * Goes through firstText so that a missing phone number becomes an empty text instead of null or
 * undefined.
 */
export const areaPhone = (KIV: Kiv, reservation: ReservationFields): string =>
  isAddressVisible(KIV, reservation) ? firstText(reservation.area_phone) : "";

export function mapCentre(KIV: Kiv, { latitude, longitude }: ReservationFields): { lat: number; lng: number } | null {
  const isHidden = KIV.config.isSettingOn("kivPrintPageHideMap");
  // Both coordinates are required, because parsing a missing one would give NaN as a position.
  if (isHidden || empty(latitude) || empty(longitude)) return null;
  // The conversion to text lets the record hold numbers or strings: 45.46 and "45.46" both give
  // 45.46.
  return { lat: Number.parseFloat(String(latitude)), lng: Number.parseFloat(String(longitude)) };
}

/**
 * The title is filled even if the block is not allowed, so callers have to look at the text to
 * know whether there is anything to show.
 */
export const preparationText = (KIV: Kiv, reservation: ReservationFields): { title: string; text: string } => ({
  title: t("Kiv Appointment Service Requirements"),
  text: isBlockAllowed(KIV, "reservation_preparation_button") ? preparationNotice(KIV, reservation) : "",
});

/**
 * Returns the id as text, so 12 becomes "12". It is empty where the insurance search is switched
 * off, even if the appointment has an insurance.
 */
export function insuranceId(KIV: Kiv, reservation: ReservationFields): string {
  if (KIV.isFromKEZ111() || !KIV.config.isSearchWidgetEnabled("insurances")) return "";
  const id = insuranceOf(KIV, reservation);
  return empty(id) ? "" : String(id);
}

/** Everything that the patient should know before the visit, each text under its title. */
export const informationTexts = (KIV: Kiv, reservation: ReservationFields): { title: string; text: string }[] =>
  [
    { title: t("Kiv Appointment Service Info"), text: serviceDescription(KIV, reservation) },
    preparationText(KIV, reservation),
    { title: t("Kiv Resource Announcement"), text: resourceNotice(KIV, reservation) },
    {
      title: t("Kiv Insurance Instructions Reservation"),
      text: reservation.insurance_instructions_for_appointment ?? "",
    },
  ].filter(({ text }) => !empty(text));
