import type { ResponseEnvelope } from "../envelope.ts";
import type { Outcome } from "../page/outcome.ts";

export type RequestMethod = "get" | "post" | "put" | "delete" | "GET" | "POST" | "PUT" | "DELETE";
export type RequestData = Record<string, unknown>;

export interface MethodOptions {
  method?: RequestMethod;
  /** Older name of `method`, read by the function API only. */
  type?: RequestMethod;
  dataType?: "json";
  /** "application/json" sends the data as JSON text; form encoding otherwise. */
  contentType?: string;
  nocache?: unknown;
  /** "omit": the platform neither reads nor changes a cookie. */
  credentials?: RequestCredentials;
  [transportOption: string]: unknown;
}

/** What is asked of the platform: a REST resource by `searchPath`, otherwise a function by `fetch_fn`. */
export interface RequestOptions {
  fetch_fn?: string;
  searchPath?: string;
  /** Query of a REST request. */
  querystring?: RequestData;
  ajax?: {
    options?: MethodOptions;
    data?: RequestData | FormData;
    headers?: Record<string, string>;
  };
  /** Method options of a function call whose `ajax.options` are empty. */
  options?: MethodOptions;
  loading?: { enabled?: boolean; replace_main_region?: boolean; options?: unknown };
  /** The caller examines the answer by itself, exceptions included. */
  bypassCheckResponse?: boolean;
  /**
   * The caller hears back in any case: it is rejected when the answer check has dealt with an exception, and told of a
   * connection that is lost on the way. For forms, which wait with what was typed.
   */
  preventThrowException?: boolean;
  /**
   * Asked behind the page: whatever comes back, nobody is told and the page is not touched. The caller gets every answer,
   * exceptions too.
   */
  background?: boolean;
  /** The caller speaks of a lost connection itself: nobody is alerted, and it always hears, by a `NO_ANSWER`. */
  handlesNoAnswer?: boolean;
  /** For a change, whatever its method: finds the person who made it. */
  outcome?: Outcome;
  /** 1 or "client": fetches again what the response cache holds. */
  nocache?: unknown;
  /** For the few requests that the platform also accepts without a word: an empty body then gives an empty answer. */
  acceptsEmptyAnswer?: boolean;
  /** Called in place of an answer that is kept from whoever has signed in since: what the request held is free again. */
  onWithheld?: () => void;
  ajaxFunction?: AppTransport;
}

export interface FailedExchange {
  /** Body of the failed exchange, when it was JSON. */
  responseJSON?: ResponseEnvelope;
}

export interface TransportOptions extends MethodOptions {
  url: string;
  data?: RequestData | FormData;
  headers?: Record<string, string>;
  insertAuthBearer?: boolean;
  cache?: boolean;
  /** Seconds; false: no expiry. */
  expires?: number | false;
  /** Query parameters that the cache key leaves out. */
  cacheWithoutFilters?: readonly string[];
  /** Fetches again and replaces the kept answer. */
  refreshCache?: boolean;
  /** Function or path, under which the cached answer is found again. */
  cacheName?: string;
  acceptsEmptyAnswer?: boolean;
  success?: (answer: ResponseEnvelope) => void;
  error?: (failure: FailedExchange) => void;
}

export type AppTransport = (options: TransportOptions) => void;
