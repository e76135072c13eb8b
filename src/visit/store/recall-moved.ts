import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { readReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { changeRescheduling } from "./fields.ts";
import { isMovedKnown } from "./moving.ts";

export type Recalled = "movable" | "ended" | "unknown";

/**
 * Asks for the appointment that a search is to move. What the page knows of it goes with the session, and may be older
 * than a change in another window. Whoever cannot move it any more is led to where it stands.
 */
export async function recallMoved(KIV: Kiv, resid: Id, userid?: Id): Promise<Recalled> {
  const route = KIV.getCurrentRoute();
  const answer = await readReservation(KIV, resid);
  if (!answer || answer.result === "EXCEPTION" || answer.exception === NO_ANSWER) return "unknown";
  // The person has gone on, or the end of the session has led to the sign-in.
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return "ended";
  const { return: now } = answer;
  // Staff have rights of their own, and appointments that are found in another way.
  const isStaff = KIV.isAdminLoggedIn();
  if (answer.result !== "OK" || !now) return isStaff && isMovedKnown(KIV, resid) ? "movable" : endMove(KIV, answer.msg);
  if (isReservationCancelled(now)) return endMove(KIV, t("Kiv Move Cancelled"), { resid, userid });
  if (isStaff && empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations")))
    return endMove(KIV, t("Kiv Move Not Allowed"), { resid, userid });
  if (!isStaff && empty(now.is_reschedulable)) return endMove(KIV, t("Kiv Move Too Late"), { resid, userid });
  const prevReservation = { ...now, resid };
  KIV.localStorage.set("rescheduleReservation", prevReservation);
  const { store } = KIV.AvailabilitiesApp;
  const isShown = String(store?.getState().querystring.reservationid) === String(resid);
  if (isShown) store?.dispatch(changeRescheduling({ prevReservation }));
  return "movable";
}

interface Moved {
  resid: Id;
  userid?: Id | undefined;
}

function endMove(KIV: Kiv, msg?: string, moved?: Moved): "ended" {
  KIV.clearResponseCacheItemsByJsonFn("reservations");
  leaveMove(KIV, { type: "warning", msg }, moved);
  return "ended";
}

/** Leads to the appointment, or to all of them: there is nothing left to do here for whoever goes back. */
export function leaveMove(KIV: Kiv, alert: AlertOptions, moved?: Moved): void {
  // Opened once more, its page would stand twice in the browser's history, and the first way back seem to do nothing.
  const { isFromList } = window.history.state ?? {};
  if (isFromList && moved && `${KIV.getLastPageRoute()}/`.includes(`/print/${pathSegment(moved.resid)}/`)) {
    KIV.once("subapp:start", () => KIV.execute("KIV:alert", alert));
    window.history.back();
    return;
  }
  KIV.navigate("", { trigger: false, replace: true });
  if (moved) KIV.goToPrintReservation(moved.resid, empty(moved.userid) ? undefined : moved.userid, alert);
  else KIV.goToMyReservations(undefined, alert);
}
