import { appConstants } from "../../../core/app-constants.ts";
import { formatDurationBetweenTimes, timeToMinutes } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id, NumericValue } from "../../../core/platform-data.ts";
import type { CustomReservationField } from "../../../shell/booking-form-fields/field-settings.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** A doctor's working hours on a weekday. Both times are minutes after midnight. */
export interface WorkingHours {
  weekday: NumericValue;
  startTime: NumericValue;
  endTime: NumericValue;
}

const CUSTOM_FIELD_NAMES = ["custom_0", "custom_1", "custom_2", "custom_3", "custom_4"] as const;

export interface AgendaBooking extends Partial<Record<(typeof CUSTOM_FIELD_NAMES)[number], unknown>> {
  /** Both times have the format "HH:mm". */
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

export interface GridBooking {
  /** The duration of the appointment in minutes. */
  heightUnits: number;
  /** Minutes from the start of the grid to the start of the appointment. */
  topUnits: number;
  infos: AgendaBooking & { elapsedTime: string; isAfterClosing: boolean };
}

export interface AgendaGrid {
  /** The times beside the grid, one every 15 minutes, as minutes after midnight. */
  hours: number[];
  bookings: GridBooking[];
}

const MINUTES_PER_HOUR = 60;
const GRID_STEP_MINUTES = 15;

/**
 * Creates the grid of a doctor's working day. It starts and ends at a full hour. On a day off the grid is empty, and
 * all appointments are outside it.
 */
export function buildAgendaGrid(
  KIV: Kiv,
  workingTimes: readonly WorkingHours[],
  bookings: readonly AgendaBooking[],
  weekday: unknown,
): AgendaGrid {
  const day = workingTimes.filter((row) => toInteger(row.weekday) === toInteger(weekday));
  const opening = Math.min(
    ...day.map((row) => Math.floor(toInteger(row.startTime) / MINUTES_PER_HOUR) * MINUTES_PER_HOUR),
  );
  const closing = Math.max(
    ...day.map((row) => Math.ceil(toInteger(row.endTime) / MINUTES_PER_HOUR) * MINUTES_PER_HOUR),
  );
  const stepCount = closing >= opening ? (closing - opening) / GRID_STEP_MINUTES + 1 : 0;
  const hours = Array.from({ length: stepCount }, (_, index) => opening + index * GRID_STEP_MINUTES);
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

/**
 * True if the appointment does not fit into the grid, which covers the working hours rounded to full hours. The
 * appointment is then listed separately, so that staff do not miss it.
 */
export const isOutsideWorkingHours = ({ topUnits, infos }: GridBooking): boolean =>
  topUnits < 0 || infos.isAfterClosing;

const getNonEmptyTexts = (parts: readonly unknown[]): string[] => parts.filter((part) => !empty(part)).map(String);

/** Fields for files and questionnaires, whose values cannot be shown as text. */
const FILE_AND_SURVEY_FIELD_TYPES: number[] = [appConstants.CUSTOM_FIELD_UPLOAD, appConstants.CUSTOM_FIELD_SURVEY];

/**
 * Returns the service and duration of an appointment, the values that were entered when booking it, and its number in
 * the clinic's own system.
 */
export function formatAppointmentText(
  infos: GridBooking["infos"],
  customFields: Record<string, CustomReservationField | undefined>,
): string {
  const { typologyTitle, activityTitle, elapsedTime, prescription_doctor, legacyid } = infos;
  const title = getNonEmptyTexts([typologyTitle, activityTitle]).join(", ");
  const customFieldNames = CUSTOM_FIELD_NAMES.filter(
    (key) => customFields[key] && !FILE_AND_SURVEY_FIELD_TYPES.includes(toInteger(customFields[key]?.properties?.type)),
  );
  return getNonEmptyTexts([
    title && `${title}: ${elapsedTime}`,
    prescription_doctor,
    ...customFieldNames.map((key) => infos[key]),
    legacyid,
  ]).join(", ");
}

export const formatPatientText = (infos: AgendaBooking, hidesContacts = false): string =>
  getNonEmptyTexts([
    infos.user_full_name,
    infos.birthday,
    ...(hidesContacts ? [] : [infos.phone, infos.email]),
    infos.idnumber,
    infos.l_legacyid,
    infos.memberid,
  ]).join(", ");
