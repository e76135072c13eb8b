import { beforeEach, expect, it, vi } from "vitest";
import { ANSWER, keepDraft, NOTE, TALK_MESSAGE, UNWRITTEN } from "../memory/drafts.ts";
import { StorageModel } from "../memory/storage.ts";
import { type Sections, WindowStore } from "../memory/window-store.ts";
import { noteLeaving } from "../navigation/leave-page.ts";
import { fakeKiv } from "../testing.ts";
import { askBeforeClosing, unsavedWords } from "./unsaved-words.ts";

const state = { isStaff: true, page: "agenda" };
const KIV = fakeKiv({
  isAdminLoggedIn: () => state.isStaff,
  isKioskKiv: () => false,
  getCurrentPage: () => state.page,
  getCurrentRoute: () => "agenda/7001/summary",
  localStorage: new WindowStore(new StorageModel<Sections>({ id: "window", type: "sessionStorage" })),
});
vi.useFakeTimers();
askBeforeClosing(KIV);

beforeEach(() => {
  vi.advanceTimersByTime(60_000);
  Object.assign(state, { isStaff: true, page: "agenda" });
  KIV.localStorage.passOn("");
  KIV.localStorage.passOn("301");
  document.body.innerHTML = '<a href="mailto:anna@demo.example">Anna</a>';
});

const note = `${NOTE}7001-new`;
const end = (isAwaited: boolean) => {
  state.isStaff = false;
  KIV.localStorage.passOn("", isAwaited);
};

it.each<[situation: string, written: string | undefined, isAsked: boolean, then?: () => void]>([
  ["nothing is written", undefined, false],
  ["a note is not saved", note, true],
  ["an answer to a patient is not sent", `${UNWRITTEN}${ANSWER}12`, true],
  ["a patient has not sent a message to a doctor", `${UNWRITTEN}${TALK_MESSAGE}12`, true],
  ["another form is half filled", "relative-new", false],
  ["the app starts anew", note, false, noteLeaving],
  ["an email is begun", note, false, () => void document.querySelector("a")?.dispatchEvent(new Event("click"))],
  ["a provider takes a payment", note, false, () => Object.assign(state, { page: "payment" })],
  ["the doctor has signed out", note, false, () => end(false)],
  ["the clinic has ended the doctor's session", note, true, () => end(true)],
])(
  "the browser asks before the window closes only where somebody would lose their words: %s",
  (_, written, isAsked, then) => {
    if (written) keepDraft(KIV, written, { text: "Half a tablet" });
    then?.();
    KIV.vent.trigger("session:set");
    expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(!isAsked);
  },
);

it("leads from a note that cannot be saved any more to the one that was begun later", () => {
  keepDraft(KIV, note, { text: "Half a tablet" });
  expect(unsavedWords(KIV)?.route).toBe("agenda/7001/summary");
  keepDraft(KIV, `${NOTE}7002-new`, { text: "Twice a day" });
  expect(unsavedWords(KIV)?.route).toBe("agenda/7002/summary");
});
