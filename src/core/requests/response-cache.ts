import type { ResponseEnvelope } from "../platform-data.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import type { TransportOptions } from "./request-types.ts";

export interface ResponseCacheMembers {
  resetResponseCache(): true;
  /** Deletes the cached responses of a function or REST path, and those of other paths that contain this name. */
  clearResponseCacheItemsByJsonFn(name: string): true;
}

interface CachedResponse {
  response: ResponseEnvelope;
  /** Milliseconds since the epoch; null means that the response never expires. */
  expiresAt: number | null;
}

const STORAGE_KEY = "KIV.responseCache";
const DEFAULT_MAX_AGE_S = 3600;
const SESSION_KEY_SEPARATOR = " session:";

const store = new StorageModel<{ build: string; responses: Record<string, CachedResponse> }>({
  id: STORAGE_KEY,
  type: "localStorage",
});

/**
 * The URL of this file is different in each build. Responses of an older build are ignored, because their format may
 * have changed.
 */
const BUILD_ID = import.meta.url;

function readEntries(): Record<string, CachedResponse> {
  // Reads the attributes once, because each access parses the whole stored text.
  const { build, responses } = store.attributes;
  return (build === BUILD_ID && responses) || {};
}

function updateEntries(
  shouldKeep: (key: string, entry: CachedResponse) => boolean,
  newEntries: Record<string, CachedResponse> = {},
): void {
  const keptEntries = Object.entries(readEntries()).filter(([key, entry]) => shouldKeep(key, entry));
  store.set({ build: BUILD_ID, responses: { ...Object.fromEntries(keptEntries), ...newEntries } });
}

const isFresh = ({ expiresAt }: CachedResponse) => expiresAt === null || Date.now() < expiresAt;

/** Whether the URL contains a patient's identity number or prescription code. The response is not cached then. */
const hasPatientParameters = ({ searchParams }: URL) =>
  ["user_idnumber", "prescription_code"].some((name) => searchParams.get(name));

/**
 * Returns the key of a response, or undefined if it must not be cached. The key contains the URL without ignored
 * parameters, then "/" and the function or path. Staff also see hidden entries, so their responses are cached for one
 * session only.
 */
export function createCacheKey(options: TransportOptions, backOfficeSession?: string): string | undefined {
  const url = new URL(options.url, location.href);
  if (hasPatientParameters(url)) return undefined;
  for (const name of options.cacheWithoutFilters ?? []) url.searchParams.delete(name);
  const owner = backOfficeSession ? `${SESSION_KEY_SEPARATOR}${backOfficeSession}` : "";
  return `${url.href} /${options.cacheName ?? ""}${owner}`;
}

/** Caches the platform's catalogue lists for all tabs of the browser. */
export const responseCache = {
  /** Resolves when the cache can be used. */
  async getLocalStorage(): Promise<void> {
    await store.fetch();
  },
  getLocalStorageKey: () => STORAGE_KEY,
  get entries(): Readonly<Record<string, CachedResponse>> {
    return readEntries();
  },
  find(key: string): ResponseEnvelope | undefined {
    const entries = readEntries();
    const entry = Object.hasOwn(entries, key) ? entries[key] : undefined;
    // Returns a copy, because records change the data that they are given.
    return entry && isFresh(entry) ? structuredClone(entry.response) : undefined;
  },
  store(key: string, response: ResponseEnvelope, seconds: number | false = DEFAULT_MAX_AGE_S): void {
    const session = key.split(SESSION_KEY_SEPARATOR)[1];
    const isUsable = (otherKey: string, entry: CachedResponse) => {
      const owner = otherKey.split(SESSION_KEY_SEPARATOR)[1];
      return isFresh(entry) && (!session || !owner || owner === session);
    };
    const expiresAt = seconds === false ? null : Date.now() + seconds * 1000;
    updateEntries(isUsable, { [key]: { response: structuredClone(response), expiresAt } });
  },
  clearItem(key: string): void {
    updateEntries((otherKey) => otherKey !== key);
  },
  /** Deletes the responses that belong to one user: those of staff, and lists that were requested for a patient. */
  clearPersonal(): void {
    updateEntries((key) => !/ session:|[?&]userid=./.test(key));
  },
  clear(): void {
    store.destroy();
  },
};

export const createResponseCacheMembers = (): ResponseCacheMembers => ({
  resetResponseCache() {
    responseCache.clear();
    return true;
  },
  clearResponseCacheItemsByJsonFn(name) {
    for (const key of Object.keys(responseCache.entries)) if (key.includes(`/${name}`)) responseCache.clearItem(key);
    return true;
  },
});
