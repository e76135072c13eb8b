import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import { createPageLeftCheck } from "../page/page-left-check.ts";
import type { Id } from "../platform-data.ts";
import { hasVerifiedAccount } from "../session/pending-verification.ts";
import { getPageGlobals } from "../start/globals.ts";
import type { KeyValueStore } from "./key-value-store.ts";
import { isRecentTimestamp } from "./recent-timestamp.ts";
import type { UserSection } from "./window-store.ts";

/**
 * Drafts are the values of forms that have not been sent. They survive a detour to the sign-in and, except at a
 * kiosk, a reload. A draft is only available in this window, and only to the user who has typed it.
 */

type FormValues = Record<string, string | boolean>;

/**
 * Marks the draft of a free text: a doctor's note, an answer to a patient, or a message to a doctor or the clinic.
 * These drafts are kept longer than other forms.
 */
export interface FreeTextInfo {
  kind: keyof typeof FREE_TEXT_MAX_AGE_H;
  /** The page on which the user can continue to write. */
  route: string;
}

/** A form with several fields, such as that of a new patient. */
export interface UnsavedFormInfo {
  kind: "form";
  route: string;
}

interface Draft {
  savedAt: number;
  /** The page on which the draft was typed. */
  page?: string | undefined;
  freeText?: FreeTextInfo | undefined;
  /** The route of the form. Only set if a sign-out must ask about this draft. */
  formRoute?: string | undefined;
  values: FormValues;
  /**
   * Only set at a kiosk: returns whether the visitor has left the page of this draft. A draft with this function cannot
   * be loaded. When the app restarts, the drafts whose page was left are deleted. The others lose the function, so they
   * can be loaded again.
   */
  hasLeftPage?: () => boolean;
}

export type Drafts = Record<string, Draft>;

export const NEW_FAMILY_MEMBER_DRAFT_NAME = "relative-new";

/** How long free texts are kept. Staff may begin a note on Friday and finish it on Monday. */
const FREE_TEXT_MAX_AGE_H = { note: 96, answer: 96, message: 24 };

/**
 * How long other forms of signed-in users are kept. A caller may need some hours to find a document. If a form were kept
 * until the next day, its phone number could replace one that has changed since.
 */
const FORM_MAX_AGE_H = 4;
/** How long the drafts of visitors are kept. Later, another visitor may use the device. */
const VISITOR_DRAFT_MAX_AGE_H = 1;

/** Returns the time in seconds at which a draft expires. */
function getExpiryTime({ savedAt, freeText }: Draft, owner: string): number {
  const ownedDraftMaxAgeH = freeText ? FREE_TEXT_MAX_AGE_H[freeText.kind] : FORM_MAX_AGE_H;
  return savedAt + (owner ? ownedDraftMaxAgeH : VISITOR_DRAFT_MAX_AGE_H) * 3600;
}

/** Whether the draft can no longer be loaded. At a kiosk this is true for all drafts until the app restarts. */
export const isDraftExpired = (draft: Draft, owner: string) =>
  Boolean(draft.hasLeftPage) || getTimestamp() >= getExpiryTime(draft, owner);

/**
 * Drafts with this prefix are kept in memory, because they contain private texts, such as what patients tell doctors.
 * They are only written to browser storage while the page is hidden, while the app restarts or while the user signs in
 * on another site.
 */
export const MEMORY_ONLY_DRAFT_PREFIX = "unwritten-";

type DraftStore = KeyValueStore<{ drafts: Drafts }>;

const selectDraftStore = (KIV: Kiv, section: UserSection, name: string): DraftStore =>
  name.startsWith(MEMORY_ONLY_DRAFT_PREFIX) || KIV.isKioskKiv() ? section.memory : section;

/**
 * Returns the section with a user's free texts. Returns undefined if there is none, at a kiosk, or if this user is
 * signed in without a verified account. The section is separate from the user's other values, so it is kept while other
 * users are signed in. With `shouldCreate` a missing section is created, but only for the signed-in user.
 */
function findPermittedFreeTextSection(KIV: Kiv, owner: string, shouldCreate = false): UserSection | undefined {
  const { localStorage } = KIV;
  if (!owner || KIV.isKioskKiv()) return undefined;
  const isCurrentOwner = localStorage.owner === owner;
  const section = localStorage.getFreeTextSection(owner, shouldCreate && isCurrentOwner);
  return section && (!isCurrentOwner || hasVerifiedAccount(KIV)) ? section : undefined;
}

/** Returns the section with the current user's free texts, if there is one, and the section with the other drafts. */
const getCurrentUserSections = (KIV: Kiv): UserSection[] =>
  [findPermittedFreeTextSection(KIV, KIV.localStorage.owner), KIV.localStorage].filter(
    (section) => section !== undefined,
  );

/**
 * Returns the current user's drafts with this name, the newest first. There are two if the user has a free text from an
 * earlier session, and has typed another one before this sign-in.
 */
const findDrafts = (KIV: Kiv, name: string): { draftStore: DraftStore; draft: Draft }[] =>
  getCurrentUserSections(KIV)
    .map((section) => selectDraftStore(KIV, section, name))
    .flatMap((draftStore) => {
      const draft = draftStore.get("drafts")?.[name];
      return draft ? [{ draftStore, draft }] : [];
    })
    .sort((first, second) => second.draft.savedAt - first.draft.savedAt);

/**
 * Stores the memory-only drafts for the next start. Call this before the app reloads itself, for example to change the
 * language.
 */
export function saveMemoryDraftsForRestart({ localStorage }: Kiv): void {
  for (const section of localStorage.sections) {
    const drafts = Object.entries(section.memory.get("drafts") ?? {}).filter(([, { hasLeftPage }]) => !hasLeftPage?.());
    section.set("memoryDraftsAtRestart", Object.fromEntries(drafts));
  }
}

/**
 * Saves the memory-only drafts and the time. Call this before the user leaves for another site that signs them in and
 * returns here.
 */
export function saveStateBeforeExternalSignIn(KIV: Kiv): void {
  // Saves no drafts at a kiosk, because the next visitor could be the one who returns from the other site.
  if (!KIV.isKioskKiv()) saveMemoryDraftsForRestart(KIV);
  KIV.localStorage.set("externalSignInStartedAt", getTimestamp());
}

/** Puts the memory-only drafts back into memory, and deletes them from browser storage. Call this when the app starts. */
export function restoreMemoryDrafts(KIV: Kiv): void {
  for (const section of KIV.localStorage.sections) {
    const draftsAtRestart = section.take("memoryDraftsAtRestart");
    // Does not use the drafts of a hidden page at a kiosk, because somebody else may use it now.
    const draftsOfHiddenPage = section.take("memory")?.drafts;
    const drafts = (!KIV.isKioskKiv() && draftsOfHiddenPage) || draftsAtRestart;
    if (drafts) section.memory.set("drafts", drafts);
  }
}

/**
 * Saves the values of a form. `owner` is the user who has opened the form. Pass it if the session may have ended since.
 * `unsavedWork` makes the app ask before a sign-out, and keeps free texts longer.
 */
export function saveDraft(
  KIV: Kiv,
  name: string,
  values: FormValues,
  owner?: Id,
  unsavedWork?: FreeTextInfo | UnsavedFormInfo,
): void {
  const { localStorage } = KIV;
  const [freeText, formRoute] = unsavedWork?.kind === "form" ? [undefined, unsavedWork.route] : [unsavedWork];
  const draftOwner = String(owner ?? localStorage.owner);
  const section =
    (freeText && findPermittedFreeTextSection(KIV, draftOwner, true)) ?? localStorage.findUserSection(owner);
  if (!section) return;
  const [newestDraft, olderDraft] = draftOwner === localStorage.owner ? findDrafts(KIV, name) : [];
  // If there are two drafts, replaces the newer one and keeps the older one.
  const draftStore = newestDraft && olderDraft ? newestDraft.draftStore : selectDraftStore(KIV, section, name);
  if (newestDraft && !olderDraft) deleteDraft(KIV, name);
  const draft: Draft = { savedAt: getTimestamp(), page: getPageGlobals().page, freeText, formRoute, values };
  if (KIV.isKioskKiv()) draft.hasLeftPage = createPageLeftCheck();
  draftStore.set("drafts", { ...draftStore.get("drafts"), [name]: draft });
}

/**
 * Returns the drafts that a visitor keeps after the sign-in: those of the page from which the sign-in was opened, if
 * they were saved within the last half hour.
 */
export const getDraftsKeptAfterSignIn = (drafts: Drafts = {}, visitedPage = ""): Drafts =>
  Object.fromEntries(
    Object.entries(drafts).filter(([, { savedAt, page }]) => page === visitedPage && isRecentTimestamp(savedAt)),
  );

export const getDraftNames = (KIV: Kiv): string[] =>
  getCurrentUserSections(KIV).flatMap((section) => Object.keys(section.get("drafts") ?? {}));

export function loadDraft(KIV: Kiv, name: string): FormValues {
  const draft = findDrafts(KIV, name)[0]?.draft;
  if (!draft || isDraftExpired(draft, KIV.localStorage.owner)) return {};
  if (KIV.isKioskKiv()) saveDraft(KIV, name, draft.values);
  return draft.values;
}

export function deleteDraft(KIV: Kiv, name: string): void {
  const draftStore = findDrafts(KIV, name)[0]?.draftStore;
  const { [name]: _, ...others } = draftStore?.get("drafts") ?? {};
  draftStore?.set("drafts", others);
}

/** Deletes a draft after it was sent, unless the user has changed the text since. */
export function deleteSentDraft(KIV: Kiv, name: string, sentValues: object = {}): void {
  if (JSON.stringify(findDrafts(KIV, name)[0]?.draft.values ?? {}) === JSON.stringify(sentValues))
    deleteDraft(KIV, name);
}

const getUnsavedTextInfos = (section: UserSection): (FreeTextInfo & { expiry: number })[] =>
  Object.values({ ...section.get("drafts"), ...section.memory.get("drafts") }).flatMap((draft) =>
    draft.freeText && !isDraftExpired(draft, section.owner)
      ? { ...draft.freeText, expiry: getExpiryTime(draft, section.owner) }
      : [],
  );

/** Returns the page and the kind of each free text that the current user has neither saved nor sent. */
export const getOwnUnsavedTextInfos = (KIV: Kiv): FreeTextInfo[] =>
  getCurrentUserSections(KIV).flatMap(getUnsavedTextInfos);

/** Whether closing this window would lose a free text of any user. */
export const hasUnsavedTexts = ({ localStorage }: Kiv): boolean =>
  localStorage.sections.some((section) => getUnsavedTextInfos(section).length > 0);

/** Returns the time in seconds at which the first free text of another user expires, or Infinity if there are none. */
export const getFirstTextExpiryOfOtherUsers = ({ localStorage }: Kiv): number =>
  Math.min(
    ...localStorage.sections
      .filter(({ owner }) => owner !== localStorage.owner)
      .flatMap(getUnsavedTextInfos)
      .map(({ expiry }) => expiry),
  );

/** Deletes the sections that contain no free texts any more, or only expired ones. */
export function deleteExpiredFreeTexts({ localStorage }: Kiv): void {
  for (const { owner } of localStorage.sections) {
    const section = localStorage.getFreeTextSection(owner);
    if (section && getUnsavedTextInfos(section).length === 0) localStorage.deleteFreeTexts(owner);
  }
}
