import type { Kiv } from "../kiv.ts";
import type { Drafts } from "./drafts.ts";
import type { WindowValues } from "./remembered.ts";
import { readItem, readRecord, removeItem } from "./web-storage.ts";
import { ownerName } from "./window-store.ts";

/** Lists of what was to be cleared, and what has another form by now. */
const outdated = ["id", "visitorid", "localStorageDisposableList", "querystringDisposableList", "lastAddressSearched"];

/**
 * Before each value had its owner, a window kept a record for each session, and drafts beside it. Whoever was on their way
 * when this version came finds them once.
 */
export function takeOlderStore({ localStorage, permanentLocalStorage }: Kiv, keys: string[]): void {
  const records = keys.map((key) => [key, readRecord(readItem("sessionStorage", key)) ?? {}] as const);
  for (const key of keys) removeItem("sessionStorage", key);
  const isDraft = (key: string) => key.startsWith("KIV-draft.");
  const kept: Record<string, unknown> = Object.assign({}, ...records.map(([key, record]) => !isDraft(key) && record));
  const owner = ownerName(kept.visitorid as string | undefined);
  for (const name of outdated) delete kept[name];
  for (const name of ["visitAnswers", "visitTime"]) kept[name] = (kept[name] as { value?: unknown } | undefined)?.value;

  const drafts: Drafts = {};
  for (const [key, { owner: writer, at, values }] of records) {
    const name = key.split(".").slice(2).join(".");
    if (isDraft(key) && writer === owner) drafts[name] = { at, values } as Drafts[string];
  }
  // Whose session had ended by then is awaited.
  if (owner && !permanentLocalStorage.has("userid")) permanentLocalStorage.set({ userid: owner, isAwaited: true });
  localStorage.passOn(owner);
  localStorage.set({ ...(kept as Partial<WindowValues>), drafts });
}
