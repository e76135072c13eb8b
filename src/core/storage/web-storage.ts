export type StorageType = "localStorage" | "sessionStorage";

declare global {
  interface Storage {
    /** Removes all keys that match the pattern, from the local and the session storage. */
    removeItemByRegExp(pattern: string): boolean;
  }
}

/** Returns undefined if the browser refuses web storage, as in some private windows. */
function getStorage(type: StorageType): Storage | undefined {
  try {
    return window[type];
  } catch {
    return undefined;
  }
}

export function readItem(type: StorageType, key: string): string | null {
  try {
    return getStorage(type)?.getItem(key) ?? null;
  } catch {
    return null;
  }
}

/** Returns false if the browser has refused, usually because the storage is full. */
export function writeItem(type: StorageType, key: string, text: string): boolean {
  try {
    const storage = getStorage(type);
    storage?.setItem(key, text);
    return storage !== undefined;
  } catch {
    return false;
  }
}

export function removeItem(type: StorageType, key: string): void {
  try {
    getStorage(type)?.removeItem(key);
  } catch {
    // Without access to the storage there is nothing to remove.
  }
}

export const findMatchingKeys = (type: StorageType, expression: RegExp): string[] =>
  Object.keys(getStorage(type) ?? {}).filter((key) => expression.test(key));

export function removeMatchingItems(pattern: string): true {
  const expression = new RegExp(pattern);
  for (const type of ["localStorage", "sessionStorage"] as const) {
    for (const key of findMatchingKeys(type, expression)) removeItem(type, key);
  }
  return true;
}

// Defined on the prototype, because a property of the storage object itself would become a stored item.
if (typeof Storage !== "undefined") {
  Object.defineProperty(Storage.prototype, "removeItemByRegExp", { value: removeMatchingItems, configurable: true });
}

/** Parses a stored record. Returns undefined if there is none or the text is broken. */
export function parseStoredRecord(text: string | null): Record<string, unknown> | undefined {
  try {
    const record: unknown = JSON.parse(text ?? "null");
    return typeof record === "object" && record !== null && !Array.isArray(record)
      ? (record as Record<string, unknown>)
      : undefined;
  } catch {
    return undefined;
  }
}
