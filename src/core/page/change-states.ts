import type { Kiv } from "../kiv.ts";
import { type ChangeState, type Entry, openChanges, readOpenChanges } from "./open-changes.ts";

/**
 * Where a change stands. An event leads on only where the table says so.
 *
 * | state | event | next | what happened |
 * |---|---|---|---|
 * | sent | accepted | made | the platform has said so |
 * | sent | refused | refused | the same |
 * | sent | silence | unknown | no usable answer, or the page was loaded anew meanwhile |
 * | sent, unknown | found | made | the platform has it: its answer was lost, or that of an earlier try |
 * | sent, unknown | missing | notMade | it was sent without an answer, and the platform lacks it |
 */
const edges = {
  sent: { accepted: "made", refused: "refused", silence: "unknown", found: "made", missing: "notMade" },
  unknown: { found: "made", missing: "notMade" },
  made: {},
  notMade: {},
  refused: {},
} as const satisfies Record<ChangeState, Partial<Record<string, ChangeState>>>;

export type ChangeEvent = { [State in ChangeState]: keyof (typeof edges)[State] }[ChangeState];

export const nextState = (state: ChangeState, event: ChangeEvent): ChangeState | undefined =>
  (edges[state] as Partial<Record<ChangeEvent, ChangeState>>)[event];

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
