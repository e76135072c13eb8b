import type { Kiv } from "../../core/kiv.ts";
import { getPrescriptionSearch } from "../../records/prescription-search.ts";
import type { CriterionName } from "../../records/search-object.ts";
import { applyRouteCriteria, getBookingDraft } from "../../scheduling/booking-draft.ts";
import { applyDaysAndHoursOfLink } from "../../scheduling/link-days.ts";
import { deletePreviousSearch } from "../../scheduling/previous-search.ts";
import { addLastInsuranceUnlessPrescribed } from "../../scheduling/search-insurance.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { parseQueryString } from "../../utilities/query.ts";
import { omitKeys } from "../../utilities/record-keys.ts";

type CriteriaValues = Partial<Record<CriterionName | "localization", unknown>>;

const USER_CRITERIA = [
  "insuranceid",
  "province",
  "typologyid",
  "activityid",
  "areaid",
  "localization",
  "resourceid",
] as const;

/** Shows the address field if the search contains an address, or the clinic's locations if it contains one of them. */
function showLocationWidget({ searchObject, widgets, constants }: Kiv): void {
  const [areas, nearBy] = [widgets[constants.WIDGET_AREA], widgets[constants.WIDGET_AREA_LOCALIZATION]];
  const isNearBy = !realEmpty(searchObject?.get("localization"));
  if (!areas || !nearBy || (!isNearBy && realEmpty(searchObject?.get("areaid")))) return;
  const [shownWidget, hiddenWidget] = isNearBy ? [nearBy, areas] : [areas, nearBy];
  shownWidget.switchOnWidget();
  hiddenWidget.switchOffWidget();
}

/**
 * True if an earlier search, a link or the back button has set criteria. The day does not count, because it is always
 * set.
 */
const hasUserCriteria = (criteria: CriteriaValues, prefilters: CriteriaValues): boolean =>
  USER_CRITERIA.some((name) => !realEmpty(criteria[name]) && empty(prefilters[name]));

/**
 * Removes the province that was saved together with a location. It would filter every list, although no widget shows
 * it. The province of a link is kept, even if the user selects a location.
 */
function removeHiddenProvince(KIV: Kiv, criteria: CriteriaValues): CriteriaValues {
  const draftLocation = getBookingDraft(KIV, "answers")?.place?.fields;
  const isHiddenField = (name: "province" | "region") =>
    !realEmpty(criteria.areaid) &&
    draftLocation?.[name] !== criteria[name] &&
    !Object.values(KIV.widgets).some(({ targetFilters }) => targetFilters.includes(name));
  return omitKeys(criteria, (["province", "region"] as const).filter(isHiddenField));
}

/** True if the user was selecting another appointment when the page was left or reloaded. */
const isSelectingNextAppointment = (criteria: CriteriaValues, prefilters: CriteriaValues): boolean =>
  (["typologyid", "activityid", "resourceid"] as const).some(
    (name) => !realEmpty(criteria[name]) && empty(prefilters[name]),
  );

/**
 * True if a list is empty although the patient has not selected anything. The link then contains something that no
 * longer exists.
 */
export function isLinkOutdated({ searchObject, widgets }: Kiv): boolean {
  const hasEmptyList = Object.values(widgets).some((widget) => widget.isListEmpty());
  return hasEmptyList && !hasUserCriteria(searchObject?.attributes ?? {}, searchObject?.preFilters ?? {});
}

/** Loads the search from the route and the URL, then updates the widgets. */
export function search(KIV: Kiv, query: string): void {
  deletePreviousSearch(KIV);
  const routeCriteria: CriteriaValues = applyDaysAndHoursOfLink(
    KIV,
    applyRouteCriteria(KIV, removeHiddenProvince(KIV, parseQueryString(query))),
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
  // `load` ignores the address, because it is not one of the platform's criteria.
  const { localization } = criteria;
  if (typeof localization === "string" && !realEmpty(localization)) searchObject?.set({ localization });
  showLocationWidget(KIV);
  if (hasUserCriteria(criteria, prefilters)) KIV.searchAppLayout?.showChangeSearch();
  if (isSelectingNextAppointment(criteria, prefilters)) KIV.searchAppLayout?.startNextAppointment();
  KIV.searchRun.run();
  preloadSlotList(KIV);
}

/** Loads the code of the slot list in advance, while the patient selects criteria. */
function preloadSlotList(KIV: Kiv): void {
  const preload = () => KIV.pageLoader(KIV, "availabilities")?.catch((failure) => KIV.log(failure));
  setTimeout(preload, 500);
}
