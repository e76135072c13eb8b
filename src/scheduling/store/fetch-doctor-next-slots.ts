import { formatWeekdayDayMonth } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { SearchObject } from "../../records/search-object.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { omitSlotsFromDays, type WeekRow } from "../grouping/row-types.ts";
import { findEarliestSlot, groupAvailabilitiesByMergerKey } from "../grouping/week-table.ts";
import { type Availability, getSlotGroupingField, getSlots } from "../slot.ts";
import { fetchSlotsOfWeek } from "./fetch-slots.ts";
import type { StoreThunk } from "./hooks.ts";
import { addDoctorNextSlot, updateDoctorNextSlot } from "./list-reducers.ts";
import { areDoctorsHiddenBySearch, getWeekRows, isRescheduling } from "./selectors.ts";
import {
  type AvailabilitiesState,
  type DoctorNextSlot,
  isMultipleAppointmentsSearch,
  type SearchCriteria,
} from "./state.ts";
import { getNextWeek } from "./weeks.ts";

/** Maximum number of doctors whose next slots are searched, because each doctor needs a separate request. */
const MAX_SEARCHED_DOCTORS = 4;

/**
 * Returns the criteria for the searches for doctors' next slots. Returns undefined if the list does not show them: for
 * staff, when rescheduling, for several services, after a doctor was chosen, without slots, or if each row is a
 * location.
 */
function getNextSlotCriteria(KIV: Kiv, state: AvailabilitiesState): SearchCriteria | undefined {
  const { searchParams, rawResponse } = state.availabilities;
  if (!searchParams || isMultipleAppointmentsSearch(searchParams) || KIV.isAdminLoggedIn() || isRescheduling(state))
    return;
  const [slot] = rawResponse.flatMap(getSlots);
  const isByDoctor = slot && !areDoctorsHiddenBySearch(KIV, state) && getSlotGroupingField(KIV, slot) !== "areaid";
  return isByDoctor && empty(searchParams.resourceid) ? searchParams : undefined;
}

/**
 * Returns the ids of at most `MAX_SEARCHED_DOCTORS` doctors who offer the service, but have no slots in the shown week.
 */
async function fetchDoctorIdsWithoutSlots(KIV: Kiv, criteria: SearchCriteria, rows: readonly WeekRow[]): Promise<Id[]> {
  const list = KIV.request("resource:entities:new");
  // Removes criteria that the list of doctors does not accept.
  const querystring = new SearchObject().clean(criteria);
  const options = { querystring, background: true };
  const response = await list.fetch(KIV, options).catch(() => undefined);
  if (response?.result !== "OK") return [];
  const shownDoctorIds = new Set(
    rows.filter(({ date_timestamp }) => date_timestamp).map(({ resourceid }) => String(resourceid)),
  );
  return list
    .map((doctor) => doctor.get("resourceid") as Id)
    .filter((id) => !empty(id) && !shownDoctorIds.has(String(id)))
    .slice(0, MAX_SEARCHED_DOCTORS);
}

/**
 * Creates a row for the doctor with the days of the shown week, and the date of the first slot. Returns null if the
 * doctor has no slots.
 */
function createDoctorNextSlotRow(
  KIV: Kiv,
  slots: readonly Availability[],
  shownRow: WeekRow | undefined,
): DoctorNextSlot["data"] {
  const [row] = groupAvailabilitiesByMergerKey(KIV, slots, { sortByDate: true });
  const firstSlot = findEarliestSlot(slots);
  if (!row || !firstSlot) return null;
  const date = formatWeekdayDayMonth(KIV, firstSlot.start_date);
  return {
    ...row,
    days: omitSlotsFromDays((shownRow ?? row).days),
    firstAvaPreview: t("Kiv Next Free Times From", [date]),
  };
}

/** Loads the date of the next slot for the service's other doctors. */
export const fetchDoctorNextSlots =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { requestedWeek } = state.availabilities;
    const criteria = getNextSlotCriteria(KIV, state);
    if (!criteria) return;
    const isCurrent = () => getState().availabilities.requestedWeek === requestedWeek;
    const rows = getWeekRows(state);
    const doctors = await fetchDoctorIdsWithoutSlots(KIV, criteria, rows);
    if (!isCurrent()) return;
    for (const resourceid of doctors) {
      dispatch(addDoctorNextSlot({ resourceid, data: null, apiStatus: ApiStatus.pending }));
    }
    // The searches for the doctors are new ones, so they do not continue the search of the list.
    const nextWeek = { ...getNextWeek(KIV, state.availabilities), continuesSearch: false };
    // Sends these searches one after another instead of all at once, so that they do not delay a search of the list
    // itself.
    for (const resourceid of doctors) {
      const search = { ...state.availabilities, searchParams: { ...criteria, resourceid } };
      const responses = await fetchSlotsOfWeek(KIV, search, nextWeek);
      if (!isCurrent()) return;
      const data = createDoctorNextSlotRow(KIV, responses.flatMap(getSlots), rows[0]);
      const apiStatus = data ? ApiStatus.fulfilled : ApiStatus.rejected;
      dispatch(updateDoctorNextSlot({ resourceid, data, apiStatus }));
    }
  };
