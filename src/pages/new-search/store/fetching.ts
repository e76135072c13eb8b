import { realEmpty } from "../../../utilities/emptiness.ts";
import { chooseAreas, chooseEntry, choosePair, wantedServices } from "../criteria/auto-choice.ts";
import { COMBINED_CRITERION, DOUBLE_CRITERION } from "../criteria/constants.ts";
import { isNoSelection } from "../criteria/items.ts";
import { findCriterion, isAnswered, isLocation } from "../criteria/keys.ts";
import { answersWish } from "../criteria/search-fields.ts";
import { type Criterion, type CriterionName, isPair, isWantedAreas } from "../criteria/types.ts";
import { visibleWizardCriteria } from "../criteria/wizard.ts";
import { autoSelectCriterion, autoSelectCriterionCart, resetLaterCriteria, titleOf } from "./answers.ts";
import { selectBundleActivity } from "./bundles.ts";
import { restoreManualCart } from "./carts.ts";
import { begunAt } from "./list-queries.ts";
import { type CriterionList, fetchCriterionList } from "./lists.ts";
import { noteAnswers, snapshot } from "./route.ts";
import type { Search } from "./search.ts";
import { nameMissedServices } from "./wish-names.ts";

/** The questions on the page whose lists are missing. */
const missing = ({ getState, isWaitingForPatient }: Search): Criterion[] =>
  isWaitingForPatient()
    ? []
    : visibleWizardCriteria(getState().criteria).filter(({ hasFetched, isFetching }) => !hasFetched && !isFetching);

/** Its answer will be given again, which changes the search for all that follow. */
const hasWish = ({ prevSelection: wanted, prevSelectionCart, prevSelectionBundleId }: Criterion): boolean =>
  Boolean(prevSelectionCart || prevSelectionBundleId) ||
  (isWantedAreas(wanted) ? wanted.values.length > 0 : wanted !== null && !isNoSelection(wanted));

async function chooseServices(search: Search, criterion: Criterion, list: CriterionList): Promise<void> {
  const { name, prevSelectionCart } = criterion;
  if (prevSelectionCart) {
    restoreManualCart(search, prevSelectionCart);
    if (search.getState().multipleCart.cart.length > 0) return;
  }
  const choice = choosePair(criterion, list.data, search.settings);
  if (!choice) return;
  if (isPair(choice) && choice.subItem.bundle_setid) await selectBundleActivity(search, choice, titleOf(choice), true);
  else autoSelectCriterion(search, name, choice);
}

/** Answers by itself where there is only one answer, or where the person has given one before. */
async function choose(search: Search, criterion: Criterion, list: CriterionList): Promise<void> {
  const { name, type } = criterion;
  if (type === DOUBLE_CRITERION) {
    await chooseServices(search, criterion, list);
  } else if (name === "areas") {
    const areas = chooseAreas(criterion, list.data);
    if (areas.length > 0) autoSelectCriterionCart(search, areas);
  } else {
    const wanted = criterion.prevSelection ?? list.suggested ?? null;
    const choice = chooseEntry({ ...criterion, prevSelection: wanted }, list.data, list.groups, search.settings);
    if (choice) autoSelectCriterion(search, name, choice);
  }
}

/** Tells the answer that there was no other from the one that the person gave before, which may fit again later. */
function noteOwnAnswer(search: Search, { name, prevSelection, prevSelectionCart }: Criterion): void {
  const { dispatch, getState } = search;
  const { criteria, multipleCart } = getState();
  const criterion = findCriterion(criteria, name);
  if (!criterion) return;
  const services = prevSelectionCart && wantedServices(prevSelectionCart);
  const wish = services ?? (hasWish({ ...criterion, prevSelection }) ? prevSelection : null);
  const isGiven = services
    ? prevSelectionCart.every((wanted) => multipleCart.cart.some(({ activityid }) => activityid === wanted.activityid))
    : wish !== null && answersWish(criterion, wish);
  const isFilledIn = isAnswered(criterion) && criterion.autoSelect && !isGiven;
  dispatch({ type: "NOTE_OWN_ANSWER", name, isFilledIn, missed: isGiven ? null : wish });
  noteAnswers(search);
}

/** No earlier answer is given again when the list comes. */
export function forgetWishes({ dispatch }: Search, name: CriterionName): void {
  dispatch({ type: "CLEAR_PREV_SELECTION", name });
  if (name !== "activities") return;
  dispatch({ type: "SAVE_PREV_SELECTION_CART", name, prevSelectionCart: null });
  dispatch({ type: "CLEAR_PREV_SELECTION_BUNDLE", name });
}

async function receive(search: Search, { name }: Criterion, lists: CriterionList[]): Promise<void> {
  const { dispatch, getState } = search;
  const asked = findCriterion(getState().criteria, name);
  const [list] = lists;
  if (!asked || !list) return;
  const criterion = list.group ? { ...asked, prevSelection: list.group } : asked;
  if (name === COMBINED_CRITERION) {
    dispatch({ type: "RECEIVE_RESPONSE_COMBINED", name, response: lists });
    return;
  }
  const { response, data, error, groups } = list;
  if (groups) dispatch({ type: "SET_SPECIAL_DATA", name, specialData: groups });
  dispatch({ type: "RECEIVE_RESPONSE", name, response, data, error });
  // A list that failed to come says nothing about the wish, which the next attempt may fulfil.
  if (!error) {
    const before = snapshot(search);
    if (isLocation(name)) {
      search.isNarrowed ||= !realEmpty(begunAt(search, "activities"));
      search.beginsAtPlace = false;
    }
    // Odd data must not keep the person from answering.
    await choose(search, criterion, list).catch(search.KIV.log);
    // The doctor of the last visit is only that of the same kind of services.
    const suggested = name === "resources" ? null : (list.suggested ?? null);
    noteOwnAnswer(search, { ...criterion, prevSelection: criterion.prevSelection ?? suggested });
    forgetWishes(search, name);
    if (name === "activities") void nameMissedServices(search).catch(search.KIV.log);
    if (snapshot(search) !== before) resetLaterCriteria(search, name);
  }
  dispatch({ type: "FETCH_FINISHED", name });
}

/**
 * Fills the lists of the questions on the page, in their order: each takes the answers before it into account. Requests
 * that no earlier answer can change any more go out side by side. An answer to a search that has changed meanwhile is
 * dropped, and not waited for.
 */
export function keepListsFilled(search: Search): () => void {
  const { store } = search;
  let isRunning = false;
  let asked = new Map<CriterionName, Promise<CriterionList[]>>();
  let askedFor = "";

  const ask = (criterion: Criterion): Promise<CriterionList[]> => {
    const known = asked.get(criterion.name);
    if (known) return known;
    const inner = criterion.name === COMBINED_CRITERION ? criterion.combinedCriteria : [criterion];
    const answer = Promise.all(inner.map((one) => fetchCriterionList(search, one)));
    asked.set(criterion.name, answer);
    return answer;
  };

  const askAll = (criteria: Criterion[]): void => {
    if (askedFor !== snapshot(search)) asked = new Map();
    askedFor = snapshot(search);
    for (const criterion of criteria) {
      void ask(criterion);
      if (hasWish(criterion)) return;
    }
  };

  const fillNext = async (criteria: Criterion[], [next]: Criterion[] = criteria): Promise<void> => {
    if (!next) return;
    const { name } = next;
    askAll(criteria);
    let overtake = () => {};
    const overtaken = new Promise<undefined>((resolve) => {
      overtake = () => resolve(undefined);
      search.overtaken.add(overtake);
    });
    const lists = await Promise.race([ask(next), overtaken]);
    search.overtaken.delete(overtake);
    asked.delete(name);
    if (lists && !search.isClosed) await receive(search, next, lists);
  };

  const run = async () => {
    if (isRunning) return;
    isRunning = true;
    try {
      // A step changes the store piece by piece: the search is only whole at its end.
      await Promise.resolve();
      for (let criteria = missing(search); criteria.length > 0 && !search.isClosed; criteria = missing(search)) {
        await fillNext(criteria);
      }
    } finally {
      isRunning = false;
    }
  };

  const start = () => void run().catch(search.KIV.log);
  const stop = store.subscribe(start);
  start();
  return () => {
    search.isClosed = true;
    stop();
  };
}

/** Asks once more for a list that failed to come. */
export const retryCriterion = ({ dispatch }: Search, name: CriterionName): void =>
  dispatch({ type: "CLEAR_RESPONSE", name });
