import type { RequestContext } from "../page/request-context.ts";
import type { ResponseEnvelope } from "../platform-data.ts";

export type RequestMethod = "get" | "post" | "put" | "delete" | "GET" | "POST" | "PUT" | "DELETE";
export type RequestData = Record<string, unknown>;

export interface HttpOptions {
  method?: RequestMethod;
  /** The older name of `method`, which only the function API reads. */
  type?: RequestMethod;
  dataType?: "json";
  /** "application/json" sends the data as JSON. The default is form encoding. */
  contentType?: string;
  nocache?: unknown;
  /** With "omit" the browser sends no cookies and ignores those in the response. */
  credentials?: RequestCredentials;
  [transportOption: string]: unknown;
}

/** A request to the platform: to a REST resource by `searchPath`, or to a function by `fetch_fn`. */
export interface RequestOptions {
  fetch_fn?: string;
  searchPath?: string;
  /** The query parameters of a REST request. */
  querystring?: RequestData;
  ajax?: {
    options?: HttpOptions;
    data?: RequestData | FormData;
    headers?: Record<string, string>;
  };
  /** Used for function calls if `ajax.options` are empty. */
  options?: HttpOptions;
  loading?: { enabled?: boolean; replace_main_region?: boolean; options?: unknown };
  /** The caller checks the response itself, including exceptions. */
  bypassCheckResponse?: boolean;
  /**
   * Rejects after a handled exception or a lost connection, instead of staying pending. For forms, which must become
   * usable again.
   */
  preventThrowException?: boolean;
  /**
   * For requests in the background. Shows no alerts and does not change the page. The caller gets every response, also
   * exceptions.
   */
  background?: boolean;
  /**
   * The platform need not offer this request. If it does not, the caller gets a plain error, and the session continues.
   */
  isOptional?: boolean;
  /**
   * The caller reports a lost connection itself. No alert is shown, and `ajaxRest` resolves with the exception
   * `NO_ANSWER`.
   */
  handlesNoResponse?: boolean;
  /** Only for changes. Notifies the user who has made the change. */
  requestContext?: RequestContext;
  /** 1 or "client" makes a REST request ignore the response cache. */
  nocache?: unknown;
  /** Treats an empty body as an empty response. A few functions of the platform return nothing on success. */
  acceptsEmptyResponse?: boolean;
  /**
   * Called instead of resolving, when a response is discarded because another user has signed in. The caller can
   * release what the request had locked.
   */
  onResponseDiscarded?: () => void;
  ajaxFunction?: AppTransport;
}

export interface FailedRequest {
  /** The body of the failed request, if it was JSON. */
  responseJSON?: ResponseEnvelope;
}

export interface TransportOptions extends HttpOptions {
  url: string;
  data?: RequestData | FormData;
  headers?: Record<string, string>;
  insertAuthBearer?: boolean;
  /** The request changes nothing, so it is sent once more if the connection is lost. */
  onlyReadsData?: boolean;
  cache?: boolean;
  /** Seconds; false means that the response never expires. */
  expires?: number | false;
  /** Query parameters that are left out of the cache key. */
  cacheWithoutFilters?: readonly string[];
  /** Fetches again and replaces the cached response. */
  refreshCache?: boolean;
  /** The function or path, by which cached responses can be found. */
  cacheName?: string;
  acceptsEmptyResponse?: boolean;
  /** Treats an error page about an unknown URL as the response that the platform does not offer this request. */
  isOptional?: boolean;
  success?: (response: ResponseEnvelope) => void;
  error?: (failure: FailedRequest) => void;
}

export type AppTransport = (options: TransportOptions) => void;
