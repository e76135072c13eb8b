import { isIE } from "../../utilities/browser.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { encodeFormData } from "../../utilities/query.ts";
import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

type QueryRecord = Record<string, unknown>;

function scheme(KIV: Kiv): string {
  if (KIV.config.isLocalHost()) return "http://";
  const explorer = isIE();
  return explorer === 8 || explorer === 9 ? `${KIV.config.getProtocol()}//` : "https://";
}

/** The address of a REST resource. The default parameters are written into the caller's `querystring` too. */
function getRestAddress(KIV: Kiv, request: { searchPath?: string; querystring?: QueryRecord }): string {
  requireApp(KIV, "The KIV parameter is missing.");
  const { searchPath = "", querystring = {} } = request;
  Object.assign(querystring, KIV.config.getAjaxDefaultParamsV3(KIV));
  const restapi = KIV.config.get("restapi");
  const path = [KIV.config.get("hostname"), restapi?.subpath, pathSegment(KIV.config.get("dbName")), searchPath].join(
    "/",
  );
  return `${scheme(KIV)}${path}?${encodeFormData(querystring)}`;
}

function getFunctionAddress(KIV: Kiv, parameters: QueryRecord): string {
  requireApp(KIV);
  return `${KIV.config.getAjaxUrl()}?${encodeFormData(parameters)}`;
}

/** The REST API. The request layer adds its option builder to both records. */
export const ApiV3Module = { getRestApi_AjaxUrl: getRestAddress };
/** The function API, where the query names the function. */
export const ApiV2Module = { getRestApi_AjaxUrl: getFunctionAddress };
