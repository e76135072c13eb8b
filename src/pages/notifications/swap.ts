import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { checked } from "../../core/requests/certain-answer.ts";
import { t } from "../../phrases/translator.ts";
import { readReservation } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationCancelled } from "../../records/reservation-status.ts";
import { lateRequestsArrive } from "../../utilities/pending.ts";

export interface Swap {
  /** The earlier appointment, which is offered. */
  resid: Id;
  /** The one that is given back for it. */
  replaceable_resid: Id;
}

/** Every answer, also an exception; nothing when there is none. */
const requestSwap = (KIV: Kiv, swap: Swap, outcome: Outcome): Promise<ResponseEnvelope<Id> | undefined> =>
  KIV.ajax<Id>({
    fetch_fn: "replace_reservation",
    ajax: { options: { method: "GET" }, data: { ...swap } },
    background: true,
    outcome,
  }).catch((failure: ResponseEnvelope<Id> | undefined) => failure);

/** Looks at both appointments; nothing when nobody can tell. */
async function isSwapped(KIV: Kiv, { resid, replaceable_resid }: Swap): Promise<boolean | undefined> {
  const [kept, given] = await Promise.all([resid, replaceable_resid].map((id) => readReservation(KIV, id)));
  if (kept?.result !== "OK" || given?.result !== "OK" || !kept.return || !given.return) return undefined;
  return isReservationActive(kept.return) && isReservationCancelled(given.return);
}

function tellFailure(
  KIV: Kiv,
  outcome: Outcome,
  answer: ResponseEnvelope | undefined,
  isMade: boolean | undefined,
): void {
  if (!answer) {
    const msg = isMade === false ? t("Kiv Change Not Made") : t("Wait Swap Unknown");
    outcome.tell({ type: "warning", msg });
  } else if (checked(KIV, answer)) {
    outcome.tell({ type: "danger", msg: `${answer.msg ?? ""}<br/>${t("Wait Swap Fail")}` });
  }
}

/**
 * Takes the earlier time. A refusal may mean that an earlier try, whose answer was lost, has arrived: what has become of
 * the two appointments is looked up before the patient is told.
 */
export async function swapAppointments(KIV: Kiv, swap: Swap): Promise<void> {
  const outcome = awaitOutcome(KIV, { about: t("Wait Swap About") });
  KIV.TM.blockLoading();
  const answer = await requestSwap(KIV, swap, outcome);
  let isMade: boolean | undefined = answer?.result === "OK";
  if (!isMade) isMade = await isSwapped(KIV, swap);
  if (!isMade && !answer) {
    await lateRequestsArrive();
    isMade = await isSwapped(KIV, swap);
  }
  // Without a certain no, both appointments may have changed.
  if (isMade !== false) announceChange(KIV, "appointments");
  const isHere = outcome.isHere();
  if (isHere) KIV.TM.unblockLoading();
  if (!isMade) {
    tellFailure(KIV, outcome, answer, isMade);
    return;
  }
  const isCertain = answer?.result === "OK";
  const alert = { type: "success", msg: isCertain ? answer.msg : t("Kiv Change Arrived") } as const;
  if (isHere) KIV.goToPrintReservation((isCertain && answer.return) || swap.resid, undefined, alert);
  else outcome.tell(alert);
}
