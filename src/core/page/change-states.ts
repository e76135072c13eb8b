import type { Kiv } from "../kiv.ts";
import { type Entry, openChanges, readOpenChanges } from "./open-changes.ts";

export const isOpen = ({ state }: Entry) => state === "sent" || state === "unknown";

/** Those that may have been made, or may yet arrive; also what this person has left before a reload or a new sign-in. */
export function openEntries(KIV: Kiv): Entry[] {
  readOpenChanges(KIV);
  return [...openChanges.values()];
}

/** Writes down where a change stands, for the pages and for the next start of the app. */
export function keepEntry(KIV: Kiv, entry: Entry, mayArrive = false): void {
  // The session may have ended since: then it waits for its person.
  const store = KIV.localStorage.of(entry.ownerid);
  const others = (store?.get("changes") ?? []).filter(({ matter }) => matter !== entry.matter);
  store?.set("changes", isOpen(entry) || mayArrive ? [...others, entry] : others);
  readOpenChanges(KIV);
  KIV.trigger("change:state", entry.matter);
}
