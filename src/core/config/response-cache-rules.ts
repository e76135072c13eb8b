/** How responses are cached and refreshed. Times are in seconds. */
export interface ResponseCacheRule {
  cache: boolean;
  server_cache?: boolean;
  expires?: number;
  /** The shortest time between two background refreshes. */
  polling?: number;
  /** Parameters that are left out of the cache key, so that patients can use a cached response in several sessions. */
  cache_without_filters?: readonly string[];
  /**
   * Fetches the response again when the platform's timestamp changes, instead of after a fixed time. Only works if the
   * clinic's setting `wantsRecache` is on.
   */
  recache?: boolean;
}

export interface ResponseCacheRules extends Required<ResponseCacheRule> {
  destination: string;
  mode: string;
  fns: Readonly<Record<string, ResponseCacheRule | undefined>>;
}

const CATALOGUE_CACHE_RULE: ResponseCacheRule = { cache: true, cache_without_filters: ["sessionid"], recache: true };

export const createResponseCacheRules = (): ResponseCacheRules => ({
  destination: "json.php",
  mode: "GET",
  server_cache: false,
  cache: false,
  expires: 3600,
  polling: 300,
  cache_without_filters: [],
  recache: false,
  fns: {
    start_new_kiv: { cache: false, polling: 300 },
    insurances: CATALOGUE_CACHE_RULE,
    typologies: CATALOGUE_CACHE_RULE,
    activities: CATALOGUE_CACHE_RULE,
    areas: CATALOGUE_CACHE_RULE,
    resources: CATALOGUE_CACHE_RULE,
    workingtime: CATALOGUE_CACHE_RULE,
    provinces: CATALOGUE_CACHE_RULE,
    availabilities: { cache: false, expires: 3600 },
    reservations: { cache: false, expires: 3600, polling: 31_536_000 },
    check_recache: { cache: false, polling: 300 },
  },
});

/** Returns the rule for a function or REST path, or the defaults if there is no rule for it. */
export function getRequestCacheRule(rules: ResponseCacheRules, name: string) {
  const rule = Object.hasOwn(rules.fns, name) ? rules.fns[name] : undefined;
  return {
    serverCache: rule ? rule.server_cache : rules.server_cache,
    cache: rule ? rule.cache : rules.cache,
    /**
     * Returns the seconds until a response expires, or undefined for the default. Returns false for lists that never
     * expire by time, because the platform's timestamp says when they have changed.
     */
    expires: (usesTimestamp: boolean) => (rule ? !(rule.recache && usesTimestamp) && rule.expires : rules.expires),
    withoutFilters: (isBackOfficeUser: boolean) => [
      ...((rule && !isBackOfficeUser ? rule.cache_without_filters : rules.cache_without_filters) ?? []),
      "nocache",
    ],
    polling: rule ? rule.polling : rules.polling,
  };
}
