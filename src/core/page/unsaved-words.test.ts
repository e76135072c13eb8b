/*
 * Checks in which situations closing the window is held back because written words would be lost.
 * askBeforeClosing is called once for all rows, on one fake KIV, and `beforeEach` brings back the
 * page, a fresh session and the email link. A row first writes, then lets something happen, and
 * the closing is tried last.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { keepDraft, type Words } from "../memory/drafts.ts";
import { noteLeaving } from "../navigation/leave-page.ts";
import { endSession } from "../session/hand-over.ts";
import { sessionKiv } from "../session/session-testing.ts";
import { askBeforeClosing } from "./unsaved-words.ts";

const state = { page: "agenda" };
const { KIV, signIn } = sessionKiv();
Object.assign(KIV, { getCurrentPage: () => state.page, getCurrentRoute: () => "agenda/7001/summary" });
vi.useFakeTimers();
askBeforeClosing(KIV);

beforeEach(() => {
  // Timers from the row before that are due within a minute run here, before its session is reset.
  vi.advanceTimersByTime(60_000);
  state.page = "agenda";
  if (KIV.isLoggedIn()) KIV.resetSession();
  signIn({ is_admin: 4 });
  document.body.innerHTML = '<a href="mailto:anna@demo.example">Anna</a>';
});

/**
 * Without a kind the last argument is undefined, and the draft is kept under "undefined-7001".
 */
const write = (kind: Words["kind"] | undefined) =>
  keepDraft(KIV, `${kind}-7001`, { text: "Half a tablet" }, undefined, kind && { kind, route: "agenda/7001/summary" });

it.each<[situation: string, written: Words["kind"] | "form" | undefined, isAsked: boolean, then?: () => void]>([
  ["nothing is written", undefined, false],
  ["a note is not saved", "note", true],
  ["an answer to a patient is not sent", "answer", true],
  ["a patient has not sent a message to a doctor", "message", true],
  ["another form is half filled", "form", false],
  ["the app starts anew", "note", false, noteLeaving],
  ["an email is begun", "note", false, () => void document.querySelector("a")?.dispatchEvent(new Event("click"))],
  ["a provider takes a payment", "note", false, () => Object.assign(state, { page: "payment" })],
  ["the doctor has signed out", "note", false, () => KIV.resetSession()],
  ["the clinic has ended the doctor's session", "note", true, () => endSession(KIV)],
  ["a colleague has come instead", "note", true, () => KIV.setSession("s2", { userid: 8 })],
])(
  "the browser asks before the window closes only where somebody would lose their words: %s",
  (_, written, isAsked, then) => {
    if (written) write(written === "form" ? undefined : written);
    // Comes after the writing, so that a sign-out or another user meets words that are already
    // kept.
    then?.();
    KIV.vent.trigger("session:set");
    // A result of false means that a listener has cancelled the event, so a row with `isAsked`
    // true expects false.
    expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(!isAsked);
  },
);
