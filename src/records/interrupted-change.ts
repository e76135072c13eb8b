import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { startsWith } from "../utilities/clock.ts";
import { lateRequestsArrive, untilAnswered } from "../utilities/pending.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { readReservation } from "./reservation-requests.ts";
import { isReservationCancelled } from "./reservation-status.ts";
import { CHANGE_UNDER_WAY, type Interrupted } from "./while-sent.ts";

/** Whoever comes back later than this reads it in the appointment itself. */
const NEWS_LASTS = 5 * 60_000;

/** Tells what has become of a change that was being sent when its page was loaded anew. */
export async function followInterruptedChange(KIV: Kiv): Promise<void> {
  const kept = KIV.localStorage.get<Interrupted>(CHANGE_UNDER_WAY);
  KIV.localStorage.unset(CHANGE_UNDER_WAY);
  if (!kept || Date.now() - kept.at > NEWS_LASTS) return;
  const isSender = () => KIV.isLoggedIn() && String(KIV.getLoggedUserId()) === String(kept.ownerid);
  const { resid, about, to } = kept;
  const look = async (): Promise<boolean | undefined> => {
    const answer = isSender() ? await readReservation(KIV, resid) : undefined;
    const now = answer?.result === "OK" ? answer.return : undefined;
    return (
      now &&
      (to ? startsWith(now, to) && String(now.resourceid) === String(to.resourceid) : isReservationCancelled(now))
    );
  };
  // By then the first page stands, and the request has had its time.
  await lateRequestsArrive();
  const outcome = awaitOutcome(KIV, { about: "" });
  let isMade = await untilAnswered(look);
  if (isMade === false) {
    await lateRequestsArrive();
    isMade = await untilAnswered(look);
  }
  if (!isSender()) return;
  announceChange(KIV, "appointments");
  const tell = (type: "success" | "warning", text: string) => {
    outcome.tell({ type, msg: `${escapeMarkup(about)}: ${text}`, ignoreTimeout: type === "warning" });
  };
  if (isMade) tell("success", t(to ? "Kiv Move Arrived" : "Kiv Change Arrived"));
  else if (isMade === false) tell("warning", t("Kiv Change Not Made"));
  else {
    tell("warning", t("Kiv Change Unknown"));
    const lookAgain = () => {
      KIV.localStorage.set(CHANGE_UNDER_WAY, { ...kept, at: Date.now() });
      void followInterruptedChange(KIV);
    };
    window.addEventListener("online", lookAgain, { once: true });
  }
}
