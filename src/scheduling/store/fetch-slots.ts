import type { Kiv } from "../../core/kiv.ts";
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
function keepSlotsOfOneInsurance(
  shownResponses: readonly SlotResponse[],
  responses: readonly SlotResponse[],
): SlotResponse[] {
  const [[shownId = ""], foundIds] = [getInsuranceIds(shownResponses), getInsuranceIds(responses)];
  const keptId = foundIds.includes(shownId) ? shownId : foundIds[0];
  return filterSlotsInResponses(responses, (entry) => ["", keptId].includes(getInsuranceId(entry)));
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
  const day = start_date ? { start_date } : {};
  const responses = isMultipleAppointmentsSearch(searchParams)
    ? await searchMultipleAvailabilitiesByArea(
        KIV,
        { ...searchParams, querystring: { ...searchParams.querystring, ...day } },
        areaStates,
        true,
        isBackground,
      )
    : await searchAvailabilitiesByArea(KIV, { ...searchParams, ...day }, areaStates, true, isBackground);
  // In clinics with this setting, the platform itself chooses an insurance for each slot.
  const isMerged = KIV.config.getInstanceConfig("availabilitiesMergerType") === KIV.constants.MERGER_TYPE_INSURANCES;
  return isMerged || hasSearchInsurance(search) ? responses : keepSlotsOfOneInsurance(rawResponse, responses);
}
