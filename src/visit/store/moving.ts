import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { makeChange, type Result } from "../../core/page/ledger.ts";
import { certain, NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { visitInLedger } from "../../records/about-visit.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { readReservation, updateReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { type MovedAnswer, move, movedVisit } from "../move.ts";
import { type Availability, bookingFieldsOf, SLOT_IS_GONE } from "../slot.ts";
import { changeRescheduling } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { searchAgain } from "./searching.ts";

/** Whether the free times can say at once what is being moved. */
export const isMovedKnown = (KIV: Kiv, resid: Id): boolean =>
  String(KIV.localStorage.get("rescheduleReservation")?.resid) === String(resid);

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
    await dispatch(sendMove(KIV));
    dispatch(changeRescheduling({ loading: false, confirmDialog: false }));
  };

/** What the appointment's page opens with. */
function handOver(KIV: Kiv, { answer, now }: Result<ReservationFields>, resid: Id): void {
  const { reservations, checkin, kiv_configurations } = (answer as MovedAnswer | undefined)?.additional_return ?? {};
  const reservation = reservations?.[resid] ?? now;
  const store = KIV.localStorage;
  if (reservation) {
    const moved = { ...reservation, id: resid };
    store.set("last_reservation_modified", moved);
    // The browser's back button leads here again: that list must move the appointment once more, and not book another.
    store.set("rescheduleReservation", moved);
    if (checkin) store.set("last_reservation_modified_checkin_configs", checkin);
    if (kiv_configurations) store.set("last_reservation_modified_kiv_configurations", kiv_configurations);
  }
}

const sendMove =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { rescheduling, querystring } = getState();
    const { prevReservation: from, nextReservation } = rescheduling;
    const { start_date, startTime, resourceid } = nextReservation;
    const resid = from.resid ?? "";
    const userid = empty(querystring.userid) ? undefined : (querystring.userid as Id);
    const slot = bookingFieldsOf(nextReservation as Availability);
    await makeChange(KIV, move, {
      ...visitInLedger(KIV, from),
      data: movedVisit(from, { start_date, startTime, resourceid }),
      send: (outcome) => updateReservation(KIV, from, slot, { ...certain, outcome }),
      async show(result, alert, outcome) {
        const isTaken = SLOT_IS_GONE.includes(result.answer?.exception);
        if (result.state === "made") {
          handOver(KIV, result, resid);
          KIV.goToPrintReservation(resid, userid, alert);
          // It may have been cancelled in another window since, which says more than the refusal.
        } else if (result.state !== "refused" || isTaken || (await recallMoved(KIV, resid, userid)) !== "ended") {
          outcome.tell(alert);
          if (isTaken) await dispatch(searchAgain(KIV));
        }
      },
    });
  };

export const clearRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(changeRescheduling({ confirmDialog: false }));
