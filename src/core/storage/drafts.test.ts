/*
 * Checks how long drafts last, who can load them and when they reach browser storage. The tests
 * restart the app by calling `startApp` again: each call builds a new window store from session
 * storage, so values held in an earlier store's memory are lost unless they were written out
 * first. The signed-in state comes from the shared `session`, which is replaced before each test.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { markPageAsLeft } from "../page/page-left-check.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import {
  deleteDraft,
  deleteSentDraft,
  type FreeTextInfo,
  getOwnUnsavedTextInfos,
  loadDraft,
  MEMORY_ONLY_DRAFT_PREFIX,
  restoreMemoryDrafts,
  saveDraft,
  saveMemoryDraftsForRestart,
} from "./drafts.ts";
import { StorageModel } from "./key-value-store.ts";
import { type Sections, WindowStore } from "./window-store.ts";

const createFreeTextInfo = (kind: FreeTextInfo["kind"]): FreeTextInfo => ({ kind, route: "agenda/7001/summary" });
let session: ReturnType<typeof fakeKivWithSession>;

/** Starts the app with the values that this window has stored. */
async function startApp(isKiosk: string | false = false): Promise<Kiv> {
  const storageModel = new StorageModel<Sections>({ id: "window", type: "sessionStorage" });
  const localStorage = new WindowStore(await storageModel.fetch());
  // Inherits from the shared session object but gets its own store and kiosk setting, so an
  // earlier start stays usable beside a later one.
  const KIV = Object.assign(Object.create(session.KIV), { isKioskKiv: () => isKiosk, localStorage });
  restoreMemoryDrafts(KIV);
  return KIV;
}

beforeEach(() => {
  // Undoes the fake clock of an earlier test, which would otherwise stay frozen.
  vi.useRealTimers();
  session = fakeKivWithSession();
});

it("keeps a visitor's form for an hour, a user's for four, messages for a day and texts of staff for 96 hours", async () => {
  vi.useFakeTimers({ now: 0 });
  saveDraft(await startApp(), "relative", { fname: "Leo" });
  vi.setSystemTime(3_599_000);
  const KIV = await startApp();
  expect([loadDraft(KIV, "relative"), loadDraft(KIV, "other")]).toEqual([{ fname: "Leo" }, {}]);
  const memoryDraftName = `${MEMORY_ONLY_DRAFT_PREFIX}support`;
  saveDraft(KIV, memoryDraftName, { textArea: "Please call me" }, undefined, createFreeTextInfo("message"));
  vi.setSystemTime(7_200_000);
  // Saved at 3599 s, so it expired at 7199 s. The 24 hours for messages do not apply without an
  // owner.
  expect(loadDraft(KIV, memoryDraftName)).toEqual({});
  session.signIn();
  KIV.localStorage.switchOwner("7");
  // Sets the clock back so that the following drafts are saved at 0 and each limit equals the time
  // on the clock.
  vi.setSystemTime(0);
  const kinds = ["message", "answer", "note"] as const;
  for (const kind of kinds) saveDraft(KIV, kind, { text: "Half a tablet" }, undefined, createFreeTextInfo(kind));
  saveDraft(KIV, "patient", { fname: "Zeno" });
  const areDraftsSaved = () => kinds.map((kind) => "text" in loadDraft(KIV, kind));
  vi.setSystemTime(3_600_000);
  // An owned form would last four hours, so the empty result shows that the visitor's draft did
  // not survive the change of owner.
  expect(loadDraft(KIV, "relative")).toEqual({});
  vi.setSystemTime(4 * 3_600_000 - 1000);
  expect(loadDraft(KIV, "patient")).toEqual({ fname: "Zeno" });
  // The limit itself counts as expired: 14,399 s still loads, 14,400 s does not.
  vi.setSystemTime(4 * 3_600_000);
  expect(loadDraft(KIV, "patient")).toEqual({});
  vi.setSystemTime(23 * 3_600_000);
  expect(areDraftsSaved()).toEqual([true, true, true]);
  vi.setSystemTime(72 * 3_600_000);
  expect(areDraftsSaved()).toEqual([false, true, true]);
  expect(getOwnUnsavedTextInfos(KIV).map(({ kind }) => kind)).toEqual(["answer", "note"]);
  vi.setSystemTime(97 * 3_600_000);
  expect([areDraftsSaved(), getOwnUnsavedTextInfos(KIV)]).toEqual([[false, false, false], []]);
});

it("deletes the draft of a form that was sent", async () => {
  const KIV = await startApp();
  saveDraft(KIV, "relative", { fname: "Leo" });
  deleteDraft(KIV, "relative");
  expect(loadDraft(KIV, "relative")).toEqual({});
});

it.each([
  ["the user's earlier draft", "My bill", { text: "My bill" }],
  ["no draft", "", {}],
])("sending a message that was begun before the sign-in leaves %s", async (_, earlierText, remainingDraft) => {
  vi.useFakeTimers({ now: 0 });
  session.signIn();
  const KIV = await startApp();
  KIV.localStorage.switchOwner("7");
  const saveText = (text: string) => saveDraft(KIV, "message", { text }, "7", createFreeTextInfo("message"));
  if (earlierText) saveText(earlierText);
  // Places a newer draft outside the free-text section, so with an earlier text there are two
  // drafts of one name, saved at 0 s and 60 s.
  KIV.localStorage.set("drafts", { message: { savedAt: 60, values: { text: "It hurts" } } });
  expect(loadDraft(KIV, "message")).toEqual({ text: "It hurts" });
  vi.setSystemTime(120_000);
  // With two drafts this overwrites the one from 60 s and leaves "My bill" alone. With one, it
  // replaces that draft.
  saveText("It hurts a lot");
  deleteSentDraft(KIV, "message", { text: "It hurts a lot" });
  expect(loadDraft(KIV, "message")).toEqual(remainingDraft);
});

it("at a kiosk saves only the draft of the shown form, and only for the next start", async () => {
  const typedValues = { fname: "Ana" };
  const kiosk = await startApp("1");
  saveDraft(kiosk, "relative", { fname: "Leo" });
  // Affects the first draft only, because the check for "registration" is created afterwards.
  markPageAsLeft();
  saveDraft(kiosk, "registration", typedValues);
  expect(loadDraft(kiosk, "registration")).toEqual({});
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Ana");

  saveMemoryDraftsForRestart(kiosk);
  const nextStart = await startApp("1");
  expect([loadDraft(nextStart, "registration"), loadDraft(nextStart, "relative")]).toEqual([typedValues, {}]);
  // The first load saved the draft again with a new page check, which blocks loading until another
  // restart.
  expect(loadDraft(nextStart, "registration")).toEqual({});
  saveMemoryDraftsForRestart(nextStart);
  const lastStart = await startApp("1");
  expect(loadDraft(lastStart, "registration")).toEqual(typedValues);
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Ana");

  // Works although the draft cannot be loaded now, because the deletion compares the stored values
  // without checking expiry.
  deleteSentDraft(lastStart, "registration", typedValues);
  saveMemoryDraftsForRestart(lastStart);
  expect(loadDraft(await startApp("1"), "registration")).toEqual({});
});

it("stores memory-only drafts only for a restart of the app", async () => {
  const name = `${MEMORY_ONLY_DRAFT_PREFIX}support`;
  const KIV = await startApp();
  saveDraft(KIV, name, { text: "It hurts" });
  expect(loadDraft(KIV, name)).toEqual({ text: "It hurts" });
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("hurts");
  expect(loadDraft(await startApp(), name)).toEqual({});

  // The first start still holds the draft in its own memory, so it can write it out now.
  saveMemoryDraftsForRestart(KIV);
  const nextStart = await startApp();
  expect(loadDraft(nextStart, name)).toEqual({ text: "It hurts" });
  // Restoring takes the draft out of browser storage, so the private text does not remain there.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("hurts");
});
