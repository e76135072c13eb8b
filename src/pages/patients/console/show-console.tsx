/*
 * Opens the patient console for one patient, or for nobody when the id is null. It gives the app a
 * new store and hands the main region a view of the page plus a callback that refreshes patient
 * and appointments.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import { refreshPatientAndAppointments } from "../console-thunks.ts";
import type { PatientsApp } from "../patients-app.ts";
import { PatientsAppProvider } from "../patients-context.ts";
import { createPatientConsoleStore } from "../store.ts";
import { PatientConsolePage } from "./patient-console-page.tsx";

export function showNewerConsole(KIV: Kiv, app: PatientsApp, userid: Id | null): void {
  // Has to come first, because the view below is created with `app.store`.
  app.store = createPatientConsoleStore(KIV, userid);
  const page = (
    <PatientsAppProvider value={app}>
      <PatientConsolePage />
    </PatientsAppProvider>
  );
  KIV.mainRegion.show(
    createKitView(KIV, page, app.store),
    (isLatest) => refreshPatientAndAppointments(KIV, app, isLatest),
    true,
  );
  KIV.trigger("showBack", false);
}
