import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit, visitName } from "../../records/about-visit.ts";
import { type Place, standsAt, toldWithNewTime, whyNotMoved } from "../../records/moved-visit.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { namingPatient } from "../../records/reservation-patient.ts";
import { readReservation, updateReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { whileSent } from "../../records/while-sent.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { lateRequestsArrive, untilAnswered } from "../../utilities/pending.ts";
import { type Availability, bookingFieldsOf } from "../slot.ts";
import { SLOT_IS_GONE } from "./choosing.ts";
import { changeRescheduling } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { searchAgain } from "./searching.ts";

interface MovedAnswer extends ResponseEnvelope {
  additional_return?: {
    reservations?: Record<string, (ReservationFields & { msg?: string }) | undefined>;
    checkin?: unknown;
    kiv_configurations?: unknown;
  };
}

interface Move {
  resid: Id;
  from: ReservationFields;
  to: Place;
  userid: Id | undefined;
}

/** The appointment's page opens with what the move has changed. */
function showMoved(KIV: Kiv, { resid, from, to, userid }: Move, answer: MovedAnswer, outcome: Outcome): void {
  const { reservations, checkin, kiv_configurations } = answer.additional_return ?? {};
  const reservation = reservations?.[resid];
  const store = KIV.localStorage;
  announceChange(KIV, "appointments");
  const told = reservation?.msg ?? answer.msg;
  const visit = { ...from, ...to, ...reservation };
  if (!outcome.isHere()) {
    outcome.tell({ type: "success", msg: toldWithNewTime(KIV, visit, told) }, visitName(KIV, visit));
    return;
  }
  if (reservation) {
    const moved = { ...reservation, id: resid };
    store.set("last_reservation_modified", moved);
    // The browser's back button leads here again: that list must move the appointment once more, and not book another.
    store.set("rescheduleReservation", moved);
    if (checkin) store.set("last_reservation_modified_checkin_configs", checkin);
    if (kiv_configurations) store.set("last_reservation_modified_kiv_configurations", kiv_configurations);
  }
  // Staff come back to a list of many.
  const msg = KIV.isAdminLoggedIn() ? namingPatient(KIV, visit, toldWithNewTime(KIV, visit, told)) : told;
  KIV.goToPrintReservation(resid, empty(userid) ? undefined : userid, { type: "success", msg });
}

/** Whether the free times can say at once what is being moved. */
export const isMovedKnown = (KIV: Kiv, resid: Id): boolean =>
  String(KIV.localStorage.get<ReservationFields>("rescheduleReservation")?.resid) === String(resid);

type Recalled = "movable" | "ended" | "unknown";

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
  if (answer.result !== "OK" || !now)
    return isStaff && isMovedKnown(KIV, resid) ? "movable" : leaveMove(KIV, answer.msg);
  if (isReservationCancelled(now)) return leaveMove(KIV, t("Kiv Move Cancelled"), { resid, userid });
  if (isStaff && empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations")))
    return leaveMove(KIV, t("Kiv Move Not Allowed"), { resid, userid });
  if (!isStaff && empty(now.is_reschedulable)) return leaveMove(KIV, t("Kiv Move Too Late"), { resid, userid });
  const prevReservation = { ...now, resid };
  KIV.localStorage.set("rescheduleReservation", prevReservation);
  for (const key of ["rescheduleReservation", "last_reservation_modified"]) KIV.setLocalStorageDisposable(key);
  const { store } = KIV.AvailabilitiesApp;
  const isShown = String(store?.getState().querystring.reservationid) === String(resid);
  if (isShown) store?.dispatch(changeRescheduling({ prevReservation }));
  return "movable";
}

function leaveMove(KIV: Kiv, msg?: string, moved?: { resid: Id; userid?: Id | undefined }): "ended" {
  const alert = { type: "warning", msg } as const;
  KIV.clearResponseCacheItemsByJsonFn("reservations");
  // Opened once more, its page would stand twice in the browser's history, and the first way back seem to do nothing.
  if (moved && window.history.length > 1 && KIV.getLastPageRoute().endsWith(`/print/${pathSegment(moved.resid)}`)) {
    KIV.once("subapp:start", () => KIV.execute("KIV:alert", alert));
    window.history.back();
    return "ended";
  }
  // Going back would only lead here again.
  KIV.navigate("", { trigger: false, replace: true });
  if (moved) KIV.goToPrintReservation(moved.resid, empty(moved.userid) ? undefined : moved.userid, alert);
  else KIV.goToMyReservations(undefined, alert);
  return "ended";
}

/** The appointment as it stands once a move had time to arrive; nothing when the platform cannot be asked. */
async function readMoved(KIV: Kiv, resid: Id, to: Place, isUnderWay: boolean): Promise<ReservationFields | undefined> {
  if (!KIV.isLoggedIn()) return undefined;
  const answer = await readReservation(KIV, resid);
  if (answer?.result !== "OK" || !answer.return) return undefined;
  if (!isUnderWay || standsAt(answer.return, to)) return answer.return;
  await lateRequestsArrive();
  return readMoved(KIV, resid, to, false);
}

const foundMoved = (resid: Id, now: ReservationFields): MovedAnswer => ({
  result: "OK",
  additional_return: { reservations: { [resid]: { ...now, msg: t("Kiv Move Arrived") } } },
});

/** A portal's centres number their services each in their own way. */
const isOtherService = ({ activityid }: ReservationFields, slot: Partial<Availability>): boolean =>
  !empty(activityid) &&
  !empty(slot.activityid) &&
  ![slot.activityid, slot.portal_activityid].map(String).includes(String(activityid));

/** Moves the appointment to the chosen slot. */
export const confirmUpdate =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { prevReservation, nextReservation, loading } = getState().rescheduling;
    if (loading || !prevReservation.resid) return;
    if (isOtherService(prevReservation, nextReservation)) {
      dispatch(changeRescheduling({ confirmDialog: false }));
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Move Other Service") });
      return;
    }
    dispatch(changeRescheduling({ loading: true }));
    const { start_date, startTime, resourceid } = nextReservation;
    const to = { start_date, startTime, resourceid };
    await whileSent(KIV, prevReservation, (attempt) => dispatch(sendMove(KIV, to, attempt)), to);
  };

const sendMove =
  (KIV: Kiv, to: Place, attempt: AbortSignal): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { rescheduling, querystring } = getState();
    const { prevReservation: from, nextReservation } = rescheduling;
    const resid = from.resid ?? "";
    const userid = querystring.userid as Id | undefined;
    const move = { resid, from, to, userid };
    const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, from) });
    const slot = bookingFieldsOf(nextReservation as Availability);
    const heard = { preventThrowException: true, handlesNoAnswer: true, outcome };
    const answer = await updateReservation(KIV, from, slot, heard).catch(() => undefined);
    const isUnanswered = answer?.exception === NO_ANSWER;
    // "Taken" may mean: by this very appointment, which an earlier try has moved.
    const now = answer?.result === "OK" ? undefined : await readMoved(KIV, resid, to, isUnanswered);
    const arrived = now && standsAt(now, to) ? foundMoved(resid, now) : undefined;
    const success = answer?.result === "OK" ? answer : arrived;
    dispatch(changeRescheduling({ loading: Boolean(success), confirmDialog: false }));
    if (success) {
      showMoved(KIV, move, success, outcome);
      // Only now, so that this page, which leads on, does not ask what has become of its own move.
      dispatch(changeRescheduling({ loading: false }));
    } else if (isUnanswered) {
      // It may still arrive.
      announceChange(KIV, "appointments");
      if (attempt.aborted) return;
      outcome.tell({
        type: "warning",
        msg: now ? whyNotMoved(KIV, now, from) : t("Kiv Move Unknown"),
        ignoreTimeout: true,
      });
      const lookAgain = async () => {
        const isAsked = () => !attempt.aborted && KIV.isLoggedIn() && outcome.isOurs();
        const found = await untilAnswered(async () => (isAsked() ? readMoved(KIV, resid, to, false) : undefined));
        if (!found || !isAsked()) return;
        if (standsAt(found, to)) showMoved(KIV, move, foundMoved(resid, found), outcome);
        else outcome.tell({ type: "warning", msg: whyNotMoved(KIV, found, from) });
      };
      if (!now) window.addEventListener("online", lookAgain, { once: true, signal: attempt });
    } else if (answer && SLOT_IS_GONE.includes(answer.exception)) {
      outcome.tell({ type: "warning", msg: t("Kiv Slot Already Taken") });
      if (outcome.isHere()) await dispatch(searchAgain(KIV));
    } else if (answer) {
      // It may have been cancelled in another window since, which says more than the refusal.
      const hasEnded = outcome.isHere() && (await recallMoved(KIV, resid, userid)) === "ended";
      if (!hasEnded) outcome.tell({ type: "danger", msg: answer.msg });
    }
  };

export const clearRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(changeRescheduling({ confirmDialog: false }));
