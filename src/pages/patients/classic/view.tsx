/*
 * Opens the older console for the patient and filter in the query. It completes the query with the
 * stored options, creates a store for this visit and shows the page. Then it either reuses the
 * appointments kept in `app`, loads them, or leaves the list empty.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { ReservationQuery } from "../../../records/reservation-filter.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";
import { PatientsProvider } from "../context.ts";
import type { PatientsApp } from "../module.ts";
import { loadAppointments, rereadPatient, showAppointments } from "../operations.ts";
import { pastRes, readListOptions, storeListOptions } from "../options.ts";
import { isListKnown } from "../requests.ts";
import { createPatientConsoleStore } from "../store.ts";
import { ClassicConsolePage } from "./page.tsx";

/** The older console. Its address says whose appointments it shows, and which. */
export function showClassicConsole(KIV: Kiv, app: PatientsApp, query: string): void {
  // The search for patients asks the session what it finds.
  const options = readListOptions(KIV);
  storeListOptions(KIV, { optFutureRes: options.optFutureRes });
  // Other pages lead back to the patient alone.
  const asked: ReservationQuery = { pastRes: String(pastRes(options)), ...parseQueryString(query) };
  // The query is spread last, so its own `pastRes` wins over the stored option. `app` gets a copy,
  // so `asked` stays as it is for the request below.
  app.loadSearchObject({ ...asked });
  const userid = empty(asked.userid) ? null : (asked.userid ?? null);

  const store = createPatientConsoleStore(KIV, userid);
  // Later operations reach the shown console through `app.store`, so it must be the same store
  // that the page uses.
  app.store = store;
  const page = (
    <PatientsProvider value={app}>
      <ClassicConsolePage query={query} />
    </PatientsProvider>
  );
  KIV.mainRegion.show(kitView(KIV, page, store), (isLatest) => rereadPatient(KIV, app, isLatest), true);
  KIV.trigger("showBack", false);
  // The new store has no appointments yet, so a list that is already known is put into it without
  // a request.
  if (isListKnown(app)) {
    store.dispatch(showAppointments(KIV, app.reservations.toJSON()));
    KIV.trigger("page:kept");
  } else if (userid || KIV.isViewerLoggedIn() || !KIV.isAdminLoggedIn()) {
    store.dispatch(loadAppointments(KIV, app, asked));
  } else {
    // Reached only by an admin who is not also logged in as a viewer, and only without a patient.
    // There is nobody to load a list for, so the previous one is dropped.
    app.reservations.reset();
  }
}
