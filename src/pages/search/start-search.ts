import type { Kiv } from "../../core/kiv.ts";
import { getPrescriptionSearch } from "../../records/prescription-search.ts";
import type { CriterionFieldName } from "../../records/search-object.ts";
import { applyRouteCriteria, getBookingDraft } from "../../scheduling/booking-draft.ts";
import { moveDayAndHoursFromLink } from "../../scheduling/link-days.ts";
import { deletePreviousSearch } from "../../scheduling/previous-search.ts";
import { addLastInsuranceUnlessPrescribed } from "../../scheduling/search-insurance.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { parseQueryString } from "../../utilities/query.ts";
import { omitKeys } from "../../utilities/record-keys.ts";

type CriteriaValues = Partial<Record<CriterionFieldName | "localization", unknown>>;

const SELECTABLE_CRITERIA = [
  "insuranceid",
  "province",
  "typologyid",
  "activityid",
  "areaid",
  "localization",
  "resourceid",
] as const;

/**
 * Shows the address field if the search contains an address, or the list of locations if the search contains a
 * location.
 */
function showAddressOrLocationWidget({ searchObject, widgets, constants }: Kiv): void {
  const [areas, nearBy] = [widgets[constants.WIDGET_AREA], widgets[constants.WIDGET_AREA_LOCALIZATION]];
  const isNearBy = !realEmpty(searchObject?.get("localization"));
  if (!areas || !nearBy || (!isNearBy && realEmpty(searchObject?.get("areaid")))) return;
  const [shownWidget, hiddenWidget] = isNearBy ? [nearBy, areas] : [areas, nearBy];
  shownWidget.switchOnWidget();
  hiddenWidget.switchOffWidget();
}

/**
 * True if the search has criteria that the URL's parameters do not set. The day does not count, because it is always
 * set.
 */
const hasSelectedCriteria = (criteria: CriteriaValues, prefilters: CriteriaValues): boolean =>
  SELECTABLE_CRITERIA.some((name) => !realEmpty(criteria[name]) && empty(prefilters[name]));

/**
 * If the search has a location, leaves out a province or region that no widget shows, because it would filter every
 * list. Keeps a province that was already set when the user selected the location, for example by a link.
 */
function omitHiddenProvince(KIV: Kiv, criteria: CriteriaValues): CriteriaValues {
  const draftLocation = getBookingDraft(KIV, "criteria")?.location?.fields;
  const isHiddenField = (name: "province" | "region") =>
    !realEmpty(criteria.areaid) &&
    draftLocation?.[name] !== criteria[name] &&
    !Object.values(KIV.widgets).some(({ targetFilters }) => targetFilters.includes(name));
  return omitKeys(criteria, (["province", "region"] as const).filter(isHiddenField));
}

/**
 * True if a service or doctor is selected. In a booking of several appointments, the user was then selecting the next
 * one when the page was left or reloaded.
 */
const wasSelectingNextAppointment = (criteria: CriteriaValues, prefilters: CriteriaValues): boolean =>
  (["typologyid", "activityid", "resourceid"] as const).some(
    (name) => !realEmpty(criteria[name]) && empty(prefilters[name]),
  );

/**
 * True if a list is empty although the patient has not selected anything. The link then contains something that no
 * longer exists.
 */
export function isLinkOutdated({ searchObject, widgets }: Kiv): boolean {
  const hasEmptyList = Object.values(widgets).some((widget) => widget.isListEmpty());
  return hasEmptyList && !hasSelectedCriteria(searchObject?.attributes ?? {}, searchObject?.preFilters ?? {});
}

/** Loads the search from the route and the URL, then updates the widgets. */
export function search(KIV: Kiv, query: string): void {
  deletePreviousSearch(KIV);
  const routeCriteria: CriteriaValues = moveDayAndHoursFromLink(
    KIV,
    applyRouteCriteria(KIV, omitHiddenProvince(KIV, parseQueryString(query))),
  );
  // Removes a position without an address. It would filter the search, although the page does not show it.
  const criteria = realEmpty(routeCriteria.localization)
    ? omitKeys(routeCriteria, ["latitude", "longitude"])
    : routeCriteria;
  const prefilters: CriteriaValues = { ...KIV.querystring };
  const prescription = getPrescriptionSearch(KIV);
  if (KIV.SearchApp.entity === "activity" && !empty(prescription?.activityid)) {
    prefilters.activityid = prescription?.activityid;
  }
  const { searchObject } = KIV;
  searchObject?.load(addLastInsuranceUnlessPrescribed(KIV, criteria), prefilters);
  // Sets the address separately. `load` ignores it, because it is not one of the platform's criteria.
  const { localization } = criteria;
  if (typeof localization === "string" && !realEmpty(localization)) searchObject?.set({ localization });
  showAddressOrLocationWidget(KIV);
  if (hasSelectedCriteria(criteria, prefilters)) KIV.searchAppLayout?.showChangeSearch();
  if (wasSelectingNextAppointment(criteria, prefilters)) KIV.searchAppLayout?.startNextAppointment();
  KIV.widgetUpdater.retryAndUpdateWidgets();
  preloadSlotList(KIV);
}

/** Loads the code of the slot list in advance, while the patient selects criteria. */
function preloadSlotList(KIV: Kiv): void {
  const preload = () => KIV.pageLoader(KIV, "availabilities")?.catch((failure) => KIV.log(failure));
  setTimeout(preload, 500);
}
