import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { canOperatorCreatePatient } from "./rights.ts";

/**
 * Why a search finds no patient. Staff who are told to check the spelling of somebody whom the search only leaves out
 * register the patient a second time. `isOption`: the page lets them choose whom it finds.
 */
export function nobodyFoundText(KIV: Kiv, onlyWithVisits: boolean, isOption = false): string {
  // The clinic's own system always finds everybody, and registers them.
  const isOwnSystem = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (onlyWithVisits && !isOwnSystem) return isOption ? t("Kiv Nobody Expected Option") : t("Kiv Nobody Expected");
  const isForColleague = !isOwnSystem && !canOperatorCreatePatient(KIV);
  return t("No Results: patient") + (isForColleague ? ` ${t("Kiv Register By Colleague")}` : "");
}
