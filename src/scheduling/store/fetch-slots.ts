import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { searchAvailabilitiesByArea, searchMultipleAvailabilitiesByArea } from "../search-requests.ts";
import {
  type Availability,
  getSlots,
  getSlotsOfEntry,
  getSolutions,
  type SlotResponse,
  type Solution,
} from "../slot.ts";
import { filterSlotsInResponses } from "./chosen-slot.ts";
import { hasSearchInsurance } from "./selectors.ts";
import { isMultipleAppointmentsSearch, type RequestedWeek, type SearchResultSlice } from "./state.ts";

const getInsuranceId = (entry: Availability | Solution) => String(getSlotsOfEntry(entry)[0]?.insuranceid ?? "");

const getInsuranceIds = (responses: readonly SlotResponse[]): string[] =>
  responses
    .flatMap((response) => [...getSlots(response), ...getSolutions(response)])
    .map(getInsuranceId)
    .filter(Boolean);

/**
 * Keeps only the slots with one insurance: the insurance of the shown slots if possible, otherwise that of the first
 * slot. If a search contains no insurance, some platforms return each slot once for each insurance. The list names only
 * one, so the patient would book another insurance with another price.
 */
function limitToOneInsurance(
  shownResponses: readonly SlotResponse[],
  responses: readonly SlotResponse[],
): SlotResponse[] {
  const [[shownInsuranceId = ""], foundInsuranceIds] = [getInsuranceIds(shownResponses), getInsuranceIds(responses)];
  const remainingInsuranceId = foundInsuranceIds.includes(shownInsuranceId) ? shownInsuranceId : foundInsuranceIds[0];
  return filterSlotsInResponses(responses, (entry) => ["", remainingInsuranceId].includes(getInsuranceId(entry)));
}

/**
 * Finds out at the same time as the slots whether the service takes place by video or telephone, because platforms may
 * send `isHiddenArea` only with the service.
 */
function requestIsHiddenArea(KIV: Kiv, searchParams: SearchResultSlice["searchParams"]) {
  const [activityid, ...otherIds] = isMultipleAppointmentsSearch(searchParams) ? [] : [searchParams?.activityid].flat();
  if (!activityid || otherIds.length > 0) return undefined;
  return import("../deferred/catalogue-names.ts")
    .then(({ fetchIsHiddenArea }) => fetchIsHiddenArea(KIV, activityid as Id))
    .catch(() => undefined);
}

/** Searches a week at all locations of the search, and returns one response for each location. */
export async function fetchSlotsOfWeek(
  KIV: Kiv,
  search: SearchResultSlice,
  { start_date, continuesSearch }: RequestedWeek,
  isBackground = false,
): Promise<SlotResponse[]> {
  const { searchParams, multipleData, rawResponse } = search;
  const areaStates = continuesSearch ? multipleData : {};
  const dateCriterion = start_date ? { start_date } : {};
  const shownSlot = rawResponse.flatMap(getSlots)[0];
  const isHiddenAreaRequest = shownSlot ? shownSlot.isHiddenArea : requestIsHiddenArea(KIV, searchParams);
  const responses = isMultipleAppointmentsSearch(searchParams)
    ? await searchMultipleAvailabilitiesByArea(
        KIV,
        { ...searchParams, querystring: { ...searchParams.querystring, ...dateCriterion } },
        areaStates,
        true,
        isBackground,
      )
    : await searchAvailabilitiesByArea(KIV, { ...searchParams, ...dateCriterion }, areaStates, true, isBackground);
  // Does not wait for the service. If its response arrives later, `hideLocationsOfRemoteService` adds the field.
  const isHiddenArea = await Promise.race([isHiddenAreaRequest, undefined]);
  for (const slot of responses.flatMap(getSlots)) slot.isHiddenArea ??= isHiddenArea;
  // In clinics with this setting, the platform itself chooses an insurance for each slot.
  const isInsuranceChosenByPlatform =
    KIV.config.getInstanceConfig("availabilitiesMergerType") === KIV.constants.MERGER_TYPE_INSURANCES;
  return isInsuranceChosenByPlatform || hasSearchInsurance(search)
    ? responses
    : limitToOneInsurance(rawResponse, responses);
}
