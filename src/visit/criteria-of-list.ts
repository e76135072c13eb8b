import type { Id } from "../core/envelope.ts";
import { formatTodayInstanceDate } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import type { SearchObject } from "../records/search-object.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import { withoutUselessDays } from "./proposed-days.ts";
import type { SearchCriteria } from "./store/state.ts";

/** What a list of free times searches for; it begins with the day of the appointment that is being moved. */
export function criteriaOfList(
  KIV: Kiv,
  search: SearchObject | null,
  asked: SearchCriteria,
  moved: ReservationFields,
  isMultiple: boolean,
): SearchCriteria {
  const query = withoutUselessDays(KIV, asked);
  search?.load(query, KIV.querystring);
  // No criterion of the platform's, but the search page opens with it again.
  if (!empty(query.localization)) search?.set({ localization: query.localization as Id });
  const found: SearchCriteria = { ...search?.getFiltersToSearch() };
  // Who pays stays as open as it was asked for.
  const criteria = "insuranceid" in query || !empty(found.insuranceid) ? found : omitKeys(found, ["insuranceid"]);
  const isMoving = !empty(criteria.reservationid) && String(moved.resid) === String(criteria.reservationid);
  if (isMoving) criteria.start_date = moved.start_date;
  if (!isMultiple && empty(query.init_start_date)) {
    criteria.init_start_date = empty(query.start_date) ? formatTodayInstanceDate(KIV) : query.start_date;
  }
  return criteria;
}
