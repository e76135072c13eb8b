import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { getReservationStartDate } from "../../records/reservation-status.ts";
import { updateBookingDraft } from "../../scheduling/booking-draft.ts";
import { fetchIsHiddenArea } from "../../scheduling/deferred/catalogue-names.ts";
import { type Availability, areSlotsConflicting, getSlotsOfEntry, type Solution } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesStore,
  fetchAvailabilities,
  fetchTranslatedSlots,
  filterSlotsInResponses,
  findChosenSlotInDraft,
  findSlotOrSolution,
  getSearch,
  isStateOfCurrentStore,
  type StoreThunk,
  saveChosenSlotById,
  searchActions,
  setMultipleData,
  setView,
} from "../../scheduling/store/index.ts";
import { isSummaryShown } from "./rules.ts";

/** Storage keys in which the chosen slot is passed to the sign-in page. */
const CHOSEN_SLOT_STORAGE_KEYS = ["last_availabilities_searched", "last_availabilities_additional_parameters"] as const;

/**
 * Whether the slot has started since it was chosen. Ignores slots that seemed to have started before that: the platform
 * offered them, so the device's clock is wrong.
 */
export function hasSlotPassed(KIV: Kiv, id: Id | null): boolean {
  const { entry, chosenAt = Date.now() } = findChosenSlotInDraft(KIV, id) ?? {};
  const starts = entry ? getSlotsOfEntry(entry).map((slot) => getReservationStartDate(KIV, slot).getTime()) : [];
  return starts.some((start) => chosenAt < start && start < Date.now());
}

/**
 * Returns the chosen slot, or all slots of the chosen solution: from the current list, from storage or from a new
 * search. Returns an empty list if the slot is not found.
 */
export async function findOrFetchChosenSlots(KIV: Kiv, store: AvailabilitiesStore, id: Id): Promise<Availability[]> {
  KIV.localStorage.unset(...CHOSEN_SLOT_STORAGE_KEYS);
  updateBookingDraft(KIV, { interruptedBookingSlot: undefined, selectedSlotCriteria: undefined });
  const listedEntry = findSlotOrSolution(store.getState(), id);
  if (listedEntry) saveChosenSlotById(KIV, store.getState(), id);
  const savedChoice = listedEntry ? undefined : findChosenSlotInDraft(KIV, id);
  if (savedChoice) store.dispatch(setMultipleData(savedChoice.areaStates));
  let selectedEntry = listedEntry ?? savedChoice?.entry;
  if (!selectedEntry && store.getState().availabilities.rawResponse.length === 0) {
    await store.dispatch(fetchAvailabilities(KIV));
    selectedEntry = findSlotOrSolution(store.getState(), id);
  }
  if (!selectedEntry) return [];
  const isTranslated = !savedChoice || savedChoice.lang === String(KIV.config.get("lang"));
  const slots = isTranslated
    ? getSlotsOfEntry(selectedEntry)
    : await store.dispatch(fetchTranslatedSlots(KIV, getSlotsOfEntry(selectedEntry)));
  const [slot, ...otherSlots] = slots;
  // Several services that are booked together always take place at a location.
  if (!slot || otherSlots.length > 0 || slot.isHiddenArea !== undefined) return slots;
  return [{ ...slot, isHiddenArea: await fetchIsHiddenArea(KIV, slot.activityid) }];
}

/**
 * Removes booked slots, and slots that conflict with them, from the search results. The user may have gone back to the
 * list during the booking.
 */
export const removeBookedSlotsFromResults =
  (KIV: Kiv, booked: readonly Availability[]): StoreThunk =>
  (dispatch, getState) => {
    const isFree = (entry: Availability | Solution) =>
      !getSlotsOfEntry(entry).some((slot) => booked.some((bookedSlot) => areSlotsConflicting(slot, bookedSlot)));
    for (const name of ["main", "compared", "neighbour"] as const) {
      dispatch(
        searchActions[name].setResponses(filterSlotsInResponses(getSearch(getState(), name).rawResponse, isFree)),
      );
    }
    const { isSearching, currentAvailabilitiesView } = getState();
    if (isSearching) return;
    dispatch(setView(KIV, currentAvailabilitiesView));
    const isListShown = isStateOfCurrentStore(KIV, getState()) && !isSummaryShown(KIV, getState());
    if (isListShown && getState().slots.data.length === 0) void dispatch(fetchAvailabilities(KIV));
  };
