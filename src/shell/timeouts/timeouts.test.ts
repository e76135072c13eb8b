import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { SessionRecord } from "../../core/envelope.ts";
import { keepDraft, readDraft, type Words } from "../../core/memory/drafts.ts";
import type { SharedValues } from "../../core/memory/remembered.ts";
import * as leaving from "../../core/navigation/leave-page.ts";
import { sessionKiv } from "../../core/session/session-testing.ts";
import { pause } from "../../utilities/pending.ts";
import { startSessionTimeouts } from "./index.ts";
import type { Warning } from "./warning.ts";

const shown = vi.hoisted(() => [] as unknown[]);
vi.mock("./warning.ts", () => ({
  showWarning: (_: unknown, warning: unknown) => {
    shown.push(warning);
    return () => shown.splice(shown.indexOf(warning), 1);
  },
}));
const warnings = shown as Warning[];

const START = 1_700_000_000;
const MINUTE = 60;
const operator = { is_admin: 4 } as const;
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const until = (seconds: number) => Date.now() / 1000 + seconds;

beforeEach(() => {
  vi.useFakeTimers({ now: START * 1000 });
  shown.length = 0;
});
afterEach(() => {
  vi.clearAllTimers();
  vi.useRealTimers();
});

interface Place {
  isInternalKiv?: boolean;
  isLanzaderaKiv?: boolean;
}

function watchedSession({ isInternalKiv = false, isLanzaderaKiv = false }: Place = {}) {
  const answers: NonNullable<Parameters<typeof sessionKiv>[0]>["answers"] = { logout: { result: "OK" } };
  const made = sessionKiv({ answers });
  const { KIV, changePage } = made;
  const told: string[] = [];
  const alerts: unknown[] = [];
  Object.assign(KIV.config, { isInternalKiv: () => isInternalKiv, isLanzaderaKiv: () => isLanzaderaKiv });
  KIV.embeddingPage = {
    ...KIV.embeddingPage,
    handleIdleExpiration: (expiry) => told.push(`idle ${expiry}`),
    handleLogout: (isIdle) => told.push(`logout ${isIdle}`),
  };
  KIV.commands.setHandlers({ "KIV:alert": (options) => void alerts.push(options?.type) });
  startSessionTimeouts(KIV);
  return {
    ...made,
    told,
    alerts,
    signIn: (session: SessionRecord, user = {}, id = "s1") => made.signIn({ ...user, session }, id),
    /** What the platform says when the session is extended. */
    extendTo(idle_expiration: number, absolute_expiration?: number) {
      answers["users/7/sessions"] = { result: "OK", return: { idle_expiration, absolute_expiration } };
    },
    arrivalAlert: () => changePage.mock.lastCall?.[2]?.alert,
  };
}

test.each<[string, object, SessionRecord, number]>([
  ["a patient before the idle limit", {}, { idle_expiration: START + 600 }, 600 - 30],
  ["a patient before the absolute limit", {}, { absolute_expiration: START + 3600 }, 3600 - 5 * MINUTE],
  ["an operator before the idle limit", operator, { idle_expiration: START + 1200 }, 5 * MINUTE],
  ["an operator before the absolute limit", operator, { absolute_expiration: START + 7200 }, 90 * MINUTE],
])("warns %s, and signs out at the limit", async (_case, user, session, warnsAfter) => {
  const { KIV, signIn, place, arrivalAlert } = watchedSession();
  signIn(session, user);
  const end = Number(session.idle_expiration ?? session.absolute_expiration);
  await pass(warnsAfter - 1);
  expect(warnings).toHaveLength(0);
  await pass(1);
  expect(warnings).toMatchObject([{ end: end * 1000 }]);
  await pass(end - until(1));
  expect(KIV.isLoggedIn()).toBe(true);
  await pass(1);
  expect([KIV.isLoggedIn(), place(), warnings.length]).toEqual([false, "login", 0]);
  expect(arrivalAlert()).toMatchObject({ type: "info" });
});

test("an extension moves the limit; a refused one leaves it", async () => {
  const { KIV, signIn, extendTo, alerts } = watchedSession();
  signIn({ idle_expiration: START + 600 });
  await pass(580);
  extendTo(START + 1180);
  warnings[0]?.onConfirm();
  await pass(21);
  expect([KIV.isLoggedIn(), warnings.length, alerts.join()]).toEqual([true, 0, "success"]);

  await pass(560);
  KIV.getLoggedUser().extendSession = () => Promise.reject({ result: "ERROR", msg: "No" });
  warnings[0]?.onConfirm();
  await pass(1);
  expect([warnings.length, alerts.join()]).toEqual([0, "success,danger"]);
  await pass(20);
  expect(KIV.isLoggedIn()).toBe(false);
});

test("once the absolute limit is acknowledged, the idle one extends itself without a dialog", async () => {
  const { KIV, signIn, extendTo } = watchedSession();
  signIn({ idle_expiration: START + 600, absolute_expiration: START + 800 });
  await pass(500);
  expect(warnings).toMatchObject([{ type: "DIALOG_TYPE_ABSOLUTE" }]);
  warnings[0]?.onConfirm();
  extendTo(START + 1200, START + 800);
  await pass(110);
  expect([KIV.isLoggedIn(), warnings.length]).toEqual([true, 0]);
  await pass(190);
  expect(KIV.isLoggedIn()).toBe(false);
});

test("an armed absolute limit stays until it is taken away", async () => {
  const { KIV, signIn } = watchedSession();
  signIn({ absolute_expiration: START + 600 });
  KIV.handleAbsoluteExpiration?.(START + 6000);
  await pass(301);
  expect(warnings).toHaveLength(1);
  KIV.handleAbsoluteExpiration?.("");
  KIV.handleAbsoluteExpiration?.(String(START + 6000));
  await pass(600);
  expect([KIV.isLoggedIn(), warnings.length]).toEqual([true, 0]);
});

describe("the next session has limits of its own", () => {
  const next = { idle_expiration: START + 2000, absolute_expiration: START + 2000 };

  test.each([
    ["after a sign-out", (KIV: ReturnType<typeof watchedSession>["KIV"]) => KIV.resetSession()],
    ["when it takes the former one's place", () => {}],
  ])("%s", async (_case, endFormer) => {
    const { KIV, signIn } = watchedSession();
    signIn({ idle_expiration: START + 900, absolute_expiration: START + 600 });
    await pass(400);
    warnings[0]?.onConfirm();
    endFormer(KIV);
    signIn(next, { userid: 8 }, "s2");
    await pass(1299);
    expect([KIV.getSessionid(), warnings.length]).toEqual(["s2", 0]);
    await pass(2);
    expect(warnings).toMatchObject([{ type: "DIALOG_TYPE_ABSOLUTE", end: (START + 2000) * 1000 }]);
  });

  test("also when the browser was closed in the middle of the former one", async () => {
    const { KIV, signIn } = watchedSession();
    const record = { sessionid: "old", idle_timer: (START + 90_000) * 1000, absolute_accepted: true };
    KIV.permanentLocalStorage.set("timeouts", JSON.stringify(record));
    signIn({ idle_expiration: START + 60 });
    await pass(31);
    expect(warnings).toHaveLength(1);
    await pass(30);
    expect(KIV.isLoggedIn()).toBe(false);
  });
});

describe("inside another page", () => {
  test("the launcher is asked to sign out", async () => {
    const { KIV, signIn, told } = watchedSession({ isLanzaderaKiv: true });
    signIn({ idle_expiration: START + 60, absolute_expiration: START + 90 });
    await pass(100);
    expect([told, KIV.isLoggedIn()]).toEqual([["logout true", "logout false"], true]);
  });

  test("the back office watches over its own users", async () => {
    const { KIV, signIn, told } = watchedSession({ isInternalKiv: true });
    signIn({ idle_expiration: START + 60, absolute_expiration: START + 90 }, operator);
    await pass(100);
    expect([told, KIV.isLoggedIn(), warnings.length]).toEqual([[`idle ${START + 60}`], true, 0]);
  });
});

test.each([
  ["never answers", () => new Promise<never>(() => {})],
  ["answers late", () => pause(20_000).then(() => ({ result: "OK" as const }))],
  ["refuses", async () => ({ result: "ERROR" as const, msg: "Not now" })],
])("signs out although the platform %s", async (_case, ajaxRest) => {
  // Such a box stops the page, so that the data of whoever has gone would stay in sight.
  const box = vi.spyOn(window, "alert").mockReturnValue();
  const { KIV, signIn, place, changePage } = watchedSession();
  KIV.ajaxRest = ajaxRest;
  signIn({ idle_expiration: START + 60 });
  await pass(71);
  expect([KIV.isLoggedIn(), place(), box.mock.calls]).toEqual([false, "login", []]);
  // Somebody may be signing in there by now.
  await pass(60);
  expect(changePage).toHaveBeenCalledOnce();
});

test.each<[string, Words | undefined, Partial<SharedValues>, boolean]>([
  ["signed out, a message waits", { kind: "message", route: "talk_doctor/issue/5" }, {}, true],
  ["signed out, nothing else waits", undefined, {}, false],
  [
    "let somebody else in, a note waits",
    { kind: "note", route: "agenda/5/summary" },
    { sessionid: "s2", userid: 8 },
    true,
  ],
  ["let somebody else in, nothing else waits", undefined, { sessionid: "s2", userid: 8 }, false],
])("where another window has %s", (_case, words, now, waits) => {
  vi.spyOn(leaving, "reloadPage").mockReturnValue();
  const { KIV, signIn } = watchedSession();
  signIn({});
  keepDraft(KIV, "draft", { text: "Eczema" }, undefined, words);
  const store = KIV.permanentLocalStorage;
  const oldValue = JSON.stringify(store.attributes);
  store.attributes = now;
  window.dispatchEvent(new StorageEvent("storage", { key: store.id, oldValue, newValue: JSON.stringify(now) }));
  expect([KIV.getLoggedUserId(), readDraft(KIV, "draft")]).toEqual([now.userid, {}]);
  signIn({}, {}, "s3");
  expect("text" in readDraft(KIV, "draft")).toBe(waits);
});

test.each<[string, { page: string; awaits?: string; isTyping?: boolean; store?: object }, boolean]>([
  ["that asks for the password goes on", { page: "login" }, true],
  ["in which somebody types theirs stays", { page: "login", isTyping: true }, false],
  ["that has asked somebody else for theirs goes on", { page: "login", awaits: "8" }, true],
  ["with another page stays with its visitor", { page: "contactus" }, false],
  ["with another page goes on with whoever has been awaited there", { page: "search", awaits: "7" }, true],
  ["stays until the sign-in code is given", { page: "login", store: { loginCodePending: true } }, false],
])("once somebody has signed in beside it, a window %s", (_case, { page, awaits, isTyping, store }, goesOn) => {
  const { KIV, signIn } = watchedSession();
  if (awaits) {
    signIn({}, { userid: awaits });
    KIV.resetSession({ isAwaited: true });
  }
  KIV.getCurrentPage = () => page;
  KIV.refreshKIV = vi.fn();
  if (isTyping) document.body.dispatchEvent(new Event("beforeinput", { bubbles: true }));
  const shared = KIV.permanentLocalStorage;
  shared.attributes = { sessionid: "s2", userid: 7, ...store };
  const newValue = JSON.stringify(shared.attributes);
  // The other window writes more than once.
  for (const oldValue of ["{}", newValue]) {
    window.dispatchEvent(new StorageEvent("storage", { key: shared.id, oldValue, newValue }));
  }
  expect(vi.mocked(KIV.refreshKIV).mock.calls.length > 0).toBe(goesOn);
});

test("whoever comes back to a window that somebody else has taken over reads whose it is", () => {
  vi.spyOn(leaving, "reloadPage").mockReturnValue();
  const { KIV, signIn } = watchedSession();
  signIn({}, operator);
  const store = KIV.permanentLocalStorage;
  const oldValue = JSON.stringify(store.attributes);
  store.attributes = { sessionid: "s2", userid: 8 };
  const newValue = JSON.stringify(store.attributes);
  window.dispatchEvent(new StorageEvent("storage", { key: store.id, oldValue, newValue }));
  expect(KIV.localStorage.get("alert")).toMatchObject({ phrase: "Somebody Else In Other Window" });
});

test.each<[string, Partial<SharedValues>, boolean]>([
  ["stays with whoever is still signed in", {}, false],
  ["begins anew for somebody else", { sessionid: "s2", userid: 8 }, true],
  ["begins anew after a sign-out", { sessionid: undefined }, true],
])("a page that the browser has kept for Back %s", (_case, now, beginsAnew) => {
  const reload = vi.spyOn(leaving, "reloadPage").mockClear().mockReturnValue();
  const listening = vi.spyOn(window, "addEventListener");
  const { KIV, signIn } = watchedSession();
  const comeBack = listening.mock.calls.find(([type]) => type === "pageshow")?.[1] as EventListener;
  listening.mockRestore();
  signIn({});
  keepDraft(KIV, "draft", { text: "Eczema" });
  KIV.permanentLocalStorage.set(now);
  const known = JSON.stringify({ ...sessionStorage });
  comeBack(new PageTransitionEvent("pageshow", { persisted: true }));
  expect([reload.mock.calls.length > 0, document.body.hidden]).toEqual([beginsAnew, beginsAnew]);
  // Another page of this window may have written there since.
  expect(JSON.stringify({ ...sessionStorage })).toBe(known);
  document.body.hidden = false;
});
