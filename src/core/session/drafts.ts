import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";
import { isSameVisitor } from "./same-visitor.ts";
import type { NamedValues } from "./storage.ts";

/**
 * What stands in a form that has not been sent. It outlasts a reload and a detour over the sign-in, in this window only,
 * and belongs to whoever has typed it.
 */

type Values = Record<string, string | boolean>;
/** `page` is where it was typed. */
export type Drafts = Record<string, { at: number; page?: string | undefined; values: Values }>;

/** The form of somebody's next relative. */
export const NEW_RELATIVE = "relative-new";

/** Drafts whose names begin so are what doctors write down about an appointment. Its id follows. */
export const NOTE = "note-";

/** Seconds. A doctor may be called away from a note, and comes back to it through the day. */
const lasts = (name: string) => (name.startsWith(NOTE) ? 24 : 1) * 3600;

/** Drafts whose names begin so are written to no store: what patients say to doctors is for nobody else to find. */
export const UNWRITTEN = "unwritten-";

type Store = NamedValues<{ drafts: Drafts }>;

const placeOf = (store: Store & { memory: Store }, name: string): Store =>
  name.startsWith(UNWRITTEN) ? store.memory : store;

/** To be called when the app is about to start anew by itself, as for another language. */
export function handDraftsOver({ localStorage }: Kiv): void {
  for (const section of localStorage.sections) section.set("unwrittenAtRestart", section.memory.get("drafts"));
}

/** To be called when somebody leaves for a page that signs them in and leads back here. */
export function leaveToSignOn(KIV: Kiv): void {
  handDraftsOver(KIV);
  KIV.localStorage.set("signsOnSince", getTimestamp());
}

export function takeDraftsBack({ localStorage }: Kiv): void {
  for (const section of localStorage.sections) {
    const drafts = section.take("unwrittenAtRestart");
    if (drafts) section.memory.set("drafts", drafts);
  }
}

/** `owner` is who was signed in when the form was opened: the session may have ended since. */
export function keepDraft(KIV: Kiv, name: string, values: Values, owner?: Id): void {
  const store = KIV.isKioskKiv() ? undefined : KIV.localStorage.of(owner);
  if (!store) return;
  const place = placeOf(store, name);
  place.set("drafts", { ...place.get("drafts"), [name]: { at: getTimestamp(), page: pageGlobals().page, values } });
}

/** The form from which a visitor signs in. */
export const draftsToTakeAlong = (drafts: Drafts = {}, visitedPage = ""): Drafts =>
  Object.fromEntries(Object.entries(drafts).filter(([, { at, page }]) => page === visitedPage && isSameVisitor(at)));

export function readDraft({ localStorage }: Kiv, name: string): Values {
  const draft = placeOf(localStorage, name).get("drafts")?.[name];
  return draft && getTimestamp() - draft.at < lasts(name) ? draft.values : {};
}

/** The appointment about which something is written down and not saved. */
export function unsavedNote(KIV: Kiv): string | undefined {
  const isUnsaved = (name: string) => name.startsWith(NOTE) && Object.keys(readDraft(KIV, name)).length > 0;
  return Object.keys(KIV.localStorage.get("drafts") ?? {})
    .find(isUnsaved)
    ?.split("-")[1];
}

export function forgetDraft({ localStorage }: Kiv, name: string): void {
  const place = placeOf(localStorage, name);
  const { [name]: draft, ...others } = place.get("drafts") ?? {};
  if (draft) place.set("drafts", others);
}

/** What was sent is stored. Other words that were typed since stay. */
export function forgetSentDraft(KIV: Kiv, name: string, sent: object = {}): void {
  if (JSON.stringify(readDraft(KIV, name)) === JSON.stringify(sent)) forgetDraft(KIV, name);
}
