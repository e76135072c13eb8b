/*
 * Runs the session timeouts on a fake clock, with a fake KIV and an array in place of the warning
 * dialogs. A typical test calls createSession, signs in with limits relative to the start time,
 * advances the clock and then checks the open warnings, the sign-in state and the recorded
 * messages. The later tests leave the clock alone and send storage or page events, as if another
 * window had changed the shared session.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import * as leavePageModule from "../../core/navigation/leave-page.ts";
import type { SessionTimeLimits } from "../../core/platform-data.ts";
import { fakeKivWithSession } from "../../core/session/session-testing.ts";
import { type FreeTextInfo, loadDraft, saveDraft } from "../../core/storage/drafts.ts";
import type { SharedValues } from "../../core/storage/stored-values.ts";
import { sleep } from "../../utilities/promises.ts";
import { startSessionTimeouts } from "./index.ts";
import type { Warning } from "./warning.ts";

/**
 * Vitest moves vi.mock above the imports, so the array that its factory uses must be created by
 * vi.hoisted, which runs early as well.
 */
const shownWarnings = vi.hoisted(() => [] as unknown[]);
vi.mock("./warning.ts", () => ({
  // Keeps the contract of the real function: the returned function takes the warning away again.
  // The length of the array is therefore the number of warnings that are open now, not of all that
  // were shown.
  showWarning: (_: unknown, warning: unknown) => {
    shownWarnings.push(warning);
    return () => shownWarnings.splice(shownWarnings.indexOf(warning), 1);
  },
}));
/**
 * A typed name for the same array, which is why the array may be emptied but never replaced.
 */
const warnings = shownWarnings as Warning[];

const START_TIMESTAMP = 1_700_000_000;
const MINUTE_S = 60;
const operator = { is_admin: 4 } as const;
/**
 * The async variant also lets promises settle between timers, so requests that a timer starts can
 * finish within the same step.
 */
const advanceSeconds = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
/**
 * Seconds, like the platform's limits, and relative to the fake clock at the moment of the call.
 */
const getTimestampIn = (seconds: number) => Date.now() / 1000 + seconds;

beforeEach(() => {
  // The clock starts exactly at START_TIMESTAMP, so a limit of START_TIMESTAMP + 600 is reached
  // after advancing 600 seconds, as long as the test signs in at once.
  vi.useFakeTimers({ now: START_TIMESTAMP * 1000 });
  shownWarnings.length = 0;
});
afterEach(() => {
  // Drops the checks that a session still has pending, so that they cannot run into the next test.
  vi.clearAllTimers();
  vi.useRealTimers();
});

interface ParentPage {
  isInternalKiv?: boolean;
  isLanzaderaKiv?: boolean;
}

function createSession({ isInternalKiv = false, isLanzaderaKiv = false }: ParentPage = {}) {
  // Kept in a variable because setExtension adds a response after the fake session has been
  // created.
  const responses: NonNullable<Parameters<typeof fakeKivWithSession>[0]>["responses"] = { logout: { result: "OK" } };
  const sessionKit = fakeKivWithSession({ responses });
  const { KIV, changePage } = sessionKit;
  const parentMessages: string[] = [];
  const alerts: unknown[] = [];
  // The kind of parent page has to be set before startSessionTimeouts is called below.
  Object.assign(KIV.config, { isInternalKiv: () => isInternalKiv, isLanzaderaKiv: () => isLanzaderaKiv });
  // Replaces just the two handlers that the tests observe. Each call becomes a short text, so the
  // order and the arguments can be compared in one array.
  KIV.parentPage = {
    ...KIV.parentPage,
    handleIdleExpiration: (expiry) => parentMessages.push(`idle ${expiry}`),
    handleLogout: (isIdle) => parentMessages.push(`logout ${isIdle}`),
  };
  // Records the type alone, such as "success" or "danger"; the wording of an alert is not tested.
  KIV.commands.setHandlers({ "KIV:alert": (options) => void alerts.push(options?.type) });
  startSessionTimeouts(KIV);
  return {
    ...sessionKit,
    parentMessages,
    alerts,
    // The limits are part of the user data, and a session in the user argument would be
    // overwritten. A test that signs in a second time passes another id, because the limits are
    // stored under the id of their session.
    signIn: (session: SessionTimeLimits, user = {}, id = "s1") => sessionKit.signIn({ ...user, session }, id),
    /** Sets the limits that the platform returns when the session is extended. */
    setExtension(idle_expiration: number, absolute_expiration?: number) {
      // The path contains user id 7, so this answers extensions for that user only. A later call
      // replaces the earlier answer.
      responses["users/7/sessions"] = { result: "OK", return: { idle_expiration, absolute_expiration } };
    },
    getPageChangeAlert: () => changePage.mock.lastCall?.[2]?.alert,
  };
}

// The last column is the delay from sign-in to the warning, in seconds. A patient with an idle
// limit of 600 is warned after 570, and an operator with 1200 after 300, which is 15 minutes
// before the end.
test.each<[string, object, SessionTimeLimits, number]>([
  ["a patient before the idle limit", {}, { idle_expiration: START_TIMESTAMP + 600 }, 600 - 30],
  ["a patient before the absolute limit", {}, { absolute_expiration: START_TIMESTAMP + 3600 }, 3600 - 5 * MINUTE_S],
  ["an operator before the idle limit", operator, { idle_expiration: START_TIMESTAMP + 1200 }, 5 * MINUTE_S],
  ["an operator before the absolute limit", operator, { absolute_expiration: START_TIMESTAMP + 7200 }, 90 * MINUTE_S],
])("warns %s, and signs out at the limit", async (_case, user, session, warningDelay) => {
  const { KIV, signIn, getOpenedPage, getPageChangeAlert } = createSession();
  signIn(session, user);
  // Each row sets one of the two limits, and this picks the one that is there.
  const end = Number(session.idle_expiration ?? session.absolute_expiration);
  // Looks one second before the warning is due and again when it is due, so a warning that comes
  // too early fails as well as one that comes too late.
  await advanceSeconds(warningDelay - 1);
  expect(warnings).toHaveLength(0);
  await advanceSeconds(1);
  // The platform's limit is in seconds, while a warning carries milliseconds.
  expect(warnings).toMatchObject([{ end: end * 1000 }]);
  // Advances to one second before the limit. In the first row 570 of 600 seconds have passed, so
  // this adds 29.
  await advanceSeconds(end - getTimestampIn(1));
  expect(KIV.isLoggedIn()).toBe(true);
  await advanceSeconds(1);
  // The zero shows that signing out also closes the warning that was still open.
  expect([KIV.isLoggedIn(), getOpenedPage(), warnings.length]).toEqual([false, "login", 0]);
  expect(getPageChangeAlert()).toMatchObject({ type: "info" });
});

test("without limits from the platform, an operator is warned half a minute before the end", async () => {
  const { KIV, signIn } = createSession();
  signIn({}, operator);
  // The default idle limit is 30 minutes: the warning is due after 1770 seconds, and the session
  // ends after 1800.
  await advanceSeconds(29.5 * MINUTE_S - 1);
  expect(warnings).toHaveLength(0);
  await advanceSeconds(1);
  expect(warnings).toMatchObject([{ reason: "DIALOG_TYPE_IDLE" }]);
  await advanceSeconds(30);
  expect(KIV.isLoggedIn()).toBe(false);
});

test("extending the session moves the limit, and a failed extension does not", async () => {
  const { KIV, signIn, setExtension, alerts } = createSession();
  signIn({ idle_expiration: START_TIMESTAMP + 600 });
  // The warning has been open since second 570, and the session would end at 600.
  await advanceSeconds(580);
  setExtension(START_TIMESTAMP + 1180);
  warnings[0]?.onConfirm();
  // Second 601: the old limit has passed, and the session goes on because the extension moved the
  // end to 1180.
  await advanceSeconds(21);
  expect([KIV.isLoggedIn(), warnings.length, alerts.join()]).toEqual([true, 0, "success"]);

  // Second 1161, where the warning for the new limit has been open since 1150.
  await advanceSeconds(560);
  // Replaces the method on the user object, so this extension fails without a request.
  KIV.getLoggedUser().extendSession = () => Promise.reject({ result: "ERROR", msg: "No" });
  warnings[0]?.onConfirm();
  await advanceSeconds(1);
  expect([warnings.length, alerts.join()]).toEqual([0, "success,danger"]);
  // Second 1182, just past the limit of 1180 that the failed extension left in place. The dialog
  // was closed before that, but the session still ends.
  await advanceSeconds(20);
  expect(KIV.isLoggedIn()).toBe(false);
});

test("after the user has confirmed the absolute limit, the idle limit is extended without a dialog", async () => {
  const { KIV, signIn, setExtension } = createSession();
  signIn({ idle_expiration: START_TIMESTAMP + 600, absolute_expiration: START_TIMESTAMP + 800 });
  // The absolute limit of 800 is announced 300 seconds ahead, at second 500. The idle warning
  // would not be due until 570.
  await advanceSeconds(500);
  expect(warnings).toMatchObject([{ reason: "DIALOG_TYPE_ABSOLUTE" }]);
  warnings[0]?.onConfirm();
  setExtension(START_TIMESTAMP + 1200, START_TIMESTAMP + 800);
  // Second 610, past the first idle limit of 600. The session has been extended to 1200, and
  // nobody was asked.
  await advanceSeconds(110);
  expect([KIV.isLoggedIn(), warnings.length]).toEqual([true, 0]);
  // Second 800: the absolute limit ends the session although the idle limit now lies at 1200.
  await advanceSeconds(190);
  expect(KIV.isLoggedIn()).toBe(false);
});

test("a new absolute limit is ignored until the previous one has been removed", async () => {
  const { KIV, signIn } = createSession();
  signIn({ absolute_expiration: START_TIMESTAMP + 600 });
  // If this value replaced the first one, the warning would move from second 300 to 5700, and the
  // check at 301 would find none.
  KIV.handleAbsoluteExpiration?.(START_TIMESTAMP + 6000);
  await advanceSeconds(301);
  expect(warnings).toHaveLength(1);
  KIV.handleAbsoluteExpiration?.("");
  // Counts because the call before it has removed the old limit. It passes text where the earlier
  // call passed a number, and both forms must work.
  KIV.handleAbsoluteExpiration?.(String(START_TIMESTAMP + 6000));
  await advanceSeconds(600);
  expect([KIV.isLoggedIn(), warnings.length]).toEqual([true, 0]);
});

describe("the next session has its own limits", () => {
  // Both limits lie at second 2000, so the first warning of the next session is the absolute one,
  // at 1700.
  const nextLimits = { idle_expiration: START_TIMESTAMP + 2000, absolute_expiration: START_TIMESTAMP + 2000 };

  test.each([
    ["after a sign-out", (KIV: ReturnType<typeof createSession>["KIV"]) => KIV.resetSession()],
    ["when it replaces the previous session", () => {}],
  ])("%s", async (_case, endPreviousSession) => {
    const { KIV, signIn } = createSession();
    signIn({ idle_expiration: START_TIMESTAMP + 900, absolute_expiration: START_TIMESTAMP + 600 });
    await advanceSeconds(400);
    // Accepts the absolute limit of the first session. If that carried over, the second session
    // would get no absolute warning.
    warnings[0]?.onConfirm();
    endPreviousSession(KIV);
    signIn(nextLimits, { userid: 8 }, "s2");
    // Second 1699, one second before the warning is due. The old limits of 600 and 900 have long
    // passed without ending the new session.
    await advanceSeconds(1299);
    expect([KIV.getSessionid(), warnings.length]).toEqual(["s2", 0]);
    await advanceSeconds(2);
    expect(warnings).toMatchObject([{ reason: "DIALOG_TYPE_ABSOLUTE", end: (START_TIMESTAMP + 2000) * 1000 }]);
  });

  test("after the browser was closed during the previous session", async () => {
    const { KIV, signIn } = createSession();
    // The record belongs to session "old" and must be ignored. Its idle limit lies 90,000 seconds
    // ahead, so if it were used, no warning would appear at second 30.
    const storedTimeouts = { sessionid: "old", idle_timer: (START_TIMESTAMP + 90_000) * 1000, absolute_accepted: true };
    KIV.permanentLocalStorage.set("timeouts", JSON.stringify(storedTimeouts));
    signIn({ idle_expiration: START_TIMESTAMP + 60 });
    await advanceSeconds(31);
    expect(warnings).toHaveLength(1);
    await advanceSeconds(30);
    expect(KIV.isLoggedIn()).toBe(false);
  });
});

describe("inside a parent page", () => {
  test("the launcher gets a message to sign out", async () => {
    const { KIV, signIn, parentMessages } = createSession({ isLanzaderaKiv: true });
    signIn({ idle_expiration: START_TIMESTAMP + 60, absolute_expiration: START_TIMESTAMP + 90 });
    await advanceSeconds(100);
    // The idle limit reports true and the absolute limit false. The window itself stays signed in,
    // because here it only sends the messages.
    expect([parentMessages, KIV.isLoggedIn()]).toEqual([["logout true", "logout false"], true]);
  });

  test("without limits from the platform, the launcher's session has no end, and input extends other windows' limit", async () => {
    const { KIV, signIn, parentMessages } = createSession({ isLanzaderaKiv: true });
    signIn({}, operator);
    await advanceSeconds(40 * MINUTE_S);
    // Any earlier activity is 40 minutes old, so the stored limit can only match if this key press
    // has written it.
    window.dispatchEvent(new Event("keydown"));
    expect(JSON.parse(KIV.permanentLocalStorage.get("timeouts") ?? "")).toMatchObject({
      idle_timer: Date.now() + 30 * MINUTE_S * 1000,
    });
    // Goes 10 minutes beyond the limit just stored, which must not end the session in this window.
    await advanceSeconds(40 * MINUTE_S);
    expect([parentMessages, warnings.length, KIV.isLoggedIn()]).toEqual([[], 0, true]);
  });

  test("the back office controls the sessions of its users", async () => {
    const { KIV, signIn, parentMessages } = createSession({ isInternalKiv: true });
    signIn({ idle_expiration: START_TIMESTAMP + 60, absolute_expiration: START_TIMESTAMP + 90 }, operator);
    await advanceSeconds(100);
    // The message repeats the idle limit in seconds, as the platform gave it. The absolute limit
    // at second 90 sends nothing, and the operator sees no warning.
    expect([parentMessages, KIV.isLoggedIn(), warnings.length]).toEqual([[`idle ${START_TIMESTAMP + 60}`], true, 0]);
  });
});

test.each([
  ["never responds", () => new Promise<never>(() => {})],
  ["responds late", () => sleep(20_000).then(() => ({ result: "OK" as const }))],
  ["rejects the request", async () => ({ result: "ERROR" as const, msg: "Not now" })],
])("signs out even if the platform %s", async (_case, ajaxRest) => {
  // The app must not call `window.alert`, because the page would stop and still show the previous user's data.
  const alertBox = vi.spyOn(window, "alert").mockReturnValue();
  const { KIV, signIn, getOpenedPage, changePage } = createSession();
  // Replaced before the sign-in, so the request at the limit already meets the failing platform.
  KIV.ajaxRest = ajaxRest;
  signIn({ idle_expiration: START_TIMESTAMP + 60 });
  // Eleven seconds after the limit. The late answer takes 20 seconds, so the sign-out cannot have
  // waited for it.
  await advanceSeconds(71);
  expect([KIV.isLoggedIn(), getOpenedPage(), alertBox.mock.calls]).toEqual([false, "login", []]);
  // The app must not open another page after that, because another user may be signing in by now.
  await advanceSeconds(60);
  expect(changePage).toHaveBeenCalledOnce();
});

// The columns are the kind of draft, what the other window leaves in the shared storage, and
// whether the first user finds the draft again.
test.each<[string, FreeTextInfo | undefined, Partial<SharedValues>, boolean]>([
  ["signed out, the draft of a message is kept", { kind: "message", route: "talk_doctor/issue/5" }, {}, true],
  ["signed out, other drafts are deleted", undefined, {}, false],
  [
    "signed in another user, the draft of a note is kept",
    { kind: "note", route: "agenda/5/summary" },
    { sessionid: "s2", userid: 8 },
    true,
  ],
  ["signed in another user, other drafts are deleted", undefined, { sessionid: "s2", userid: 8 }, false],
])("after another window has %s", (_case, draftInfo, otherWindowValues, isDraftKept) => {
  // Keeps the code from really reloading the test page.
  vi.spyOn(leavePageModule, "reloadPage").mockReturnValue();
  const { KIV, signIn } = createSession();
  signIn({});
  saveDraft(KIV, "draft", { text: "Eczema" }, undefined, draftInfo);
  const store = KIV.permanentLocalStorage;
  const oldValue = JSON.stringify(store.attributes);
  // Browsers send a storage event only to the other windows, so the test changes the values and
  // then dispatches the event itself.
  store.attributes = otherWindowValues;
  window.dispatchEvent(
    new StorageEvent("storage", { key: store.id, oldValue, newValue: JSON.stringify(otherWindowValues) }),
  );
  // The window has taken over the user of the other window, or none. The draft is hidden in either
  // case, even where it is kept.
  expect([KIV.getLoggedUserId(), loadDraft(KIV, "draft")]).toEqual([otherWindowValues.userid, {}]);
  // The first user returns with a new session, which shows whether the draft was kept or deleted.
  signIn({}, {}, "s3");
  expect("text" in loadDraft(KIV, "draft")).toBe(isDraftKept);
});

test.each<[string, { page: string; expiredUserid?: string; isTyping?: boolean; store?: object }, boolean]>([
  ["with the sign-in page is restarted", { page: "login" }, true],
  ["in which somebody is typing a password stays unchanged", { page: "login", isTyping: true }, false],
  [
    "with the sign-in page is restarted even if another user's session had expired there",
    { page: "login", expiredUserid: "8" },
    true,
  ],
  ["in which a visitor has opened the contact page stays unchanged", { page: "contactus" }, false],
  [
    "with the search page is restarted if the same user's session had expired there",
    { page: "search", expiredUserid: "7" },
    true,
  ],
  [
    "stays unchanged until the verification code has been entered",
    { page: "login", store: { loginCodePending: true } },
    false,
  ],
])("after a sign-in in another window, a window %s", (_case, { page, expiredUserid, isTyping, store }, isRestarted) => {
  const { KIV, signIn } = createSession();
  // Lets a session expire in this window first, so that the window has a previous user to compare
  // with the one who signs in elsewhere.
  if (expiredUserid) {
    signIn({}, { userid: expiredUserid });
    KIV.resetSession({ isExpired: true });
  }
  KIV.getCurrentPage = () => page;
  KIV.refreshKIV = vi.fn();
  // Stands for typing. It has to bubble, so that listeners further up the page receive it.
  if (isTyping) document.body.dispatchEvent(new Event("beforeinput", { bubbles: true }));
  const sharedStore = KIV.permanentLocalStorage;
  // The stored id is the number 7, while the expired session used the text "7"; both must count as
  // the same user.
  sharedStore.attributes = { sessionid: "s2", userid: 7, ...store };
  const newValue = JSON.stringify(sharedStore.attributes);
  // The other window writes to the storage several times, also without changing the session.
  for (const oldValue of ["{}", newValue]) {
    // The first event brings the new session, and the second has equal old and new values.
    window.dispatchEvent(new StorageEvent("storage", { key: sharedStore.id, oldValue, newValue }));
  }
  // Checks whether a restart was requested, not how often, since two events were sent.
  expect(vi.mocked(KIV.refreshKIV).mock.calls.length > 0).toBe(isRestarted);
});

test("a window shows a message after another user has signed in in another window", () => {
  vi.spyOn(leavePageModule, "reloadPage").mockReturnValue();
  const { KIV, signIn } = createSession();
  signIn({}, operator);
  const store = KIV.permanentLocalStorage;
  const oldValue = JSON.stringify(store.attributes);
  store.attributes = { sessionid: "s2", userid: 8 };
  const newValue = JSON.stringify(store.attributes);
  window.dispatchEvent(new StorageEvent("storage", { key: store.id, oldValue, newValue }));
  // The alert is looked up in the store, because the window is about to reload and could not keep
  // a message on the screen.
  expect(KIV.localStorage.get("alert")).toMatchObject({ translationKey: "Somebody Else In Other Window" });
});

test.each<[string, Partial<SharedValues>, boolean]>([
  ["stays unchanged for the same user", {}, false],
  ["is reloaded for another user", { sessionid: "s2", userid: 8 }, true],
  ["is reloaded after a sign-out", { sessionid: undefined }, true],
])("a page that the browser restores from its cache %s", (_case, otherWindowValues, isReloaded) => {
  // Earlier tests spy on the same function, so their calls are cleared before this test counts its
  // own.
  const reload = vi.spyOn(leavePageModule, "reloadPage").mockClear().mockReturnValue();
  // Has to be in place before createSession, which registers the listener. Calling that listener
  // directly avoids waking those that earlier tests left on the window.
  const addListener = vi.spyOn(window, "addEventListener");
  const { KIV, signIn } = createSession();
  const handlePageShow = addListener.mock.calls.find(([type]) => type === "pageshow")?.[1] as EventListener;
  addListener.mockRestore();
  signIn({});
  saveDraft(KIV, "draft", { text: "Eczema" });
  KIV.permanentLocalStorage.set(otherWindowValues);
  // Taken after the draft has been saved and just before the page is restored, so any difference
  // comes from the handler.
  const storedBefore = JSON.stringify({ ...sessionStorage });
  handlePageShow(new PageTransitionEvent("pageshow", { persisted: true }));
  // Where the page is reloaded it is also hidden, so the previous user's data is not visible in
  // the meantime.
  expect([reload.mock.calls.length > 0, document.body.hidden]).toEqual([isReloaded, isReloaded]);
  // The page must not overwrite the storage, because another page may have changed it.
  expect(JSON.stringify({ ...sessionStorage })).toBe(storedBefore);
  // The tests share one document, so a hidden body would carry over into the next row.
  document.body.hidden = false;
});
