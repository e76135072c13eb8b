import { constants } from "../../../core/constants.ts";
import { formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id, NumericValue } from "../../../core/platform-data.ts";
import { createNoteHtml } from "../../../kit/clinic/create-note-html.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { toInteger } from "../../../utilities/numbers.ts";

export interface ResourceNote {
  /** May contain HTML. */
  body: string;
  createDate: string;
  id: Id;
  /** Who wrote the note: one of `constants.NOTE_OWNER_…`. */
  owner: number;
}

/** A note in the platform's format. */
export interface Observation {
  observationid: Id;
  body: string;
  created: NumericValue;
}

export const buildResourceNote = (
  KIV: Kiv,
  body: string,
  created: NumericValue,
  id: Id,
  owner: number = constants.NOTE_OWNER_RESOURCE,
): ResourceNote => ({ body, createDate: formatWeekdayDateMonth(KIV, new Date(Number(created) * 1000)), id, owner });

export const createNoteFromObservation = (KIV: Kiv, { body, created, observationid }: Observation): ResourceNote =>
  buildResourceNote(KIV, body, created, observationid);

/**
 * Returns the note that was written when the appointment was booked, if there is one. The list shows it above the
 * doctor's notes.
 */
export function getBookingNotes(KIV: Kiv, reservation: ReservationFields, id: Id): ResourceNote[] {
  const { summary, created, creator_profile } = reservation;
  if (!summary) return [];
  const isPatient = Number.parseInt(String(creator_profile), 10) === constants.EXTERNAL_USER;
  const owner = isPatient ? constants.NOTE_OWNER_PATIENT : constants.NOTE_OWNER_OPERATOR;
  return [buildResourceNote(KIV, summary, toInteger(created), id, owner)];
}

/** Compares two texts, ignoring white space, because the platform may change it. */
export const isSameText = (firstText: string, secondText: string): boolean =>
  firstText.replace(/\s+/g, " ").trim() === secondText.replace(/\s+/g, " ").trim();

/** Returns the note's text in one line, without HTML tags. */
export function getNotePlainText(body: string): string {
  const spacedMarkup = createNoteHtml(body).replace(/<br\s*\/?>|<\/(?:p|li)>/gi, " ");
  return new DOMParser().parseFromString(spacedMarkup, "text/html").body.textContent?.replace(/\s+/g, " ").trim() ?? "";
}
