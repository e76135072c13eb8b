import type { Kiv } from "../kiv.ts";
import { formatAppointmentDateTime } from "./human-dates.ts";

/**
 * Formats a date and time that the platform has sent as text, in the same way as all appointments. A text in another
 * format is returned unchanged.
 */
export function formatDateTimeFromPlatform(KIV: Kiv, text: string | null | undefined): string {
  const [, day, time] = /^(\d+\/\d+\/\d+)(?:\s+(.+))?$/.exec(text?.trim() ?? "") ?? [];
  return day ? formatAppointmentDateTime(KIV, day, time) : (text ?? "");
}
