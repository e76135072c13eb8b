import { encodePlatformQuery, parseQueryString } from "../utilities/query.ts";
import { isWebUrl } from "../utilities/url-checks.ts";

/** Parameters that select the clinic, the location and the language, or control how the app opens and looks. */
const APP_START_PARAMETERS =
  "dbName lang areaid province customHomeVary member_name member_code kiosk loginFirst otufirst otupost kivLauncher " +
  "new_launcher dontLetKivIframeBecomeParentOnMobile fromApp fromLanzadera adminHideElements mobileapp schemaUrl " +
  "pay_payment_request forceMobileApp forceHomeBottomBar forceTemplate kivAllowMultipleReservations enableNewSearch " +
  "enableNewDossier enableNewPatientShow nocache auth_mode permanentAlert banner template";

/** Parameters by which a clinic's website finds the page that contains the app, such as `page_id`. */
const WEBSITE_PAGE_PARAMETERS = "page_id pageid p page id Itemid option view L tabid";

/** Parameters with the URL of the parent page, which contains the app's frame. */
const PARENT_PAGE_URL_PARAMETERS = ["parent_location", "kivIframeReturnPage"];

const ALLOWED_PARAMETERS = new Set(`${APP_START_PARAMETERS} ${WEBSITE_PAGE_PARAMETERS}`.split(" "));

/**
 * Returns only the parameters that may be in a return URL for an external site, such as a payment provider. Removes all
 * others, except those in `extraNames`, because links to the app may contain sessions, names, and codes of results or
 * prescriptions. The URLs of parent pages are filtered in the same way.
 */
export function filterReturnQuery(
  query: Record<string, string>,
  extraNames: readonly string[] = [],
): Record<string, string> {
  const allowedEntries = Object.entries(query).filter(
    ([name]) => ALLOWED_PARAMETERS.has(name) || extraNames.includes(name),
  );
  const urlEntries = PARENT_PAGE_URL_PARAMETERS.filter((name) => isWebUrl(query[name])).map((name) => [
    name,
    createReturnUrl(query[name] ?? ""),
  ]);
  return Object.fromEntries([...allowedEntries, ...urlEntries]);
}

/**
 * Applies `filterReturnQuery` to the query of a URL. Also removes the route, because the platform gets the return route
 * in separate parameters.
 */
export function createReturnUrl(url: string, extraNames?: readonly string[]): string {
  const { origin, pathname, search } = new URL(url, window.location.href);
  const query = encodePlatformQuery(filterReturnQuery(parseQueryString(search.slice(1)), extraNames));
  return `${origin}${pathname}${query && `?${query}`}`;
}
