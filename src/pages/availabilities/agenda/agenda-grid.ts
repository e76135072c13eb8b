import type { Digits, Id } from "../../../core/envelope.ts";
import { formatDurationBetweenTimes, timeToMinutes } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import type { CustomReservationField } from "../../../shell/custom-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** Minutes after midnight. */
export interface WorkingTime {
  weekday: Digits;
  startTime: Digits;
  endTime: Digits;
}

const customKeys = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"] as const;

export interface AgendaBooking extends Partial<Record<(typeof customKeys)[number], unknown>> {
  /** "HH:mm". */
  startTime: string;
  endTime: string;
  activityTitle?: string;
  typologyTitle?: string;
  prescription_doctor?: string;
  user_full_name?: string;
  birthday?: string;
  phone?: string;
  email?: string;
  idnumber?: string;
  l_legacyid?: Id;
  legacyid?: Id;
  memberid?: Id;
}

export interface PlacedBooking {
  /** Minutes. */
  heightUnits: number;
  /** Minutes after the first mark. */
  topUnits: number;
  infos: AgendaBooking & { elapsedTime: string; isAfterClosing: boolean };
}

export interface AgendaGrid {
  /** Minutes after midnight, a quarter of an hour apart. */
  hours: number[];
  bookings: PlacedBooking[];
}

const HOUR = 60;
const STEP = 15;

/** The doctor's day between its first and last whole hour. On a day off there are no hours, and all appointments are outside. */
export function buildAgendaGrid(
  KIV: Kiv,
  workingTimes: readonly WorkingTime[],
  bookings: readonly AgendaBooking[],
  weekday: unknown,
): AgendaGrid {
  const day = workingTimes.filter((row) => wholeNumber(row.weekday) === wholeNumber(weekday));
  const opening = Math.min(...day.map((row) => Math.floor(wholeNumber(row.startTime) / HOUR) * HOUR));
  const closing = Math.max(...day.map((row) => Math.ceil(wholeNumber(row.endTime) / HOUR) * HOUR));
  const marks = closing >= opening ? (closing - opening) / STEP + 1 : 0;
  const hours = Array.from({ length: marks }, (_, position) => opening + position * STEP);
  return {
    hours,
    bookings: bookings.map((booking) => {
      const [start, end] = [timeToMinutes(booking.startTime), timeToMinutes(booking.endTime)];
      return {
        heightUnits: end - start,
        topUnits: start - opening,
        infos: {
          ...booking,
          elapsedTime: formatDurationBetweenTimes(KIV, booking.startTime, booking.endTime).trim(),
          isAfterClosing: end > closing,
        },
      };
    }),
  };
}

/** The grid has no place for it, and whoever calls a doctor's patients must not miss it. */
export const isOutsideHours = ({ topUnits, infos }: PlacedBooking): boolean => topUnits < 0 || infos.isAfterClosing;

const filled = (parts: readonly unknown[]): string[] => parts.filter((part) => !empty(part)).map(String);

/** Files and questionnaires have no answer that could be read here. */
const unreadable: number[] = [secondaryConstants.CUSTOM_FIELD_UPLOAD, secondaryConstants.CUSTOM_FIELD_SURVEY];

/** What the appointment is, and what was said when it was booked. */
export function appointmentText(
  infos: PlacedBooking["infos"],
  questions: Record<string, CustomReservationField | undefined>,
): string {
  const { typologyTitle, activityTitle, elapsedTime, prescription_doctor, legacyid } = infos;
  const title = filled([typologyTitle, activityTitle]).join(", ");
  const answers = customKeys.filter(
    (key) => questions[key] && !unreadable.includes(wholeNumber(questions[key]?.properties?.type)),
  );
  return filled([
    title && `${title}: ${elapsedTime}`,
    prescription_doctor,
    ...answers.map((key) => infos[key]),
    legacyid,
  ]).join(", ");
}

export const patientText = (infos: AgendaBooking, hidesContacts = false): string =>
  filled([
    infos.user_full_name,
    infos.birthday,
    ...(hidesContacts ? [] : [infos.phone, infos.email]),
    infos.idnumber,
    infos.l_legacyid,
    infos.memberid,
  ]).join(", ");
