import { realEmpty } from "../../../utilities/emptiness.ts";
import {
  createServicesSelection,
  findAreasToAutoSelect,
  findGroupedItemToAutoSelect,
  findItemToAutoSelect,
} from "../criteria/auto-selection.ts";
import { COMBINED_CRITERION, DOUBLE_CRITERION } from "../criteria/constants.ts";
import { findCriterion, hasSelection, isLocationCriterion } from "../criteria/criterion-helpers.ts";
import { isNoSelection } from "../criteria/criterion-items.ts";
import { type Criterion, type CriterionName, isGroupedItem, isPreviousAreas } from "../criteria/criterion-types.ts";
import { isWantedItemSelected } from "../criteria/search-fields.ts";
import { visibleWizardCriteria } from "../criteria/wizard-state.ts";
import type { Search } from "./create-search.ts";
import { type CriterionList, fetchCriterionList } from "./fetch-criterion-list.ts";
import { getStartAreaQuery } from "./list-queries.ts";
import { fetchUnavailableServiceTitles } from "./missing-titles.ts";
import { saveSelectionsInDraft, serializeSearchToJson } from "./search-route.ts";
import { selectBundleActivity } from "./select-bundle.ts";
import {
  autoSelectCriterion,
  autoSelectCriterionCart,
  formatSelectionTitle,
  resetLaterCriteria,
} from "./selection-updates.ts";
import { restoreManualCart } from "./service-cart.ts";

/**
 * Returns the visible criteria whose lists must still be fetched. Returns none until an operator has chosen the
 * patient, if the clinic requires that first.
 */
const getCriteriaToFetch = ({ getState, isWaitingForPatient }: Search): Criterion[] =>
  isWaitingForPatient()
    ? []
    : visibleWizardCriteria(getState().criteria).filter(({ hasFetched, isFetching }) => !hasFetched && !isFetching);

/**
 * True if an item will be selected when the list has loaded. That selection changes the lists of all later criteria.
 */
const hasPendingSelection = ({
  prevSelection: previousSelection,
  prevSelectionCart,
  prevSelectionBundleId,
}: Criterion): boolean =>
  Boolean(prevSelectionCart || prevSelectionBundleId) ||
  (isPreviousAreas(previousSelection)
    ? previousSelection.values.length > 0
    : previousSelection !== null && !isNoSelection(previousSelection));

async function autoSelectGroupedItem(search: Search, criterion: Criterion, list: CriterionList): Promise<void> {
  const { name, prevSelectionCart } = criterion;
  if (prevSelectionCart) {
    restoreManualCart(search, prevSelectionCart);
    if (search.getState().multipleCart.cart.length > 0) return;
  }
  const selection = findGroupedItemToAutoSelect(criterion, list.data, search.settings);
  if (!selection) return;
  if (isGroupedItem(selection) && selection.subItem.bundle_setid)
    await selectBundleActivity(search, selection, formatSelectionTitle(selection), true);
  else autoSelectCriterion(search, name, selection);
}

/** Selects an item if the user had selected it before, if the app suggests it, or if the list has only one. */
async function autoSelect(search: Search, criterion: Criterion, list: CriterionList): Promise<void> {
  const { name, type } = criterion;
  if (type === DOUBLE_CRITERION) {
    await autoSelectGroupedItem(search, criterion, list);
  } else if (name === "areas") {
    const areas = findAreasToAutoSelect(criterion, list.data);
    if (areas.length > 0) autoSelectCriterionCart(search, areas);
  } else {
    const previousSelection = criterion.prevSelection ?? list.suggestedItem ?? null;
    const selection = findItemToAutoSelect(
      { ...criterion, prevSelection: previousSelection },
      list.data,
      list.groups,
      search.settings,
    );
    if (selection) autoSelectCriterion(search, name, selection);
  }
}

/**
 * Saves whether the app has selected an item that the user had not wanted. Also saves the wanted item if it is not
 * available, because it may become available again.
 */
function updatePrefilledState(search: Search, { name, prevSelection, prevSelectionCart }: Criterion): void {
  const { dispatch, getState } = search;
  const { criteria, multipleCart } = getState();
  const criterion = findCriterion(criteria, name);
  if (!criterion) return;
  const services = prevSelectionCart && createServicesSelection(prevSelectionCart);
  const wantedSelection = services ?? (hasPendingSelection({ ...criterion, prevSelection }) ? prevSelection : null);
  const isWantedSelected = services
    ? prevSelectionCart.every((service) =>
        multipleCart.cart.some(({ activityid }) => activityid === service.activityid),
      )
    : wantedSelection !== null && isWantedItemSelected(criterion, wantedSelection);
  const isPrefilled = hasSelection(criterion) && criterion.autoSelect && !isWantedSelected;
  dispatch({
    type: "SET_PREFILLED_STATE",
    name,
    isPrefilled,
    unavailableSelection: isWantedSelected ? null : wantedSelection,
  });
  saveSelectionsInDraft(search);
}

/** Clears the selection that would be restored when the list has loaded. */
export function clearPreviousSelection({ dispatch }: Search, name: CriterionName): void {
  dispatch({ type: "CLEAR_PREV_SELECTION", name });
  if (name !== "activities") return;
  dispatch({ type: "SAVE_PREV_SELECTION_CART", name, prevSelectionCart: null });
  dispatch({ type: "CLEAR_PREV_SELECTION_BUNDLE", name });
}

async function applyLoadedLists(search: Search, { name }: Criterion, lists: CriterionList[]): Promise<void> {
  const { dispatch, getState } = search;
  const currentCriterion = findCriterion(getState().criteria, name);
  const [list] = lists;
  if (!currentCriterion || !list) return;
  const criterion = list.selectedDoctorGroup
    ? { ...currentCriterion, prevSelection: list.selectedDoctorGroup }
    : currentCriterion;
  if (name === COMBINED_CRITERION) {
    dispatch({ type: "RECEIVE_RESPONSE_COMBINED", name, response: lists });
    return;
  }
  const { response, data, error, groups } = list;
  if (groups) dispatch({ type: "SET_SPECIAL_DATA", name, specialData: groups });
  dispatch({ type: "RECEIVE_RESPONSE", name, response, data, error });
  // Keeps the previous selection if the list could not be loaded, because the next attempt may contain it.
  if (!error) {
    const previousSearch = serializeSearchToJson(search);
    if (isLocationCriterion(name)) {
      search.hasListsForLocation ||= !realEmpty(getStartAreaQuery(search, "activities"));
      search.startsAtLocation = false;
    }
    // Logs errors caused by unexpected data, so that the user can still select an item.
    await autoSelect(search, criterion, list).catch(search.KIV.log);
    // Ignores the suggested last doctor, because the user has not selected that doctor, and other services have another
    // last doctor.
    const suggested = name === "resources" ? null : (list.suggestedItem ?? null);
    updatePrefilledState(search, { ...criterion, prevSelection: criterion.prevSelection ?? suggested });
    clearPreviousSelection(search, name);
    if (name === "activities") void fetchUnavailableServiceTitles(search).catch(search.KIV.log);
    if (serializeSearchToJson(search) !== previousSearch) resetLaterCriteria(search, name);
  }
  dispatch({ type: "FETCH_FINISHED", name });
}

/**
 * Fetches the lists of the visible criteria in order, because each list depends on the earlier selections. Requests
 * that no earlier selection can change run in parallel. Ignores the response if the search changes in the meantime.
 * Returns a function that stops the fetching.
 */
export function startFetchingLists(search: Search): () => void {
  const { store } = search;
  let isRunning = false;
  let responses = new Map<CriterionName, Promise<CriterionList[]>>();
  let fetchedSearch = "";

  const fetchLists = (criterion: Criterion): Promise<CriterionList[]> => {
    const existingResponse = responses.get(criterion.name);
    if (existingResponse) return existingResponse;
    const singleCriteria = criterion.name === COMBINED_CRITERION ? criterion.combinedCriteria : [criterion];
    const newResponse = Promise.all(
      singleCriteria.map((singleCriterion) => fetchCriterionList(search, singleCriterion)),
    );
    responses.set(criterion.name, newResponse);
    return newResponse;
  };

  const startRequests = (criteria: Criterion[]): void => {
    if (fetchedSearch !== serializeSearchToJson(search)) responses = new Map();
    fetchedSearch = serializeSearchToJson(search);
    for (const criterion of criteria) {
      void fetchLists(criterion);
      if (hasPendingSelection(criterion)) return;
    }
  };

  const loadNextList = async (criteria: Criterion[], [next]: Criterion[] = criteria): Promise<void> => {
    if (!next) return;
    const { name } = next;
    startRequests(criteria);
    let cancelWaiting = () => {};
    const searchChanged = new Promise<undefined>((resolve) => {
      cancelWaiting = () => resolve(undefined);
      search.searchChangeListeners.add(cancelWaiting);
    });
    const lists = await Promise.race([fetchLists(next), searchChanged]);
    search.searchChangeListeners.delete(cancelWaiting);
    responses.delete(name);
    if (lists && !search.isClosed) await applyLoadedLists(search, next, lists);
  };

  const loadMissingLists = async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      // Waits until the caller has dispatched all its actions, because the search is incomplete in between.
      await Promise.resolve();
      for (
        let criteria = getCriteriaToFetch(search);
        criteria.length > 0 && !search.isClosed;
        criteria = getCriteriaToFetch(search)
      ) {
        await loadNextList(criteria);
      }
    } finally {
      isRunning = false;
    }
  };

  const startLoading = () => void loadMissingLists().catch(search.KIV.log);
  const unsubscribe = store.subscribe(startLoading);
  startLoading();
  return () => {
    search.isClosed = true;
    unsubscribe();
  };
}

/** Clears a list that could not be loaded, so that the page fetches it again. */
export function retryCriterion({ KIV, dispatch }: Search, name: CriterionName): void {
  KIV.execute("KIV:clearAlert");
  dispatch({ type: "CLEAR_RESPONSE", name });
}
