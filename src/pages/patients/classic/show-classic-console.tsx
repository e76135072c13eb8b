import type { Kiv } from "../../../core/kiv.ts";
import { createKitView } from "../../../kit/index.ts";
import type { ReservationQuery } from "../../../records/reservation-filter.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";
import { loadAppointmentListOptions, pastRes, saveAppointmentListOptions } from "../appointment-list-options.ts";
import { fetchAndShowAppointments, refreshPatientAndAppointments, showAppointments } from "../console-thunks.ts";
import type { PatientsApp } from "../patients-app.ts";
import { PatientsAppProvider } from "../patients-context.ts";
import { hasListForCurrentFilter } from "../requests.ts";
import { createPatientConsoleStore } from "../store.ts";
import { ClassicConsolePage } from "./classic-console-page.tsx";

/** Shows the older console. The query string in the URL contains the patient and the filter of the appointments. */
export function showClassicConsole(KIV: Kiv, app: PatientsApp, query: string): void {
  // Saves the option, because the patient search reads it from storage.
  const options = loadAppointmentListOptions(KIV);
  saveAppointmentListOptions(KIV, { optFutureRes: options.optFutureRes });
  // Links from other pages contain only the patient, so the saved options complete the query.
  const listQuery: ReservationQuery = { pastRes: String(pastRes(options)), ...parseQueryString(query) };
  app.loadSearchObject({ ...listQuery });
  const userid = empty(listQuery.userid) ? null : (listQuery.userid ?? null);

  const store = createPatientConsoleStore(KIV, userid);
  app.store = store;
  const page = (
    <PatientsAppProvider value={app}>
      <ClassicConsolePage query={query} />
    </PatientsAppProvider>
  );
  KIV.mainRegion.show(
    createKitView(KIV, page, store),
    (isLatest) => refreshPatientAndAppointments(KIV, app, isLatest),
    true,
  );
  KIV.trigger("showBack", false);
  if (hasListForCurrentFilter(app)) {
    store.dispatch(showAppointments(KIV, app.reservations.toJSON()));
    KIV.trigger("page:kept");
  } else if (userid || KIV.isViewerLoggedIn() || !KIV.isAdminLoggedIn()) {
    store.dispatch(fetchAndShowAppointments(KIV, app, listQuery));
  } else {
    app.reservations.reset();
  }
}
