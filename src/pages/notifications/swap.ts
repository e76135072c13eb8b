/*
 * Trades the patient's appointment for the offered earlier one and tells the caller whether the
 * offer is still open. The request goes through makeChange, which also receives a way to look up
 * both appointments and the words for a refusal. Depending on the resulting state, the patient
 * lands on the new appointment or gets an alert.
 */
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type ChangeKind, makeChange } from "../../core/page/ledger.ts";
import { watchPage } from "../../core/page/left-page.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { readReservation } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationCancelled } from "../../records/reservation-status.ts";
import { visitMatter } from "../../records/visit-matter.ts";

export interface Swap {
  /** The earlier appointment, which is offered. */
  resid: Id;
  /** The one that is given back for it. */
  replaceable_resid: Id;
}

export const swap: ChangeKind<Swap> = {
  name: "swap",
  touches: "appointments",
  async look(KIV, { resid, replaceable_resid }) {
    // Reads both appointments at the same time. Promise.all keeps the order of the ids, so the
    // offered one comes first, and it rejects if one of the reads rejects.
    const [kept, given] = await Promise.all([resid, replaceable_resid].map((id) => readReservation(KIV, id)));
    // One unreadable appointment is enough to leave the result open, which undefined expresses.
    if (kept?.result !== "OK" || given?.result !== "OK" || !kept.return || !given.return) return undefined;
    // Needs both halves, because an offered time can be active while the old appointment still
    // stands.
    return { isMade: isReservationActive(kept.return) && isReservationCancelled(given.return) };
  },
  words: (_KIV, _data, { state, answer }) =>
    state === "refused" ? { msg: `${answer?.msg ?? ""}<br/>${t("Wait Swap Fail")}` } : {},
};

/** Takes the earlier time. Answers whether it is still on offer, which only the platform's own refusal ends. */
export async function swapAppointments(KIV: Kiv, data: Swap): Promise<boolean> {
  // Starts watching before the request, so that a page change during the wait is noticed.
  const isLeft = watchPage();
  KIV.TM.blockLoading();
  const { state, answer } = await makeChange(KIV, swap, {
    matter: visitMatter(data.resid),
    about: t("Wait Swap About"),
    data,
    send: (outcome) =>
      KIV.ajaxRest({
        fetch_fn: "replace_reservation",
        ajax: { options: { method: "GET" }, data: { ...data } },
        ...certain,
        outcome,
      }),
    show({ state, answer }, alert, outcome) {
      if (state === "made")
        KIV.goToPrintReservation((answer?.return as Id | undefined) || data.resid, undefined, alert);
      else outcome.tell(alert);
    },
  });
  if (!isLeft()) KIV.TM.unblockLoading();
  // The offer ends with a refusal that carries an answer; a refusal without one leaves it open.
  return state !== "refused" || !answer;
}
