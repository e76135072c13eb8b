import { encodeFormData } from "../../utilities/query.ts";
import { type ResponseEnvelope, readFields } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { loadSignInAnew } from "../session/phone-session.ts";
import { isSessionLost } from "./answer-check.ts";
import { receive, takeEarlyAnswer } from "./early-answer.ts";
import type { AppTransport, FailedExchange, TransportOptions } from "./request-types.ts";
import { cacheKey, responseCache } from "./response-cache.ts";

const FORM = "application/x-www-form-urlencoded";

function withQuery(url: string, data: TransportOptions["data"]): string {
  const query = data && !(data instanceof FormData) ? encodeFormData(data) : "";
  if (!query) return url;
  return `${url}${url.includes("?") ? "&" : "?"}${query}`;
}

function bodyOf(data: TransportOptions["data"], headers: Headers): BodyInit | undefined {
  // The browser itself names the type of uploaded form data, with its boundary.
  if (data instanceof FormData) {
    headers.delete("Content-Type");
    return data;
  }
  if (!data || Object.keys(data).length === 0) return undefined;
  if (headers.get("Content-Type")?.includes("json")) return JSON.stringify(data);
  if (!headers.has("Content-Type")) headers.set("Content-Type", FORM);
  return encodeFormData(data);
}

function parseAnswer(text: string): ResponseEnvelope | undefined {
  try {
    const answer: unknown = JSON.parse(text);
    if (typeof answer !== "object" || answer === null) return undefined;
    readFields(answer);
    return answer;
  } catch {
    return undefined;
  }
}

type Exchanged = { answer: ResponseEnvelope } | { failure: FailedExchange };

async function exchange(options: TransportOptions, sessionid: string | undefined): Promise<Exchanged> {
  const method = (options.method ?? options.type ?? "get").toUpperCase();
  const headers = new Headers(options.headers);
  if (options.contentType) headers.set("Content-Type", options.contentType);
  if (options.insertAuthBearer && sessionid) headers.set("Authorization", `Bearer ${sessionid}`);
  const isGet = method === "GET";
  try {
    const address = isGet ? withQuery(options.url, options.data) : options.url;
    const early = isGet ? await takeEarlyAnswer(address, sessionid) : undefined;
    const request = {
      method,
      body: isGet ? undefined : bodyOf(options.data, headers),
      headers,
      // After a reload nothing but the platform's cookie tells whose session this is.
      credentials: options.credentials ?? "include",
    } as const;
    const { ok, text } = early ?? (await receive(address, request));
    const answer = options.acceptsEmptyAnswer && ok && text.trim() === "" ? {} : parseAnswer(text);
    return ok && answer ? { answer } : { failure: { responseJSON: answer } };
  } catch {
    return { failure: {} };
  }
}

const isTooLate = (outcome: Exchanged): boolean =>
  isSessionLost(("answer" in outcome ? outcome.answer : outcome.failure.responseJSON) ?? {});

/** What the platform has refused because the session had ended, it has not done. */
async function sendAgain(KIV: Kiv, options: TransportOptions, ended: string): Promise<Exchanged | undefined> {
  try {
    const sessionid = await (await loadSignInAnew()).signInAnew(KIV, ended);
    if (!sessionid) return undefined;
    const url = options.url.replace(encodeURIComponent(ended), encodeURIComponent(sessionid));
    const outcome = await exchange({ ...options, url }, sessionid);
    return isTooLate(outcome) ? { failure: {} } : outcome;
  } catch {
    return { failure: {} };
  }
}

/** Performs every exchange with the platform, and answers from the response cache what may come from there. */
export function createTransport(KIV: Kiv): AppTransport {
  return async (options) => {
    const isCacheable = options.cache && (options.method ?? options.type ?? "get").toLowerCase() === "get";
    const sessionid = KIV.getSessionid();
    const key = isCacheable ? cacheKey(options, KIV.isAdminLoggedIn() ? sessionid : undefined) : undefined;
    const kept = key && !options.refreshCache ? responseCache.find(key) : undefined;
    // The cookie is that of the other windows. Whoever signs in here takes it over.
    const isLinks = sessionid && KIV.linkSession && options.cacheName !== "login";
    const sent: TransportOptions = isLinks ? { credentials: "omit", ...options } : options;
    let outcome: Exchanged = kept ? { answer: kept } : await exchange(sent, sessionid);
    if (sessionid && isTooLate(outcome) && KIV.getLoginData() && !/^log(in|out)$/.test(options.cacheName ?? "")) {
      outcome = (await sendAgain(KIV, options, sessionid)) ?? outcome;
    }
    if ("failure" in outcome) {
      options.error?.(outcome.failure);
      return;
    }
    if (key && !kept && outcome.answer.result === "OK") responseCache.store(key, outcome.answer, options.expires);
    try {
      options.success?.(outcome.answer);
    } catch (error) {
      // A record could not read the answer: the caller must not wait for it, and the fault must be reported.
      options.error?.({});
      throw error;
    }
  };
}
