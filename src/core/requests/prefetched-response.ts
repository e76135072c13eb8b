import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";

export interface RawResponse {
  ok: boolean;
  text: string;
  /** The web server does not know this request, and has sent an error page instead of a response. */
  isUnknownRequest?: boolean;
}

/** HTTP status codes for an unknown URL or method. */
const UNKNOWN_REQUEST_STATUS_CODES = [404, 405, 501];

export async function fetchRawResponse(url: string, request: RequestInit): Promise<RawResponse> {
  const response = await fetch(url, request);
  // Adds a message if a file is too large, because the web server in front of the platform refuses the file without a
  // message.
  if (response.status === 413)
    return { ok: false, text: JSON.stringify({ result: "ERROR", msg: t("Kiv File Too Large") }) };
  const isUnknownRequest = UNKNOWN_REQUEST_STATUS_CODES.includes(response.status);
  return { ok: response.ok, text: await response.text(), ...(isUnknownRequest && { isUnknownRequest }) };
}

interface PrefetchedResponse {
  url: string;
  /** Milliseconds since the epoch. */
  requestedAt: number;
  response: Promise<RawResponse>;
}

/**
 * The longest age of a prefetched response, because older ones may be outdated. Long enough to load a page's code on a
 * slow connection.
 */
const MAX_PREFETCH_AGE_MS = 30_000;

let latestPrefetch: PrefetchedResponse | undefined;

/**
 * Requests the data of the first page while the page's code is still loading. Only works for visitors, because a
 * signed-in user's response would be personal.
 */
export function prefetchResponse(KIV: Kiv, url: string): void {
  if (KIV.getSessionid() || !navigator.onLine) return;
  const response = fetchRawResponse(url, { credentials: "include" });
  // Ignores errors, because the page then sends its own request.
  response.catch(() => {});
  latestPrefetch = { url, requestedAt: Date.now(), response };
}

/**
 * Returns the prefetched response to this request, once. Returns undefined if there is none, it is too old, the request
 * has failed, or a user has signed in.
 */
export async function takePrefetchedResponse(
  url: string,
  sessionid: string | undefined,
): Promise<RawResponse | undefined> {
  if (latestPrefetch?.url !== url) return undefined;
  const { requestedAt, response } = latestPrefetch;
  latestPrefetch = undefined;
  if (sessionid || Date.now() - requestedAt > MAX_PREFETCH_AGE_MS) return undefined;
  return response.catch(() => undefined);
}
