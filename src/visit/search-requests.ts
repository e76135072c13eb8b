/*
 * Turns search criteria into requests for free times and sends one for each place. The builders
 * first put together the query, and for services booked together also a body. The search functions
 * then split it by place, add what that place's previous answer wants to hear again, and pass it
 * to `askEachArea`, which waits for all and returns the answers in the order of the places. Each
 * answer carries its place's key as `requestId`, under which the caller's `areaStates` are looked
 * up for the next request.
 */
import { type Id, isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { ApiV3Module } from "../core/requests/api-address.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { prescribedFor } from "../records/prescribed.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { givenFields, omitKeys } from "../utilities/record-keys.ts";
import "./search-settings.ts";
import {
  availabilitiesSpecializedParse,
  mergerTypeFor,
  type SlotAnswer,
  type SlotReturn,
  separateSharedIds,
  slotsOf,
} from "./slot.ts";
import type { AreaSearchState, BookedActivity, MultipleRequest, SearchCriteria } from "./store/state.ts";

/** Stands for the place in a search that names none. */
export const noAreaRequestKey = "any-area";

/**
 * A localization is enough by itself; coordinates count only as a pair.
 */
function searchesNearby({ localization, latitude, longitude }: SearchCriteria): boolean {
  return !empty(localization) || (!empty(latitude) && !empty(longitude));
}

/**
 * Where this is spread matters: the single search lets the criteria override these defaults,
 * whereas the multiple search spreads them last, so that they win.
 */
const everySearch = (KIV: Kiv, criteria: SearchCriteria): SearchCriteria => ({
  mergerType: mergerTypeFor(KIV),
  distance: KIV.config.getInstanceConfig("defaultDistanceSearchingRadius"),
  ...(searchesNearby(criteria) && { orders: "distance" }),
});

/** Only what the hosting page forces may be widened, so the page's address counts and not the search. */
function widenable({ config, querystring }: Kiv): SearchCriteria {
  if (!isOn(config.getInstanceConfig("searchAvailabilitiesFallback")?.enabled)) return {};
  // One of the names is enough, be it the id or the title.
  const isForced = (...names: string[]) => names.some((name) => !empty(querystring[name]));
  return {
    ...(isForced("areaid", "areaTitle") && { prefiltered_area: 1 }),
    // Spelt as the platform does.
    ...(isForced("resourceid", "resourceName") && { prefiltered_reseource: 1 }),
  };
}

/**
 * Later spreads win: the criteria override filters and defaults, and the prescription's fields
 * override the criteria. Moving `prescribedFor` up would let an empty prescription_code in the
 * criteria blank out the stored one.
 */
export const buildAvailabilitiesSearchParams = (
  KIV: Kiv,
  criteria: SearchCriteria,
  isMultipleArea: boolean,
  search = KIV.AvailabilitiesApp.searchObject,
): SearchCriteria => ({
  ...search?.getFiltersToSearch(),
  bypass_availabilities_fallback: isMultipleArea,
  ...everySearch(KIV, criteria),
  ...widenable(KIV),
  ...criteria,
  ...prescribedFor(KIV, criteria),
});

/**
 * Left out of the query of a multiple search, whose body names the services one by one.
 */
const oneByOne = [
  "all_activityids",
  "all_typologyids",
  "all_resourceids",
  "activityTitle",
  "activityid",
  "typologyTitle",
  "typologyid",
] as const;

const idsIn = (value: unknown): Id[] => (Array.isArray(value) ? value : []);

/**
 * The doctor of the whole search can be meant for one service only, the nominal one. With services
 * 5 and 7, nominal 7 and doctor 12, the body lists 5 without a doctor and 7 with resourceids
 * ["12"], and the query's own doctor fields become null.
 */
export function buildMultipleAvailabilitiesRequest(KIV: Kiv, criteria: SearchCriteria): MultipleRequest {
  const { resourceid, resource_consumerid, bundle_nominal_search_for: nominal } = criteria;
  // A resourceid takes precedence; resource_consumerid is used only without one.
  const doctor: Partial<BookedActivity> = empty(resourceid)
    ? { resource_consumerid: resource_consumerid as Id }
    : { resourceids: [resourceid as Id] };
  // Needs both a nominal service and somebody chosen for it. Otherwise the doctor fields stay in
  // the query and apply to the whole search.
  const isNominal = !empty(nominal) && !(empty(resourceid) && empty(resource_consumerid));
  // Read by position, in step with all_activityids. Where the nominal service has a doctor here
  // too, the nominal resourceid replaces it, being spread later.
  const doctors = idsIn(criteria.all_resourceids);
  return {
    querystring: {
      ...omitKeys(criteria, oneByOne),
      ...(isNominal && { resourceid: null, resourceName: null, resource_consumerid: null }),
      ...everySearch(KIV, criteria),
      bypass_availabilities_fallback: true,
    },
    post: {
      activities: idsIn(criteria.all_activityids).map((activityid, position) => ({
        activityid,
        ...(!empty(doctors[position]) && { resourceids: [doctors[position] as Id] }),
        ...(isNominal && String(activityid) === String(nominal) && doctor),
      })),
    },
    loading: { enabled: false },
  };
}

/** The same search at every place near by. */
export const buildNeighbourSearchParams = (criteria: SearchCriteria): SearchCriteria => ({
  ...omitKeys(criteria, ["areaTitle", "resourceName", "start_date", "latitude", "longitude", "orders", "distance"]),
  bypass_availabilities_fallback: true,
});

/**
 * One key for each place, as a string, and never an empty list, so that a search without a place
 * still makes one request. "3" gives ["3"], [3, 5] gives ["3", "5"], and [] gives
 * [`noAreaRequestKey`].
 */
export function requestKeys(areaid: unknown): string[] {
  const areas = (Array.isArray(areaid) ? areaid : [areaid]).filter((area) => !realEmpty(area)).map(String);
  return areas.length > 0 ? areas : [noAreaRequestKey];
}

const placeOf = (key: string): SearchCriteria => (key === noAreaRequestKey ? {} : { areaid: key });

/**
 * Asks for every place at the same time and waits for all. A place whose request fails has the refusal as its answer,
 * so that the others' slots still show.
 */
async function askEachArea(
  KIV: Kiv,
  areaid: unknown,
  request: (key: string, place: SearchCriteria) => RequestOptions,
  skipCheck: boolean,
  background: boolean,
): Promise<SlotAnswer[]> {
  const answers = await Promise.all(
    requestKeys(areaid).map(async (key): Promise<SlotAnswer> => {
      const options = request(key, placeOf(key));
      // The options come first, so that no request can override the settings below. A rejected
      // call becomes an ERROR answer here, before `Promise.all` sees it; otherwise one failing
      // place would reject the whole search.
      const answer = await KIV.ajaxRest<SlotReturn>({
        ...options,
        loading: { enabled: false },
        bypassCheckResponse: skipCheck,
        preventThrowException: true,
        background,
      }).catch(() => ({ result: "ERROR" }) as const);
      // The key is spread last and links the answer to its place, also when the request failed.
      return { ...availabilitiesSpecializedParse(KIV, answer as SlotAnswer), requestId: key };
    }),
  );
  // Has to wait for every place, because slots from two different answers can share a made-up id.
  separateSharedIds(answers.flatMap(slotsOf));
  return answers;
}

/**
 * All three are required: staff signed in, the setting switched on, and this user's own
 * permission.
 */
const maySeeReserved = (KIV: Kiv) =>
  KIV.isAdminLoggedIn() &&
  KIV.config.isSettingOn("reserved_enable") &&
  !empty(KIV.getLoggedUserDataField("is_allowed_to_see_reserved_slots"));

/**
 * The criteria may list several places, so their areaid is dropped and the one place of this
 * request put in its stead. areaTitle goes as well, also when no place is named. The searchid
 * comes last and so wins over one in the criteria.
 */
function searchOfPlace(KIV: Kiv, criteria: SearchCriteria, place: SearchCriteria, state?: AreaSearchState) {
  const common = { ...omitKeys(criteria, ["areaid", "areaTitle"]), ...(maySeeReserved(KIV) && { return_reserved: 1 }) };
  return {
    searchPath: "availabilities",
    querystring: { ...common, ...place, ...givenFields({ searchid: state?.searchid }) },
    ajax: { options: { method: "GET" } },
  } satisfies RequestOptions;
}

/** Where `searchAvailabilitiesByArea` begins to ask for a place. */
export const searchAddress = (KIV: Kiv, criteria: SearchCriteria, key: string): string =>
  ApiV3Module.getRestApi_AjaxUrl(KIV, searchOfPlace(KIV, criteria, placeOf(key)));

/** With `skipCheck` the caller deals with exceptions by itself; in the `background` nobody hears of a lost connection. */
export function searchAvailabilitiesByArea(
  KIV: Kiv,
  criteria: SearchCriteria,
  areaStates: Record<string, AreaSearchState>,
  skipCheck = false,
  background = false,
): Promise<SlotAnswer[]> {
  // A place without an earlier answer has no state, and its search starts afresh.
  const request = (key: string, place: SearchCriteria) => searchOfPlace(KIV, criteria, place, areaStates[key]);
  return askEachArea(KIV, criteria.areaid, request, skipCheck, background);
}

export function searchMultipleAvailabilitiesByArea(
  KIV: Kiv,
  { querystring, post }: MultipleRequest,
  areaStates: Record<string, AreaSearchState>,
  skipCheck = false,
  background = false,
): Promise<SlotAnswer[]> {
  const request = (key: string, place: SearchCriteria): RequestOptions => {
    // What the place's last answer handed out goes back in two parts: searchid and
    // providerSessionId in the query, nextResults in the body.
    const { nextResults, searchid, providerSessionId } = areaStates[key] ?? {};
    return {
      searchPath: "availabilities",
      querystring: {
        ...omitKeys(querystring, ["areaid", "areaTitle"]),
        ...place,
        ...givenFields({ searchid, providerSessionId }),
      },
      ajax: {
        options: { method: "POST", contentType: "application/json" },
        data: { ...post, ...givenFields({ nextResults }) },
      },
    };
  };
  return askEachArea(KIV, querystring.areaid, request, skipCheck, background);
}

/** The satisfaction survey ends for the patient whatever becomes of the answer. */
export const sendAvailabilitiesSurveyResponse = (KIV: Kiv, answers: Record<string, unknown>): Promise<unknown> =>
  KIV.ajaxRest({
    searchPath: "surveys/ava_kiv_satisfaction/_response",
    ajax: { options: { method: "POST" }, data: answers },
    background: true,
  }).catch(() => undefined);
