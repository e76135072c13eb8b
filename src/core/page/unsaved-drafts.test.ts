import { beforeEach, expect, it, vi } from "vitest";
import { type FreeTextInfo, saveDraft } from "../memory/drafts.ts";
import { markAppAsLeaving } from "../navigation/leave-page.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import { expireSession } from "../session/switch-user.ts";
import { confirmBeforeClosing } from "./confirm-before-closing.ts";

const state = { page: "agenda" };
const { KIV, signIn } = fakeKivWithSession();
Object.assign(KIV, { getCurrentPage: () => state.page, getCurrentRoute: () => "agenda/7001/summary" });
vi.useFakeTimers();
confirmBeforeClosing(KIV);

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
  ["there is no draft", undefined, false],
  ["a note is not saved", "note", true],
  ["an answer to a patient is not sent", "answer", true],
  ["a patient has not sent a message to a doctor", "message", true],
  ["only another form has a draft", "form", false],
  ["the app reloads itself", "note", false, markAppAsLeaving],
  [
    "an email link was clicked",
    "note",
    false,
    () => void document.querySelector("a")?.dispatchEvent(new Event("click")),
  ],
  ["the payment provider's page opens", "note", false, () => Object.assign(state, { page: "payment" })],
  ["the doctor has signed out", "note", false, () => KIV.resetSession()],
  ["the doctor's session has expired", "note", true, () => expireSession(KIV)],
  ["another doctor has signed in", "note", true, () => KIV.setSession("s2", { userid: 8 })],
])(
  "the browser asks before closing only if a text would be lost: %s (draft: %s, asks: %s)",
  (_, draftKind, shouldAsk, changeState) => {
    if (draftKind) saveTestDraft(draftKind === "form" ? undefined : draftKind);
    changeState?.();
    KIV.vent.trigger("session:set");
    expect(window.dispatchEvent(new Event("beforeunload", { cancelable: true }))).toBe(!shouldAsk);
  },
);
