import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { lockAvailability } from "../../records/reservation-requests.ts";
import { keepListPlace } from "../../shell/list-place.ts";
import { newFetchRetryAttempts } from "../search-answers.ts";
import { type Availability, bookingFieldsOf, type Solution } from "../slot.ts";
import { changeRescheduling, changeSlots, setLockRequestErrorDialog, setRetryDialog } from "./fields.ts";
import { rememberTime } from "./hand-off.ts";
import type { StoreAction } from "./hooks.ts";
import { searchAgain, showWeek } from "./searching.ts";
import { chosenEntry, currentSearch, isPageOpen, isRescheduling } from "./selectors.ts";

const isSolution = (entry: Availability | Solution): entry is Solution => "solutionid" in entry;

/** Holds the slot, or all slots of a solution, and goes on to the booking summary. */
export const selectAvailability =
  (KIV: Kiv, id: Id): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const chosen = chosenEntry(state, id);
    if (!chosen) return;
    if (!isSolution(chosen) && isRescheduling(state)) {
      // Staff may go on meanwhile. Another question would look as if the appointment were on its way to that time.
      if (state.rescheduling.loading) return;
      dispatch(changeRescheduling({ nextReservation: { ...chosen }, confirmDialog: true }));
      return;
    }
    // While the time is being held, the list is covered, and forgets where it stood.
    keepListPlace(KIV);
    const openSummary = () => {
      // The list may have been refreshed while the slot was being held, and no longer offers it.
      if (!chosenEntry(getState(), id)) rememberTime(KIV, state, id);
      KIV.trigger(state.isMultiple ? "availabilities:multiple:summary" : "availabilities:summary", id);
    };
    // The platform would say that somebody is booking this time already, and it is this very person.
    if (String(state.id) === String(id) && ["sending", "unknown"].includes(state.bookingStep)) return openSummary();
    const held = isSolution(chosen)
      ? { availabilities: chosen.availabilities.map(bookingFieldsOf) }
      : bookingFieldsOf(chosen);
    const [ownerid, list] = [KIV.getLoggedUserId(), KIV.getCurrentRoute()];
    // After an exception the patient knows why, and chooses from the same list.
    const answer = await lockAvailability(KIV, held).catch(() => undefined);
    const awaited = ownerid && !KIV.isLoggedIn() && KIV.localStorage.of(ownerid);
    if (awaited) {
      // The clinic has ended the session: the sign-in goes on to the time that was just chosen.
      rememberTime(KIV, state, id, ownerid);
      awaited.set("anchorPageRoute", `${list}/summary/${id}`);
      return;
    }
    if (!answer || !isPageOpen(KIV, getState())) return;
    if (answer.result === "OK") openSummary();
    else if (answer.exception !== NO_ANSWER) dispatch(setLockRequestErrorDialog(true));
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
