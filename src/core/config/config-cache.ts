/** How answers are kept and refreshed; what a row leaves out has no such rule. Times in seconds. */
export interface ResponseCacheRule {
  cache: boolean;
  server_cache?: boolean;
  expires?: number;
  /** The least time between two background refreshes. */
  polling?: number;
  /** Parameters that the cache key leaves out, so that patients share the entry across sessions. */
  cache_without_filters?: readonly string[];
  /** Refreshed when the platform's stamp changes, not by time. */
  recache?: boolean;
}

export interface ResponseCacheRules extends Required<ResponseCacheRule> {
  destination: string;
  mode: string;
  fns: Readonly<Record<string, ResponseCacheRule | undefined>>;
}

const catalogue: ResponseCacheRule = { cache: true, cache_without_filters: ["sessionid"], recache: true };

export const responseCacheRules = (): ResponseCacheRules => ({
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
    insurances: catalogue,
    typologies: catalogue,
    activities: catalogue,
    areas: catalogue,
    resources: catalogue,
    workingtime: catalogue,
    provinces: catalogue,
    availabilities: { cache: false, expires: 3600 },
    reservations: { cache: false, expires: 3600, polling: 31_536_000 },
    check_recache: { cache: false, polling: 300 },
  },
});

/** The rules of one function or REST path. */
export function cacheRulesOf(rules: ResponseCacheRules, name: string) {
  const row = Object.hasOwn(rules.fns, name) ? rules.fns[name] : undefined;
  return {
    serverCache: row ? row.server_cache : rules.server_cache,
    cache: row ? row.cache : rules.cache,
    /** False: never stale by time, because the platform says when the list has changed. */
    expires: (stampInUse: boolean) => (row ? !(row.recache && stampInUse) && row.expires : rules.expires),
    withoutFilters: (isBackOfficeUser: boolean) => [
      ...((row && !isBackOfficeUser ? row.cache_without_filters : rules.cache_without_filters) ?? []),
      "nocache",
    ],
    polling: row ? row.polling : rules.polling,
  };
}
