/*
 * Puts a bundle of services into the search store. A user's choice first empties the cart and the
 * later criteria and shows a loading state, while an automatic one skips these steps. Both then
 * wait for the bundle's services, which reach the store only if the criterion still has the
 * response that it had at the start. Two mappers turn the platform's records into the bundle and
 * its cart entries.
 */
import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import { t } from "../../../translations/translator.ts";
import { BUNDLE_CART } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/criterion-helpers.ts";
import type { Bundle, CartEntry, GroupedItem, PlatformRecord } from "../criteria/criterion-types.ts";
import { type BundleResponse, fetchActivityBundle } from "../requests.ts";
import type { Search } from "./create-search.ts";
import { createBundleQuery } from "./list-queries.ts";
import { updateSearchObjectFromCriteria } from "./search-route.ts";
import {
  applyBookabilityVisibility,
  clearAndUpdateVisibility,
  clearCart,
  requireLocationForCart,
  resetLaterCriteria,
} from "./selection-updates.ts";

/**
 * Null and undefined become an empty string, but 0 becomes "0" and false becomes "false".
 */
const toText = (value: unknown) => String(value ?? "");

const createBundle = (response: BundleResponse): Bundle => ({
  activityid: toText(response.activityid).toLowerCase(),
  activityTitle: toText(response.activityTitle),
  typologyTitle: toText(response.typologyTitle),
  description: toText(response.kivNotice),
  bundle_nominal_search_for: toText(response.bundle_nominal_search_for),
  isHiddenResource: response.isHiddenResource,
  isHiddenResourceByInsurance: response.isHiddenResourceByInsurance,
  isHiddenArea: response.isHiddenArea,
});

const createBundleCartEntry = (record: PlatformRecord): CartEntry => ({
  activityid: toText(record.activityid),
  activityTitle: toText(record.activityTitle),
  typologyid: toText(record.typologyid),
  typologyTitle: toText(record.typologyTitle),
  price: record.price,
  isHiddenPriceByInsurance: record.isHiddenPriceByInsurance,
  bundle_error: record.bundle_error,
  bundle_msg: toText(record.bundle_msg),
});

/**
 * Selects a bundle of services that are booked together. If its services cannot be fetched, nothing is selected.
 * `isAutomatic` is true if the app selects the bundle, and not the user.
 */
export async function selectBundleActivity(
  search: Search,
  bundleItem: GroupedItem,
  selectedTitle: string,
  isAutomatic = false,
): Promise<void> {
  const name = "activities";
  const { KIV, dispatch, getState } = search;
  // Read before the request, so that its `response` can be compared with the current one
  // afterwards.
  const criterion = findCriterion(getState().criteria, name);
  if (!criterion) return;
  if (!isAutomatic) {
    AnalyticsSender.send(ANALYTICS_EVENTS.CRITERION_CHOSEN, { [name]: selectedTitle });
    clearCart(search);
    clearAndUpdateVisibility(search, name);
    resetLaterCriteria(search, name);
    updateSearchObjectFromCriteria(search);
    dispatch({ type: "FAKE_FETCH", name });
  }
  // A rejection turns into whatever `KIV.log` returns, which has to be falsy for the alert below
  // to appear.
  const bundle = await fetchActivityBundle(KIV, bundleItem.subItem.id, createBundleQuery(search, criterion)).catch(
    KIV.log,
  );
  // Ignores the response if the user has changed an earlier criterion or left the page.
  if (findCriterion(getState().criteria, name)?.response !== criterion.response || search.isClosed) return;
  if (bundle) {
    dispatch({ type: "SAVE_BUNDLE_DATA", data: createBundle(bundle) });
    dispatch({ type: "ADD_BUNDLE", payload: bundle.bundle.map(createBundleCartEntry) });
    // `clearCart` returns early while the mode is null, so without this step a later change of
    // service would leave the bundle in the store.
    dispatch({ type: "SET_CART_MODE", payload: BUNDLE_CART });
    // Reads `multipleCart` from the store, so the services have to be added first.
    requireLocationForCart(search);
    applyBookabilityVisibility(search, name, bundleItem);
    dispatch({ type: isAutomatic ? "AUTO_SELECT" : "SELECT", name, selected: bundleItem, selectedTitle });
    updateSearchObjectFromCriteria(search);
  } else {
    // What a user's choice cleared before the request stays cleared.
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Bundle Not Loaded", [bundleItem.subItem.title]) });
  }
  // Ends the loading state that only a user's choice has started.
  if (!isAutomatic) dispatch({ type: "FETCH_FINISHED", name });
}
