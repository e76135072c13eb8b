import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";

/**
 * Why a search finds no patient. Staff who are told to check the spelling of somebody whom the search only leaves out
 * register the patient a second time. `isOption`: the page lets them choose whom it finds.
 */
export function nobodyFoundText(KIV: Kiv, onlyWithVisits: boolean, isOption = false): string {
  // The clinic's own system always finds everybody.
  const isLimited = onlyWithVisits && !KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (!isLimited) return t("Kiv Operator No Results");
  return isOption ? t("Kiv Nobody Expected Option") : t("Kiv Nobody Expected");
}
