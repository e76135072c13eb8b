import { type Digits, type Flag, isOn } from "../core/envelope.ts";
import { formatHourMinute, toInstanceClock } from "../core/formats/date-helpers.ts";
import { dateObjToHumanDate, formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  getReservationStartDate,
  isNothingLeft,
  isPaymentCompulsory,
  isPaymentOpen,
  isReservationToApprove,
} from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** A booking that has to be paid in advance lapses when it is not paid in time. */
    reservationPaymentPolicy: {
      patientCancellationIfNotPaidWithin?: { enabled?: Flag; advance?: Digits };
    };
  }
}

/** In minutes, by their first letter: clinics write "24 hours", "2 giorni", or only the number of hours. */
const UNITS: Record<string, number> = { "": 60, h: 60, o: 60, m: 1, d: 1440, g: 1440 };

const policyOf = (KIV: Kiv) =>
  KIV.config.getInstanceConfig("reservationPaymentPolicy")?.patientCancellationIfNotPaidWithin ?? {};

function timeToPay(KIV: Kiv): number {
  const { enabled, advance } = policyOf(KIV);
  // A portal's clinics have deadlines of their own.
  if (!isOn(enabled) || KIV.config.isPortalInstance()) return Number.NaN;
  const [, amount, unit = ""] = /^\s*(\d+)\s*([a-z]?)/i.exec(String(advance)) ?? [];
  return Number(amount) * (UNITS[unit.toLowerCase()] ?? Number.NaN) * 60_000;
}

/**
 * Until when the clinic wants its money for these, by its own clock: what is not paid by then, it cancels. It waits so long
 * from the booking on, and never longer than until the visit. Of several, the first one counts. Nothing where the clinic
 * has no deadline, or where it is over and only the clinic can tell.
 */
function firstDeadline(
  KIV: Kiv,
  visits: readonly Pick<ReservationFields, "created" | "start_date" | "startTime">[],
): string | undefined {
  const within = timeToPay(KIV);
  const ends = visits.map((visit) =>
    Math.min(Number(visit.created) * 1000 + within, getReservationStartDate(KIV, visit).getTime()),
  );
  const end = Math.min(...ends);
  if (!(end > Date.now() && Number.isFinite(end))) return undefined;
  const shown = toInstanceClock(KIV, new Date(end));
  return formatAppointmentTime(KIV, dateObjToHumanDate(KIV, shown), formatHourMinute(shown));
}

/** For texts that clinics word themselves: theirs name the time as it stands in the settings, ours the day and hour. */
export const inTime = (KIV: Kiv, deadline: string): unknown[] => [policyOf(KIV).advance, deadline];

/** Of times that are booked now, and have to be paid in advance. */
export const deadlineToBook = (
  KIV: Kiv,
  slots: readonly Pick<ReservationFields, "start_date" | "startTime">[],
): string | undefined =>
  firstDeadline(
    KIV,
    slots.map(({ start_date, startTime }) => ({ start_date, startTime, created: Date.now() / 1000 })),
  );

const isDue = (one: ReservationFields): boolean =>
  isReservationToApprove(one) && isPaymentCompulsory(one) && isPaymentOpen(one) && !isNothingLeft(one);

/** Of appointments as they stand: as long as one has to be paid in advance, and is not. */
export const deadlineOf = (KIV: Kiv, ...reservations: ReservationFields[]): string | undefined =>
  firstDeadline(KIV, reservations.filter(isDue));

/** Says that a portal's clinic may cancel an unpaid appointment, but not when: the app knows no deadline there. */
export const portalDeadlineText = (KIV: Kiv): string =>
  KIV.config.isPortalInstance() ? t("Kiv Pay Deadline Portal") : "";

/** What is said beside such an appointment; empty for any other. */
export function deadlineText(KIV: Kiv, reservation: ReservationFields): string {
  const deadline = deadlineOf(KIV, reservation);
  if (deadline) return t("Kiv Pay Deadline", [deadline]);
  return isDue(reservation) ? portalDeadlineText(KIV) : "";
}
