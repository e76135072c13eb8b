import type { Id } from "../../core/envelope.ts";
import { toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { inTime, portalDeadlineText } from "../../records/payment-deadline.ts";
import { isPayButtonVisible } from "../../records/reservation-payment.ts";
import { isReservationApproved, isReservationToApprove } from "../../records/reservation-status.ts";
import { isExternalPayment } from "../../services/instance.ts";
import { startPaymentFlow } from "../../services/payment-flow.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { pause } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { lookUpBooked } from "../../visit/prepaid.ts";
import type { AvailabilitiesState, BookingMode } from "../../visit/store/index.ts";
import type { Booked } from "./kept-booking.ts";
import { type BookedReservation, getBookedReservation, type InsertAnswer } from "./requests.ts";
import { isPaymentCompulsory } from "./rules.ts";

/** What is said of an appointment that has to be paid online, and is not. Staff tell the patient. */
export const unpaidAlert = (KIV: Kiv, deadline: string | undefined): AlertOptions => ({
  type: "warning",
  msg: deadline
    ? t("Payment Time Advance", inTime(KIV, deadline))
    : `${t("Payment Time Left")} ${portalDeadlineText(KIV)}`.trim(),
});

/** The same for several, `count` of which have to be paid. */
export const severalUnpaid = (deadline: string | undefined, count?: number): AlertOptions => ({
  type: "warning",
  msg: t(deadline ? "Kiv Pay Pending Appointment" : "Kiv Pay Pending Appointment: kept", [count, deadline]),
});

/** For whoever has come back to the slot that they have booked: what has to be paid in advance may still be due. */
export async function bookedBeforeAlert(KIV: Kiv, { resids, whom }: Booked): Promise<AlertOptions | undefined> {
  const told = await wordOnBooked(KIV, resids);
  // Staff may go on to another patient while it still stands there.
  return told && whom ? { ...told, msg: `${escapeMarkup(whom)}: ${told.msg}` } : told;
}

async function wordOnBooked(KIV: Kiv, ids: Id[]): Promise<AlertOptions | undefined> {
  const { payment, deadline, isToConfirm } = await lookUpBooked(KIV, ids);
  if (payment === "cancelled") return undefined;
  if (payment === "begun") return { type: "warning", msg: t("Kiv Booking Payment Begun") };
  if (isToConfirm) return { type: "warning", msg: t("Kiv Booking Found Unconfirmed") };
  if (payment !== "unpaid") {
    return { type: "success", msg: t(ids.length > 1 ? "Kiv Bookings Found" : "Kiv Booking Found") };
  }
  return ids.length === 1 ? unpaidAlert(KIV, deadline) : severalUnpaid(deadline);
}

const chosenUser = ({ bookingData: { userid } }: AvailabilitiesState): Id | undefined =>
  userid && !empty(userid) ? userid : undefined;

/** Where a patient goes with a new appointment: to pay it, to wait for the clinic's own system, or to its page. */
export function choosePage(
  mode: BookingMode | null,
  reservation: BookedReservation,
  sincro_on: unknown,
): "pay" | "wait" | "show" {
  const sincro = wholeNumber(sincro_on);
  const paysNow = mode === "PAY" && toCents(reservation.online_activityPrice) > 0;
  const isPrepaid = isPaymentCompulsory({ payment_required: reservation.payment_required ?? undefined });
  if (sincro > 0) return "wait";
  if (paysNow && isReservationApproved(reservation) && sincro <= 0) return "pay";
  if (paysNow && isReservationToApprove(reservation)) {
    if (isPrepaid && sincro === 0) return "pay";
    if (sincro === -1) return "wait";
  }
  return "show";
}

/** What the patient reads of an appointment that is to be paid now. */
export const paymentAlert = (KIV: Kiv, reservation: BookedReservation): AlertOptions =>
  isReservationToApprove(reservation)
    ? unpaidAlert(KIV, undefined)
    : { type: "success", msg: t("Pay Confirmed Waiting") };

/** Opens the payment page. On a phone, methods that lead to the provider's own page are paid in the system browser. */
export function goToReservationPayment(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  alert: AlertOptions,
  [slot] = booking.selectedAvailabilities,
): void {
  KIV.localStorage.set("from_summary_reservation", 1);
  const userid = chosenUser(booking);
  const route = `pay/${pathSegment(reservation.id)}${userid ? `/userid/${pathSegment(userid)}` : ""}`;
  const isExternal = isMobileApp() && isExternalPayment(KIV, slot?.payment_method ?? "", true);
  if (isExternal) KIV.localStorage.set("paymentAnchor", 1);
  const { PAYMENT_RESERVATION } = KIV.constants;
  startPaymentFlow(KIV, reservation.id ?? "", userid, PAYMENT_RESERVATION, route, alert, isExternal);
}

/** Opens the page of the new appointment. */
export function finishBooking(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  { additional_return }: InsertAnswer,
  alert: AlertOptions,
): void {
  KIV.localStorage.set("last_reservation_added", reservation);
  KIV.localStorage.set("last_reservation_added_checkin_configs", additional_return?.checkin);
  KIV.localStorage.set("last_reservation_added_kiv_configurations", additional_return?.kiv_configurations);
  KIV.localStorage.set("from_summary_reservation", 1);
  if (KIV.isKioskKiv()) KIV.trigger("availabilities:kiosk");
  else KIV.goToPrintReservation(reservation.id ?? "", chosenUser(booking), alert);
}

export function finishMultipleBooking(KIV: Kiv, booking: AvailabilitiesState, alert: AlertOptions): void {
  KIV.localStorage.set("from_summary_reservation", 1);
  if (KIV.isKioskKiv()) KIV.trigger("availabilities:kiosk");
  else KIV.goToMyReservations(chosenUser(booking), alert);
}

const PAUSE = 2000;
const TRIES = 8;

/**
 * The clinic's own system has to take the appointment over before it can be paid. Whoever wanted to pay at once waits
 * for that a little while; the appointment's page offers the payment later on too.
 */
export async function startSincroPayment(
  KIV: Kiv,
  booking: AvailabilitiesState,
  reservation: BookedReservation,
  answer: InsertAnswer,
  alert: AlertOptions,
  outcome: Outcome,
): Promise<void> {
  const wantsToPay = booking.bookingMode === "PAY" && toCents(reservation.online_activityPrice) > 0;
  for (let left = wantsToPay ? TRIES : 0; left > 0; left -= 1) {
    await pause(PAUSE);
    const current = await getBookedReservation(KIV, reservation.id ?? "");
    // The patient may have gone elsewhere, and is not called back for this.
    if (!outcome.isHere()) break;
    if (!empty(current?.legacyid) && current && isPayButtonVisible(KIV, current)) {
      const payable = { ...reservation, ...current, id: reservation.id };
      goToReservationPayment(KIV, booking, payable, paymentAlert(KIV, payable));
      return;
    }
  }
  const later: AlertOptions = { type: "warning", msg: t("Kiv Booking Payment Later") };
  const told = wantsToPay ? later : alert;
  if (outcome.isHere()) finishBooking(KIV, booking, reservation, answer, told);
  else outcome.tell(told);
}
