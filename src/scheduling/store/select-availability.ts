import type { Kiv } from "../../core/kiv.ts";
import { createPageLeftCheck } from "../../core/page/page-left-check.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { lockAvailability } from "../../records/reservation-requests.ts";
import { saveListPosition } from "../../shell/list-position.ts";
import { handleAppWideError } from "../../shell/response-errors.ts";
import { runWithLoadingMask } from "../../shell/run-with-loading-mask.ts";
import { t } from "../../translations/translator.ts";
import { newFetchRetryAttempts } from "../search-responses.ts";
import { type Availability, getSlotFieldsToSend, getSlotKey, getSlotsOfEntry, type Solution } from "../slot.ts";
import { saveChosenSlotById } from "./chosen-slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { setRetryDialogShown, setSlotLockedDialogShown, updateRescheduling, updateSlotList } from "./list-reducers.ts";
import { fetchAvailabilities, searchWeek } from "./search-slots.ts";
import { findSlotOrSolution, getShownSearch, isRescheduling } from "./selectors.ts";

const isSolution = (entry: Availability | Solution): entry is Solution => "solutionid" in entry;

/** The time after which the platform may release a locked slot. */
const LOCK_DURATION_MS = 600_000;

/** Returns a key that contains the session, because a lock ends with its session. */
const getLockKey = (KIV: Kiv, slot: Availability): string => `${KIV.getSessionid()} ${getSlotKey(slot)}`;

/**
 * Returns the slots that need a lock. Returns none for visitors, because a lock belongs to a session. Leaves out slots
 * that this window has already locked, because the platform may refuse a second lock.
 */
function findSlotsToLock(KIV: Kiv, slots: readonly Availability[]): Availability[] {
  if (!KIV.isLoggedIn()) return [];
  const lockEnds = KIV.localStorage.memory.get("slotLockEnds") ?? {};
  return slots.filter((slot) => (lockEnds[getLockKey(KIV, slot)] ?? 0) <= Date.now());
}

/** Locks these slots of the chosen entry. Returns undefined if the platform has not responded. */
async function lockSlots(
  KIV: Kiv,
  chosenEntry: Availability | Solution,
  slots: readonly Availability[],
): Promise<ResponseEnvelope | undefined> {
  const newLockEnds = Object.fromEntries(slots.map((slot) => [getLockKey(KIV, slot), Date.now() + LOCK_DURATION_MS]));
  const response = await lockAvailability(
    KIV,
    isSolution(chosenEntry) ? { availabilities: slots.map(getSlotFieldsToSend) } : getSlotFieldsToSend(chosenEntry),
  );
  const { memory } = KIV.localStorage;
  if (response?.result === "OK") memory.set("slotLockEnds", { ...memory.get("slotLockEnds"), ...newLockEnds });
  return response;
}

/**
 * Refreshes the list after a failed lock, and returns the current id of the chosen slot or solution. If the list no
 * longer contains it, or cannot be refreshed, tells the user and returns undefined.
 */
const findIdAfterFailedLock =
  (KIV: Kiv, chosenEntry: Availability | Solution, hasLeftPage: () => boolean): StoreThunk<Promise<Id | undefined>> =>
  async (dispatch) => {
    try {
      const { findIdInRefreshedList } = await import("./refresh-slots.ts");
      const id = await dispatch(findIdInRefreshedList(KIV, chosenEntry));
      if (id === undefined && !hasLeftPage()) dispatch(setSlotLockedDialogShown(true));
      return id;
    } catch (failure) {
      KIV.log(failure);
      if (!hasLeftPage()) KIV.execute("KIV:alert:danger", { msg: t("Service Not Reachable"), untilOnline: true });
      return undefined;
    }
  };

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
    const openSummary = (currentId = id) => {
      // Saves the slot if a refresh has removed it from the list in the meantime.
      if (!findSlotOrSolution(getState(), currentId)) saveChosenSlotById(KIV, state, id);
      KIV.trigger(state.isMultiple ? "availabilities:multiple:summary" : "availabilities:summary", currentId);
    };
    // If this user's booking of the slot is already being sent, opens the summary without a new lock, because the
    // platform would refuse the lock.
    if (String(state.id) === String(id) && ["sending", "unknown"].includes(state.bookingStep)) return openSummary();
    const slotsToLock = findSlotsToLock(KIV, getSlotsOfEntry(chosenEntry));
    if (slotsToLock.length === 0) return openSummary();
    const [ownerId, listRoute, hasLeftPage] = [KIV.getLoggedUserId(), KIV.getCurrentRoute(), createPageLeftCheck()];
    const currentId = await runWithLoadingMask(KIV, async () => {
      const response = await lockSlots(KIV, chosenEntry, slotsToLock);
      if (response?.result === "OK") return id;
      if (hasLeftPage() || handleAppWideError(KIV, response)) return undefined;
      // A platform may refuse locks for many reasons, or offer none. The slot can still be booked if it is in the list,
      // because the platform checks that again during the booking.
      return dispatch(findIdAfterFailedLock(KIV, chosenEntry, hasLeftPage));
    });
    const expiredSessionStore = ownerId && !KIV.isLoggedIn() && KIV.localStorage.findUserSection(ownerId);
    if (expiredSessionStore) {
      // The session has expired. Saves the slot for its user, so that the sign-in returns to this slot.
      saveChosenSlotById(KIV, state, id, ownerId);
      expiredSessionStore.set("anchorPageRoute", `${listRoute}/summary/${id}`);
      return;
    }
    if (currentId !== undefined && !hasLeftPage()) openSummary(currentId);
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
