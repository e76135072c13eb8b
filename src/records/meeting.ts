import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { openWhenFound } from "../services/late-window.ts";
import { isReturnAddress } from "../utilities/app-scheme.ts";
import { pause } from "../utilities/pending.ts";
import { aboutVisit } from "./about-visit.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { readReservation } from "./reservation-requests.ts";
import { isReservationCancelled } from "./reservation-status.ts";

/** Somebody waits in front of the camera. */
const PATIENCE = 4000;

/** Why nobody is there to meet; nothing where the visit stands, if at another hour of its day. */
function whyNoMeeting(KIV: Kiv, shown: ReservationFields, now: ReservationFields): string | undefined {
  if (isReservationCancelled(now)) return t("Kiv Cancelled Meanwhile");
  if (!now.start_date || now.start_date === shown.start_date) return undefined;
  const moved = t(KIV.isAdminLoggedIn() ? "Kiv Admin Move Arrived" : "Kiv Move Arrived");
  return `${moved} ${formatAppointmentTime(KIV, now.start_date, now.startTime)}`;
}

/**
 * Opens the meeting of a video visit, unless it was cancelled or moved to another day since the page was read. Where nobody
 * can tell, it opens. Answers whether the visit stands.
 */
export async function openMeeting(
  KIV: Kiv,
  shown: ReservationFields,
  address: "meeting_join_url" | "meeting_start_url",
  openOnPhone?: (address: string) => void,
): Promise<boolean> {
  const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, shown) });
  let refusal: string | undefined;
  const find = async () => {
    const answer = await Promise.race([readReservation(KIV, shown.resid ?? ""), pause(PATIENCE)]);
    const now = (answer?.result === "OK" && answer.return) || shown;
    refusal = whyNoMeeting(KIV, shown, now);
    const found = now[address] || shown[address];
    return !refusal && isReturnAddress(found) ? found : undefined;
  };
  await openWhenFound(KIV, find, openOnPhone);
  if (!refusal) return true;
  announceChange(KIV, "appointments");
  outcome.tell({ type: "warning", msg: refusal });
  return false;
}
