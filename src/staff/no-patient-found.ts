import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { canOperatorCreatePatient } from "./staff-permissions.ts";

/**
 * Explains why a search has found no patient. If the search leaves out patients without appointments, the text says so,
 * because staff might otherwise register the patient a second time. `canChangeFilter`: staff can change this filter on
 * the page.
 */
export function getNoPatientFoundText(KIV: Kiv, onlyWithAppointments: boolean, canChangeFilter = false): string {
  // A search in the clinic's own system always finds all patients, and new patients are registered there.
  const usesClinicSystem = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (onlyWithAppointments && !usesClinicSystem)
    return canChangeFilter ? t("Kiv Nobody Expected Option") : t("Kiv Nobody Expected");
  const needsColleague = !usesClinicSystem && !canOperatorCreatePatient(KIV);
  return t("No Results: patient") + (needsColleague ? ` ${t("Kiv Register By Colleague")}` : "");
}
