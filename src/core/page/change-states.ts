import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { NamedValues } from "../memory/storage.ts";
import { type Entry, openChanges, readOpenChanges } from "./open-changes.ts";

export const isOpen = ({ state }: Entry) => state === "sent" || state === "unknown";

/** Those that may have been made, or may yet arrive; also what this person has left before a reload or a new sign-in. */
export function openEntries(KIV: Kiv): Entry[] {
  readOpenChanges(KIV);
  return [...openChanges.values()];
}

function keepIn(store: NamedValues<{ changes: Entry[] }>, entry: Entry, isKept: boolean): void {
  const others = (store.get("changes") ?? []).filter(({ matter }) => matter !== entry.matter);
  store.set("changes", isKept ? [...others, entry] : others);
}

/** Writes down where a change stands, for the pages and for the next start of the app. */
export function keepEntry(KIV: Kiv, entry: Entry, mayArrive = false): void {
  // The session may have ended since: then it waits for its person.
  const own = KIV.localStorage.of(entry.ownerid);
  if (own) keepIn(own, entry, isOpen(entry) || mayArrive);
  // A phone ends the app, and what its window remembers, when it likes.
  if (own && entry.ownerid && isMobileApp()) keepIn(KIV.permanentLocalStorage, entry, isOpen(entry));
  readOpenChanges(KIV);
  KIV.trigger("change:state", entry.matter);
}
