import { parseUrl } from "../../utilities/parse-url.ts";
import type { ParentFrameMessage } from "../navigation/parent-frame.ts";
import { readItem, removeMatchingItems } from "./web-storage.ts";

type StorageMethod = Extract<ParentFrameMessage, { fn: "localStorage" }>["method"];
interface StorageResponse {
  result?: string;
  value?: unknown;
}

const MAX_REQUEST_ID = 1000;
const QUOTA_EXCEEDED_CODE = 22;

/**
 * True if the URL names the page around the app's frame. Browsers may delete a frame's storage, so the parent page
 * stores the values.
 */
const usesParentStorage = location.href.includes("parent_location");

const pendingRequests = new Map<number, (response: StorageResponse) => void>();

function getParentOrigin(): string | undefined {
  const url = new URLSearchParams(location.search).get("parent_location") || document.referrer;
  return parseUrl(url)?.origin;
}

function createRequestId(): number {
  const id = Math.floor(Math.random() * (MAX_REQUEST_ID + 1));
  return pendingRequests.has(id) && pendingRequests.size <= MAX_REQUEST_ID ? createRequestId() : id;
}

function requestFromParent(method: StorageMethod, key: string, value?: string): Promise<string | undefined> {
  const origin = getParentOrigin();
  if (!origin || window.parent === window) return Promise.resolve(undefined);
  return new Promise((resolve, reject) => {
    const id = createRequestId();
    const message: ParentFrameMessage = { fn: "localStorage", method, key, value, id };
    pendingRequests.set(id, ({ result, value: responseValue }) => {
      if (result === "OK") resolve(responseValue as string | undefined);
      else reject({ ...(responseValue as object | undefined), code: QUOTA_EXCEEDED_CODE });
    });
    try {
      window.parent.postMessage(JSON.stringify(message), origin);
    } catch {
      pendingRequests.delete(id);
      resolve(undefined);
    }
  });
}

function handleStorageResponse({ data, origin, source }: MessageEvent): void {
  if (source !== window.parent || origin !== getParentOrigin()) return;
  let message: { id?: number; response?: StorageResponse } | null = data;
  try {
    message = JSON.parse(data);
  } catch {
    // Some parent pages send an object instead of JSON.
  }
  const resolveRequest = pendingRequests.get(Number(message?.id));
  if (!resolveRequest) return;
  pendingRequests.delete(Number(message?.id));
  resolveRequest(message?.response ?? {});
}
if (usesParentStorage) window.addEventListener("message", handleStorageResponse);

/**
 * Reads and writes the local storage asynchronously: the window's own storage, or in a frame the storage of the parent
 * page. If the parent page never responds, the promise stays pending, so nothing important may wait for it.
 */
export const StorageAdaptor = {
  async setItem(key: string, value: string): Promise<void> {
    if (usesParentStorage) await requestFromParent("setItem", key, value);
    else window.localStorage.setItem(key, value);
  },
  async getItem(key: string): Promise<string | undefined> {
    if (usesParentStorage) return requestFromParent("getItem", key);
    return readItem("localStorage", key) ?? undefined;
  },
  async removeItem(key: string): Promise<void> {
    if (usesParentStorage) await requestFromParent("removeItem", key);
    else window.localStorage.removeItem(key);
  },
  /** Removes all keys that match the pattern, from the local and the session storage. */
  async removeItemByRegExp(pattern: string): Promise<void> {
    if (usesParentStorage) await requestFromParent("removeItemByRegExp", pattern);
    else removeMatchingItems(pattern);
  },
};
