/*
 * Checks when the browser would ask before the window closes, with one row for each situation.
 * startUnloadConfirmation is called once, so its listeners and the fake KIV are shared by all
 * rows, and `beforeEach` has to restore the page, session and link. Each row may save a draft,
 * changes something, and then sends a `beforeunload` event.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { markAppAsLeaving } from "../navigation/leave-page.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import { expireSession } from "../session/switch-user.ts";
import { type FreeTextInfo, saveDraft } from "../storage/drafts.ts";
import { startUnloadConfirmation } from "./unload-confirmation.ts";

const state = { page: "agenda" };
const { KIV, signIn } = fakeKivWithSession();
// Reads `state.page` at each call, so a row can change the page after the listeners are in place.
Object.assign(KIV, { getCurrentPage: () => state.page, getCurrentRoute: () => "agenda/7001/summary" });
vi.useFakeTimers();
startUnloadConfirmation(KIV);

beforeEach(() => {
  vi.advanceTimersByTime(60_000);
  state.page = "agenda";
  if (KIV.isLoggedIn()) KIV.resetSession();
  signIn({ is_admin: 4 });
  document.body.innerHTML = '<a href="mailto:anna@demo.example">Anna</a>';
});

const saveTestDraft = (kind: FreeTextInfo["kind"] | undefined) =>
  saveDraft(KIV, `${kind}-7001`, { text: "Half a tablet" }, undefined, kind && { kind, route: "agenda/7001/summary" });

it.each<[string, draftKind: FreeTextInfo["kind"] | "form" | undefined, shouldAsk: boolean, changeState?: () => void]>([
  ["does not ask for confirmation if there is no draft", undefined, false],
  ["asks for confirmation if a note is not saved", "note", true],
  ["asks for confirmation if an answer to a patient is not sent", "answer", true],
  ["asks for confirmation if a patient has not sent a message to a doctor", "message", true],
  ["does not ask for confirmation if only another form has a draft", "form", false],
  ["does not ask for confirmation if the app reloads itself", "note", false, markAppAsLeaving],
  [
    "does not ask for confirmation if an email link was clicked",
    "note",
    false,
    () => void document.querySelector("a")?.dispatchEvent(new Event("click")),
  ],
  [
    "does not ask for confirmation if the payment provider's page opens",
    "note",
    false,
    () => Object.assign(state, { page: "payment" }),
  ],
  ["does not ask for confirmation if the doctor has signed out", "note", false, () => KIV.resetSession()],
  ["asks for confirmation if the doctor's session has expired", "note", true, () => expireSession(KIV)],
  ["asks for confirmation if another doctor has signed in", "note", true, () => KIV.setSession("s2", { userid: 8 })],
])("before the window closes, the browser %s", (_, draftKind, shouldAsk, changeState) => {
  // "form" stands for a draft saved without a kind, so saveDraft gets no text info for it.
  if (draftKind) saveTestDraft(draftKind === "form" ? undefined : draftKind);
  changeState?.();
  // Saving a draft here fires no input event, so this makes the `beforeunload` listener be added
  // or removed for the current state. Adding it twice has no effect.
  KIV.vent.trigger("session:set");
  // dispatchEvent returns false once preventDefault was called, which works only on a cancelable
  // event. Asking therefore means false.
  expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(!shouldAsk);
});
