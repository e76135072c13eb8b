export type StorageType = "localStorage" | "sessionStorage";

declare global {
  interface Storage {
    /** Removes from the local and the session storage every key that the pattern matches. */
    removeItemByRegExp(pattern: string): boolean;
  }
}

/** Private windows and strict browser settings refuse web storage by an error at the first touch. */
function storageOf(type: StorageType): Storage | undefined {
  try {
    return window[type];
  } catch {
    return undefined;
  }
}

export function readItem(type: StorageType, key: string): string | null {
  try {
    return storageOf(type)?.getItem(key) ?? null;
  } catch {
    return null;
  }
}

/** False when the browser refused, mostly because the storage is full. */
export function writeItem(type: StorageType, key: string, text: string): boolean {
  try {
    const storage = storageOf(type);
    storage?.setItem(key, text);
    return storage !== undefined;
  } catch {
    return false;
  }
}

export function removeItem(type: StorageType, key: string): void {
  try {
    storageOf(type)?.removeItem(key);
  } catch {
    // Nothing can be stored there, so nothing is left behind.
  }
}

export const keysMatching = (type: StorageType, expression: RegExp): string[] =>
  Object.keys(storageOf(type) ?? {}).filter((key) => expression.test(key));

export function removeItemsMatching(pattern: string): true {
  const expression = new RegExp(pattern);
  for (const type of ["localStorage", "sessionStorage"] as const) {
    for (const key of keysMatching(type, expression)) removeItem(type, key);
  }
  return true;
}

// On the prototype: a member set on the storage object itself would become a stored item.
if (typeof Storage !== "undefined") {
  Object.defineProperty(Storage.prototype, "removeItemByRegExp", { value: removeItemsMatching, configurable: true });
}

/** The record stored under a key; undefined when there is none or the entry is broken. */
export function readRecord(text: string | null): Record<string, unknown> | undefined {
  try {
    const record: unknown = JSON.parse(text ?? "null");
    return typeof record === "object" && record !== null && !Array.isArray(record)
      ? (record as Record<string, unknown>)
      : undefined;
  } catch {
    return undefined;
  }
}
