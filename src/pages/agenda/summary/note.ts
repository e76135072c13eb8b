import { constants } from "../../../core/constants.ts";
import type { Digits, Id } from "../../../core/envelope.ts";
import { formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { noteMarkup } from "../../../kit/clinic/note-markup.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

export interface ResourceNote {
  /** May hold markup. */
  body: string;
  createDate: string;
  id: Id;
  /** `constants.NOTE_OWNER_…` */
  owner: number;
}

/** A note as the platform keeps it. */
export interface Observation {
  observationid: Id;
  body: string;
  created: Digits;
}

export const buildResourceNote = (
  KIV: Kiv,
  body: string,
  created: Digits,
  id: Id,
  owner: number = constants.NOTE_OWNER_RESOURCE,
): ResourceNote => ({ body, createDate: formatWeekdayDateMonth(KIV, new Date(Number(created) * 1000)), id, owner });

export const resourceNote = (KIV: Kiv, { body, created, observationid }: Observation): ResourceNote =>
  buildResourceNote(KIV, body, created, observationid);

/** What was written when the appointment was booked stands before the doctor's own notes. */
export function bookingNote(KIV: Kiv, reservation: ReservationFields, id: Id): ResourceNote[] {
  const { summary, created, creator_profile } = reservation;
  if (!summary) return [];
  const isPatient = Number.parseInt(String(creator_profile), 10) === constants.EXTERNAL_USER;
  const owner = isPatient ? constants.NOTE_OWNER_PATIENT : constants.NOTE_OWNER_OPERATOR;
  return [buildResourceNote(KIV, summary, wholeNumber(created), id, owner)];
}

/** The platform may store other white space than it was sent. */
export const sameText = (one: string, other: string): boolean =>
  one.replace(/\s+/g, " ").trim() === other.replace(/\s+/g, " ").trim();

/** A note without its markup, for a single line. */
export function noteText(body: string): string {
  const spaced = noteMarkup(body).replace(/<br\s*\/?>|<\/(?:p|li)>/gi, " ");
  return new DOMParser().parseFromString(spaced, "text/html").body.textContent?.replace(/\s+/g, " ").trim() ?? "";
}
