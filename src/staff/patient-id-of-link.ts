import type { Kiv } from "../core/kiv.ts";
import { overrideParameter } from "../core/navigation/page-url.ts";
import { getResponseItems } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { searchLegacyUsers } from "../records/user-requests.ts";
import { t } from "../translations/translator.ts";
import { escapeHtml } from "../utilities/text.ts";

const startedPatientSearches = new WeakMap<Kiv, Promise<void>>();

async function fetchAndReplacePatientNumber(KIV: Kiv, legacyid: string): Promise<void> {
  const response = await searchLegacyUsers(KIV, { legacyid }, { handlesNoResponse: true });
  if (response.exception === NO_RESPONSE_EXCEPTION) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Loaded") });
    throw new Error("The patient of the URL is not known yet");
  }
  const [patient] = getResponseItems(response.return);
  overrideParameter(KIV, "userid", String(patient?.memberid ?? patient?.userid ?? ""));
  if (patient) return;
  KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Exists", [escapeHtml(legacyid)]) });
}

/**
 * Replaces the clinic's own patient number in the link that opened the app with the patient's id on the platform. Call
 * this before any page uses the id, because the same number can belong to another patient on the platform. Rejects if
 * the patient cannot be loaded.
 */
export function replacePatientNumberInLink(KIV: Kiv): Promise<void> | undefined {
  const { userid } = KIV.querystring;
  const usesLegacyIds = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (!userid || !usesLegacyIds || !KIV.isAdminLoggedIn()) return undefined;
  const runningSearch = startedPatientSearches.get(KIV);
  if (runningSearch) return runningSearch;
  const newSearch = fetchAndReplacePatientNumber(KIV, userid);
  startedPatientSearches.set(KIV, newSearch);
  newSearch.catch(() => startedPatientSearches.delete(KIV));
  return newSearch;
}
