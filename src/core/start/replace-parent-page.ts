import { encodePlatformQuery } from "../../utilities/query.ts";
import type { Kiv } from "../kiv.ts";
import { getReusableQuery } from "../navigation/page-url.ts";
import { getPageGlobals } from "./globals.ts";

/** Replaces the clinic's page by the app that was in its frame, with the same session. */
export function replaceParentPage(KIV: Kiv): void {
  const { parent_location, __utmz, ...query } = getReusableQuery(KIV);
  const base = `${KIV.config.getRightProtocol()}://${getPageGlobals().hostname}/kiv/index.php`;
  // Adds the session to the URL if it came from a link or from this page's URL, because browsers separate a frame's
  // cookies from those of the new page.
  const sessionid = KIV.getSessionid();
  const isSessionInUrl = sessionid && sessionid === KIV.querystring.sessionid;
  const sessionParameters = KIV.linkSession ? { linkSession: sessionid } : isSessionInUrl && { sessionid };
  const parameters = { ...query, ...sessionParameters, kivIframeReturnPage: parent_location };
  KIV.parentPage.goTo(`${base}?${encodePlatformQuery(parameters)}`);
}
