import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import { readItem, readRecord, removeItem, removeItemsMatching, writeItem } from "./web-storage.ts";

/**
 * What stands in a form that has not been sent. It outlasts a reload and a detour over the sign-in, in this tab only;
 * on a shared device the next person must not find it.
 */

type Values = Record<string, string | boolean>;

/** The form of somebody's next relative. */
export const NEW_RELATIVE = "relative-new";

const PREFIX = "KIV-draft.";
/** Seconds. */
const LASTS = 3600;

/** Stands in the store from the moment that one start of the app leaves until the next one begins. */
const HANDED_OVER = `${PREFIX}handed-over`;

function takeHandedOver(): Record<string, string> {
  const drafts = readRecord(readItem("sessionStorage", HANDED_OVER)) as Record<string, string> | undefined;
  removeItem("sessionStorage", HANDED_OVER);
  return drafts ?? {};
}

/** To be called when the app is about to start anew by itself, as for another language. */
export function handDraftsOver(): void {
  if (unwritten.size > 0) writeItem("sessionStorage", HANDED_OVER, JSON.stringify(Object.fromEntries(unwritten)));
}

/** Drafts whose names begin so are written to no store: what patients say to doctors is for nobody else to find. */
export const UNWRITTEN = "unwritten-";
const unwritten = new Map<string, string>(Object.entries(takeHandedOver()));

const isUnwritten = (name: string) => name.startsWith(UNWRITTEN);

const key = (KIV: Kiv, name: string) => `${PREFIX}${KIV.getDbName()}.${name}`;
const ownerOf = (KIV: Kiv) => String(KIV.getLoggedUserId() || "");

/** `owner` is who was signed in when the form was opened: the session may have ended since. */
export function keepDraft(KIV: Kiv, name: string, values: Values, owner = ownerOf(KIV)): void {
  if (KIV.isKioskKiv()) return;
  const draft = JSON.stringify({ owner, at: getTimestamp(), values });
  if (isUnwritten(name)) unwritten.set(key(KIV, name), draft);
  else writeItem("sessionStorage", key(KIV, name), draft);
}

export function readDraft(KIV: Kiv, name: string): Values {
  const kept = isUnwritten(name) ? unwritten.get(key(KIV, name)) : readItem("sessionStorage", key(KIV, name));
  const draft = readRecord(kept ?? null);
  const isFresh = getTimestamp() - Number(draft?.at) < LASTS;
  return draft && isFresh && draft.owner === ownerOf(KIV) ? (draft.values as Values) : {};
}

export function forgetDraft(KIV: Kiv, name: string): void {
  unwritten.delete(key(KIV, name));
  removeItem("sessionStorage", key(KIV, name));
}

/** Those of this window only. */
export function forgetOwnDrafts(): void {
  unwritten.clear();
  removeItemsMatching(`^${PREFIX.replace(".", "\\.")}`);
}

/** Written for a moment only: the other windows hear of it, and have drafts of their own. */
const FORGOTTEN = `${PREFIX}forgotten`;
window.addEventListener("storage", ({ key }) => {
  if (key === FORGOTTEN) forgetOwnDrafts();
});

export function forgetDrafts(): void {
  writeItem("localStorage", FORGOTTEN, "1");
  forgetOwnDrafts();
}
