import type { Kiv } from "../../core/kiv.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import type { ReservationQuery } from "../../records/reservation-filter.ts";
import { fetchReservations } from "../../records/reservation-requests.ts";
import type { PatientsApp } from "./module.ts";

const filterText = ({ searchObject }: PatientsApp): string => JSON.stringify(searchObject);

/** Whether the list on the device is the one that the filter asks for. */
export const isListKnown = (app: PatientsApp): boolean =>
  app.reservations.length > 0 && app.listFilter === filterText(app);

/** Both consoles ask for a patient's appointments alike. Rejects after an exception, of which the person has heard. */
export function fetchAppointments(KIV: Kiv, app: PatientsApp, query: ReservationQuery, options?: RequestOptions) {
  const filter = app.loadSearchObject({ ...query }).getFiltersToSearch(KIV);
  app.listFilter = filterText(app);
  return fetchReservations(KIV, { ...filter, ...(KIV.isAdminLoggedIn() && { exclude_relatives: 1 }) }, options);
}
