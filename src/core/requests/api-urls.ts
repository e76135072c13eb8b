import { isIE } from "../../utilities/browser.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { encodePlatformQuery } from "../../utilities/query.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

type QueryRecord = Record<string, unknown>;

function getUrlScheme(KIV: Kiv): string {
  if (KIV.config.isLocalHost()) return "http://";
  const explorerVersion = isIE();
  return explorerVersion === 8 || explorerVersion === 9 ? `${KIV.config.getProtocol()}//` : "https://";
}

/** Returns the URL of a REST resource. Also adds the default parameters to the caller's `querystring`. */
function buildRestUrl(KIV: Kiv, request: { searchPath?: string; querystring?: QueryRecord }): string {
  assertApp(KIV, "The KIV parameter is missing.");
  const { searchPath = "", querystring = {} } = request;
  Object.assign(querystring, KIV.config.getAjaxDefaultParamsV3(KIV));
  const restapi = KIV.config.get("restapi");
  const path = [
    KIV.config.get("hostname"),
    restapi?.subpath,
    encodePathSegment(KIV.config.get("dbName")),
    searchPath,
  ].join("/");
  return `${getUrlScheme(KIV)}${path}?${encodePlatformQuery(querystring)}`;
}

function buildFunctionUrl(KIV: Kiv, parameters: QueryRecord): string {
  assertApp(KIV);
  return `${KIV.config.getAjaxUrl()}?${encodePlatformQuery(parameters)}`;
}

/** Functions for the REST API. `transport-options.ts` adds `formatRestOptions` to both modules. */
export const ApiV3Module = { getRestApi_AjaxUrl: buildRestUrl };
/** Functions for the function API. Its requests name the platform's function in the URL's query. */
export const ApiV2Module = { getRestApi_AjaxUrl: buildFunctionUrl };
