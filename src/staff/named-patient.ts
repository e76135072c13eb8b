import { itemsOf } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { readAddressAs } from "../core/navigation/page-address.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import { searchLegacyUsers } from "../records/user-requests.ts";
import { escapeMarkup } from "../utilities/text.ts";

const searches = new WeakMap<Kiv, Promise<void>>();

async function search(KIV: Kiv, legacyid: string): Promise<void> {
  const answer = await searchLegacyUsers(KIV, { legacyid }, { handlesNoAnswer: true });
  if (answer.exception === NO_ANSWER) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Loaded") });
    throw new Error("The patient of the address is not known yet");
  }
  const [patient] = itemsOf(answer.return);
  readAddressAs(KIV, "userid", String(patient?.memberid ?? patient?.userid ?? ""));
  if (patient) return;
  KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Searched Patient Not Exists", [escapeMarkup(legacyid)]) });
}

/**
 * The clinic's own system opens the app for a patient, whom it may name by its own number. The platform may give the same
 * number to somebody else, so that it is exchanged before any page reads it. Rejects when nobody can say who it is.
 */
export function findNamedPatient(KIV: Kiv): Promise<void> | undefined {
  const { userid } = KIV.querystring;
  const isOwnNumber = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  if (!userid || !isOwnNumber || !KIV.isAdminLoggedIn()) return undefined;
  const known = searches.get(KIV);
  if (known) return known;
  const searching = search(KIV, userid);
  searches.set(KIV, searching);
  searching.catch(() => searches.delete(KIV));
  return searching;
}
