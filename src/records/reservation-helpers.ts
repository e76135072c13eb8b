import { constants } from "../core/constants.ts";
import type { Flag, Id } from "../core/envelope.ts";
import { isFree } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { paymentMethod } from "../services/payment-methods.ts";
import { empty } from "../utilities/emptiness.ts";
import { objectToQueryString } from "../utilities/query.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { type ReservationFields, wholeNumber } from "./reservation-fields.ts";
import {
  isPaymentCompulsory,
  isReservationApprovedByLegacy,
  isReservationCancelled,
  isReservationStartPast,
} from "./reservation-status.ts";
import { secondSurname } from "./user-fields.ts";

/** What a clinic's own booking page lets the patients do whom it signs in to the app. */
type EmbeddedBlock =
  | "book_again_button"
  | "reservation_preparation_button"
  | "upload_documents"
  | "confirm_button"
  | "cancel_button"
  | "reschedule_button"
  | "checkin_button"
  | "pay_button"
  | "start_video_button"
  | "custom_button"
  | "download_invoice_button"
  | "custom_button2";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kez111Buttons: { book_again_button?: Flag; print_reservation?: { [Block in EmbeddedBlock]?: Flag } };
    kivHideBookAgainButton: Flag;
    enablePayByLink: Flag;
    reservationCustomButton2: { enabled?: Flag; url?: string };
  }
}

/** A button of the clinic's own on an appointment, which opens for example its invoice. */
export type CustomButton = "reservationCustomButton" | "reservationCustomButton2";

const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, FIELD_VISIBLE, FIELD_COMPULSORY } = constants;

/** Some clinics take a payment only once their own system has the appointment (`payment_with_sincro`). */
function isPaymentDue(reservation: ReservationFields): boolean {
  const state = wholeNumber(reservation.is_pending);
  const required = wholeNumber(reservation.payment_required);
  const waitsForClinic = wholeNumber(reservation.payment_with_sincro) === 1;
  if ((state === RES_APPROVED || state === RES_USER_CONFIRMED) && required >= FIELD_VISIBLE) return true;
  if (required !== FIELD_COMPULSORY || isReservationCancelled(reservation)) return false;
  return waitsForClinic ? isReservationApprovedByLegacy(reservation) : state === RES_TO_APPROVE;
}

export function isPaymentOpen({ payment_status }: ReservationFields): boolean {
  return empty(payment_status);
}

/** The clinic's menu can hide every list of a patient's own appointments. */
export const hasAppointmentList = (KIV: Kiv): boolean =>
  ["myReservations", "cancelReservations"].some((entry) => KIV.TM.isMenuPageVisibileForUserRole(entry));

/** Whether the appointment's page may show a block; only a clinic's own booking page holds any back. */
export const isBlockAllowed = (KIV: Kiv, block: EmbeddedBlock): boolean =>
  !KIV.isFromKEZ111() || !empty(KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation?.[block]);

/** Whether the patient can pay the appointment in the app now. */
export function isPayButtonVisible(KIV: Kiv, reservation: ReservationFields): boolean {
  const { config } = KIV;
  const showsPrice = !empty(config.getInstanceConfig("price")) && empty(reservation.insurance_isHiddenPrice);
  return (
    // Where prices are hidden, what must be paid in advance would be lost without it.
    (showsPrice || isPaymentCompulsory(reservation)) &&
    isBlockAllowed(KIV, "pay_button") &&
    wholeNumber(reservation.insurance_payment_disabled) !== 1 &&
    (KIV.getLoggedUser().isUserCertified() || config.isExternalUserAllowed(KIV, "payments", "online")) &&
    !isReservationStartPast(KIV, reservation) &&
    !isFree(reservation.activityPrice) &&
    paymentMethod(reservation.payment_method) !== undefined &&
    isPaymentDue(reservation) &&
    isPaymentOpen(reservation)
  );
}

/** Whether the patient must know that what was paid by a link does not come back. */
export const showNonRefundableInfo = (KIV: Kiv, { is_refundable, payment_method }: ReservationFields): boolean =>
  is_refundable === false &&
  paymentMethod(payment_method)?.isPaidByLink === true &&
  !empty(KIV.config.getInstanceConfig("enablePayByLink"));

export const isBookAgainHidden = (KIV: Kiv): boolean =>
  !empty(KIV.config.getInstanceConfig("kivHideBookAgainButton")) || !KIV.TM.isMenuPageVisibileForUserRole("search");

export const isPortalFamilySelectorVisible = (KIV: Kiv): boolean =>
  KIV.config.isPortalInstance() && !empty(KIV.getLoggedUserDataField("parents")) && !KIV.isFromKEZ111();

/** A portal knows its patients by ids of its own. */
export const patientOf = (KIV: Kiv, { memberid, portal_memberid }: ReservationFields) =>
  !empty(portal_memberid) && KIV.config.isPortalInstance() ? portal_memberid : memberid;

export function getPatientCompleteName(reservation: ReservationFields): string {
  const { social_name, fname, lname, lname2, lname_2 } = reservation;
  const second = secondSurname({ lname2: lname2 ?? "", lname_2: lname_2 ?? "" });
  return `${(empty(social_name) ? fname : social_name) ?? ""} ${lname ?? ""} ${second}`;
}

/** The patient's name for whoever looks after more than one person: staff, and a family. */
export const patientInQuestion = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isAdminLoggedIn() || !(KIV.isFromKEZ111() || empty(KIV.getLoggedUserData()?.parents))
    ? getPatientCompleteName(reservation).trim()
    : "";

/** Staff go on to another patient while the message still stands there, so that theirs says whose appointment it was. */
export function namingPatient(KIV: Kiv, reservation: ReservationFields, msg = ""): string {
  const name = KIV.isAdminLoggedIn() && escapeMarkup(getPatientCompleteName(reservation).trim());
  return name && msg ? `${name}: ${msg}` : msg;
}

/** Rejects when no token can be had. */
export function getCustomButtonToken(
  KIV: Kiv,
  button: CustomButton,
  resid: Id,
  background = false,
): Promise<AccessToken> {
  const reason =
    button === "reservationCustomButton" ? constants.GET_TOKEN_GET_INVOICE : constants.GET_RESERVATION_CUSTOM_DOCUMENT;
  return TokenService(KIV, constants.GET_TOKEN_ENTITY_RESERVATION, resid, reason, false, background);
}

function customButtonAddress(KIV: Kiv, button: CustomButton): string {
  const setting = KIV.config.getInstanceConfig(button) as { url?: string } | undefined;
  if (button === "reservationCustomButton" && KIV.config.isOldCustomButton(KIV)) {
    return String(setting ?? "").split(constants.DESCRIPTION_SEPARATOR)[1] ?? "";
  }
  return setting?.url ?? "";
}

/** The address that the button opens; empty when the clinic has set none. */
export function buildCustomButtonUrl(KIV: Kiv, button: CustomButton, { token }: Pick<AccessToken, "token">): string {
  const address = customButtonAddress(KIV, button);
  if (!address) return "";
  const query = objectToQueryString({ dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0, token });
  return `${address}&${query}${KIV.isFromKEZ111() ? `&auth_mode=${constants.AUTH_MODE_KEZ111}` : ""}`;
}
