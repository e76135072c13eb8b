import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { type ReservationFields, wholeNumber } from "../../../records/reservation-fields.ts";
import { isBlockAllowed } from "../../../records/reservation-helpers.ts";
import { isOnSiteReservation } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { areaName } from "../appointment-texts.ts";

/** What the appointment's page says about place and preparation. Texts that do not apply are empty. */

const firstText = (...texts: (string | null | undefined)[]): string => texts.find((text) => !empty(text)) ?? "";

export const typologyTitle = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isFromKEZ111() ? "" : (reservation.typologyTitle ?? "");

export const siteName = (reservation: ReservationFields): string =>
  isOnSiteReservation(reservation) ? areaName(reservation) : "";

/** Remote visits have no place to go to, and the back office knows its own. */
function isAreaVisible(KIV: Kiv, { isHiddenArea }: ReservationFields): boolean {
  const isRemoteForPatient = !KIV.isAdminLoggedIn() && !empty(isHiddenArea);
  return (
    !empty(KIV.config.getInstanceConfig("alwaysShowAreaDetails")) || !(isRemoteForPatient || KIV.config.isInternalKiv())
  );
}

export function areaAddress(KIV: Kiv, reservation: ReservationFields): string {
  const { address, city, region, country } = reservation;
  if (!isAreaVisible(KIV, reservation)) return "";
  return [address, city, region, country && t(country)].filter((part) => !empty(part)).join(", ");
}

export const areaPhone = (KIV: Kiv, reservation: ReservationFields): string =>
  isAreaVisible(KIV, reservation) ? firstText(reservation.area_phone) : "";

export function mapCentre(KIV: Kiv, { latitude, longitude }: ReservationFields): { lat: number; lng: number } | null {
  const isHidden = !empty(KIV.config.getInstanceConfig("kivPrintPageHideMap"));
  if (isHidden || empty(latitude) || empty(longitude)) return null;
  return { lat: Number.parseFloat(String(latitude)), lng: Number.parseFloat(String(longitude)) };
}

export function serviceDescription(KIV: Kiv, reservation: ReservationFields): string {
  const { operator_notices, description, member_description } = reservation;
  const forOperator = KIV.isAdminLoggedIn() ? operator_notices?.activity?.[0]?.description : "";
  if (forOperator && !empty(forOperator)) return forOperator;
  const portalMode = wholeNumber(KIV.config.getInstanceConfig("portalActivityDescriptionEnabled"));
  if (KIV.config.isPortalInstance() && portalMode === 1) return "";
  return firstText(KIV.config.isPortalInstance() && portalMode === 0 ? member_description : description);
}

function preparation(KIV: Kiv, reservation: ReservationFields): string {
  if (!isBlockAllowed(KIV, "reservation_preparation_button")) return "";
  const notices = KIV.config.isPortalInstance() ? reservation.member_notices : reservation.notices;
  const notice = notices?.reservation?.[0]?.description;
  return firstText(notice, reservation.member_preparation, reservation.preparation);
}

function resourceNotice(KIV: Kiv, { operator_notices, notice }: ReservationFields): string {
  const forOperator = KIV.isAdminLoggedIn() ? operator_notices?.resource?.[0]?.description : "";
  return firstText(forOperator, notice);
}

export function insuranceId(KIV: Kiv, { portal_insuranceid, insuranceid }: ReservationFields): string {
  if (KIV.isFromKEZ111() || !KIV.config.isSearchWidgetEnabled("insurances")) return "";
  const id = KIV.config.isPortalInstance() && !empty(portal_insuranceid) ? portal_insuranceid : insuranceid;
  return empty(id) ? "" : String(id);
}

/** Everything that the patient should know before the visit, each text under its title. */
export const informationTexts = (KIV: Kiv, reservation: ReservationFields): { title: string; text: string }[] =>
  [
    { title: t("Kiv Appointment Service Info"), text: serviceDescription(KIV, reservation) },
    { title: t("Kiv Appointment Service Requirements"), text: preparation(KIV, reservation) },
    { title: t("Kiv Resource Announcement"), text: resourceNotice(KIV, reservation) },
    {
      title: t("Kiv Insurance Instructions Reservation"),
      text: reservation.insurance_instructions_for_appointment ?? "",
    },
  ].filter(({ text }) => !empty(text));
