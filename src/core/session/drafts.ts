import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { NamedValues } from "./storage.ts";

/**
 * What stands in a form that has not been sent. It outlasts a reload and a detour over the sign-in, in this window only,
 * and belongs to whoever has typed it.
 */

type Values = Record<string, string | boolean>;
export type Drafts = Record<string, { at: number; values: Values }>;

/** The form of somebody's next relative. */
export const NEW_RELATIVE = "relative-new";

/** Seconds. */
const LASTS = 3600;

/** Drafts whose names begin so are written to no store: what patients say to doctors is for nobody else to find. */
export const UNWRITTEN = "unwritten-";

type Store = NamedValues<{ drafts: Drafts }>;

const placeOf = (store: Store & { memory: Store }, name: string): Store =>
  name.startsWith(UNWRITTEN) ? store.memory : store;

/** To be called when the app is about to start anew by itself, as for another language. */
export const handDraftsOver = ({ localStorage }: Kiv): void =>
  void localStorage.set("unwrittenAtRestart", localStorage.memory.get("drafts"));

export function takeDraftsBack({ localStorage }: Kiv): void {
  const drafts = localStorage.take("unwrittenAtRestart");
  if (drafts) localStorage.memory.set("drafts", drafts);
}

/** `owner` is who was signed in when the form was opened: the session may have ended since. */
export function keepDraft(KIV: Kiv, name: string, values: Values, owner?: Id): void {
  const store = KIV.isKioskKiv() ? undefined : KIV.localStorage.of(owner);
  if (!store) return;
  const place = placeOf(store, name);
  place.set("drafts", { ...place.get("drafts"), [name]: { at: getTimestamp(), values } });
}

export function readDraft({ localStorage }: Kiv, name: string): Values {
  const draft = placeOf(localStorage, name).get("drafts")?.[name];
  return draft && getTimestamp() - draft.at < LASTS ? draft.values : {};
}

export function forgetDraft({ localStorage }: Kiv, name: string): void {
  const place = placeOf(localStorage, name);
  const { [name]: draft, ...others } = place.get("drafts") ?? {};
  if (draft) place.set("drafts", others);
}
