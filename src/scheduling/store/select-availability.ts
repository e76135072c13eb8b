import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { lockAvailability } from "../../records/reservation-requests.ts";
import { saveListPosition } from "../../shell/list-position.ts";
import { newFetchRetryAttempts } from "../search-responses.ts";
import {
  type Availability,
  areSlotsConflicting,
  getSlotFieldsToSend,
  getSlotsOfEntry,
  type Solution,
} from "../slot.ts";
import { saveChosenSlotById } from "./chosen-slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { setRetryDialogShown, setSlotLockedDialogShown, updateRescheduling, updateSlotList } from "./list-reducers.ts";
import { fetchAvailabilities, searchWeek } from "./search-slots.ts";
import { findSlotOrSolution, getShownSearch, isRescheduling, isStateOfCurrentStore } from "./selectors.ts";

const isSolution = (entry: Availability | Solution): entry is Solution => "solutionid" in entry;

/** The number of locked slots that are remembered, because staff choose many slots each day. */
const MAX_SAVED_LOCKS = 50;

/**
 * Returns the slots that need a lock. Returns none for visitors, because a lock belongs to a session. Leaves out slots
 * that this window has already locked, because the platform may refuse a second lock.
 */
function findSlotsToLock(KIV: Kiv, slots: readonly Availability[]): Availability[] {
  if (!KIV.isLoggedIn()) return [];
  const lockedSlots = KIV.localStorage.get("lockedSlots") ?? [];
  return slots.filter((slot) => !lockedSlots.some((lockedSlot) => areSlotsConflicting(lockedSlot, slot)));
}

function saveLockedSlots(KIV: Kiv, slots: readonly Availability[], ownerId: Id | undefined): void {
  const store = KIV.localStorage.findUserSection(ownerId);
  const newLocks = slots.map(({ id, resourceid, start_datetime_timestamp, end_datetime_timestamp }) => ({
    id,
    resourceid,
    start_datetime_timestamp,
    end_datetime_timestamp,
  }));
  store?.set("lockedSlots", [...(store.get("lockedSlots") ?? []), ...newLocks].slice(-MAX_SAVED_LOCKS));
}

/**
 * Locks the slot, or all slots of a solution, and opens the booking summary. When rescheduling, opens the dialog that
 * confirms the new slot instead.
 */
export const selectAvailability =
  (KIV: Kiv, id: Id): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const chosenEntry = findSlotOrSolution(state, id);
    if (!chosenEntry) return;
    if (!isSolution(chosenEntry) && isRescheduling(state)) {
      // Ignores the slot while the appointment is still being moved to another one. Staff can use the list meanwhile,
      // and a second confirmation would look as if the appointment were moved to this slot.
      if (state.rescheduling.loading) return;
      dispatch(updateRescheduling({ nextReservation: { ...chosenEntry }, confirmDialog: true }));
      return;
    }
    // Saves the scroll position now, because the list is hidden while the slot is being locked.
    saveListPosition(KIV);
    const openSummary = () => {
      // Saves the slot if a refresh has removed it from the list in the meantime.
      if (!findSlotOrSolution(getState(), id)) saveChosenSlotById(KIV, state, id);
      KIV.trigger(state.isMultiple ? "availabilities:multiple:summary" : "availabilities:summary", id);
    };
    // If this user's booking of the slot is already being sent, opens the summary without a new lock, because the
    // platform would refuse the lock.
    if (String(state.id) === String(id) && ["sending", "unknown"].includes(state.bookingStep)) return openSummary();
    const slotsToLock = findSlotsToLock(KIV, getSlotsOfEntry(chosenEntry));
    if (slotsToLock.length === 0) return openSummary();
    const lockedFields = isSolution(chosenEntry)
      ? { availabilities: slotsToLock.map(getSlotFieldsToSend) }
      : getSlotFieldsToSend(chosenEntry);
    const [ownerId, listRoute] = [KIV.getLoggedUserId(), KIV.getCurrentRoute()];
    // After an exception the user has been notified, and can choose another slot in the list.
    const response = await lockAvailability(KIV, lockedFields).catch(() => undefined);
    const expiredSessionStore = ownerId && !KIV.isLoggedIn() && KIV.localStorage.findUserSection(ownerId);
    if (expiredSessionStore) {
      // The session has expired. Saves the slot for its user, so that the sign-in returns to this slot.
      saveChosenSlotById(KIV, state, id, ownerId);
      expiredSessionStore.set("anchorPageRoute", `${listRoute}/summary/${id}`);
      return;
    }
    if (!response) return;
    // If the response is lost, the platform may have locked the slots.
    if (response.result === "OK" || response.exception === NO_RESPONSE_EXCEPTION)
      saveLockedSlots(KIV, slotsToLock, ownerId);
    if (!isStateOfCurrentStore(KIV, getState())) return;
    if (response.result === "OK") openSummary();
    else if (response.exception !== NO_RESPONSE_EXCEPTION) dispatch(setSlotLockedDialogShown(true));
  };

/** Refreshes the list after the chosen slot was taken by somebody else. */
export const confirmRetry =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  (dispatch) => {
    dispatch(setSlotLockedDialogShown(false));
    return dispatch(fetchAvailabilities(KIV));
  };

/** Repeats the search after an error of the platform. */
export const retryFailedSearch =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  (dispatch) => {
    KIV.execute("KIV:clearAlert");
    return dispatch(fetchAvailabilities(KIV));
  };

/**
 * Starts a new series of retries after the user has agreed to wait for the overloaded platform. This search is the
 * first retry.
 */
export const newRetryAttempts =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { attempts } = newFetchRetryAttempts(KIV);
    dispatch(setRetryDialogShown(false));
    dispatch(updateSlotList({ retyFetchAttempts: { attempts: attempts - 1, confirmed: true } }));
    const { requestedWeek } = getShownSearch(getState());
    if (requestedWeek) await dispatch(searchWeek(KIV, { ...requestedWeek }));
  };

export const noResultsCancelButton =
  (KIV: Kiv): StoreThunk =>
  (dispatch) => {
    dispatch(setRetryDialogShown(false));
    dispatch(updateSlotList({ retyFetchAttempts: newFetchRetryAttempts(KIV) }));
  };
