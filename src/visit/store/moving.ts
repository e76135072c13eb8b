import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit } from "../../records/about-visit.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { namingPatient } from "../../records/reservation-helpers.ts";
import { readReservation, updateReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { whileSent } from "../../records/while-sent.ts";
import { startsWith } from "../../utilities/clock.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { lateRequestsArrive, untilAnswered } from "../../utilities/pending.ts";
import { type Availability, bookingFieldsOf } from "../slot.ts";
import { SLOT_IS_GONE } from "./choosing.ts";
import { changeRescheduling } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { searchAgain } from "./searching.ts";
import type { AvailabilitiesState } from "./state.ts";

interface MovedAnswer extends ResponseEnvelope {
  additional_return?: {
    reservations?: Record<string, (ReservationFields & { msg?: string }) | undefined>;
    checkin?: unknown;
    kiv_configurations?: unknown;
  };
}

/** The appointment's page opens with what the move has changed. */
function showMoved(KIV: Kiv, state: AvailabilitiesState, resid: Id, answer: MovedAnswer, outcome: Outcome): void {
  const { prevReservation } = state.rescheduling;
  const { reservations, checkin, kiv_configurations } = answer.additional_return ?? {};
  const reservation = reservations?.[resid];
  const store = KIV.localStorage;
  announceChange(KIV, "appointments");
  const told = reservation?.msg ?? answer.msg;
  if (!outcome.isHere()) {
    outcome.tell({ type: "success", msg: told });
    return;
  }
  const msg = namingPatient(KIV, { ...prevReservation, ...reservation }, told);
  if (reservation) {
    const moved = { ...reservation, id: resid };
    store.set("last_reservation_modified", moved);
    // The browser's back button leads here again: that list must move the appointment once more, and not book another.
    store.set("rescheduleReservation", moved);
    if (checkin) store.set("last_reservation_modified_checkin_configs", checkin);
    if (kiv_configurations) store.set("last_reservation_modified_kiv_configurations", kiv_configurations);
  }
  const userid = state.querystring.userid as Id;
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

/** The appointment if it stands at the new time, null if it does not, nothing when the platform cannot be asked. */
async function findMoved(
  KIV: Kiv,
  resid: Id,
  slot: Partial<Availability>,
  isUnderWay: boolean,
): Promise<ReservationFields | null | undefined> {
  if (!KIV.isLoggedIn()) return undefined;
  const answer = await readReservation(KIV, resid);
  if (answer?.result !== "OK" || !answer.return) return undefined;
  const { return: now } = answer;
  const isAt = startsWith(now, slot) && String(now.resourceid) === String(slot.resourceid);
  if (isAt) return now;
  if (!isUnderWay) return null;
  await lateRequestsArrive();
  return findMoved(KIV, resid, slot, false);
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
  (dispatch, getState) => {
    const { prevReservation, nextReservation } = getState().rescheduling;
    const { start_date, startTime, resourceid } = nextReservation;
    return whileSent(KIV, prevReservation, () => dispatch(sendMove(KIV)), { start_date, startTime, resourceid });
  };

const sendMove =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { prevReservation, nextReservation, loading } = getState().rescheduling;
    const { resid } = prevReservation;
    if (loading || !resid) return;
    if (isOtherService(prevReservation, nextReservation)) {
      dispatch(changeRescheduling({ confirmDialog: false }));
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Move Other Service") });
      return;
    }
    dispatch(changeRescheduling({ loading: true }));
    const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, prevReservation) });
    const slot = bookingFieldsOf(nextReservation as Availability);
    const heard = { preventThrowException: true, handlesNoAnswer: true, outcome };
    const answer = await updateReservation(KIV, prevReservation, slot, heard).catch(() => undefined);
    const isUnanswered = answer?.exception === NO_ANSWER;
    // "Taken" may mean: by this very appointment, which an earlier try has moved.
    const current = answer?.result === "OK" ? undefined : await findMoved(KIV, resid, nextReservation, isUnanswered);
    const isMoved = answer?.result === "OK" || Boolean(current);
    dispatch(changeRescheduling({ loading: isMoved, confirmDialog: false }));
    if (isMoved) {
      showMoved(KIV, getState(), resid, current ? foundMoved(resid, current) : (answer as MovedAnswer), outcome);
      // Only now, so that this page, which leads on, does not ask what has become of its own move.
      dispatch(changeRescheduling({ loading: false }));
    } else if (answer) {
      const isTaken = SLOT_IS_GONE.includes(answer.exception);
      if (isUnanswered) {
        const msg = t(current === null ? "Kiv Change Not Made" : "Kiv Move Unknown");
        // It may still arrive.
        announceChange(KIV, "appointments");
        outcome.tell({ type: "warning", msg, ignoreTimeout: true });
        const lookAgain = async () => {
          const isAsked = () => KIV.isLoggedIn() && outcome.isOurs() && !getState().rescheduling.loading;
          const look = async () => (isAsked() ? findMoved(KIV, resid, nextReservation, false) : undefined);
          const found = await untilAnswered(look);
          if (found === undefined || !isAsked()) return;
          if (found) showMoved(KIV, getState(), resid, foundMoved(resid, found), outcome);
          else outcome.tell({ type: "warning", msg: t("Kiv Change Not Made") });
        };
        if (current === undefined) window.addEventListener("online", lookAgain, { once: true });
      } else if (isTaken) {
        outcome.tell({ type: "warning", msg: t("Kiv Slot Already Taken") });
        if (outcome.isHere()) await dispatch(searchAgain(KIV));
      } else if (!outcome.isHere()) {
        outcome.tell({ type: "danger", msg: answer.msg });
      } else if ((await recallMoved(KIV, resid, getState().querystring.userid as Id)) !== "ended") {
        // It may have been cancelled in another window since, which says more than the refusal.
        outcome.tell({ type: "danger", msg: answer.msg });
      }
    }
  };

export const clearRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(changeRescheduling({ confirmDialog: false }));
