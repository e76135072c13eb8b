import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { lockAvailability, updateReservation } from "../../records/reservation-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { newFetchRetryAttempts } from "../search-answers.ts";
import { type Availability, bookingFieldsOf, type Solution } from "../slot.ts";
import { changeRescheduling, changeSlots, setLockRequestErrorDialog, setRetryDialog } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { searchAgain, showWeek } from "./searching.ts";
import { chosenEntry, currentSearch, isRescheduling } from "./selectors.ts";
import type { AvailabilitiesState } from "./state.ts";

/** Refusals that mean that somebody else was faster. */
export const SLOT_IS_GONE: readonly (string | undefined)[] = [
  "VELQUIN_RESERVATION_CONFLICT",
  "MEMBER_RESERVATION_CONFLICT_ERROR",
  "PROVIDER_RESERVATION_CONFLICT_ERROR",
  "VELQUIN_RESERVATION_RED_SEMAPHORE",
];

/** The patient may have left the page while the platform was thinking. */
const isPageOpen = (KIV: Kiv, state: AvailabilitiesState) => KIV.AvailabilitiesApp.store?.getState() === state;

const isSolution = (entry: Availability | Solution): entry is Solution => "solutionid" in entry;

/** Holds the slot, or all slots of a solution, and goes on to the booking summary. */
export const selectAvailability =
  (KIV: Kiv, id: Id): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const chosen = chosenEntry(state, id);
    if (!chosen) return;
    if (!isSolution(chosen) && isRescheduling(state)) {
      dispatch(changeRescheduling({ nextReservation: { ...chosen }, confirmDialog: true }));
      return;
    }
    const held = isSolution(chosen)
      ? { availabilities: chosen.availabilities.map(bookingFieldsOf) }
      : bookingFieldsOf(chosen);
    const { result, exception } = await lockAvailability(KIV, held);
    if (!isPageOpen(KIV, getState())) return;
    if (result === "OK")
      KIV.trigger(state.isMultiple ? "availabilities:multiple:summary" : "availabilities:summary", id);
    else if (exception !== NO_ANSWER) dispatch(setLockRequestErrorDialog(true));
  };

/** Refreshes the list after a slot turned out to be taken. */
export const confirmRetry =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  (dispatch) => {
    dispatch(setLockRequestErrorDialog(false));
    return dispatch(searchAgain(KIV));
  };

/** Searches once more after the platform has failed. */
export const tryAgain =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  (dispatch) => {
    KIV.execute("KIV:clearAlert");
    return dispatch(searchAgain(KIV));
  };

/** The patient wants to wait for a busy platform: this try is the first of a new series. */
export const newRetryAttempts =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { attempts } = newFetchRetryAttempts(KIV);
    dispatch(setRetryDialog(false));
    dispatch(changeSlots({ retyFetchAttempts: { attempts: attempts - 1, confirmed: true } }));
    const { wanted } = currentSearch(getState());
    if (wanted) await dispatch(showWeek(KIV, { ...wanted }));
  };

export const noResultsCancelButton =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    dispatch(setRetryDialog(false));
    dispatch(changeSlots({ retyFetchAttempts: newFetchRetryAttempts(KIV) }));
  };

interface MovedAnswer extends ResponseEnvelope {
  additional_return?: {
    reservations?: Record<string, (ReservationFields & { msg?: string }) | undefined>;
    checkin?: unknown;
    kiv_configurations?: unknown;
  };
}

/** The appointment's page opens with what the move has changed. */
function showMoved(KIV: Kiv, state: AvailabilitiesState, resid: Id, answer: MovedAnswer): void {
  const { reservations, checkin, kiv_configurations } = answer.additional_return ?? {};
  const reservation = reservations?.[resid];
  const store = KIV.localStorage;
  if (reservation) {
    const moved = { ...reservation, id: resid };
    store.set("last_reservation_modified", moved);
    // The browser's back button leads here again: that list must move the appointment once more, and not book another.
    store.set("rescheduleReservation", moved);
    if (checkin) store.set("last_reservation_modified_checkin_configs", checkin);
    if (kiv_configurations) store.set("last_reservation_modified_kiv_configurations", kiv_configurations);
  }
  KIV.clearResponseCacheItemsByJsonFn("reservations");
  if (!isPageOpen(KIV, state)) return;
  const msg = reservation?.msg ?? answer.msg;
  const userid = state.querystring.userid as Id;
  KIV.goToPrintReservation(resid, empty(userid) ? undefined : userid, { type: "success", msg });
}

/** Moves the appointment to the chosen slot. */
export const confirmUpdate =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { prevReservation, nextReservation, loading } = getState().rescheduling;
    const { resid } = prevReservation;
    if (loading || !resid) return;
    dispatch(changeRescheduling({ loading: true }));
    const slot = bookingFieldsOf(nextReservation as Availability);
    const heard = { preventThrowException: true, keepsPage: true };
    const answer = await updateReservation(KIV, slot, resid, heard).catch(() => undefined);
    dispatch(changeRescheduling({ loading: false, confirmDialog: false }));
    if (answer?.result === "OK") {
      showMoved(KIV, getState(), resid, answer as MovedAnswer);
      return;
    }
    // What comes without an answer has been told by the request layer.
    if (!answer || answer.exception === NO_ANSWER || !isPageOpen(KIV, getState())) return;
    if (!SLOT_IS_GONE.includes(answer.exception)) {
      KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
      return;
    }
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Slot Already Taken") });
    await dispatch(searchAgain(KIV));
  };

export const clearRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(changeRescheduling({ confirmDialog: false }));
