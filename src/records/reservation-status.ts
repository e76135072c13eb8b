import { constants } from "../core/constants.ts";
import {
  getInstanceTimeZone,
  isDateToday,
  shiftToInstanceTimeZone,
  toInstanceTimeZoneDate,
} from "../core/formats/date-helpers.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import { isZeroOrMissingPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { declareTranslationKeys, t } from "../translations/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { toInteger, toIntegerOrZero } from "../utilities/numbers.ts";
import { isCancellationResultUnknown } from "./appointment-subject.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** Whether the patient can confirm the appointment (`is_confirmable`). */
export const ReservationConfirmability = {
  notConfirmable: 0,
  /** The confirm button is visible but disabled. */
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
const ACTIVE_STATES: number[] = [RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED];
const CANCELLED_STATES: number[] = [RES_USER_CANCELLED, RES_ADMIN_CANCELLED];
const OFFLINE_PAYMENT_MODES: number[] = [
  constants.KIV_PAYMENT_MODE_OFFLINE_CREDIT_CARD,
  constants.KIV_PAYMENT_MODE_OFFLINE_WIRE_TRANSFER,
  constants.KIV_PAYMENT_MODE_OFFLINE_CHECK,
  constants.KIV_PAYMENT_MODE_OFFLINE_CASH,
  constants.KIV_PAYMENT_MODE_OFFLINE_OTHER,
];

type Reservation = ReservationFields;
const getState = (reservation: Reservation) => toInteger(reservation.is_pending);

export const isReservationActive = (reservation: Reservation) => ACTIVE_STATES.includes(getState(reservation));
export const isReservationCancelled = (reservation: Reservation) => CANCELLED_STATES.includes(getState(reservation));
export const isReservationNoShow = (reservation: Reservation) => getState(reservation) === RES_NO_SHOW;
export const isReservationCompleted = (reservation: Reservation) => getState(reservation) === RES_COMPLETED;
export const isReservationApproved = (reservation: Reservation) => getState(reservation) === RES_APPROVED;
export const isReservationUserConfirmed = (reservation: Reservation) => getState(reservation) === RES_USER_CONFIRMED;
export const isReservationToApprove = (reservation: Reservation) => getState(reservation) === RES_TO_APPROVE;
export const isReservationApprovedByLegacy = (reservation: Reservation) => !empty(reservation.legacyid);
/**
 * Whether this is an earlier appointment that the clinic offers to a patient on the waiting list. Until the patient
 * accepts it, the patient's later appointment stays valid.
 */
export const isUnacceptedOffer = (reservation: Reservation) =>
  !empty(reservation.replaceable_resid) && isReservationActive(reservation) && !isReservationCompleted(reservation);
/**
 * Whether the patient still has to come, or is at the clinic. False for cancelled, missed and completed appointments,
 * and for offers. Does not check the date.
 */
export const isPatientExpected = (reservation: Reservation) =>
  isReservationActive(reservation) && !isReservationCompleted(reservation) && !isUnacceptedOffer(reservation);
export const isBundleReservation = (reservation: Reservation) => !empty(reservation.bundle_set_info);

export const pickActiveReservations = (list: Reservation[]) => list.filter(isReservationActive);
export const pickCancelledReservations = (list: Reservation[]) => list.filter(isReservationCancelled);

/**
 * Returns the start as an exact date. `start_date` and `startTime` are in the clinic's time zone. In the device's time
 * zone, an appointment could be over hours before it begins.
 */
export const getReservationStartDate = (
  KIV: Kiv,
  { start_date, startTime }: Pick<Reservation, "start_date" | "startTime">,
): Date => toInstanceTimeZoneDate(KIV, start_date ?? "", startTime || "0:00", getInstanceTimeZone(KIV));

/** Returns the start if the appointment has no end. */
export const getReservationEndDate = (KIV: Kiv, { start_date, startTime, end_date, endTime }: Reservation): Date =>
  getReservationStartDate(KIV, { start_date: end_date || start_date, startTime: endTime || startTime });

const getStartTimestamp = (KIV: Kiv, reservation: Reservation) =>
  getReservationStartDate(KIV, reservation).getTime() / 1000;

export function pickFutureReservations(KIV: Kiv, list: Reservation[]): Reservation[] {
  const currentTimestamp = Math.floor(Date.now() / 1000);
  return list.filter((reservation) => getStartTimestamp(KIV, reservation) > currentTimestamp);
}

/** Patients may be called late, so an appointment counts as current until one hour after its end. */
const MAX_APPOINTMENT_DELAY_MS = 3_600_000;
const getLatestPossibleEnd = (KIV: Kiv, reservation: Reservation) =>
  getReservationEndDate(KIV, reservation).getTime() + MAX_APPOINTMENT_DELAY_MS;

export const isLatestPossibleEndPast = (KIV: Kiv, reservation: Reservation): boolean =>
  getLatestPossibleEnd(KIV, reservation) < Date.now();

/**
 * Whether the doctor may still call the patient of a video appointment today. A doctor who is late may call until the
 * end of the day.
 */
const isVideoCallExpected = (KIV: Kiv, reservation: Reservation): boolean =>
  isRemoteMeetingReservation(reservation) &&
  isPatientExpected(reservation) &&
  !isReservationToApprove(reservation) &&
  empty(reservation.checked_out) &&
  isDateToday(KIV, getReservationStartDate(KIV, reservation));

/** Whether the appointment is over for the patient. */
export const isReservationOver = (KIV: Kiv, reservation: Reservation): boolean =>
  isLatestPossibleEndPast(KIV, reservation) && !isVideoCallExpected(KIV, reservation);

export const pickCurrentAndFutureReservations = (KIV: Kiv, list: Reservation[]): Reservation[] =>
  list.filter(
    (reservation) => getLatestPossibleEnd(KIV, reservation) >= Date.now() || isVideoCallExpected(KIV, reservation),
  );

export const pickPastReservations = (KIV: Kiv, list: Reservation[]): Reservation[] =>
  list.filter((reservation) => isReservationOver(KIV, reservation));

export const isReservationStartPast = (KIV: Kiv, reservation: Reservation): boolean =>
  getReservationStartDate(KIV, reservation).getTime() < Date.now();

export const isReservationBeforeToday = (KIV: Kiv, { start_date }: Reservation): boolean =>
  humanDateToDateObj(KIV, start_date ?? "").getTime() < shiftToInstanceTimeZone(KIV, new Date()).setHours(0, 0, 0, 0);

export const isReservationPaymentDisabled = (reservation: Reservation) => empty(reservation.payment_required);
export const isPaymentCompulsory = (reservation: Reservation) =>
  toInteger(reservation.payment_required) === constants.PAYMENT_COMPULSORY;
export const isOfflinePaymentMode = (reservation: Reservation) =>
  OFFLINE_PAYMENT_MODES.includes(toInteger(reservation.payment_mode));

/** Whether the price is reduced by a coupon or by the discount for online payments. */
export const hasDiscount = ({ discount, couponid }: Reservation): boolean =>
  !isZeroOrMissingPrice(discount) || !empty(couponid);

/**
 * Whether nothing is left to pay online after a discount. Without a discount, a missing price only means that it is
 * unknown.
 */
export const isFreeAfterDiscount = (reservation: Reservation): boolean =>
  hasDiscount(reservation) &&
  !realEmpty(reservation.online_activityPrice) &&
  isZeroOrMissingPrice(reservation.online_activityPrice);

interface PaymentState {
  /** No payment was started yet. The patient can only pay in this state. */
  isNotStarted?: true;
  /** The clinic has requested the payment. */
  isRequested?: true;
  /** The patient has paid. The payment provider may still refuse the payment. */
  isSubmitted?: true;
  /** The clinic has received the money, or the bank has authorised it. Refunds are a percentage of this payment. */
  isReceived?: true;
  /** The money was refunded, or the refund was submitted. */
  isRefunded?: true;
  /**
   * The appointment's status in this payment state: `activeStatusKey` if the appointment takes place,
   * `cancelledStatusKey` if it was cancelled.
   */
  activeStatusKey?: ReservationStatusKey;
  cancelledStatusKey?: ReservationStatusKey;
}

const REQUESTED_PAYMENT_STATE: PaymentState = { isNotStarted: true, isRequested: true };
const SUBMITTED_PAYMENT_STATE: PaymentState = { isSubmitted: true, activeStatusKey: "PAYMENT_SUBMITTED" };
const RECEIVED_PAYMENT_STATE: PaymentState = { isSubmitted: true, isReceived: true, activeStatusKey: "PAID" };

/** The meaning of each `payment_status`, for appointments, documents and payment requests. */
const PAYMENT_STATES: Record<number, PaymentState> = {
  [constants.RES_PENDING_PAYMENT]: REQUESTED_PAYMENT_STATE,
  [constants.RES_SUBMITTED_PAYMENT]: SUBMITTED_PAYMENT_STATE,
  [constants.RES_VERIFIED_PAYMENT]: RECEIVED_PAYMENT_STATE,
  [constants.RES_AUTHORIZED]: RECEIVED_PAYMENT_STATE,
  [constants.RES_SUBMITTED_REFUND]: { isRefunded: true, cancelledStatusKey: "PAYMENT_REFUND_SUBMITTED" },
  [constants.RES_REFUNDED_PAYMENT]: { isRefunded: true, cancelledStatusKey: "PAYMENT_REFUNDED" },
};

interface Payable {
  payment_status?: unknown;
}

function getPaymentState({ payment_status }: Payable): PaymentState {
  if (payment_status === null || payment_status === undefined) return { isNotStarted: true };
  // An unknown status may mean that a payment is being processed.
  return empty(payment_status)
    ? REQUESTED_PAYMENT_STATE
    : (PAYMENT_STATES[Number(payment_status)] ?? SUBMITTED_PAYMENT_STATE);
}

export const isPaymentNotStarted = (record: Payable): boolean => getPaymentState(record).isNotStarted === true;
/** Whether a payment was submitted, received or refunded, so that the patient must not pay again. */
export const isPaymentStarted = (record: Payable): boolean => !isPaymentNotStarted(record);
export const isPaymentSubmittedOrReceived = (record: Payable): boolean => getPaymentState(record).isSubmitted === true;
export const isPaymentReceived = (record: Payable): boolean => getPaymentState(record).isReceived === true;
export const isPaymentRefunded = (record: Payable): boolean => getPaymentState(record).isRefunded === true;
export const isPaymentReceivedOrRefunded = (record: Payable): boolean =>
  isPaymentReceived(record) || isPaymentRefunded(record);

const getRemoteMode = (reservation: Reservation) => toIntegerOrZero(reservation.isHiddenArea);
export const isOnSiteReservation = (reservation: Reservation) =>
  getRemoteMode(reservation) === constants.ACTIVITY_NOT_REMOTE;
export const isRemoteReservation = (reservation: Reservation) => !isOnSiteReservation(reservation);
export const isRemoteMeetingReservation = (reservation: Reservation) =>
  getRemoteMode(reservation) === constants.ACTIVITY_REMOTE_MEETING;
export const isReservationNotDeferred = (reservation: Reservation) =>
  toIntegerOrZero(reservation.app_request_enable) === constants.RESERVATION_NOT_DEFERRED;

/** Whether the name of the appointment's doctor is visible. */
export const isReservationResourceVisible = (KIV: Kiv, reservation: Reservation): boolean =>
  KIV.config.isSearchWidgetEnabled("resources") &&
  !toInteger(reservation.isHiddenResource) &&
  empty(reservation.is_machine) &&
  !KIV.isFromKEZ111();

/**
 * Translation keys of the texts for an appointment's status. Texts in which patients read "by you" have a separate
 * version for staff.
 */
export const STATUS_TEXT_KEYS = declareTranslationKeys({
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

export type ReservationStatusKey = keyof typeof STATUS_TEXT_KEYS;
export type StatusClass = "warning" | "gray" | "success";

export type ReservationStatusTag =
  | `APPOINTMENT_STATUS_TAG_${ReservationStatusKey | "PAID_CHECKED_IN" | "PAID_MANUALLY_CHECKED_IN"}`
  | "APPOINTMENT_TAG_REMOTE";

/**
 * Returns the most important status of an appointment. A status that needs action, or has ended the appointment, comes
 * first.
 */
export function getReservationStatusKey(reservation: Reservation, isForDoctor = false): ReservationStatusKey {
  const state = getState(reservation);
  const payment = getPaymentState(reservation);

  if (isUnacceptedOffer(reservation)) return "OFFERED";
  if (state === RES_TO_APPROVE) {
    if (payment.isRequested && !isFreeAfterDiscount(reservation)) return "PAYMENT_PENDING";
    // If the payment is compulsory, the clinic approves the appointment after it has received the money.
    return payment === SUBMITTED_PAYMENT_STATE && isPaymentCompulsory(reservation)
      ? "PAYMENT_SUBMITTED"
      : "PENDING_APPROVAL";
  }
  const isDue = isPaymentCompulsory(reservation) && payment.isNotStarted && !isFreeAfterDiscount(reservation);
  if (state === RES_APPROVED && isDue) return "PAYMENT_PENDING";
  if (state === RES_NO_SHOW) return "NO_SHOW";
  if (state === RES_ADMIN_CANCELLED && payment.isRequested) return "NOT_PAID";
  if (CANCELLED_STATES.includes(state)) return payment.cancelledStatusKey ?? "CANCELLED";
  if (payment.activeStatusKey) {
    return payment.isReceived && isOfflinePaymentMode(reservation) ? "PAID_MANUALLY" : payment.activeStatusKey;
  }
  if (isForDoctor && state === RES_COMPLETED && !empty(reservation.checked_out)) return "CHECKED_OUT";
  if (!empty(reservation.checked_in)) return "CHECKED_IN";
  return state === RES_USER_CONFIRMED ? "CONFIRMED_BY_PATIENT" : "CONFIRMED";
}

const WARNING_STATUS_KEYS: ReservationStatusKey[] = [
  "PAYMENT_PENDING",
  "PENDING_APPROVAL",
  "CANCELLATION_OPEN",
  "OFFERED",
];
const GRAY_STATUS_KEYS: ReservationStatusKey[] = [
  "PAYMENT_REFUNDED",
  "NO_SHOW",
  "PAYMENT_REFUND_SUBMITTED",
  "NOT_PAID",
  "CANCELLED",
];

export function getStatusClassIgnoringTime(statusKey: ReservationStatusKey): StatusClass {
  if (WARNING_STATUS_KEYS.includes(statusKey)) return "warning";
  return GRAY_STATUS_KEYS.includes(statusKey) ? "gray" : "success";
}

/** Returns the colour class of a status. Successful appointments become grey after they have started. */
export function getStatusClass(KIV: Kiv, reservation: Reservation, statusKey: ReservationStatusKey): StatusClass {
  const kind = getStatusClassIgnoringTime(statusKey);
  return kind === "success" && isReservationStartPast(KIV, reservation) ? "gray" : kind;
}

export const getStatusText = (statusKey: ReservationStatusKey): string => t(STATUS_TEXT_KEYS[statusKey]);

export interface ReservationStatus {
  status_text: string;
  status_class: StatusClass;
  new_status: ReservationStatusTag;
}

export function getReservationStatusTag(KIV: Kiv, reservation: Reservation): ReservationStatus {
  const statusKey = isCancellationResultUnknown(reservation)
    ? "CANCELLATION_OPEN"
    : getReservationStatusKey(reservation, KIV.isResourceLoggedIn());
  const status_class = getStatusClass(KIV, reservation, statusKey);
  const isPaid = statusKey === "PAID" || statusKey === "PAID_MANUALLY";
  if (isPaid && !empty(reservation.checked_in)) {
    const status_text = `${getStatusText(statusKey)} - ${getStatusText("CHECKED_IN")}`;
    return { status_text, status_class, new_status: `APPOINTMENT_STATUS_TAG_${statusKey}_CHECKED_IN` };
  }
  return {
    status_text: getStatusText(statusKey),
    status_class,
    new_status: `APPOINTMENT_STATUS_TAG_${statusKey}`,
  };
}
