import { isWebAddress } from "../utilities/app-scheme.ts";
import { encodeFormData, parseQueryString } from "../utilities/query.ts";

/** How the app is shown, and for which centre. */
const shown =
  "dbName lang areaid province customHomeVary member_name member_code kiosk loginFirst otufirst otupost kivLauncher " +
  "new_launcher dontLetKivIframeBecomeParentOnMobile fromApp fromLanzadera adminHideElements mobileapp schemaUrl " +
  "pay_payment_request forceMobileApp forceHomeBottomBar forceTemplate kivAllowMultipleReservations enableNewSearch " +
  "enableNewDossier enableNewPatientShow nocache auth_mode";

/** By which clinics' sites find the page that the app stands on. */
const pages = "page_id pageid p page id Itemid option view L tabid";

/** Of the page around the app. */
const addresses = ["parent_location", "kivIframeReturnPage"];

const harmless = new Set(`${shown} ${pages}`.split(" "));

/**
 * What of a query may stand in a way back that strangers are given. Links to the app, and to the clinic's page around it,
 * carry sessions, names, the codes of results and prescriptions, and what only a newsletter knows: all that is not named
 * here, or `needed`, stays behind.
 */
export function queryForOthers(query: Record<string, string>, needed: readonly string[] = []): Record<string, string> {
  const kept = Object.entries(query).filter(([name]) => harmless.has(name) || needed.includes(name));
  const around = addresses
    .filter((name) => isWebAddress(query[name]))
    .map((name) => [name, addressForOthers(query[name] ?? "")]);
  return Object.fromEntries([...kept, ...around]);
}

/** The same for a whole address. Its route goes too: the way back has one of its own. */
export function addressForOthers(address: string, needed?: readonly string[]): string {
  const { origin, pathname, search } = new URL(address, window.location.href);
  const query = encodeFormData(queryForOthers(parseQueryString(search.slice(1)), needed));
  return `${origin}${pathname}${query && `?${query}`}`;
}
