import type { Kiv } from "../core/kiv.ts";
import { overrideParameter } from "../core/navigation/page-url.ts";
import { getResponseItems } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { searchLegacyUsers } from "../records/user-requests.ts";
import { t } from "../translations/translator.ts";
import { escapeMarkup } from "../utilities/text.ts";

const runningPatientSearches = new WeakMap<Kiv, Promise<void>>();

async function search(KIV: Kiv, legacyid: string): Promise<void> {
  const response = await searchLegacyUsers(KIV, { legacyid }, { handlesNoResponse: true });
  if (response.exception === NO_RESPONSE_EXCEPTION) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Loaded") });
    throw new Error("The patient of the address is not known yet");
  }
  const [patient] = getResponseItems(response.return);
  overrideParameter(KIV, "userid", String(patient?.memberid ?? patient?.userid ?? ""));
  if (patient) return;
  KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Exists", [escapeMarkup(legacyid)]) });
}

/**
 * Replaces the patient's id in the link that opened the app. The clinic's own system may use its own patient numbers,
 * and the same number can belong to another patient on the platform. So call this before any page uses the id. Rejects
 * if the patient cannot be loaded.
 */
export function resolveLinkPatient(KIV: Kiv): Promise<void> | undefined {
  const { userid } = KIV.querystring;
  const usesLegacyIds = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (!userid || !usesLegacyIds || !KIV.isAdminLoggedIn()) return undefined;
  const runningSearch = runningPatientSearches.get(KIV);
  if (runningSearch) return runningSearch;
  const newSearch = search(KIV, userid);
  runningPatientSearches.set(KIV, newSearch);
  newSearch.catch(() => runningPatientSearches.delete(KIV));
  return newSearch;
}
