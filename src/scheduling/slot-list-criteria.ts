import { formatTodayInstanceDate } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import type { SearchObject } from "../records/search-object.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import { removeInvalidDays } from "./link-days.ts";
import type { SearchCriteria } from "./store/state.ts";

/**
 * Builds the criteria for a list of slots, and loads the requested criteria into `search`. If an appointment is being
 * rescheduled, the list begins with its day.
 */
export function buildSlotListCriteria(
  KIV: Kiv,
  search: SearchObject | null,
  requestedCriteria: SearchCriteria,
  rescheduledAppointment: ReservationFields,
  isMultiple: boolean,
): SearchCriteria {
  const query = removeInvalidDays(KIV, requestedCriteria);
  search?.load(query, KIV.querystring);
  // Adds `localization`, which the platform does not know, because the search page needs it when the user returns.
  if (!empty(query.localization)) search?.set({ localization: query.localization as Id });
  const searchCriteria: SearchCriteria = { ...search?.getFiltersToSearch() };
  // Leaves the insurance out if the query does not mention it. An empty insurance would mean that the patient wants
  // none.
  const criteria =
    "insuranceid" in query || !empty(searchCriteria.insuranceid)
      ? searchCriteria
      : omitKeys(searchCriteria, ["insuranceid"]);
  const isRescheduling =
    !empty(criteria.reservationid) && String(rescheduledAppointment.resid) === String(criteria.reservationid);
  if (isRescheduling) criteria.start_date = rescheduledAppointment.start_date;
  if (!isMultiple && empty(query.init_start_date)) {
    criteria.init_start_date = empty(query.start_date) ? formatTodayInstanceDate(KIV) : query.start_date;
  }
  return criteria;
}
