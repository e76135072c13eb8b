import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { markAsOpenedFromList } from "../../shell/list-position.ts";
import { type ChosenSlot, getBookingDraft, updateBookingDraft } from "../booking-draft.ts";
import {
  type Availability,
  getSlots,
  getSlotsOfEntry,
  getSolutions,
  type SlotResponse,
  type Solution,
} from "../slot.ts";
import type { StoreThunk } from "./hooks.ts";
import { findSlotOrSolution, getAreaSearchResults, getSearchAnswers, isSearchWithInsurance } from "./selectors.ts";
import {
  type AvailabilitiesState,
  COMPARED_VIEW,
  isMultipleAppointmentsSearch,
  type SearchResultSlice,
} from "./state.ts";

/** Returns the same responses, but only with those slots and solutions for which `isIncluded` returns true. */
export const filterSlotsInResponses = (
  responses: readonly SlotResponse[],
  isIncluded: (entry: Availability | Solution) => boolean,
) =>
  responses.map(
    (response): SlotResponse => ({
      ...response,
      return: {
        ...response.return,
        results: { ...response.return?.results, availabilities: getSlots(response).filter(isIncluded) },
        solutions: getSolutions(response).filter(isIncluded),
      },
    }),
  );

type ChosenSlotDetails = Omit<ChosenSlot, "lang" | "chosenAt" | "sessionid">;

export function saveChosenSlot(
  KIV: Kiv,
  chosen: Availability | Solution,
  foundSlot: ChosenSlotDetails,
  ownerId?: Id,
): void {
  // Saves only the chosen entry, because a whole week would not fit into the browser's storage.
  const responses = filterSlotsInResponses(foundSlot.responses, (entry) => entry === chosen).filter(
    (response) => getSlots(response).length + getSolutions(response).length > 0,
  );
  const { chosenAt, sessionid } = findChosenSlotInDraft(KIV, foundSlot.id) ?? {
    chosenAt: Date.now(),
    sessionid: KIV.getSessionid(),
  };
  updateBookingDraft(
    KIV,
    { chosenSlot: { ...foundSlot, responses, lang: String(KIV.config.get("lang")), chosenAt, sessionid } },
    ownerId,
  );
}

export function getSearchedInsuranceId({ searchParams }: SearchResultSlice): unknown {
  return isMultipleAppointmentsSearch(searchParams) ? searchParams.querystring.insuranceid : searchParams?.insuranceid;
}

function getInsuranceComparisonFlow(
  state: AvailabilitiesState,
  chosen: Availability | Solution,
): ChosenSlot["comparisonFlow"] {
  const [slot] = getSlotsOfEntry(chosen);
  if (!slot || !state.comparedAvailabilities.searchParams) return undefined;
  if (String(slot.insuranceid) !== String(getSearchedInsuranceId(state.comparedAvailabilities))) return 0;
  // 1: chosen in the list of the other insurance. 2: chosen in the same list, but after selecting a day in the two
  // columns of the comparison.
  return state.currentAvailabilitiesView === COMPARED_VIEW && !state.comparedSlots.selected ? 1 : 2;
}

/** Saves the chosen entry with its response, so that the booking can continue after a detour to any page. */
export function saveChosenSlotById(KIV: Kiv, state: AvailabilitiesState, id: Id, ownerId?: Id): void {
  const chosen = findSlotOrSolution(state, id);
  const [responses, areaStates] = [[...getSearchAnswers(state)], getAreaSearchResults(state)];
  if (!chosen) return;
  const insuranceDetails = {
    isSearchWithInsurance: isSearchWithInsurance(state),
    comparisonFlow: getInsuranceComparisonFlow(state, chosen),
  };
  saveChosenSlot(KIV, chosen, { id, responses, areaStates, ...insuranceDetails }, ownerId);
}

/**
 * Returns the saved slot or solution if it has this id. It may be from another week, or for another insurance, than a
 * new search would show.
 */
export function findChosenSlotInDraft(
  KIV: Kiv,
  id: Id | null,
): (ChosenSlot & { entry: Availability | Solution }) | undefined {
  const chosenSlot = getBookingDraft(KIV, "chosenSlot");
  if (!chosenSlot || String(chosenSlot.id) !== String(id)) return undefined;
  const [entry] = [...chosenSlot.responses.flatMap(getSolutions), ...chosenSlot.responses.flatMap(getSlots)];
  return entry && { ...chosenSlot, entry };
}

/** Saves the booking before the user opens a page that deletes this page's state. */
function saveBookingBeforeDetour(KIV: Kiv, state: AvailabilitiesState, id: Id | null, route: string): void {
  if (id !== null) saveChosenSlotById(KIV, state, id);
  const chosenSlot = findChosenSlotInDraft(KIV, id);
  const store = KIV.localStorage;
  if (chosenSlot) {
    store.set("last_availabilities_searched", chosenSlot.responses);
    updateBookingDraft(KIV, {
      interruptedBookingSlot: chosenSlot.entry,
      selectedSlotCriteria: KIV.AvailabilitiesApp.searchObject?.toJSON() ?? {},
    });
  }
  store.set("last_availabilities_additional_parameters", {
    multipleData: getAreaSearchResults(state),
    page_route: { page: "availabilities", route },
  });
}

const getCurrentRouteOrDefault = (KIV: Kiv) => KIV.getCurrentRoute() ?? "availabilities";

/**
 * Opens the sign-in, which then returns to the summary of the chosen slot. Use `replace` if the list of slots already
 * has its own history entry.
 */
export const handOffToLogin =
  (KIV: Kiv, id: Id, replace = false): StoreThunk =>
  (_, getState) => {
    const route = getCurrentRouteOrDefault(KIV);
    const summary = route.includes("/summary/") ? route : `${route}/summary/${id}`;
    saveBookingBeforeDetour(KIV, getState(), id, summary);
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: summary }, replace });
    if (replace) KIV.pageOpening?.then(markAsOpenedFromList, KIV.log);
  };

/** Call this before a page of the profile opens from the summary. That page returns to the summary. */
export const saveBookingHandOff =
  (KIV: Kiv): StoreThunk =>
  (_, getState) =>
    saveBookingBeforeDetour(KIV, getState(), getState().id, getCurrentRouteOrDefault(KIV));
