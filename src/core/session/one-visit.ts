import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, infoForNext } from "../page/commands.ts";
import { wordOfPayment } from "./paid-visit.ts";

/**
 * For somebody without an account whose session ends: whoever has booked must not book again, and reads what is still to
 * be done. To be asked while the session is there.
 */
export const endOfOneVisit = (KIV: Kiv): AlertOptions =>
  KIV.localStorage.get("openVisits")?.[0]?.told ?? infoForNext("KIV OTU Countdown Session Expired");

/** Where somebody who came for one visit stands once their session has ended. */
export function leaveOneTimePages(KIV: Kiv, alert: AlertOptions | null): void {
  const paid = wordOfPayment(KIV);
  const isPortal = ["qv_portal_orvessa", "qv_portal_orvessa_test"].includes(KIV.getDbName());
  // The next one at a kiosk may have an account.
  const isForAll = isPortal || (KIV.isKioskKiv() && empty(KIV.querystring.otufirst));
  // That page asks them to sign in, as the clinic's code does.
  if (paid) KIV.changePage(KIV.getPageFromRoute(), KIV.getCurrentRoute(), { alert: paid, force: true });
  else if (!empty(KIV.querystring.otupost) && !isPortal) KIV.changePage("search");
  else if (isForAll) KIV.changePage("login", null, { alert });
  else KIV.changePage("profile", "profile/ot_registration", { alert });
}
