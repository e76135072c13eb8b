/*
 * Turns a caller's request into the options that the transport takes, in one way for functions
 * named by `fetch_fn` and in another for REST paths. Both ways normalise the method, look up the
 * cache rules under the function name or path, and have an address builder make the URL. The two
 * exported modules offer their formatter under the same name, so `sendRequest` just picks the
 * module.
 */
import { empty } from "../../utilities/emptiness.ts";
import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";
import { ApiV2Module as FunctionAddress, ApiV3Module as RestAddress } from "./api-address.ts";
import type { MethodOptions, RequestData, RequestMethod, RequestOptions, TransportOptions } from "./request-types.ts";

/**
 * Matches 1, "1" and true as well as "client"; 0 and undefined do not count.
 */
const asksAgain = (nocache: unknown) => Number(nocache) === 1 || nocache === "client";

function cacheRules(KIV: Kiv, name: string): Partial<TransportOptions> {
  return {
    cacheName: name,
    cache: KIV.config.getAjaxCache(name),
    expires: KIV.config.getAjaxExpires(name),
    cacheWithoutFilters: KIV.config.getAjaxWithoutFilters(name, KIV.isAdminLoggedIn()),
  };
}

/**
 * `method` wins over `type`, and without either the result is "get". Lower case matters, because
 * the code below and `sendRequest` compare with "get" and "post".
 */
function methodOptions({ type, method = type ?? "get", ...others }: MethodOptions): MethodOptions {
  return { ...others, method: method.toLowerCase() as RequestMethod };
}

/** Options of a function call: the query names the function first, then the defaults, then the data of a GET. */
function formatFunctionOptions(KIV: Kiv, options: RequestOptions): TransportOptions {
  requireApp(KIV);
  const name = options.fetch_fn ?? "";
  const { data = {}, headers } = options.ajax ?? {};
  const given = options.ajax?.options;
  const method = methodOptions((empty(given) ? options.options : given) ?? {});
  // For looking up single fields. A name repeated in a FormData keeps its last value here, but a
  // POST still sends the original `data`.
  const fields: RequestData = data instanceof FormData ? Object.fromEntries(data) : data;
  const defaults: RequestData = KIV.config.getAjaxDefaultParams(KIV, name === "start_new_kiv");
  const parameters: RequestData = { fn: name, ...defaults };
  if (KIV.config.getAjaxServerCache(name)) parameters.cacheKiv = 1;
  const isGet = method.method === "get";
  const isPost = method.method === "post";
  if (isPost) {
    // Values from the body replace the defaults in the query, but an empty one leaves the default
    // in place.
    for (const key of ["sessionid", "ots_token"]) if (!empty(fields[key])) parameters[key] = fields[key];
  }
  return {
    ...method,
    ...cacheRules(KIV, name),
    url: FunctionAddress.getRestApi_AjaxUrl(KIV, isGet ? { ...parameters, ...fields } : parameters),
    // The data of a GET is in the address already.
    data: isGet ? {} : data,
    headers: isPost ? { ...headers, "Content-Type": "application/x-www-form-urlencoded" } : headers,
    refreshCache: asksAgain(fields.nocache) || asksAgain(defaults.nocache),
  };
}

/**
 * Unlike a function call, a REST request has no default method. Without one this throws before a
 * URL is built.
 */
function formatRestOptions(KIV: Kiv, options: RequestOptions, insertAuthBearer = true): TransportOptions {
  requireApp(KIV, 'The "KIV" parameter is missing.');
  const { searchPath, ajax } = options;
  if (!searchPath) throw new ReferenceError('The "searchPath" parameter is missing.');
  const { method, nocache, ...others } = ajax?.options ?? {};
  if (!method) throw new ReferenceError('The "method" parameter is missing.');
  // The address builder writes the defaults into the record that it is given.
  const querystring = { ...options.querystring };
  const url = RestAddress.getRestApi_AjaxUrl(KIV, { searchPath, querystring });
  return {
    ...methodOptions({ ...others, method }),
    ...cacheRules(KIV, searchPath),
    url,
    data: ajax?.data ?? {},
    headers: ajax?.headers,
    insertAuthBearer,
    refreshCache: [nocache, options.nocache, KIV.config.getAjaxDefaultParamsV3(KIV).nocache].some(asksAgain),
  };
}

export const ApiV2Module = { ...FunctionAddress, formatRestOptions: formatFunctionOptions };
export const ApiV3Module = { ...RestAddress, formatRestOptions };
