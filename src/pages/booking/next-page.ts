import { toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id } from "../../core/platform-data.ts";
import { getDeadlineTextValues, getPortalPaymentDeadlineText } from "../../records/payment-deadline.ts";
import { isPayButtonVisible } from "../../records/reservation-payment.ts";
import { fetchUncachedReservation } from "../../records/reservation-requests.ts";
import { isReservationApproved, isReservationToApprove } from "../../records/reservation-status.ts";
import { fetchBookingPaymentStatus } from "../../scheduling/booking-payment-status.ts";
import type { AvailabilitiesState, BookingMode } from "../../scheduling/store/index.ts";
import { isExternalPayment } from "../../services/instance.ts";
import { startPaymentFlow } from "../../services/payment-flow.ts";
import { t } from "../../translations/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { sleep } from "../../utilities/promises.ts";
import { escapeHtml } from "../../utilities/text.ts";
import type { BookedReservation, InsertResponse } from "./requests.ts";
import { isPaymentCompulsory } from "./rules.ts";
import type { LastBooking } from "./saved-booking.ts";

/**
 * Creates the alert for an appointment that still has to be paid online. Staff see this alert too, so that they can
 * tell the patient.
 */
export const createUnpaidAlert = (KIV: Kiv, deadline: string | undefined): AlertOptions => ({
  type: "warning",
  msg: deadline
    ? t("Payment Time Advance", getDeadlineTextValues(KIV, deadline))
    : `${t("Payment Time Left")} ${getPortalPaymentDeadlineText(KIV)}`.trim(),
});

/** Creates the alert for a booking of several appointments, of which `count` have to be paid. */
export const createSeveralUnpaidAlert = (deadline: string | undefined, count?: number): AlertOptions => ({
  type: "warning",
  msg: t(deadline ? "Kiv Pay Pending Appointment" : "Kiv Pay Pending Appointment: kept", [count, deadline]),
});

/**
 * Creates the alert for a user who returns to a slot that they have booked. A prepayment may still be due. Returns
 * undefined if the booking was cancelled.
 */
export async function createLastBookingAlert(
  KIV: Kiv,
  { resids, patientName }: LastBooking,
): Promise<AlertOptions | undefined> {
  const statusAlert = await createPaymentStatusAlert(KIV, resids);
  // Names the patient, because staff may serve another one while the alert is still shown.
  return statusAlert && patientName
    ? { ...statusAlert, msg: `${escapeHtml(patientName)}: ${statusAlert.msg}` }
    : statusAlert;
}

async function createPaymentStatusAlert(KIV: Kiv, ids: Id[]): Promise<AlertOptions | undefined> {
  const { payment, deadline, needsClinicApproval } = await fetchBookingPaymentStatus(KIV, ids);
  if (payment === "cancelled") return undefined;
  if (payment === "begun") return { type: "warning", msg: t("Kiv Booking Payment Begun") };
  if (needsClinicApproval) return { type: "warning", msg: t("Kiv Booking Found Unconfirmed") };
  if (payment !== "unpaid") {
    return { type: "success", msg: t(ids.length > 1 ? "Kiv Bookings Found" : "Kiv Booking Found") };
  }
  return ids.length === 1 ? createUnpaidAlert(KIV, deadline) : createSeveralUnpaidAlert(deadline);
}

const getChosenUserid = ({ bookingData: { userid } }: AvailabilitiesState): Id | undefined =>
  userid && !empty(userid) ? userid : undefined;

/**
 * Returns the next step after a booking: "pay" for the payment page, "wait" until the clinic's own system has imported
 * the appointment, or "show" for the appointment's page.
 */
export function getNextPage(
  mode: BookingMode | null,
  reservation: BookedReservation,
  sincro_on: unknown,
): "pay" | "wait" | "show" {
  const sincroStatus = toInteger(sincro_on);
  const paysNow = mode === "PAY" && toCents(reservation.online_activityPrice) > 0;
  const mustPrepay = isPaymentCompulsory({ payment_required: reservation.payment_required ?? undefined });
  if (sincroStatus > 0) return "wait";
  if (paysNow && isReservationApproved(reservation) && sincroStatus <= 0) return "pay";
  if (paysNow && isReservationToApprove(reservation)) {
    if (mustPrepay && sincroStatus === 0) return "pay";
    if (sincroStatus === -1) return "wait";
  }
  return "show";
}

export const createPaymentPageAlert = (KIV: Kiv, reservation: BookedReservation): AlertOptions =>
  isReservationToApprove(reservation)
    ? createUnpaidAlert(KIV, undefined)
    : { type: "success", msg: t("Pay Confirmed Waiting") };

/** Opens the payment page. In the phone app, payment methods with a website of their own open in the system browser. */
export function goToReservationPayment(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  alert: AlertOptions,
  [slot] = booking.selectedAvailabilities,
): void {
  KIV.localStorage.set("from_summary_reservation", 1);
  const userid = getChosenUserid(booking);
  const route = `pay/${encodePathSegment(reservation.id)}${userid ? `/userid/${encodePathSegment(userid)}` : ""}`;
  const isExternal = isMobileApp() && isExternalPayment(KIV, slot?.payment_method ?? "", true);
  if (isExternal) KIV.localStorage.set("paymentAnchor", 1);
  const { PAYMENT_RESERVATION } = KIV.constants;
  startPaymentFlow(KIV, reservation.id ?? "", userid, PAYMENT_RESERVATION, route, alert, isExternal);
}

/** Opens the page of the new appointment. A kiosk shows its own last page instead. */
export function finishBooking(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  { additional_return }: InsertResponse,
  alert: AlertOptions,
): void {
  KIV.localStorage.set("last_reservation_added", reservation);
  KIV.localStorage.set("last_reservation_added_checkin_configs", additional_return?.checkin);
  KIV.localStorage.set("last_reservation_added_kiv_configurations", additional_return?.kiv_configurations);
  KIV.localStorage.set("from_summary_reservation", 1);
  if (KIV.isKioskKiv()) KIV.trigger("availabilities:kiosk");
  else KIV.goToPrintReservation(reservation.id ?? "", getChosenUserid(booking), alert);
}

export function finishMultipleBooking(KIV: Kiv, booking: AvailabilitiesState, alert: AlertOptions): void {
  KIV.localStorage.set("from_summary_reservation", 1);
  if (KIV.isKioskKiv()) KIV.trigger("availabilities:kiosk");
  else KIV.goToMyReservations(getChosenUserid(booking), alert);
}

const IMPORT_CHECK_INTERVAL_MS = 2000;
const MAX_IMPORT_CHECKS = 8;

/**
 * If the patient wants to pay online, waits until the clinic's own system has imported the appointment, which can only
 * be paid after that. If this takes too long, the appointment's page opens, where the patient can pay later.
 */
export async function startSincroPayment(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  response: InsertResponse,
  alert: AlertOptions,
  requestContext: RequestContext,
): Promise<void> {
  const wantsToPay = booking.bookingMode === "PAY" && toCents(reservation.online_activityPrice) > 0;
  for (let checksLeft = wantsToPay ? MAX_IMPORT_CHECKS : 0; checksLeft > 0; checksLeft -= 1) {
    await sleep(IMPORT_CHECK_INTERVAL_MS);
    const current = (await fetchUncachedReservation(KIV, reservation.id ?? ""))?.return;
    if (!requestContext.isStillOnPage()) break;
    if (!empty(current?.legacyid) && current && isPayButtonVisible(KIV, current)) {
      const payableReservation = { ...reservation, ...current, id: reservation.id };
      goToReservationPayment(KIV, booking, payableReservation, createPaymentPageAlert(KIV, payableReservation));
      return;
    }
  }
  const payLaterAlert: AlertOptions = { type: "warning", msg: t("Kiv Booking Payment Later") };
  const finalAlert = wantsToPay ? payLaterAlert : alert;
  if (requestContext.isStillOnPage()) finishBooking(KIV, booking, reservation, response, finalAlert);
  else requestContext.notify(finalAlert);
}
