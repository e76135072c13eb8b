/*
 * Opens the other console without a patient; the query has no effect here.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { showConsole } from "../console/view.tsx";
import type { PatientsApp } from "../module.ts";

export function showClassicConsole(KIV: Kiv, app: PatientsApp, _query: string): void {
  showConsole(KIV, app, null);
}
