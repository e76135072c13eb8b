import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { watchPage } from "../page/left-page.ts";
import { pageGlobals } from "../start/globals.ts";
import { isSameVisitor } from "./same-visitor.ts";
import type { NamedValues } from "./storage.ts";

/**
 * What stands in a form that has not been sent. It outlasts a reload and a detour over the sign-in, in this window only,
 * and belongs to whoever has typed it.
 */

type Values = Record<string, string | boolean>;

interface Draft {
  at: number;
  /** Where it was typed. */
  page?: string | undefined;
  values: Values;
  /** At a kiosk, of what was typed since the app has started: it is for the next start only, and ends with its page. */
  isLeft?: () => boolean;
}

export type Drafts = Record<string, Draft>;

/** The form of somebody's next relative. */
export const NEW_RELATIVE = "relative-new";

/** Drafts whose names begin so are what doctors write down about an appointment. Its id follows. */
export const NOTE = "note-";

/** In the name of what somebody writes to the clinic, or a patient to a doctor. */
const MESSAGE = "message";

/** So begins that name in a conversation with a doctor. Its id follows. */
export const TALK_MESSAGE = `talk-${MESSAGE}-`;

/** The same of what staff write there. */
export const ANSWER = "answer-";

const isOfStaff = (name: string) => name.startsWith(NOTE) || name.includes(ANSWER);

export const isInOwnWords = (name: string) => isOfStaff(name) || name.includes(MESSAGE);

/**
 * Seconds. Staff may be called away from a note or an answer on Friday, and come back to it on Monday. A message waits for
 * its person until the next day, but who has not signed in may be somebody else after an hour.
 */
const lasts = (name: string, owner: string) => (isOfStaff(name) ? 96 : owner && isInOwnWords(name) ? 24 : 1) * 3600;

/** Drafts whose names begin so are written to no store: what patients say to doctors is for nobody else to find. */
export const UNWRITTEN = "unwritten-";

type Store = NamedValues<{ drafts: Drafts }>;

const placeOf = (KIV: Kiv, name: string, store: Store & { memory: Store } = KIV.localStorage): Store =>
  name.startsWith(UNWRITTEN) || KIV.isKioskKiv() ? store.memory : store;

/** To be called when the app is about to start anew by itself, as for another language. */
export function handDraftsOver({ localStorage }: Kiv): void {
  for (const section of localStorage.sections) {
    const drafts = Object.entries(section.memory.get("drafts") ?? {}).filter(([, { isLeft }]) => !isLeft?.());
    section.set("unwrittenAtRestart", Object.fromEntries(drafts));
  }
}

/** To be called when somebody leaves for a page that signs them in and leads back here. */
export function leaveToSignOn(KIV: Kiv): void {
  // Whoever comes back to a kiosk may be the next person.
  if (!KIV.isKioskKiv()) handDraftsOver(KIV);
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
  const store = KIV.localStorage.of(owner);
  if (!store) return;
  const place = placeOf(KIV, name, store);
  const draft: Draft = { at: getTimestamp(), page: pageGlobals().page, values };
  if (KIV.isKioskKiv()) draft.isLeft = watchPage();
  place.set("drafts", { ...place.get("drafts"), [name]: draft });
}

/** The form from which a visitor signs in. */
export const draftsToTakeAlong = (drafts: Drafts = {}, visitedPage = ""): Drafts =>
  Object.fromEntries(Object.entries(drafts).filter(([, { at, page }]) => page === visitedPage && isSameVisitor(at)));

const isOver = (name: string, { at, isLeft }: Draft, owner: string) =>
  Boolean(isLeft) || getTimestamp() - at >= lasts(name, owner);

export function readDraft(KIV: Kiv, name: string): Values {
  const draft = placeOf(KIV, name).get("drafts")?.[name];
  if (!draft || isOver(name, draft, KIV.localStorage.owner)) return {};
  if (KIV.isKioskKiv()) keepDraft(KIV, name, draft.values);
  return draft.values;
}

/**
 * What staff have neither saved nor sent, or other drafts, by the name of its draft, and the second at which it ends. Beside
 * a visitor it is that of whoever is awaited.
 */
export const unsavedDrafts = ({ localStorage }: Kiv, isWanted = isOfStaff): [name: string, until: number][] =>
  localStorage.sections.flatMap((section) =>
    Object.entries({ ...section.get("drafts"), ...section.memory.get("drafts") })
      .filter(([name, draft]) => isWanted(name) && !isOver(name, draft, section.owner))
      .map(([name, { at }]): [string, number] => [name, at + lasts(name, section.owner)]),
  );

/** The second at which the first of it ends; infinite where there is nothing. */
export const unsavedEnd = (KIV: Kiv): number => Math.min(...unsavedDrafts(KIV).map(([, until]) => until));

/** The appointments about which something is written down and not saved. */
export const unsavedNotes = (KIV: Kiv): string[] =>
  unsavedDrafts(KIV).flatMap(([name]) => (name.startsWith(NOTE) ? (name.split("-")[1] ?? "") : []));

export function forgetDraft(KIV: Kiv, name: string): void {
  const place = placeOf(KIV, name);
  const { [name]: draft, ...others } = place.get("drafts") ?? {};
  if (draft) place.set("drafts", others);
}

/** What was sent is stored. Other words that were typed since stay. */
export function forgetSentDraft(KIV: Kiv, name: string, sent: object = {}): void {
  const { values = {} } = placeOf(KIV, name).get("drafts")?.[name] ?? {};
  if (JSON.stringify(values) === JSON.stringify(sent)) forgetDraft(KIV, name);
}
