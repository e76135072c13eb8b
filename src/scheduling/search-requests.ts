/*
 * Builds the requests that search for free slots and sends one for each location. The criteria are
 * first completed with settings, filters and prescription data. The search functions then split
 * them by location, and `searchEachArea` sends the requests and parses the responses. Each
 * response carries its location's key as `requestId`, and the caller passes search states back
 * under the same keys to continue a search.
 */
import type { Kiv } from "../core/kiv.ts";
import { type Id, isFlagOn } from "../core/platform-data.ts";
import { ApiV3Module } from "../core/requests/api-urls.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { getPrescriptionCriteria } from "../records/prescription-criteria.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { omitKeys, omitMissingFields } from "../utilities/record-keys.ts";
import "./search-settings.ts";
import {
  availabilitiesSpecializedParse,
  getSlotGroupingType,
  getSlots,
  makeSlotIdsUnique,
  type SearchContinuation,
  type SlotResponse,
  type SlotSearchResults,
} from "./slot.ts";
import type { MultipleAppointmentsSearch, SearchCriteria, ServiceToBook } from "./store/state.ts";

/** Used instead of a location's id if the search has no location. */
export const noAreaRequestKey = "any-area";

/**
 * A `localization` is enough by itself, but coordinates count only as a pair.
 */
function hasGeoPosition({ localization, latitude, longitude }: SearchCriteria): boolean {
  return !empty(localization) || (!empty(latitude) && !empty(longitude));
}

const getCommonCriteria = (KIV: Kiv, criteria: SearchCriteria): SearchCriteria => ({
  mergerType: getSlotGroupingType(KIV),
  distance: KIV.config.getInstanceConfig("defaultDistanceSearchingRadius"),
  ...(hasGeoPosition(criteria) && { orders: "distance" }),
});

/**
 * Returns flags for the location and the doctor in the page's URL. If the platform finds no slots, it may ignore these
 * criteria, but not those that the patient has chosen.
 */
function getIgnorableCriteriaFlags({ config, querystring }: Kiv): SearchCriteria {
  // Without the platform's fallback search there is nothing to ignore, so no flags are sent.
  if (!isFlagOn(config.getInstanceConfig("searchAvailabilitiesFallback")?.enabled)) return {};
  const isInPageUrl = (...names: string[]) => names.some((name) => !empty(querystring[name]));
  return {
    ...(isInPageUrl("areaid", "areaTitle") && { prefiltered_area: 1 }),
    // The platform expects this misspelled name.
    ...(isInPageUrl("resourceid", "resourceName") && { prefiltered_reseource: 1 }),
  };
}

/**
 * Later spreads win: the criteria replace the filters of `search`, the configured distance and the
 * flags, and the prescription comes last. With a configured distance of 20, criteria that contain
 * `distance: 5` send 5.
 */
export const buildAvailabilitiesSearchParams = (
  KIV: Kiv,
  criteria: SearchCriteria,
  isMultipleArea: boolean,
  search = KIV.AvailabilitiesApp.searchObject,
): SearchCriteria => ({
  ...search?.getFiltersToSearch(),
  bypass_availabilities_fallback: isMultipleArea,
  ...getCommonCriteria(KIV, criteria),
  ...getIgnorableCriteriaFlags(KIV),
  ...criteria,
  ...getPrescriptionCriteria(KIV, criteria),
});

/**
 * Left out of the URL parameters when services are booked together, because the services are
 * listed in the request body.
 */
const SINGLE_SERVICE_CRITERION_NAMES = [
  "all_activityids",
  "all_typologyids",
  "all_resourceids",
  "activityTitle",
  "activityid",
  "typologyTitle",
  "typologyid",
] as const;

const getIdListOrEmpty = (value: unknown): Id[] => (Array.isArray(value) ? value : []);

/**
 * Builds one search for several services. A doctor chosen for the service
 * `bundle_nominal_search_for` moves from the URL parameters to that service. For services 5 and 7,
 * nominal service 7 and doctor 12, only the entry for 7 gets `resourceids: ["12"]`. Unlike in the
 * single search, the common criteria replace those of the caller.
 */
export function buildMultipleAvailabilitiesRequest(KIV: Kiv, criteria: SearchCriteria): MultipleAppointmentsSearch {
  const { resourceid, resource_consumerid, bundle_nominal_search_for: nominalActivityId } = criteria;
  // Falls back to `resource_consumerid` only if there is no `resourceid`.
  const doctor: Partial<ServiceToBook> = empty(resourceid)
    ? { resource_consumerid: resource_consumerid as Id }
    : { resourceids: [resourceid as Id] };
  // Requires both a nominal service and a doctor. Otherwise the doctor fields stay in the URL
  // parameters.
  const hasNominalDoctor = !empty(nominalActivityId) && !(empty(resourceid) && empty(resource_consumerid));
  // Parallel to `all_activityids`: the doctor at position 1 belongs to the service at position 1.
  // A missing or empty entry adds no doctor.
  const doctors = getIdListOrEmpty(criteria.all_resourceids);
  return {
    querystring: {
      ...omitKeys(criteria, SINGLE_SERVICE_CRITERION_NAMES),
      ...(hasNominalDoctor && { resourceid: null, resourceName: null, resource_consumerid: null }),
      ...getCommonCriteria(KIV, criteria),
      bypass_availabilities_fallback: true,
    },
    post: {
      activities: getIdListOrEmpty(criteria.all_activityids).map((activityid, position) => ({
        activityid,
        ...(!empty(doctors[position]) && { resourceids: [doctors[position] as Id] }),
        ...(hasNominalDoctor && String(activityid) === String(nominalActivityId) && doctor),
      })),
    },
    loading: { enabled: false },
  };
}

/**
 * Returns the criteria for the same search at other locations, without the start date and the patient's position. The
 * caller has to replace `areaid`.
 */
export const buildNeighbourSearchParams = (criteria: SearchCriteria): SearchCriteria => ({
  ...omitKeys(criteria, ["areaTitle", "resourceName", "start_date", "latitude", "longitude", "orders", "distance"]),
  bypass_availabilities_fallback: true,
});

/**
 * Accepts one id or a list, drops empty entries and turns the rest into strings, so `["3", "", 5]`
 * gives `["3", "5"]`. The result is never empty, so at least one request is sent.
 */
export function getAreaRequestKeys(areaid: unknown): string[] {
  const areas = (Array.isArray(areaid) ? areaid : [areaid]).filter((area) => !realEmpty(area)).map(String);
  return areas.length > 0 ? areas : [noAreaRequestKey];
}

const getAreaCriteria = (key: string): SearchCriteria => (key === noAreaRequestKey ? {} : { areaid: key });

/**
 * Searches all locations in parallel and waits for all responses. If a location's request fails, its response is an
 * error, and the slots of the other locations are still shown.
 */
async function searchEachArea(
  KIV: Kiv,
  areaid: unknown,
  request: (key: string, areaCriteria: SearchCriteria) => RequestOptions,
  skipsResponseCheck: boolean,
  isBackground: boolean,
): Promise<SlotResponse[]> {
  // `Promise.all` keeps the order of the keys, whichever response arrives first. It would reject
  // at the first failure, so each request catches its own.
  const responses = await Promise.all(
    getAreaRequestKeys(areaid).map(async (key): Promise<SlotResponse> => {
      const options = request(key, getAreaCriteria(key));
      const response = await KIV.ajaxRest<SlotSearchResults>({
        ...options,
        loading: { enabled: false },
        bypassCheckResponse: skipsResponseCheck,
        preventThrowException: true,
        background: isBackground,
      }).catch(() => ({ result: "ERROR" }) as const);
      // `requestId` comes last, so that no field of the response can replace the key.
      return { ...availabilitiesSpecializedParse(KIV, response as SlotResponse), requestId: key };
    }),
  );
  // Runs after all responses have arrived, because ids have to be unique across locations and not
  // just within one.
  makeSlotIdsUnique(responses.flatMap(getSlots));
  return responses;
}

const canSeeReservedSlots = (KIV: Kiv) =>
  KIV.isAdminLoggedIn() &&
  KIV.config.isSettingOn("reserved_enable") &&
  !empty(KIV.getLoggedUserDataField("is_allowed_to_see_reserved_slots"));

/**
 * Replaces the caller's whole list of locations with the single one of this request. Without a
 * `state`, as for the first request, no `searchid` is sent.
 */
function buildAreaRequest(
  KIV: Kiv,
  criteria: SearchCriteria,
  areaCriteria: SearchCriteria,
  state?: SearchContinuation,
) {
  const commonCriteria = {
    ...omitKeys(criteria, ["areaid", "areaTitle"]),
    ...(canSeeReservedSlots(KIV) && { return_reserved: 1 }),
  };
  return {
    searchPath: "availabilities",
    querystring: {
      ...commonCriteria,
      ...areaCriteria,
      ...omitMissingFields({ searchid: state?.searchid }),
    },
    ajax: { options: { method: "GET" } },
  } satisfies RequestOptions;
}

/** Returns the URL of the first request that `searchAvailabilitiesByArea` sends for one location. */
export const getSlotSearchRequestUrl = (KIV: Kiv, criteria: SearchCriteria, key: string): string =>
  ApiV3Module.getRestApi_AjaxUrl(KIV, buildAreaRequest(KIV, criteria, getAreaCriteria(key)));

/**
 * With `skipsResponseCheck` the caller handles exceptions. With `isBackground` no message appears if the connection is
 * lost.
 */
export function searchAvailabilitiesByArea(
  KIV: Kiv,
  criteria: SearchCriteria,
  areaStates: Record<string, SearchContinuation>,
  skipsResponseCheck = false,
  isBackground = false,
): Promise<SlotResponse[]> {
  const request = (key: string, areaCriteria: SearchCriteria) =>
    buildAreaRequest(KIV, criteria, areaCriteria, areaStates[key]);
  return searchEachArea(KIV, criteria.areaid, request, skipsResponseCheck, isBackground);
}

/**
 * Like `searchAvailabilitiesByArea`, for services that are booked together. Expects the result of
 * `buildMultipleAvailabilitiesRequest`, which keeps `areaid` in `querystring` so that the search
 * can be split here.
 */
export function searchMultipleAvailabilitiesByArea(
  KIV: Kiv,
  { querystring, post }: MultipleAppointmentsSearch,
  areaStates: Record<string, SearchContinuation>,
  skipsResponseCheck = false,
  isBackground = false,
): Promise<SlotResponse[]> {
  const request = (key: string, areaCriteria: SearchCriteria): RequestOptions => {
    // `nextResults` goes into the body, and the rest of the state into the URL. A location without
    // a state starts a new search.
    const { nextResults, ...urlParameters } = areaStates[key] ?? {};
    return {
      searchPath: "availabilities",
      querystring: {
        ...omitKeys(querystring, ["areaid", "areaTitle"]),
        ...areaCriteria,
        ...omitMissingFields(urlParameters),
      },
      ajax: {
        options: { method: "POST", contentType: "application/json" },
        data: { ...post, ...omitMissingFields({ nextResults }) },
      },
    };
  };
  return searchEachArea(KIV, querystring.areaid, request, skipsResponseCheck, isBackground);
}

/** Sends the answers of the satisfaction survey. Errors are ignored, because the survey is over for the patient. */
export const sendAvailabilitiesSurveyResponse = (KIV: Kiv, surveyAnswers: Record<string, unknown>): Promise<unknown> =>
  KIV.ajaxRest({
    searchPath: "surveys/ava_kiv_satisfaction/_response",
    ajax: { options: { method: "POST" }, data: surveyAnswers },
    background: true,
  }).catch(() => undefined);
