/*
 * Fetches appointments and notes on the app, as a JSON string, which filter the list was requested
 * with. A loaded list counts as current only while that string equals the present search object
 * and the list is not empty.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import type { ReservationQuery } from "../../records/reservation-filter.ts";
import { fetchReservations } from "../../records/reservation-requests.ts";
import type { PatientsApp } from "./patients-app.ts";

const getFilterJson = ({ searchObject }: PatientsApp): string => JSON.stringify(searchObject);

export const hasListForCurrentFilter = (app: PatientsApp): boolean =>
  app.reservations.length > 0 && app.loadedListFilter === getFilterJson(app);

/**
 * Fetches a patient's appointments for either console. Rejects after an exception, which has been shown to the user
 * already.
 */
export function fetchAppointments(KIV: Kiv, app: PatientsApp, query: ReservationQuery, options?: RequestOptions) {
  const filter = app.loadSearchObject({ ...query }).getFiltersToSearch(KIV);
  // Noted before the answer arrives, so it names the filter asked for, even if the request then
  // fails.
  app.loadedListFilter = getFilterJson(app);
  // For anyone but an admin the spread of false adds no key, so exclude_relatives is left out
  // altogether.
  return fetchReservations(KIV, { ...filter, ...(KIV.isAdminLoggedIn() && { exclude_relatives: 1 }) }, options);
}
