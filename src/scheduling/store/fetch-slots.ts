import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { hasInsuranceCriterion } from "../search-insurance.ts";
import { searchAvailabilitiesByArea, searchMultipleAvailabilitiesByArea } from "../search-requests.ts";
import {
  type Availability,
  convertToPortalIds,
  getSlots,
  getSlotsOfEntry,
  getSolutions,
  type SlotResponse,
  type Solution,
} from "../slot.ts";
import { filterSlotsInResponses } from "./chosen-slot.ts";
import {
  isMultipleAppointmentsSearch,
  type RequestedWeek,
  type SearchCriteria,
  type SearchResultSlice,
} from "./state.ts";

const getInsuranceId = (entry: Availability | Solution) => String(getSlotsOfEntry(entry)[0]?.insuranceid ?? "");

const getInsuranceIds = (responses: readonly SlotResponse[]): string[] =>
  responses
    .flatMap((response) => [...getSlots(response), ...getSolutions(response)])
    .map(getInsuranceId)
    .filter(Boolean);

/**
 * Keeps only the slots with one insurance: that of the shown slots or of the appointment that is being rescheduled, or
 * else that of the first slot. If a search names no insurance, some platforms return each slot once for each insurance.
 * The list names only one, so the patient would book another insurance with another price.
 */
function limitToOneInsurance(
  KIV: Kiv,
  criteria: SearchCriteria,
  shownResponses: readonly SlotResponse[],
  responses: SlotResponse[],
): SlotResponse[] {
  // In clinics with this setting, the platform itself chooses an insurance for each slot.
  const isInsuranceChosenByPlatform =
    KIV.config.getInstanceConfig("availabilitiesMergerType") === KIV.constants.MERGER_TYPE_INSURANCES;
  // Tags stand for several insurances.
  if (isInsuranceChosenByPlatform || hasInsuranceCriterion(omitKeys(criteria, ["insurance_tags"]))) return responses;
  const appointment = empty(criteria.reservationid) ? {} : KIV.localStorage.get("rescheduleReservation");
  const preferredInsuranceIds = [
    ...getInsuranceIds(shownResponses).slice(0, 1),
    String(convertToPortalIds(KIV, { ...appointment } as Partial<Availability>).insuranceid),
  ];
  const foundInsuranceIds = getInsuranceIds(responses);
  const remainingInsuranceId =
    preferredInsuranceIds.find((id) => foundInsuranceIds.includes(id)) ?? foundInsuranceIds[0];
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
  const shownSlot = rawResponse.flatMap(getSlots)[0];
  const isHiddenAreaRequest = shownSlot ? shownSlot.isHiddenArea : requestIsHiddenArea(KIV, searchParams);
  const isMultiple = isMultipleAppointmentsSearch(searchParams);
  const criteria = { ...(isMultiple ? searchParams.querystring : searchParams), ...(start_date && { start_date }) };
  const responses = isMultiple
    ? await searchMultipleAvailabilitiesByArea(
        KIV,
        { ...searchParams, querystring: criteria },
        areaStates,
        true,
        isBackground,
      )
    : await searchAvailabilitiesByArea(KIV, criteria, areaStates, true, isBackground);
  // Does not wait for the service. If its response arrives later, `hideLocationsOfRemoteService` adds the field.
  const isHiddenArea = await Promise.race([isHiddenAreaRequest, undefined]);
  for (const slot of responses.flatMap(getSlots)) slot.isHiddenArea ??= isHiddenArea;
  return limitToOneInsurance(KIV, criteria, rawResponse, responses);
}
