import type { Kiv } from "../core/kiv.ts";
import { leaveTo } from "../core/navigation/leave-page.ts";

/** What belongs to the session that ends, and must not start the next one. */
const SESSION_PARAMETERS = ["forcePage", "token", "auth_mode", "token_dbName", "sessionid"];

/** For whom the clinic's own page has signed in for one appointment only: another search begins without that. */
export async function searchSignedOut(KIV: Kiv, route = "search"): Promise<void> {
  const isSignedOut = await KIV.LM.doLogout(true);
  if (isSignedOut) leaveTo(KIV.getKivPageUrl({ page: "search", route }, {}, SESSION_PARAMETERS));
}
