import type { ResponseEnvelope } from "../envelope.ts";
import { StorageModel } from "../memory/storage.ts";
import type { TransportOptions } from "./request-types.ts";

export interface ResponseCacheMembers {
  resetResponseCache(): true;
  /** Drops the kept answers of a function or REST path. */
  clearResponseCacheItemsByJsonFn(name: string): true;
}

interface CachedAnswer {
  answer: ResponseEnvelope;
  /** Milliseconds since the epoch; null: until it is dropped. */
  staleAt: number | null;
}

const STORAGE_KEY = "KIV.responseCache";
const DEFAULT_SECONDS = 3600;
const SESSION_MARK = " session:";

const store = new StorageModel<{ build: string; answers: Record<string, CachedAnswer> }>({
  id: STORAGE_KEY,
  type: "localStorage",
});

/** The name of this file tells one build from another: code may not know the form in which an older one kept its lists. */
const BUILD = import.meta.url;

function read(): Record<string, CachedAnswer> {
  // Each look at the store reads its whole text.
  const { build, answers } = store.attributes;
  return (build === BUILD && answers) || {};
}

function keep(belongs: (key: string, entry: CachedAnswer) => boolean, added: Record<string, CachedAnswer> = {}): void {
  const kept = Object.entries(read()).filter(([key, entry]) => belongs(key, entry));
  store.set({ build: BUILD, answers: { ...Object.fromEntries(kept), ...added } });
}

const isFresh = ({ staleAt }: CachedAnswer) => staleAt === null || Date.now() < staleAt;

/** They tell of one person, and the browser keeps the addresses of answers for months. */
const isPersonal = ({ searchParams }: URL) =>
  ["user_idnumber", "prescription_code"].some((name) => searchParams.get(name));

/**
 * Nothing for what must not be kept. The key holds the address without what must not tell answers apart, then "/" and the
 * function or path, by which a list is found again. Back-office users see hidden entries, so their answers belong to their
 * session alone.
 */
export function cacheKey(options: TransportOptions, backOfficeSession?: string): string | undefined {
  const address = new URL(options.url, location.href);
  if (isPersonal(address)) return undefined;
  for (const name of options.cacheWithoutFilters ?? []) address.searchParams.delete(name);
  const owner = backOfficeSession ? `${SESSION_MARK}${backOfficeSession}` : "";
  return `${address.href} /${options.cacheName ?? ""}${owner}`;
}

/** Kept answers of the catalogue, shared by the tabs of a browser. */
export const responseCache = {
  /** Settles when the cache can be used. */
  async getLocalStorage(): Promise<void> {
    await store.fetch();
  },
  getLocalStorageKey: () => STORAGE_KEY,
  /** The entries by cache key. */
  get entries(): Readonly<Record<string, CachedAnswer>> {
    return read();
  },
  find(key: string): ResponseEnvelope | undefined {
    const entries = read();
    const entry = Object.hasOwn(entries, key) ? entries[key] : undefined;
    // A copy: records change the data that they are given.
    return entry && isFresh(entry) ? structuredClone(entry.answer) : undefined;
  },
  store(key: string, answer: ResponseEnvelope, seconds: number | false = DEFAULT_SECONDS): void {
    const session = key.split(SESSION_MARK)[1];
    const isUsable = (other: string, entry: CachedAnswer) => {
      const owner = other.split(SESSION_MARK)[1];
      return isFresh(entry) && (!session || !owner || owner === session);
    };
    const staleAt = seconds === false ? null : Date.now() + seconds * 1000;
    keep(isUsable, { [key]: { answer: structuredClone(answer), staleAt } });
  },
  clearItem(key: string): void {
    keep((other) => other !== key);
  },
  /** Staff see hidden entries, and a patient's own lists name them. */
  clearPersonal(): void {
    keep((key) => !/ session:|[?&]userid=./.test(key));
  },
  clear(): void {
    store.destroy();
  },
};

export const responseCacheMembers = (): ResponseCacheMembers => ({
  resetResponseCache() {
    responseCache.clear();
    return true;
  },
  clearResponseCacheItemsByJsonFn(name) {
    for (const key of Object.keys(responseCache.entries)) if (key.includes(`/${name}`)) responseCache.clearItem(key);
    return true;
  },
});
