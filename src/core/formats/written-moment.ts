import type { Kiv } from "../kiv.ts";
import { formatAppointmentTime } from "./human-dates.ts";

/**
 * A day and time that the platform has written out, in the words in which every page says when something is. What is no
 * date of the clinic's format stays as it was written.
 */
export function formatWrittenMoment(KIV: Kiv, text: string | null | undefined): string {
  const [, day, time] = /^(\d+\/\d+\/\d+)(?:\s+(.+))?$/.exec(text?.trim() ?? "") ?? [];
  return day ? formatAppointmentTime(KIV, day, time) : (text ?? "");
}
