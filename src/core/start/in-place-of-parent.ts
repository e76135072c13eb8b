import { encodeFormData } from "../../utilities/query.ts";
import type { Kiv } from "../kiv.ts";
import { queryToPassOn } from "../navigation/page-address.ts";
import { pageGlobals } from "./globals.ts";

/** Leads the whole window from the clinic's page to the app, with whoever is signed in in its frame. */
export function takeOverParent(KIV: Kiv): void {
  const { parent_location, __utmz, ...query } = queryToPassOn(KIV);
  const base = `${KIV.config.getRightProtocol()}://${pageGlobals().hostname}/kiv/index.php`;
  // Browsers keep the cookies of a frame apart from those of the page that takes its place.
  const sessionid = KIV.getSessionid();
  const isNamed = sessionid && sessionid === KIV.querystring.sessionid;
  const session = KIV.linkSession ? { linkSession: sessionid } : isNamed && { sessionid };
  const all = { ...query, ...session, kivIframeReturnPage: parent_location };
  KIV.embeddingPage.goTo(`${base}?${encodeFormData(all)}`);
}
