import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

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

const unwritten = (drafts: Drafts): Drafts => Object.defineProperty(drafts, "toJSON", { value: () => undefined });

const placeOf = (name: string) => (name.startsWith(UNWRITTEN) ? "unwritten" : "drafts");

const keptIn = (place: string, drafts: Drafts) => (place === "unwritten" ? unwritten(drafts) : drafts);

/** To be called when the app is about to start anew by itself, as for another language. */
export const handDraftsOver = ({ localStorage }: Kiv): void =>
  void localStorage.set("unwrittenAtRestart", { ...localStorage.get("unwritten") });

export function takeDraftsBack({ localStorage }: Kiv): void {
  const drafts = localStorage.take("unwrittenAtRestart");
  if (drafts) localStorage.set("unwritten", unwritten(drafts));
}

/** `owner` is who was signed in when the form was opened: the session may have ended since. */
export function keepDraft(KIV: Kiv, name: string, values: Values, owner?: Id): void {
  if (KIV.isKioskKiv()) return;
  const store = KIV.localStorage.of(owner);
  const place = placeOf(name);
  store?.set(place, keptIn(place, { ...store.get(place), [name]: { at: getTimestamp(), values } }));
}

export function readDraft({ localStorage }: Kiv, name: string): Values {
  const draft = localStorage.get(placeOf(name))?.[name];
  return draft && getTimestamp() - draft.at < LASTS ? draft.values : {};
}

export function forgetDraft({ localStorage }: Kiv, name: string): void {
  const place = placeOf(name);
  const { [name]: draft, ...others } = localStorage.get(place) ?? {};
  if (draft) localStorage.set(place, keptIn(place, others));
}
