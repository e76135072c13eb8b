import { empty } from "../../utilities/emptiness.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";
import { ApiV2Module as FunctionUrlBuilder, ApiV3Module as RestUrlBuilder } from "./api-urls.ts";
import type { HttpOptions, RequestData, RequestMethod, RequestOptions, TransportOptions } from "./request-types.ts";

const shouldSkipCache = (nocache: unknown) => Number(nocache) === 1 || nocache === "client";

function getCacheOptions(KIV: Kiv, name: string): Partial<TransportOptions> {
  return {
    cacheName: name,
    cache: KIV.config.getAjaxCache(name),
    expires: KIV.config.getAjaxExpires(name),
    cacheWithoutFilters: KIV.config.getAjaxWithoutFilters(name, KIV.isAdminLoggedIn()),
  };
}

function normalizeHttpOptions({ type, method = type ?? "get", ...others }: HttpOptions): HttpOptions {
  return { ...others, method: method.toLowerCase() as RequestMethod };
}

/** Functions that change nothing. Others use GET also to send passwords and emails, or to change bookings. */
const READ_ONLY_FUNCTION = /^(start|check|search)_/;

/** REST paths that may change something even with GET. For example, `_dossier_otp` sends a code to the patient. */
const CHANGING_PATH = /\/_(?!workingtime|distinct|firstdate|bundle)/;

/**
 * Creates the options of a request that calls a function of the platform. The query contains the function's name, the
 * defaults, and the data of a GET.
 */
function createFunctionApiOptions(KIV: Kiv, options: RequestOptions): TransportOptions {
  assertApp(KIV);
  const name = options.fetch_fn ?? "";
  const { data = {}, headers } = options.ajax ?? {};
  const ajaxOptions = options.ajax?.options;
  const httpOptions = normalizeHttpOptions((empty(ajaxOptions) ? options.options : ajaxOptions) ?? {});
  const fields: RequestData = data instanceof FormData ? Object.fromEntries(data) : data;
  const defaults: RequestData = KIV.config.getAjaxDefaultParams(KIV, name === "start_new_kiv");
  const parameters: RequestData = { fn: name, ...defaults };
  if (KIV.config.getAjaxServerCache(name)) parameters.cacheKiv = 1;
  const isGet = httpOptions.method === "get";
  const isPost = httpOptions.method === "post";
  if (isPost) {
    for (const key of ["sessionid", "ots_token"]) if (!empty(fields[key])) parameters[key] = fields[key];
  }
  return {
    ...httpOptions,
    ...getCacheOptions(KIV, name),
    url: FunctionUrlBuilder.getRestApi_AjaxUrl(KIV, isGet ? { ...parameters, ...fields } : parameters),
    // Sends no body with a GET, because its data are already in the URL.
    data: isGet ? {} : data,
    headers: isPost ? { ...headers, "Content-Type": "application/x-www-form-urlencoded" } : headers,
    onlyReadsData: isGet && READ_ONLY_FUNCTION.test(name),
    refreshCache: shouldSkipCache(fields.nocache) || shouldSkipCache(defaults.nocache),
  };
}

function formatRestOptions(KIV: Kiv, options: RequestOptions, insertAuthBearer = true): TransportOptions {
  assertApp(KIV, 'The "KIV" parameter is missing.');
  const { searchPath, ajax } = options;
  if (!searchPath) throw new ReferenceError('The "searchPath" parameter is missing.');
  const { method, nocache, ...others } = ajax?.options ?? {};
  if (!method) throw new ReferenceError('The "method" parameter is missing.');
  // Passes a copy, because `getRestApi_AjaxUrl` adds the defaults to it.
  const querystring = { ...options.querystring };
  const url = RestUrlBuilder.getRestApi_AjaxUrl(KIV, { searchPath, querystring });
  return {
    ...normalizeHttpOptions({ ...others, method }),
    ...getCacheOptions(KIV, searchPath),
    url,
    data: ajax?.data ?? {},
    headers: ajax?.headers,
    insertAuthBearer,
    onlyReadsData: method.toLowerCase() === "get" && !CHANGING_PATH.test(searchPath),
    refreshCache: [nocache, options.nocache, KIV.config.getAjaxDefaultParamsV3(KIV).nocache].some(shouldSkipCache),
  };
}

export const ApiV2Module = { ...FunctionUrlBuilder, formatRestOptions: createFunctionApiOptions };
export const ApiV3Module = { ...RestUrlBuilder, formatRestOptions };
