import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { getReservationStartDate } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type Availability, type Solution, slotsIn } from "../../visit/slot.ts";
import {
  type AvailabilitiesStore,
  answersWith,
  chosenEntry,
  fetchAvailabilities,
  isPageOpen,
  recallTime,
  rememberTime,
  type StoreAction,
  searches,
  searchOf,
  setMultipleData,
  setView,
  translateTimes,
} from "../../visit/store/index.ts";
import { changeVisit } from "../../visit/visit.ts";
import { isSummaryOpen } from "./rules.ts";

/** What a sign-in was told of the booking. */
const HAND_OFF = ["last_availabilities_searched", "last_availabilities_additional_parameters"] as const;

/** Whether the time has come since it was chosen. What is chosen now is free, whatever this device's clock says. */
export function hasPassed(KIV: Kiv, id: Id | null): boolean {
  const { entry, at = Date.now() } = recallTime(KIV, id) ?? {};
  const starts = entry ? slotsIn(entry).map((slot) => getReservationStartDate(KIV, slot).getTime()) : [];
  return starts.some((start) => at < start && start < Date.now());
}

/** The chosen slot, or every slot of the chosen solution: from the list, as it was kept, or from a search. */
export async function findSlots(KIV: Kiv, store: AvailabilitiesStore, id: Id): Promise<Availability[]> {
  KIV.localStorage.unset(...HAND_OFF);
  changeVisit(KIV, { selected: undefined, selectedFor: undefined });
  const known = chosenEntry(store.getState(), id);
  if (known) rememberTime(KIV, store.getState(), id);
  const recalled = known ? undefined : recallTime(KIV, id);
  if (recalled) store.dispatch(setMultipleData(recalled.areaStates));
  let chosen = known ?? recalled?.entry;
  if (!chosen && store.getState().availabilities.rawResponse.length === 0) {
    await store.dispatch(fetchAvailabilities(KIV));
    chosen = chosenEntry(store.getState(), id);
  }
  if (!chosen) return [];
  const isTranslated = !recalled || recalled.lang === String(KIV.config.get("lang"));
  return isTranslated ? slotsIn(chosen) : store.dispatch(translateTimes(KIV, slotsIn(chosen)));
}

/** Whether one doctor would have to be in both. Some clinics don't tell whose a time is. */
const excludeEachOther = (one: Availability, other: Availability): boolean =>
  String(one.id) === String(other.id) ||
  (!empty(one.resourceid) &&
    String(one.resourceid) === String(other.resourceid) &&
    one.start_datetime_timestamp < other.end_datetime_timestamp &&
    other.start_datetime_timestamp < one.end_datetime_timestamp);

/** Whoever has gone back to the free times while some were being booked is not offered them again. */
export const takeFromList =
  (KIV: Kiv, booked: readonly Availability[]): StoreAction =>
  (dispatch, getState) => {
    const isFree = (entry: Availability | Solution) =>
      !slotsIn(entry).some((slot) => booked.some((one) => excludeEachOther(slot, one)));
    for (const name of ["main", "compared", "neighbour"] as const) {
      dispatch(searches[name].setAnswers(answersWith(searchOf(getState(), name).rawResponse, isFree)));
    }
    const { isSearching, currentAvailabilitiesView } = getState();
    if (isSearching) return;
    dispatch(setView(KIV, currentAvailabilitiesView));
    const isListShown = isPageOpen(KIV, getState()) && !isSummaryOpen(KIV, getState());
    if (isListShown && getState().slots.data.length === 0) void dispatch(fetchAvailabilities(KIV));
  };
