/*
 * Moves an appointment to the chosen slot and settles what the person sees afterwards. The
 * confirming thunk checks the state, marks the move as loading, awaits the sending thunk and then
 * clears the mark. Sending goes through the ledger's `makeChange`, whose `show` callback sorts the
 * result: a made move is written to local storage before the page is left, while other results
 * lead to a message, a new search or neither. Both thunks read the old and new reservation from
 * `rescheduling`.
 */
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { makeChange, type Result } from "../../core/page/ledger.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { visitInLedger } from "../../records/about-visit.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { updateReservation } from "../../records/reservation-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { type MovedAnswer, move, movedVisit } from "../move.ts";
import { type Availability, bookingFieldsOf, isForService, SLOT_IS_GONE } from "../slot.ts";
import { changeRescheduling } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { leaveMove, recallMoved } from "./recall-moved.ts";
import { searchAgain } from "./searching.ts";

/** Moves the appointment to the chosen slot. */
export const confirmUpdate =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { prevReservation, nextReservation, loading } = getState().rescheduling;
    // `loading` doubles as the lock: it is set before the first await, so a second confirmation
    // during the request ends here.
    if (loading || !prevReservation.resid) return;
    if (!isForService(KIV, prevReservation, nextReservation)) {
      dispatch(changeRescheduling({ confirmDialog: false }));
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Move Other Service") });
      return;
    }
    // At the front desk the next caller does not wait for it.
    const isStaff = KIV.isAdminLoggedIn();
    // For staff the dialog closes at once; for others it stays open until the move has settled.
    dispatch(changeRescheduling({ loading: true, confirmDialog: !isStaff }));
    // A move that settles after 120 ms has its timer cleared and shows no notice; one that takes
    // 900 ms shows it at 300.
    const timer = isStaff ? setTimeout(tellMoving, NOTICED, KIV, prevReservation) : undefined;
    await dispatch(sendMove(KIV));
    clearTimeout(timer);
    dispatch(changeRescheduling({ loading: false, confirmDialog: false }));
  };

/** Milliseconds after which somebody wonders whether anything happens. */
const NOTICED = 300;

/** Stands until it is known what has become of it. */
function tellMoving(KIV: Kiv, reservation: ReservationFields): void {
  // The session may have ended while the timer ran, and the message tells about the appointment.
  if (!KIV.isLoggedIn()) return;
  const { matter, about } = visitInLedger(KIV, reservation);
  const msg = `${escapeMarkup(about)}: ${t("Kiv Move Under Way")}`;
  KIV.execute("KIV:alert", { type: "info", msg, matter, isOfLeftPage: true });
}

/** What the appointment's page opens with. */
function handOver(KIV: Kiv, { answer, now }: Result<ReservationFields>, resid: Id): void {
  const { reservations, checkin, kiv_configurations } = (answer as MovedAnswer | undefined)?.additional_return ?? {};
  // The answer's own record wins over the ledger's; with neither, nothing is stored.
  const reservation = reservations?.[resid] ?? now;
  const store = KIV.localStorage;
  if (reservation) {
    // `id` comes after the spread, so it is `resid` whatever the record carries.
    const moved = { ...reservation, id: resid };
    store.set("last_reservation_modified", moved);
    // The browser's forward button leads here again: that list must move the appointment once more, and not book another.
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
        // The order of the tests below matters: `recallMoved` is asked only for a refusal that is
        // neither unknown nor about a taken slot, and its "ended" suppresses the message.
        const isTaken = SLOT_IS_GONE.includes(result.answer?.exception);
        if (result.state === "made") {
          handOver(KIV, result, resid);
          leaveMove(KIV, alert, { resid, userid });
          // It may have been moved or cancelled elsewhere since, which says more than the refusal.
        } else if (result.state === "unknown" || isTaken || (await recallMoved(KIV, resid, userid)) !== "ended") {
          outcome.tell(alert);
          if (isTaken) await dispatch(searchAgain(KIV));
        }
      },
    });
  };
