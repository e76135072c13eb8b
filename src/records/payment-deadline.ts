import { formatHourMinute, shiftToInstanceTimeZone } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { type Flag, isFlagOn, type NumericValue } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  getReservationStartDate,
  isFreeAfterDiscount,
  isPaymentCompulsory,
  isPaymentNotStarted,
  isReservationToApprove,
} from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** A booking that must be paid in advance is cancelled if it is not paid in time. */
    reservationPaymentPolicy: {
      patientCancellationIfNotPaidWithin?: { enabled?: Flag; advance?: NumericValue };
    };
  }
}

/**
 * Minutes per unit. Key: the unit's first letter, because clinics write "24 hours", "2 giorni" or only the number of
 * hours.
 */
const MINUTES_PER_UNIT: Record<string, number> = { "": 60, h: 60, o: 60, m: 1, d: 1440, g: 1440 };

const getPaymentDeadlinePolicy = (KIV: Kiv) =>
  KIV.config.getInstanceConfig("reservationPaymentPolicy")?.patientCancellationIfNotPaidWithin ?? {};

function getPaymentPeriodMs(KIV: Kiv): number {
  const { enabled, advance } = getPaymentDeadlinePolicy(KIV);
  // Returns no period for a portal, because each of its clinics has its own deadline.
  if (!isFlagOn(enabled) || KIV.config.isPortalInstance()) return Number.NaN;
  const [, amount, unit = ""] = /^\s*(\d+)\s*([a-z]?)/i.exec(String(advance)) ?? [];
  return Number(amount) * (MINUTES_PER_UNIT[unit.toLowerCase()] ?? Number.NaN) * 60_000;
}

/**
 * Returns the earliest payment deadline of these appointments as text, in the clinic's local time. The payment period
 * starts with the booking, and ends at the latest when the appointment starts. Returns undefined if the clinic has no
 * deadline, or if the earliest deadline has passed.
 */
function findEarliestPaymentDeadline(
  KIV: Kiv,
  appointments: readonly Pick<ReservationFields, "created" | "start_date" | "startTime">[],
): string | undefined {
  const paymentPeriod = getPaymentPeriodMs(KIV);
  const deadlines = appointments.map((appointment) =>
    Math.min(Number(appointment.created) * 1000 + paymentPeriod, getReservationStartDate(KIV, appointment).getTime()),
  );
  const earliestDeadline = Math.min(...deadlines);
  if (!(earliestDeadline > Date.now() && Number.isFinite(earliestDeadline))) return undefined;
  const clinicTime = shiftToInstanceTimeZone(KIV, new Date(earliestDeadline));
  return formatAppointmentDateTime(KIV, dateObjToHumanDate(KIV, clinicTime), formatHourMinute(clinicTime));
}

/**
 * Returns the values for texts about the deadline: the period from the clinic's settings, then the date and time. Texts
 * that a clinic has written use the period, the app's own texts use the date and time.
 */
export const getDeadlineTextValues = (KIV: Kiv, deadline: string): unknown[] => [
  getPaymentDeadlinePolicy(KIV).advance,
  deadline,
];

/** Returns the deadline for slots that are being booked now and must be paid in advance. */
export const getPaymentDeadlineIfBookedNow = (
  KIV: Kiv,
  slots: readonly Pick<ReservationFields, "start_date" | "startTime">[],
): string | undefined =>
  findEarliestPaymentDeadline(
    KIV,
    slots.map(({ start_date, startTime }) => ({ start_date, startTime, created: Date.now() / 1000 })),
  );

const isAdvancePaymentDue = (reservation: ReservationFields): boolean =>
  isReservationToApprove(reservation) &&
  isPaymentCompulsory(reservation) &&
  isPaymentNotStarted(reservation) &&
  !isFreeAfterDiscount(reservation);

/** Returns the earliest deadline of those appointments that must be paid in advance and are unpaid. */
export const getPaymentDeadline = (KIV: Kiv, ...reservations: ReservationFields[]): string | undefined =>
  findEarliestPaymentDeadline(KIV, reservations.filter(isAdvancePaymentDue));

/**
 * Returns the text that a portal's clinic may cancel an unpaid appointment. The text contains no date, because the app
 * does not know the deadlines of a portal's clinics. Outside portals it is empty.
 */
export const getPortalPaymentDeadlineText = (KIV: Kiv): string =>
  KIV.config.isPortalInstance() ? t("Kiv Pay Deadline Portal") : "";

/**
 * Returns the sentence that tells the patient until when to pay. In a portal, the sentence contains no date. Returns an
 * empty text if the appointment has no payment deadline or the deadline has passed.
 */
export function getPaymentDeadlineSentence(KIV: Kiv, reservation: ReservationFields): string {
  const deadline = getPaymentDeadline(KIV, reservation);
  if (deadline) return t("Kiv Pay Deadline", [deadline]);
  return isAdvancePaymentDue(reservation) ? getPortalPaymentDeadlineText(KIV) : "";
}
