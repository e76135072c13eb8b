import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { watchPage } from "../page/left-page.ts";
import { isAccountHolder } from "../session/owed-proof.ts";
import { pageGlobals } from "../start/globals.ts";
import { isSameVisitor } from "./same-visitor.ts";
import type { NamedValues } from "./storage.ts";
import type { Section } from "./window-store.ts";

/**
 * What stands in a form that has not been sent. It outlasts a reload and a detour over the sign-in, in this window only,
 * and belongs to whoever has typed it.
 */

type Values = Record<string, string | boolean>;

/** What somebody writes in their own words: a doctor's note, an answer to a patient, a message to a doctor or the clinic. */
export interface Words {
  kind: keyof typeof WAITS;
  /** Where they go on with it. */
  route: string;
}

/** A form with several fields, such as that of a new patient. */
export interface UnsavedForm {
  kind: "form";
  route: string;
}

interface Draft {
  at: number;
  /** Where it was typed. */
  page?: string | undefined;
  words?: Words | undefined;
  /** The route of a form that a sign-out asks about. */
  formRoute?: string | undefined;
  values: Values;
  /** At a kiosk, of what was typed since the app has started: it is for the next start only, and ends with its page. */
  isLeft?: () => boolean;
}

export type Drafts = Record<string, Draft>;

/** The form of somebody's next relative. */
export const NEW_RELATIVE = "relative-new";

/**
 * Hours. Staff may be called away from a note or an answer on Friday, and come back to it on Monday. A message waits for
 * its person until the next day.
 */
const WAITS = { note: 96, answer: 96, message: 24 };

/** The second at which it ends. Who has not signed in may be somebody else after an hour. */
const endOf = ({ at, words }: Draft, owner: string) => at + (words && owner ? WAITS[words.kind] : 1) * 3600;

/** Whether nobody may find a draft any more. */
export const isOver = (draft: Draft, owner: string) => Boolean(draft.isLeft) || getTimestamp() >= endOf(draft, owner);

/** Drafts whose names begin so are written to no store: what patients say to doctors is for nobody else to find. */
export const UNWRITTEN = "unwritten-";

type Place = NamedValues<{ drafts: Drafts }>;

const placeIn = (KIV: Kiv, section: Section, name: string): Place =>
  name.startsWith(UNWRITTEN) || KIV.isKioskKiv() ? section.memory : section;

/**
 * What people write lies apart from all else that they leave, and waits for them, whoever comes meanwhile. Nothing is added
 * once they have signed out.
 */
function wordsOf(KIV: Kiv, owner: string, isWriting = false): Section | undefined {
  const { localStorage } = KIV;
  if (!owner || KIV.isKioskKiv()) return undefined;
  const isHere = localStorage.owner === owner;
  const section = localStorage.wordsOf(owner, isWriting && isHere);
  return section && (!isHere || isAccountHolder(KIV)) ? section : undefined;
}

/** Where whoever is here finds what they have typed. */
const ownSections = (KIV: Kiv): Section[] =>
  [wordsOf(KIV, KIV.localStorage.owner), KIV.localStorage].filter((section) => section !== undefined);

/** The newest first: whoever has words waiting may have begun others before they signed in. */
const findDrafts = (KIV: Kiv, name: string): { place: Place; draft: Draft }[] =>
  ownSections(KIV)
    .map((section) => placeIn(KIV, section, name))
    .flatMap((place) => {
      const draft = place.get("drafts")?.[name];
      return draft ? [{ place, draft }] : [];
    })
    .sort((one, other) => other.draft.at - one.draft.at);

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

/**
 * Saves what stands in a form. `owner` is who was signed in when the form was opened: the session may have ended since. A
 * sign-out asks about `work`.
 */
export function keepDraft(KIV: Kiv, name: string, values: Values, owner?: Id, work?: Words | UnsavedForm): void {
  const { localStorage } = KIV;
  const [words, formRoute] = work?.kind === "form" ? [undefined, work.route] : [work];
  const writer = String(owner ?? localStorage.owner);
  const section = (words && wordsOf(KIV, writer, true)) ?? localStorage.of(owner);
  if (!section) return;
  const [begun, older] = writer === localStorage.owner ? findDrafts(KIV, name) : [];
  // It takes no place from an older one.
  const place = begun && older ? begun.place : placeIn(KIV, section, name);
  if (begun && !older) forgetDraft(KIV, name);
  const draft: Draft = { at: getTimestamp(), page: pageGlobals().page, words, formRoute, values };
  if (KIV.isKioskKiv()) draft.isLeft = watchPage();
  place.set("drafts", { ...place.get("drafts"), [name]: draft });
}

/** The form from which a visitor signs in. */
export const draftsToTakeAlong = (drafts: Drafts = {}, visitedPage = ""): Drafts =>
  Object.fromEntries(Object.entries(drafts).filter(([, { at, page }]) => page === visitedPage && isSameVisitor(at)));

export const draftNames = (KIV: Kiv): string[] =>
  ownSections(KIV).flatMap((section) => Object.keys(section.get("drafts") ?? {}));

export function readDraft(KIV: Kiv, name: string): Values {
  const draft = findDrafts(KIV, name)[0]?.draft;
  if (!draft || isOver(draft, KIV.localStorage.owner)) return {};
  if (KIV.isKioskKiv()) keepDraft(KIV, name, draft.values);
  return draft.values;
}

export function forgetDraft(KIV: Kiv, name: string): void {
  const place = findDrafts(KIV, name)[0]?.place;
  const { [name]: _, ...others } = place?.get("drafts") ?? {};
  place?.set("drafts", others);
}

/** What was sent is stored. Other words that were typed since stay. */
export function forgetSentDraft(KIV: Kiv, name: string, sent: object = {}): void {
  if (JSON.stringify(findDrafts(KIV, name)[0]?.draft.values ?? {}) === JSON.stringify(sent)) forgetDraft(KIV, name);
}

const writtenIn = (section: Section): (Words & { until: number })[] =>
  Object.values({ ...section.get("drafts"), ...section.memory.get("drafts") }).flatMap((draft) =>
    draft.words && !isOver(draft, section.owner) ? { ...draft.words, until: endOf(draft, section.owner) } : [],
  );

/** What whoever is here has neither saved nor sent. */
export const ownWords = (KIV: Kiv): Words[] => ownSections(KIV).flatMap(writtenIn);

/** Whether anybody's words end with this window. */
export const hasWords = ({ localStorage }: Kiv): boolean =>
  localStorage.sections.some((section) => writtenIn(section).length > 0);

/** The second until which all that others have left here waits; infinite where there is nothing. */
export const othersWordsEnd = ({ localStorage }: Kiv): number =>
  Math.min(
    ...localStorage.sections
      .filter(({ owner }) => owner !== localStorage.owner)
      .flatMap(writtenIn)
      .map(({ until }) => until),
  );

/** Nothing stays once its time is over. */
export function endOldWords({ localStorage }: Kiv): void {
  for (const { owner } of localStorage.sections) {
    const words = localStorage.wordsOf(owner);
    if (words && writtenIn(words).length === 0) localStorage.forgetWords(owner);
  }
}
