import { sleep } from "../../utilities/promises.ts";
import { encodePlatformQuery } from "../../utilities/query.ts";
import type { Kiv } from "../kiv.ts";
import { normalizeResponse, type ResponseEnvelope } from "../platform-data.ts";
import { importSessionRenewal } from "../session/phone-session.ts";
import { fetchRawResponse, takePrefetchedResponse } from "./prefetched-response.ts";
import type { AppTransport, FailedRequest, TransportOptions } from "./request-types.ts";
import { createCacheKey, responseCache } from "./response-cache.ts";
import { NOT_OFFERED_EXCEPTION } from "./response-check.ts";

const FORM_CONTENT_TYPE = "application/x-www-form-urlencoded";

function addQuery(url: string, data: TransportOptions["data"]): string {
  const query = data && !(data instanceof FormData) ? encodePlatformQuery(data) : "";
  if (!query) return url;
  return `${url}${url.includes("?") ? "&" : "?"}${query}`;
}

function createRequestBody(data: TransportOptions["data"], headers: Headers): BodyInit | undefined {
  // Lets the browser set the content type of form data, because it must contain the boundary.
  if (data instanceof FormData) {
    headers.delete("Content-Type");
    return data;
  }
  if (!data || Object.keys(data).length === 0) return undefined;
  if (headers.get("Content-Type")?.includes("json")) return JSON.stringify(data);
  if (!headers.has("Content-Type")) headers.set("Content-Type", FORM_CONTENT_TYPE);
  return encodePlatformQuery(data);
}

function parseResponse(text: string): ResponseEnvelope | undefined {
  try {
    const response: unknown = JSON.parse(text);
    if (typeof response !== "object" || response === null) return undefined;
    normalizeResponse(response);
    return response;
  } catch {
    return undefined;
  }
}

/** After this time the platform is slow, and a second attempt would take as long again. */
const MAX_RETRY_AFTER_MS = 10_000;

/**
 * Waits a second, because a phone that leaves a wireless network needs a moment to connect again. Then waits at most
 * five more seconds until the device is online.
 */
async function waitForConnection(): Promise<void> {
  for (let seconds = 0; seconds < 6; seconds++) {
    await sleep(1000);
    if (navigator.onLine) return;
  }
}

type TransportResult = { response: ResponseEnvelope } | { failure: FailedRequest };

async function sendHttpRequest(options: TransportOptions, sessionid: string | undefined): Promise<TransportResult> {
  const method = (options.method ?? options.type ?? "get").toUpperCase();
  const headers = new Headers(options.headers);
  if (options.contentType) headers.set("Content-Type", options.contentType);
  if (options.insertAuthBearer && sessionid) headers.set("Authorization", `Bearer ${sessionid}`);
  const isGet = method === "GET";
  const startTime = Date.now();
  try {
    const url = isGet ? addQuery(options.url, options.data) : options.url;
    const prefetched = isGet ? await takePrefetchedResponse(url, sessionid) : undefined;
    const request = {
      method,
      body: isGet ? undefined : createRequestBody(options.data, headers),
      headers,
      // Sends cookies, because after a reload only the cookie identifies the session.
      credentials: options.credentials ?? "include",
    } as const;
    const retry = async (error: unknown) => {
      if (!options.onlyReadsData || Date.now() - startTime > MAX_RETRY_AFTER_MS) throw error;
      await waitForConnection();
      return fetchRawResponse(url, request);
    };
    const { ok, text, isUnknownRequest } = prefetched ?? (await fetchRawResponse(url, request).catch(retry));
    const response = options.acceptsEmptyResponse && ok && text.trim() === "" ? {} : parseResponse(text);
    if (ok && response) return { response };
    // Only checks this for GET requests. The result of a change stays unknown, because the platform may have made the
    // change and then redirected to a page that does not exist.
    const isNotOffered = options.isOptional && isGet && isUnknownRequest;
    return { failure: { responseJSON: response ?? (isNotOffered ? { exception: NOT_OFFERED_EXCEPTION } : undefined) } };
  } catch {
    return { failure: {} };
  }
}

/**
 * Whether the session has expired. `isSessionLost` is also true for a request that the platform does not offer, which a
 * new session would not change.
 */
const hasSessionExpired = (result: TransportResult): boolean =>
  ("response" in result ? result.response : result.failure.responseJSON)?.exception === "VELQUIN_NOT_LOGGED_IN";

/**
 * Renews the session in the phone app and sends the request again. This is safe, because the platform has refused the
 * first request. Returns undefined if the session cannot be renewed.
 */
async function retryWithNewSession(
  KIV: Kiv,
  options: TransportOptions,
  expiredSessionid: string,
): Promise<TransportResult | undefined> {
  try {
    const sessionid = await (await importSessionRenewal()).renewSession(KIV, expiredSessionid);
    if (!sessionid) return undefined;
    const url = options.url.replace(encodeURIComponent(expiredSessionid), encodeURIComponent(sessionid));
    const result = await sendHttpRequest({ ...options, url }, sessionid);
    return hasSessionExpired(result) ? { failure: {} } : result;
  } catch {
    return { failure: {} };
  }
}

/**
 * Creates the function through which the app sends its requests to the platform. That function uses a cached response
 * where this is allowed.
 */
export function createTransport(KIV: Kiv): AppTransport {
  return async (options) => {
    const isCacheable = options.cache && (options.method ?? options.type ?? "get").toLowerCase() === "get";
    const sessionid = KIV.getSessionid();
    const key = isCacheable ? createCacheKey(options, KIV.isAdminLoggedIn() ? sessionid : undefined) : undefined;
    const cachedResponse = key && !options.refreshCache ? responseCache.find(key) : undefined;
    // Sends no cookie from a window with a link's session, because the cookie belongs to the other windows. A new
    // sign-in in this window uses the cookie again.
    const usesLinkSession = sessionid && KIV.linkSession && options.cacheName !== "login";
    const sentOptions: TransportOptions = usesLinkSession ? { credentials: "omit", ...options } : options;
    let result: TransportResult = cachedResponse
      ? { response: cachedResponse }
      : await sendHttpRequest(sentOptions, sessionid);
    if (
      sessionid &&
      hasSessionExpired(result) &&
      KIV.getLoginData() &&
      !/^log(in|out)$/.test(options.cacheName ?? "")
    ) {
      result = (await retryWithNewSession(KIV, options, sessionid)) ?? result;
    }
    if ("failure" in result) {
      options.error?.(result.failure);
      return;
    }
    if (key && !cachedResponse && result.response.result === "OK")
      responseCache.store(key, result.response, options.expires);
    try {
      options.success?.(result.response);
    } catch (error) {
      // Reports the error to the caller, which would otherwise wait forever, and throws it again so that it is logged.
      options.error?.({});
      throw error;
    }
  };
}
