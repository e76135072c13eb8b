/*
 * Tests how long unsent drafts last, who finds them and which of them reach session storage.
 * `start` stands for a reload: it builds a new store from what session storage holds, so drafts in
 * memory come back only if `handDraftsOver` ran on the earlier application object.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { noteLeftPage } from "../page/left-page.ts";
import { sessionKiv } from "../session/session-testing.ts";
import {
  forgetDraft,
  forgetSentDraft,
  handDraftsOver,
  keepDraft,
  ownWords,
  readDraft,
  takeDraftsBack,
  UNWRITTEN,
  type Words,
} from "./drafts.ts";
import { StorageModel } from "./storage.ts";
import { type Sections, WindowStore } from "./window-store.ts";

const words = (kind: Words["kind"]): Words => ({ kind, route: "agenda/7001/summary" });
let opened: ReturnType<typeof sessionKiv>;

/** The window as it is after a new start. */
async function start(isKiosk: string | false = false): Promise<Kiv> {
  const record = new StorageModel<Sections>({ id: "window", type: "sessionStorage" });
  const localStorage = new WindowStore(await record.fetch());
  // Everything but the store and the kiosk answer is inherited from `opened.KIV`, so several
  // starts in one test share a session.
  const KIV = Object.assign(Object.create(opened.KIV), { isKioskKiv: () => isKiosk, localStorage });
  takeDraftsBack(KIV);
  return KIV;
}

beforeEach(() => {
  // A fake clock from the previous test would otherwise stay in place.
  vi.useRealTimers();
  opened = sessionKiv();
});

it("keeps a form for an hour, also through a reload, a message to a doctor or the clinic for a day, and what staff write over a weekend", async () => {
  vi.useFakeTimers({ now: 0 });
  keepDraft(await start(), "relative", { fname: "Leo" });
  vi.setSystemTime(3_599_000);
  const KIV = await start();
  expect([readDraft(KIV, "relative"), readDraft(KIV, "other")]).toEqual([{ fname: "Leo" }, {}]);
  const ofVisitor = `${UNWRITTEN}support`;
  keepDraft(KIV, ofVisitor, { textArea: "Please call me" }, undefined, words("message"));
  // Words without an owner get one hour whatever their kind: kept at second 3599, these end at
  // 7199.
  vi.setSystemTime(7_200_000);
  expect(readDraft(KIV, ofVisitor)).toEqual({});
  opened.signIn();
  KIV.localStorage.passOn("7");
  vi.setSystemTime(0);
  const kinds = ["message", "answer", "note"] as const;
  for (const kind of kinds) keepDraft(KIV, kind, { text: "Half a tablet" }, undefined, words(kind));
  const kept = () => kinds.map((kind) => "text" in readDraft(KIV, kind));
  vi.setSystemTime(3_600_000);
  expect(readDraft(KIV, "relative")).toEqual({});
  vi.setSystemTime(23 * 3_600_000);
  expect(kept()).toEqual([true, true, true]);
  // A message ends after 24 hours, but an answer and a note wait 96, so at hour 72 only those two
  // are left.
  vi.setSystemTime(72 * 3_600_000);
  expect(kept()).toEqual([false, true, true]);
  expect(ownWords(KIV).map(({ kind }) => kind)).toEqual(["answer", "note"]);
  vi.setSystemTime(97 * 3_600_000);
  expect([kept(), ownWords(KIV)]).toEqual([[false, false, false], []]);
});

it("keeps nothing of a form that was sent", async () => {
  const KIV = await start();
  keepDraft(KIV, "relative", { fname: "Leo" });
  forgetDraft(KIV, "relative");
  expect(readDraft(KIV, "relative")).toEqual({});
});

it.each([
  ["the message that has waited for them", "My bill", { text: "My bill" }],
  ["nothing", "", {}],
])("whoever sends the message that they began before the sign-in finds %s", async (_, waiting, left) => {
  vi.useFakeTimers({ now: 0 });
  opened.signIn();
  const KIV = await start();
  KIV.localStorage.passOn("7");
  const keep = (text: string) => keepDraft(KIV, "message", { text }, "7", words("message"));
  if (waiting) keep(waiting);
  // Stands for the draft begun before the sign-in. Its second 60 is later than the waiting draft's
  // 0, so the newest-first search finds it first.
  KIV.localStorage.set("drafts", { message: { at: 60, values: { text: "It hurts" } } });
  expect(readDraft(KIV, "message")).toEqual({ text: "It hurts" });
  vi.setSystemTime(120_000);
  // With an older draft waiting, this replaces the newer one in its own place, and sending it
  // uncovers "My bill". With none waiting, the draft moves to the owner's words, and sending it
  // leaves nothing.
  keep("It hurts a lot");
  forgetSentDraft(KIV, "message", { text: "It hurts a lot" });
  expect(readDraft(KIV, "message")).toEqual(left);
});

it("keeps the form that stands on a kiosk for the next start only, and writes it to no store before", async () => {
  const typed = { fname: "Ana" };
  const kiosk = await start("1");
  keepDraft(kiosk, "relative", { fname: "Leo" });
  // Marks the first draft's page as left, so the handover drops "relative" and passes on only
  // "registration".
  noteLeftPage();
  keepDraft(kiosk, "registration", typed);
  expect(readDraft(kiosk, "registration")).toEqual({});
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Ana");

  handDraftsOver(kiosk);
  const next = await start("1");
  // The order counts: a draft handed over carries no `isLeft`, so the first read finds it, but
  // that read keeps it again with one, and the next read returns nothing.
  expect([readDraft(next, "registration"), readDraft(next, "relative")]).toEqual([typed, {}]);
  expect(readDraft(next, "registration")).toEqual({});
  handDraftsOver(next);
  const last = await start("1");
  expect(readDraft(last, "registration")).toEqual(typed);
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Ana");

  // Works although `readDraft` would now return nothing, because the comparison with what was sent
  // ignores whether a draft is over.
  forgetSentDraft(last, "registration", typed);
  handDraftsOver(last);
  expect(readDraft(await start("1"), "registration")).toEqual({});
});

it("writes the words to a doctor to no store, save on the way to the next start", async () => {
  const name = `${UNWRITTEN}support`;
  const KIV = await start();
  keepDraft(KIV, name, { text: "It hurts" });
  expect(readDraft(KIV, name)).toEqual({ text: "It hurts" });
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("hurts");
  expect(readDraft(await start(), name)).toEqual({});

  handDraftsOver(KIV);
  const next = await start();
  expect(readDraft(next, name)).toEqual({ text: "It hurts" });
  // Taking the drafts back removes them from session storage and leaves them in memory only.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("hurts");
});
