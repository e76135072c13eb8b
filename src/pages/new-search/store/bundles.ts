/*
 * Loads the contents of a set of services and makes that set the answer to the "activities"
 * question. A person's own choice first clears the cart, this answer and the later ones, then
 * waits for the request; a restored choice skips that clearing. When the contents arrive, they go
 * into the cart state before the pair is selected and the search object is updated.
 */
import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import { t } from "../../../phrases/translator.ts";
import { BUNDLE_CART } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/keys.ts";
import type { Bundle, CartEntry, PairChoice, PlatformRecord } from "../criteria/types.ts";
import { type BundleAnswer, fetchActivityBundle } from "../requests.ts";
import {
  applyBookabilityVisibility,
  clearCriterion,
  emptyCart,
  requireLocationForCart,
  resetLaterCriteria,
} from "./answers.ts";
import { bundleQuery } from "./list-queries.ts";
import { updateSearchObjectFromCriteria } from "./route.ts";
import type { Search } from "./search.ts";

/**
 * Null and undefined become "" instead of the words "null" and "undefined", while 0 stays "0".
 */
const textOf = (value: unknown) => String(value ?? "");

/**
 * The lowercased id is the one that keepAnswer saves to restore the set later.
 */
const toBundle = (answer: BundleAnswer): Bundle => ({
  activityid: textOf(answer.activityid).toLowerCase(),
  activityTitle: textOf(answer.activityTitle),
  typologyTitle: textOf(answer.typologyTitle),
  description: textOf(answer.kivNotice),
  bundle_nominal_search_for: textOf(answer.bundle_nominal_search_for),
  isHiddenResource: answer.isHiddenResource,
  isHiddenResourceByInsurance: answer.isHiddenResourceByInsurance,
  isHiddenArea: answer.isHiddenArea,
});

/**
 * Price and flags pass unconverted, so a missing price stays undefined and does not become "".
 */
const toEntry = (record: PlatformRecord): CartEntry => ({
  activityid: textOf(record.activityid),
  activityTitle: textOf(record.activityTitle),
  typologyid: textOf(record.typologyid),
  typologyTitle: textOf(record.typologyTitle),
  price: record.price,
  isHiddenPriceByInsurance: record.isHiddenPriceByInsurance,
  bundle_error: record.bundle_error,
  bundle_msg: textOf(record.bundle_msg),
});

/**
 * Chooses a set of services that are booked together. It is never searched for without its contents: when they do not
 * come, the question stays open. `isAutomatic`: the page gives an earlier answer again.
 */
export async function selectBundleActivity(
  search: Search,
  pair: PairChoice,
  selectedTitle: string,
  isAutomatic = false,
): Promise<void> {
  const name = "activities";
  const { KIV, dispatch, getState } = search;
  // Read before the dispatches below: its response is compared by identity after the request, so
  // they must leave that response alone or the answer is dropped.
  const criterion = findCriterion(getState().criteria, name);
  if (!criterion) return;
  if (!isAutomatic) {
    AnalyticsSender.send(analyticsEvents.CRITERION_CHOSEN, { [name]: selectedTitle });
    emptyCart(search);
    clearCriterion(search, name);
    resetLaterCriteria(search, name);
    updateSearchObjectFromCriteria(search);
    dispatch({ type: "FAKE_FETCH", name });
  }
  const answer = await fetchActivityBundle(KIV, pair.subItem.id, bundleQuery(search, criterion)).catch(KIV.log);
  // Somebody has changed an earlier answer meanwhile, or left the page.
  if (findCriterion(getState().criteria, name)?.response !== criterion.response || search.isClosed) return;
  if (answer) {
    dispatch({ type: "SAVE_BUNDLE_DATA", data: toBundle(answer) });
    dispatch({ type: "ADD_BUNDLE", payload: answer.bundle.map(toEntry) });
    dispatch({ type: "SET_CART_MODE", payload: BUNDLE_CART });
    // Reads the cart from the state, so the entries and the mode must be dispatched first.
    requireLocationForCart(search);
    applyBookabilityVisibility(search, name, pair);
    dispatch({ type: isAutomatic ? "AUTO_SELECT" : "SELECT", name, selected: pair, selectedTitle });
    updateSearchObjectFromCriteria(search);
  } else {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Bundle Not Loaded", [pair.subItem.title]) });
  }
  // For a restored set, applyLoadedLists dispatches this itself once the automatic selection is
  // done.
  if (!isAutomatic) dispatch({ type: "FETCH_FINISHED", name });
}
