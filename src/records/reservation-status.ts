import { constants } from "../core/constants.ts";
import {
  getInstanceTimeZone,
  isDateToday,
  toInstanceClock,
  toInstanceTimeZoneDate,
} from "../core/formats/date-helpers.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import { isFree } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { phraseKeys, t } from "../phrases/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { wholeNumber, wholeOrZero } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isCancellationUnknown } from "./visit-matter.ts";

/** Whether the patient can confirm the appointment (`is_confirmable`). */
export const ReservationConfirmability = {
  notConfirmable: 0,
  /** The button shows, but does nothing yet. */
  confirmableOutOfTimeWindow: 1,
  confirmable: 2,
} as const;

const {
  RES_APPROVED,
  RES_TO_APPROVE,
  RES_USER_CONFIRMED,
  RES_USER_CANCELLED,
  RES_ADMIN_CANCELLED,
  RES_COMPLETED,
  RES_NO_SHOW,
} = constants;
const ACTIVE: number[] = [RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED];
const CANCELLED: number[] = [RES_USER_CANCELLED, RES_ADMIN_CANCELLED];
const OFFLINE: number[] = [
  constants.KIV_PAYMENT_MODE_OFFLINE_CREDIT_CARD,
  constants.KIV_PAYMENT_MODE_OFFLINE_WIRE_TRANSFER,
  constants.KIV_PAYMENT_MODE_OFFLINE_CHECK,
  constants.KIV_PAYMENT_MODE_OFFLINE_CASH,
  constants.KIV_PAYMENT_MODE_OFFLINE_OTHER,
];

type Reservation = ReservationFields;
const stateOf = (reservation: Reservation) => wholeNumber(reservation.is_pending);

export const isReservationActive = (reservation: Reservation) => ACTIVE.includes(stateOf(reservation));
export const isReservationCancelled = (reservation: Reservation) => CANCELLED.includes(stateOf(reservation));
export const isReservationNoShow = (reservation: Reservation) => stateOf(reservation) === RES_NO_SHOW;
export const isReservationCompleted = (reservation: Reservation) => stateOf(reservation) === RES_COMPLETED;
export const isReservationApproved = (reservation: Reservation) => stateOf(reservation) === RES_APPROVED;
export const isReservationUserConfirmed = (reservation: Reservation) => stateOf(reservation) === RES_USER_CONFIRMED;
export const isReservationToApprove = (reservation: Reservation) => stateOf(reservation) === RES_TO_APPROVE;
export const isReservationApprovedByLegacy = (reservation: Reservation) => !empty(reservation.legacyid);
/** An earlier time that the clinic keeps for somebody who waits for one; until it is taken, the later visit is theirs. */
export const isOnlyOffered = (reservation: Reservation) =>
  !empty(reservation.replaceable_resid) && isReservationActive(reservation) && !isReservationCompleted(reservation);
/** Neither cancelled nor missed, done or only offered: the patient is to come, or there. Until when, each page knows. */
export const isPatientExpected = (reservation: Reservation) =>
  isReservationActive(reservation) && !isReservationCompleted(reservation) && !isOnlyOffered(reservation);
export const isBundleReservation = (reservation: Reservation) => !empty(reservation.bundle_set_info);

export const pickActiveReservations = (list: Reservation[]) => list.filter(isReservationActive);
export const pickCancelledReservations = (list: Reservation[]) => list.filter(isReservationCancelled);

/**
 * The moment of the start. Date and time are the clinic's own: read on the device's clock, a patient who travels, or
 * lives in another zone, would lose an appointment hours before it begins.
 */
export const getReservationStartDate = (
  KIV: Kiv,
  { start_date, startTime }: Pick<Reservation, "start_date" | "startTime">,
): Date => toInstanceTimeZoneDate(KIV, start_date ?? "", startTime || "0:00", getInstanceTimeZone(KIV));

/** An appointment without an end is as long as the moment of its start. */
export const getReservationEndDate = (KIV: Kiv, { start_date, startTime, end_date, endTime }: Reservation): Date =>
  getReservationStartDate(KIV, { start_date: end_date || start_date, startTime: endTime || startTime });

const startSeconds = (KIV: Kiv, reservation: Reservation) => getReservationStartDate(KIV, reservation).getTime() / 1000;

export function pickFutureReservations(KIV: Kiv, list: Reservation[]): Reservation[] {
  const now = Math.floor(Date.now() / 1000);
  return list.filter((reservation) => startSeconds(KIV, reservation) > now);
}

/** A patient waits, and is called, well after the time that was agreed. */
const DELAY = 3_600_000;
const lastNeeded = (KIV: Kiv, reservation: Reservation) => getReservationEndDate(KIV, reservation).getTime() + DELAY;

export const isReservationOver = (KIV: Kiv, reservation: Reservation): boolean =>
  lastNeeded(KIV, reservation) < Date.now();

/** A doctor who is late calls in the evening, too: until the video visit has taken place, its patient waits that day. */
const isCallAwaited = (KIV: Kiv, reservation: Reservation): boolean =>
  isRemoteMeetingReservation(reservation) &&
  isPatientExpected(reservation) &&
  !isReservationToApprove(reservation) &&
  empty(reservation.checked_out) &&
  isDateToday(KIV, getReservationStartDate(KIV, reservation));

/** Nothing of it is to come for its patient. */
export const isVisitPast = (KIV: Kiv, reservation: Reservation): boolean =>
  isReservationOver(KIV, reservation) && !isCallAwaited(KIV, reservation);

/** To come, or under way. */
export const pickPresentReservations = (KIV: Kiv, list: Reservation[]): Reservation[] =>
  list.filter((reservation) => lastNeeded(KIV, reservation) >= Date.now() || isCallAwaited(KIV, reservation));

export const pickPastReservations = (KIV: Kiv, list: Reservation[]): Reservation[] =>
  list.filter((reservation) => isVisitPast(KIV, reservation));

export const isReservationStartPast = (KIV: Kiv, reservation: Reservation): boolean =>
  getReservationStartDate(KIV, reservation).getTime() < Date.now();

export const isReservationBeforeToday = (KIV: Kiv, { start_date }: Reservation): boolean =>
  humanDateToDateObj(KIV, start_date ?? "").getTime() < toInstanceClock(KIV, new Date()).setHours(0, 0, 0, 0);

export const isReservationPaymentDisabled = (reservation: Reservation) => empty(reservation.payment_required);
export const isPaymentCompulsory = (reservation: Reservation) =>
  wholeNumber(reservation.payment_required) === constants.PAYMENT_COMPULSORY;
export const isOfflinePaymentMode = (reservation: Reservation) =>
  OFFLINE.includes(wholeNumber(reservation.payment_mode));

/** By a coupon, or the discount for paying online. */
export const isReduced = ({ discount, couponid }: Reservation): boolean => !isFree(discount) || !empty(couponid);

/** A reduction has left nothing to pay online. Any other missing price is only not told. */
export const isNothingLeft = (reservation: Reservation): boolean =>
  isReduced(reservation) && !realEmpty(reservation.online_activityPrice) && isFree(reservation.online_activityPrice);

interface PaymentState {
  /** The patient can pay. In any other state whoever pays, pays twice. */
  isOpen?: true;
  /** The clinic has asked for it. */
  isAwaited?: true;
  /** The patient has paid, though the provider may still refuse it. */
  isMade?: true;
  /** The clinic has the money, or the bank's word for it. What a cancellation gives back is a share of this. */
  isTaken?: true;
  /** Given back, or on its way back. */
  isReturned?: true;
  /** What is said of an appointment that takes place, and of one that does not. */
  standing?: ReservationCondition;
  cancelled?: ReservationCondition;
}

const AWAITED: PaymentState = { isOpen: true, isAwaited: true };
const SUBMITTED: PaymentState = { isMade: true, standing: "PAYMENT_SUBMITTED" };
const TAKEN: PaymentState = { isMade: true, isTaken: true, standing: "PAID" };

/** What a `payment_status` means, for appointments, documents and payment requests alike. */
const PAYMENT_STATES: Record<number, PaymentState> = {
  [constants.RES_PENDING_PAYMENT]: AWAITED,
  [constants.RES_SUBMITTED_PAYMENT]: SUBMITTED,
  [constants.RES_VERIFIED_PAYMENT]: TAKEN,
  [constants.RES_AUTHORIZED]: TAKEN,
  [constants.RES_SUBMITTED_REFUND]: { isReturned: true, cancelled: "PAYMENT_REFUND_SUBMITTED" },
  [constants.RES_REFUNDED_PAYMENT]: { isReturned: true, cancelled: "PAYMENT_REFUNDED" },
};

interface Payable {
  payment_status?: unknown;
}

function paymentState({ payment_status }: Payable): PaymentState {
  if (payment_status === null || payment_status === undefined) return { isOpen: true };
  // A code that is not known may stand for money on its way.
  return empty(payment_status) ? AWAITED : (PAYMENT_STATES[Number(payment_status)] ?? SUBMITTED);
}

export const isPaymentOpen = (record: Payable): boolean => paymentState(record).isOpen === true;
/** Money has arrived, is on its way, or has been given back: nobody may pay again. */
export const isPaymentKnown = (record: Payable): boolean => !isPaymentOpen(record);
export const isPaymentMade = (record: Payable): boolean => paymentState(record).isMade === true;
export const isPaymentTaken = (record: Payable): boolean => paymentState(record).isTaken === true;
export const isPaymentReturned = (record: Payable): boolean => paymentState(record).isReturned === true;
/** Nothing that a patient would still wait for. */
export const isPaymentSettled = (record: Payable): boolean => isPaymentTaken(record) || isPaymentReturned(record);

const remoteness = (reservation: Reservation) => wholeOrZero(reservation.isHiddenArea);
export const isOnSiteReservation = (reservation: Reservation) =>
  remoteness(reservation) === constants.ACTIVITY_NOT_REMOTE;
export const isRemoteReservation = (reservation: Reservation) => !isOnSiteReservation(reservation);
export const isRemoteMeetingReservation = (reservation: Reservation) =>
  remoteness(reservation) === constants.ACTIVITY_REMOTE_MEETING;
export const isReservationNotDeferred = (reservation: Reservation) =>
  wholeOrZero(reservation.app_request_enable) === constants.RESERVATION_NOT_DEFERRED;

/** Whether the appointment's doctor may be named. */
export const isReservationResourceVisible = (KIV: Kiv, reservation: Reservation): boolean =>
  KIV.config.isSearchWidgetEnabled("resources") &&
  !wholeNumber(reservation.isHiddenResource) &&
  empty(reservation.is_machine) &&
  !KIV.isFromKEZ111();

/** Text keys by what an appointment is found to be. For staff, what patients read as "by you" has a text of its own. */
export const conditionTexts = phraseKeys({
  PAYMENT_PENDING: "Payment pending",
  PENDING_APPROVAL: "Pending Approval",
  OFFERED: "Kiv Visit Offered",
  PAYMENT_REFUNDED: "Payment refunded",
  NO_SHOW: "No Show",
  PAYMENT_REFUND_SUBMITTED: "Payment refund submitted",
  NOT_PAID: "Not paid",
  CANCELLED: "Cancelled",
  CANCELLATION_OPEN: "Kiv Cancellation Open",
  PAYMENT_SUBMITTED: "Payment Pending Confirmation",
  PAID: "Paid",
  PAID_MANUALLY: "Kiv Manual Payment Status",
  CHECKED_OUT: "Checked-out",
  CONFIRMED_BY_PATIENT: "KIV Confirmed by patient",
  CONFIRMED: "Confirmed",
  CHECKED_IN: "Checkin Status Checkedin",
} as const);

export type ReservationCondition = keyof typeof conditionTexts;
export type StatusClass = "warning" | "gray" | "success";

export type ReservationStatusTag =
  | `APPOINTMENT_STATUS_TAG_${ReservationCondition | "PAID_CHECKED_IN" | "PAID_MANUALLY_CHECKED_IN"}`
  | "APPOINTMENT_TAG_REMOTE";

/** The one thing to say about an appointment: what asks for action or ended it goes before what is merely so. */
export function reservationCondition(reservation: Reservation, isSeenByDoctor = false): ReservationCondition {
  const state = stateOf(reservation);
  const payment = paymentState(reservation);

  if (isOnlyOffered(reservation)) return "OFFERED";
  if (state === RES_TO_APPROVE) {
    if (payment.isAwaited && !isNothingLeft(reservation)) return "PAYMENT_PENDING";
    // What has to be paid in advance waits for the money.
    return payment === SUBMITTED && isPaymentCompulsory(reservation) ? "PAYMENT_SUBMITTED" : "PENDING_APPROVAL";
  }
  const isDue = isPaymentCompulsory(reservation) && payment.isOpen && !isNothingLeft(reservation);
  if (state === RES_APPROVED && isDue) return "PAYMENT_PENDING";
  if (state === RES_NO_SHOW) return "NO_SHOW";
  if (state === RES_ADMIN_CANCELLED && payment.isAwaited) return "NOT_PAID";
  if (CANCELLED.includes(state)) return payment.cancelled ?? "CANCELLED";
  if (payment.standing) {
    return payment.isTaken && isOfflinePaymentMode(reservation) ? "PAID_MANUALLY" : payment.standing;
  }
  if (isSeenByDoctor && state === RES_COMPLETED && !empty(reservation.checked_out)) return "CHECKED_OUT";
  if (!empty(reservation.checked_in)) return "CHECKED_IN";
  return state === RES_USER_CONFIRMED ? "CONFIRMED_BY_PATIENT" : "CONFIRMED";
}

const WAITING: ReservationCondition[] = ["PAYMENT_PENDING", "PENDING_APPROVAL", "CANCELLATION_OPEN", "OFFERED"];
const ENDED: ReservationCondition[] = [
  "PAYMENT_REFUNDED",
  "NO_SHOW",
  "PAYMENT_REFUND_SUBMITTED",
  "NOT_PAID",
  "CANCELLED",
];

export function conditionClass(condition: ReservationCondition): StatusClass {
  if (WAITING.includes(condition)) return "warning";
  return ENDED.includes(condition) ? "gray" : "success";
}

/** What went well is grey once it is over. */
export function statusClass(KIV: Kiv, reservation: Reservation, condition: ReservationCondition): StatusClass {
  const kind = conditionClass(condition);
  return kind === "success" && isReservationStartPast(KIV, reservation) ? "gray" : kind;
}

export const conditionText = (condition: ReservationCondition): string => t(conditionTexts[condition]);

export interface ReservationStatus {
  status_text: string;
  status_class: StatusClass;
  new_status: ReservationStatusTag;
}

export function getReservationStatusTag(KIV: Kiv, reservation: Reservation): ReservationStatus {
  const condition = isCancellationUnknown(reservation)
    ? "CANCELLATION_OPEN"
    : reservationCondition(reservation, KIV.isResourceLoggedIn());
  const status_class = statusClass(KIV, reservation, condition);
  const isPaid = condition === "PAID" || condition === "PAID_MANUALLY";
  if (isPaid && !empty(reservation.checked_in)) {
    const status_text = `${conditionText(condition)} - ${conditionText("CHECKED_IN")}`;
    return { status_text, status_class, new_status: `APPOINTMENT_STATUS_TAG_${condition}_CHECKED_IN` };
  }
  return {
    status_text: conditionText(condition),
    status_class,
    new_status: `APPOINTMENT_STATUS_TAG_${condition}`,
  };
}
