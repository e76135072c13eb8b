import type { Kiv } from "../core/kiv.ts";
import { openUrlInThisWindow } from "../core/navigation/leave-page.ts";

/** URL parameters of the session that ends. They must not start a new session. */
const SESSION_PARAMETERS = ["forcePage", "token", "auth_mode", "token_dbName", "sessionid"];

/**
 * Signs out and opens a new search. Used when the clinic's own page has signed the patient in for a single appointment.
 */
export async function signOutAndSearch(KIV: Kiv, route = "search"): Promise<void> {
  const isSignedOut = await KIV.LM.doLogout(true);
  if (isSignedOut) openUrlInThisWindow(KIV.getKivPageUrl({ page: "search", route }, {}, SESSION_PARAMETERS));
}
