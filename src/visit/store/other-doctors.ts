import type { Id } from "../../core/envelope.ts";
import { formatWeekdayDayMonth } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { t } from "../../phrases/translator.ts";
import { SearchObject } from "../../records/search-object.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type WeekRow, withoutTimes } from "../grouping/rows.ts";
import { firstSlot, groupAvailabilitiesByMergerKey } from "../grouping/week-table.ts";
import { searchAvailabilitiesByArea } from "../search-requests.ts";
import { type Availability, rowKeyFor, slotsOf } from "../slot.ts";
import { addPreview, changePreview } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import { isRescheduling, weekRows } from "./selectors.ts";
import { type AvailabilitiesState, isMultipleRequest, type ResourcePreview, type SearchCriteria } from "./state.ts";
import { nextWeekOf } from "./weeks.ts";

/** Each costs the platform a search. */
const MOST = 4;

/** The searched criteria, where a doctor's name can stand for a row of its own; nothing for any other list. */
function criteriaFor(KIV: Kiv, state: AvailabilitiesState): SearchCriteria | undefined {
  const { searchParams, rawResponse } = state.availabilities;
  if (!searchParams || isMultipleRequest(searchParams) || KIV.isAdminLoggedIn() || isRescheduling(state)) return;
  const [slot] = rawResponse.flatMap(slotsOf);
  const isByDoctor = slot && rowKeyFor(KIV, slot) !== "areaid";
  return isByDoctor && empty(searchParams.resourceid) ? searchParams : undefined;
}

/** Doctors who offer the service too, but have nothing free in the shown week. */
async function absentDoctors(KIV: Kiv, criteria: SearchCriteria, rows: readonly WeekRow[]): Promise<Id[]> {
  const list = KIV.request("resource:entities:new");
  // A search for times says more than the lists take.
  const querystring = new SearchObject().clean(criteria);
  const options = { querystring, background: true };
  const answer = await list.fetch(KIV, options).catch(() => undefined);
  if (answer?.result !== "OK") return [];
  const shown = new Set(
    rows.filter(({ date_timestamp }) => date_timestamp).map(({ resourceid }) => String(resourceid)),
  );
  return list
    .map((doctor) => doctor.get("resourceid") as Id)
    .filter((id) => !empty(id) && !shown.has(String(id)))
    .slice(0, MOST);
}

/** The doctor under the days of the shown week, with the day from which on there are free times. */
function previewOf(KIV: Kiv, slots: readonly Availability[], shown: WeekRow | undefined): ResourcePreview["data"] {
  const [row] = groupAvailabilitiesByMergerKey(KIV, slots, { sortByDate: true });
  const first = firstSlot(slots);
  if (!row || !first) return null;
  const date = formatWeekdayDayMonth(KIV, first.start_date);
  return {
    ...row,
    days: withoutTimes((shown ?? row).days),
    firstAvaPreview: t("Kiv Next Free Times From", [date]),
  };
}

/** When the service's other doctors are free. */
export const loadPreviews =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const state = getState();
    const { wanted } = state.availabilities;
    const criteria = criteriaFor(KIV, state);
    if (!criteria) return;
    const isCurrent = () => getState().availabilities.wanted === wanted;
    const rows = weekRows(state);
    const doctors = await absentDoctors(KIV, criteria, rows);
    if (!isCurrent()) return;
    for (const resourceid of doctors) {
      dispatch(addPreview({ resourceid, data: null, apiStatus: ApiStatus.pending }));
    }
    const { start_date } = nextWeekOf(KIV, state.availabilities);
    // One after another: the list itself may want to search.
    for (const resourceid of doctors) {
      const answers = await searchAvailabilitiesByArea(KIV, { ...criteria, resourceid, start_date }, {}, true);
      if (!isCurrent()) return;
      const data = previewOf(KIV, answers.flatMap(slotsOf), rows[0]);
      const apiStatus = data ? ApiStatus.fulfilled : ApiStatus.rejected;
      dispatch(changePreview({ resourceid, data, apiStatus }));
    }
  };
