/*
 * Puts the newer patient console into the main region. A new store replaces the app's old one, the
 * page reaches the app through its provider, and the region gets a callback for rereading the
 * patient.
 */
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { PatientsProvider } from "../context.ts";
import type { PatientsApp } from "../module.ts";
import { rereadPatient } from "../operations.ts";
import { createPatientConsoleStore } from "../store.ts";
import { PatientConsolePage } from "./page.tsx";

/** The newer console. */
export function showConsole(KIV: Kiv, app: PatientsApp, userid: Id | null): void {
  app.store = createPatientConsoleStore(KIV, userid);
  const page = (
    <PatientsProvider value={app}>
      <PatientConsolePage />
    </PatientsProvider>
  );
  // `isLatest` is passed on because `rereadPatient` drops a fetched list once it returns false.
  KIV.mainRegion.show(kitView(KIV, page, app.store), (isLatest) => rereadPatient(KIV, app, isLatest), true);
  KIV.trigger("showBack", false);
}
