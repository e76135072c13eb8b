import { parseAddress } from "../../utilities/web-address.ts";
import type { ParentFrameMessage } from "../navigation/parent-frame.ts";
import { readItem, removeItemsMatching } from "./web-storage.ts";

type Method = Extract<ParentFrameMessage, { fn: "localStorage" }>["method"];
interface StorageAnswer {
  result?: string;
  value?: unknown;
}

const HIGHEST_ID = 1000;
/** The code by which browsers tell that a storage is full. */
const STORAGE_FULL = 22;

/** In a frame, where browsers may forget what is stored, the embedding page keeps the values. */
const isKeptByEmbeddingPage = location.href.includes("parent_location");

const pending = new Map<number, (answer: StorageAnswer) => void>();

function parentOrigin(): string | undefined {
  const address = new URLSearchParams(location.search).get("parent_location") || document.referrer;
  return parseAddress(address)?.origin;
}

function newId(): number {
  const id = Math.floor(Math.random() * (HIGHEST_ID + 1));
  return pending.has(id) && pending.size <= HIGHEST_ID ? newId() : id;
}

function askEmbeddingPage(method: Method, key: string, value?: string): Promise<string | undefined> {
  const origin = parentOrigin();
  if (!origin || window.parent === window) return Promise.resolve(undefined);
  return new Promise((resolve, reject) => {
    const id = newId();
    const message: ParentFrameMessage = { fn: "localStorage", method, key, value, id };
    pending.set(id, ({ result, value: answered }) => {
      if (result === "OK") resolve(answered as string | undefined);
      else reject({ ...(answered as object | undefined), code: STORAGE_FULL });
    });
    try {
      window.parent.postMessage(JSON.stringify(message), origin);
    } catch {
      pending.delete(id);
      resolve(undefined);
    }
  });
}

function receive({ data, origin, source }: MessageEvent): void {
  if (source !== window.parent || origin !== parentOrigin()) return;
  let message: { id?: number; response?: StorageAnswer } | null = data;
  try {
    message = JSON.parse(data);
  } catch {
    // Some embedding pages send the record itself.
  }
  const settle = pending.get(Number(message?.id));
  if (!settle) return;
  pending.delete(Number(message?.id));
  settle(message?.response ?? {});
}
if (isKeptByEmbeddingPage) window.addEventListener("message", receive);

/**
 * Deferred access to the storage that outlives the page: the window's own, or in a frame the embedding page's. An
 * embedding page that never answers leaves the promise pending, so nothing that must go on may wait for it.
 */
export const StorageAdaptor = {
  async setItem(key: string, value: string): Promise<void> {
    if (isKeptByEmbeddingPage) await askEmbeddingPage("setItem", key, value);
    else window.localStorage.setItem(key, value);
  },
  async getItem(key: string): Promise<string | undefined> {
    if (isKeptByEmbeddingPage) return askEmbeddingPage("getItem", key);
    return readItem("localStorage", key) ?? undefined;
  },
  async removeItem(key: string): Promise<void> {
    if (isKeptByEmbeddingPage) await askEmbeddingPage("removeItem", key);
    else window.localStorage.removeItem(key);
  },
  /** Removes from both storages every key that the pattern matches. */
  async removeItemByRegExp(pattern: string): Promise<void> {
    if (isKeptByEmbeddingPage) await askEmbeddingPage("removeItemByRegExp", pattern);
    else removeItemsMatching(pattern);
  },
};
