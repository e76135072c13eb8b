import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { getOrCreateGroup } from "../grouping/group-by-key.ts";
import { hasInsuranceCriterion } from "../search-insurance.ts";
import { searchAvailabilitiesByArea, searchMultipleAvailabilitiesByArea } from "../search-requests.ts";
import {
  type Availability,
  convertToPortalIds,
  getAppointmentsKey,
  getInsuranceKey,
  getSlots,
  getSlotsAndSolutions,
  getSlotsOfEntry,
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
import { getNextWeek } from "./weeks.ts";

const getDoctorKey = (entry: Availability | Solution): string =>
  getSlotsOfEntry(entry)
    .map(({ resourceid, member_name }) => `${resourceid} ${member_name}`)
    .join();

/**
 * Keeps only one of several slots that differ only in their insurance, because some platforms return each slot once for
 * each insurance if the search names none. Keeps the insurance with which the list already shows the doctor, so that
 * the doctor's price stays the same, or else that of the first slot.
 *
 * When an appointment is rescheduled, keeps only slots with its insurance, if there are any. Otherwise insurance and
 * price would change without notice, because the confirmation names neither. Keeps all slots in clinics where the
 * platform itself chooses an insurance for each slot, because most free slots would be hidden there.
 */
function removeOtherInsurances(
  KIV: Kiv,
  criteria: SearchCriteria,
  shownResponses: readonly SlotResponse[],
  responses: SlotResponse[],
): SlotResponse[] {
  // Tags stand for several insurances.
  if (hasInsuranceCriterion(omitKeys(criteria, ["insurance_tags"]))) return responses;
  const entries = getSlotsAndSolutions(responses);
  const isInsuranceChosenByPlatform =
    KIV.config.getInstanceConfig("availabilitiesMergerType") === KIV.constants.MERGER_TYPE_INSURANCES;
  if (!empty(criteria.reservationid) && !isInsuranceChosenByPlatform) {
    const appointment = { ...KIV.localStorage.get("rescheduleReservation") } as Partial<Availability>;
    const insuranceId = String(convertToPortalIds(KIV, appointment).insuranceid);
    const hasOwnInsurance = (entry: Availability | Solution) => getInsuranceKey(entry) === insuranceId;
    if (entries.some(hasOwnInsurance)) return filterSlotsInResponses(responses, hasOwnInsurance);
  }
  const [insuranceIdsByDoctor, insuranceIdsBySlot] = [new Map<string, string>(), new Map<string, string>()];
  const getInsuranceIdOfDoctor = (entry: Availability | Solution) =>
    getOrCreateGroup(insuranceIdsByDoctor, getDoctorKey(entry), () => getInsuranceKey(entry));
  getSlotsAndSolutions(shownResponses).forEach(getInsuranceIdOfDoctor);
  for (const entry of entries) {
    const [key, insuranceId] = [getAppointmentsKey(getSlotsOfEntry(entry)), getInsuranceKey(entry)];
    if (insuranceId === getInsuranceIdOfDoctor(entry) || !insuranceIdsBySlot.has(key))
      insuranceIdsBySlot.set(key, insuranceId);
  }
  return filterSlotsInResponses(
    responses,
    (entry) => insuranceIdsBySlot.get(getAppointmentsKey(getSlotsOfEntry(entry))) === getInsuranceKey(entry),
  );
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

/**
 * Returns the state with which the search for several services continues at each location: on the day after the
 * location's own last solution, because the responses of two locations can end on different days.
 */
const getMultipleSearchStates = (KIV: Kiv, search: SearchResultSlice) =>
  Object.fromEntries(
    search.rawResponse.map((response) => {
      const { start_date } = getNextWeek(KIV, { ...search, rawResponse: [response] });
      return [response.requestId, { ...search.multipleData[String(response.requestId)], start_date }];
    }),
  );

/** Searches a week at all locations of the search, and returns one response for each location. */
export async function fetchSlotsOfWeek(
  KIV: Kiv,
  search: SearchResultSlice,
  { start_date, continuesSearch }: RequestedWeek,
  isBackground = false,
): Promise<SlotResponse[]> {
  const { searchParams, multipleData, rawResponse } = search;
  const shownSlot = rawResponse.flatMap(getSlots)[0];
  const isHiddenAreaRequest = shownSlot ? shownSlot.isHiddenArea : requestIsHiddenArea(KIV, searchParams);
  const isMultiple = isMultipleAppointmentsSearch(searchParams);
  const criteria = { ...(isMultiple ? searchParams.querystring : searchParams), ...(start_date && { start_date }) };
  const responses = isMultiple
    ? await searchMultipleAvailabilitiesByArea(
        KIV,
        { ...searchParams, querystring: criteria },
        continuesSearch ? getMultipleSearchStates(KIV, search) : {},
        true,
        isBackground,
      )
    : await searchAvailabilitiesByArea(KIV, criteria, continuesSearch ? multipleData : {}, true, isBackground);
  // Does not wait for the service. If its response arrives later, `hideLocationsOfRemoteService` adds the field.
  const isHiddenArea = await Promise.race([isHiddenAreaRequest, undefined]);
  for (const slot of responses.flatMap(getSlots)) slot.isHiddenArea ??= isHiddenArea;
  return removeOtherInsurances(KIV, criteria, rawResponse, responses);
}
