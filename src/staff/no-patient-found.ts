import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { canOperatorCreatePatient } from "./staff-permissions.ts";

/**
 * Explains why a search has found no patient. If the search leaves out patients without appointments, the text says so,
 * because staff might otherwise register the patient a second time. On the patients page staff can change this filter.
 */
export function getNoPatientFoundText(KIV: Kiv, onlyWithAppointments: boolean, isPatientsPage = false): string {
  // A search in the clinic's own system always finds all patients, and new patients are registered there.
  const usesClinicSystem = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (onlyWithAppointments && !usesClinicSystem)
    return isPatientsPage ? t("Kiv Operator No Results: upcoming") : t("Kiv Nobody Expected");
  const needsColleague = !usesClinicSystem && !canOperatorCreatePatient(KIV);
  const text = isPatientsPage ? t("Kiv Operator No Results") : t("No Results: patient");
  return text + (needsColleague ? ` ${t("Kiv Register By Colleague")}` : "");
}
