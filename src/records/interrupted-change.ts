/*
 * Picks up the stored note of a change that was cut off by a reload, reads the appointment again
 * and compares it with what was asked for. The user then hears that the change was made, was not
 * made, or cannot be known yet. In the last case the note stays, and the check runs again when the
 * browser is back online.
 */
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { lateRequestsArrive, untilAnswered } from "../utilities/pending.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { visitName } from "./about-visit.ts";
import { beginAttempt } from "./latest-attempt.ts";
import { standsAt, toldWithNewTime, whyNotMoved } from "./moved-visit.ts";
import { readReservation } from "./reservation-requests.ts";
import { isReservationCancelled } from "./reservation-status.ts";
import { CHANGE_UNDER_WAY, type Interrupted } from "./while-sent.ts";

/** Whoever comes back later than this reads it in the appointment itself. */
const NEWS_LASTS = 5 * 60_000;

/** Tells what has become of a change that was being sent when its page was loaded anew. */
export async function followInterruptedChange(KIV: Kiv): Promise<void> {
  const kept = KIV.localStorage.get<Interrupted>(CHANGE_UNDER_WAY);
  if (!kept || Date.now() - kept.at > NEWS_LASTS) {
    KIV.localStorage.unset(CHANGE_UNDER_WAY);
    return;
  }
  const { resid, about, from, to } = kept;
  const attempt = beginAttempt(resid);
  // Checked before each read and again before telling, because during the waits the user may sign
  // out or start another change of this appointment.
  const isAsked = () => !attempt.aborted && KIV.isLoggedIn() && String(KIV.getLoggedUserId()) === String(kept.ownerid);
  const look = async () => {
    const answer = isAsked() ? await readReservation(KIV, resid) : undefined;
    return answer?.result === "OK" ? answer.return : undefined;
  };
  const isMade = (now: object) => (to ? standsAt(now, to) : isReservationCancelled(now));
  // By then the first page stands, and the request has had its time.
  await lateRequestsArrive();
  const outcome = awaitOutcome(KIV, { about: "" });
  let now = await untilAnswered(look);
  // An unchanged appointment may only mean that the request is still on its way, so "not made"
  // needs a second look after another wait.
  if (now && !isMade(now)) {
    await lateRequestsArrive();
    now = await untilAnswered(look);
  }
  if (!isAsked()) return;
  announceChange(KIV, "appointments");
  const tell = (type: "success" | "warning", text: string, name = about) => {
    outcome.tell({ type, msg: `${escapeMarkup(name)}: ${text}`, ignoreTimeout: type === "warning" });
  };
  if (!now) {
    tell("warning", t("Kiv Change Unknown"));
    const lookAgain = () => {
      // A fresh time keeps the note within `NEWS_LASTS`. If the connection returns after 20
      // minutes, the old time would make the next run drop it without a word.
      KIV.localStorage.set(CHANGE_UNDER_WAY, { ...kept, at: Date.now() });
      void followInterruptedChange(KIV);
    };
    // The signal removes the listener as soon as a later attempt begins for the same appointment.
    window.addEventListener("online", lookAgain, { once: true, signal: attempt });
    return;
  }
  // Until then, another reload begins anew.
  KIV.localStorage.unset(CHANGE_UNDER_WAY);
  if (!isMade(now)) tell("warning", to ? whyNotMoved(KIV, now, from) : t("Kiv Change Not Made"));
  else if (to) tell("success", toldWithNewTime(KIV, to), visitName(KIV, now));
  else tell("success", t("Kiv Cancellation Arrived"));
}
