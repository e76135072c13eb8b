/*
 * Checks how a session begins, runs out and ends, by driving a fake KIV whose users, platform
 * responses and settings each test chooses. Time comes from fake timers: a test moves the clock
 * itself and then reads the sign-in state or the page that was opened. Tests also write straight
 * to the stores, to play another window, an earlier visit or another centre. Order matters,
 * because a sign-in finds what was stored before it and tells its limits only to handlers that are
 * set already.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { NO_RESPONSE_EXCEPTION } from "../requests/requests.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import type { SharedValues } from "../storage/stored-values.ts";
import { createTestWindowStore } from "../testing.ts";
import { fakeKivWithSession } from "./session-testing.ts";

const oneTimeUser = { onetime_user: 1 } as const;
const OK = { result: "OK" } as const;

// The fixed start gives the same times on every run. Timers count in milliseconds but the stored
// times are seconds, hence the divisions by 1000 below.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  vi.spyOn(window, "alert").mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test("a sign-in removes all values of the previous user", () => {
  const { KIV, signIn } = fakeKivWithSession();
  // This user has rights that the next one's record does not mention. If a sign-in merged the
  // records instead of replacing them, user 8 would still count as an admin with access to
  // sensitive data.
  signIn({ is_admin: 4, is_allowed_to_access_sensitive_data: 1, fname: "Olga" });
  signIn({ userid: 8, fname: "Ana" }, "s2");
  expect(KIV.getLoggedUserData()).toMatchObject({ id: 8, fname: "Ana", sessionid: "s2" });
  expect(KIV.isAdminLoggedIn()).toBe(false);
  expect(KIV.getLoggedUserDataField("is_allowed_to_access_sensitive_data")).toBeUndefined();
  expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s2");
  // Without a session id setSession goes on to resetSession, so this is a sign-out. The id has to
  // leave the permanent store too.
  KIV.setSession();
  expect(KIV.isLoggedIn()).toBe(false);
  expect(KIV.permanentLocalStorage.has("sessionid")).toBe(false);
});

describe("a one-time user", () => {
  test("keeps the remaining time in a new window, and is signed out when it is over", async () => {
    const { KIV, signIn, changePage } = fakeKivWithSession({ responses: { logout: OK } });
    signIn(oneTimeUser);
    // The start of the countdown is stored in seconds and lies 1000 s back. Of the full 1200 s
    // only 200 are left, so the user is still signed in after 199 s and signed out one second
    // later.
    KIV.permanentLocalStorage.set("OneTimeUserCountdownKillSession", Date.now() / 1000 - 1000);
    // A fresh window store beside the same permanent store is what a new window finds. If the
    // start of the countdown did not survive the second sign-in, opening a window would give the
    // user the full time again.
    KIV.localStorage = createTestWindowStore();
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(199_000);
    expect(KIV.isLoggedIn()).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(KIV.isLoggedIn()).toBe(false);
    expect(changePage.mock.lastCall).toMatchObject([
      "profile",
      "profile/ot_registration",
      { alert: { type: "warning" } },
    ]);
  });

  test("stays signed in while active in another window, and is warned once before each timeout", async () => {
    const { KIV, signIn } = fakeKivWithSession({ responses: { logout: OK } });
    const onWarning = vi.fn();
    KIV.on("one-visit:ending", onWarning);
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_190_000);
    // Written as another window would do it, after 1190 of the 1200 s. The end moves from 1200 s
    // to 2390 s, so the countdown must read the stored start again before it signs anybody out. At
    // 2389 s the user is still there and has seen one warning for each of the two ends.
    KIV.permanentLocalStorage.set("OneTimeUserCountdownKillSession", Date.now() / 1000);
    await vi.advanceTimersByTimeAsync(1_199_000);
    expect([KIV.isLoggedIn(), onWarning.mock.calls.length]).toEqual([true, 2]);
    await vi.advanceTimersByTimeAsync(1000);
    expect(KIV.isLoggedIn()).toBe(false);
  });

  // A refusal carries a message and an unreachable platform an exception. The end of the session
  // on the device must depend on neither.
  test.each([
    ["refuses", { logout: { result: "ERROR" as const, msg: "No" } }],
    ["cannot be reached", { logout: { result: "ERROR" as const, exception: NO_RESPONSE_EXCEPTION } }],
  ])("is signed out on expiry also when the platform %s", async (_case, responses) => {
    // With otupost the user ends on the search, where the other tests of the expiry expect the
    // registration.
    const { KIV, signIn, getOpenedPage } = fakeKivWithSession({ responses, querystring: { otupost: "1" } });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_200_000);
    expect(KIV.isLoggedIn()).toBe(false);
    expect(getOpenedPage()).toBe("search");
  });

  test("is signed out on expiry also when the platform never responds", async () => {
    const { KIV, signIn, getOpenedPage } = fakeKivWithSession();
    // This promise never settles, so a sign-out that simply awaited the platform would leave the
    // user signed in for ever.
    KIV.ajaxRest = () => new Promise(() => {});
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    // These are the 1200 s of the countdown and 15 s more, by which time the wait for the platform
    // must have been given up.
    await vi.advanceTimersByTimeAsync(1_215_000);
    expect([KIV.isLoggedIn(), getOpenedPage()]).toEqual([false, "profile profile/ot_registration"]);
  });

  test.each([
    ["the sign-in page", {}, "login"],
    ["the registration if all visitors are one-time users", { otufirst: "1" }, "profile profile/ot_registration"],
  ])("is signed out at a kiosk, which then shows %s", async (_case, query, expected) => {
    const { KIV, signIn, getOpenedPage } = fakeKivWithSession({
      responses: { logout: OK },
      querystring: { kiosk: "7", ...query },
    });
    signIn(oneTimeUser);
    KIV.killOneTimeSession();
    // Advancing by 0 ms leaves the clock where it is, but runs the timers that are due and lets
    // pending promises settle before the page is read.
    await vi.advanceTimersByTimeAsync(0);
    expect(getOpenedPage()).toBe(expected);
  });

  test("has the full time in a new session, also after the browser was closed during the previous one", async () => {
    const { KIV, signIn } = fakeKivWithSession({ responses: { logout: OK } });
    // Left over from session s0. A start of 1 is one second after the epoch, far more than 1200 s
    // ago, so the new countdown would be over at once if the sign-in took it over.
    KIV.permanentLocalStorage.set({ userid: 7, sessionid: "s0", OneTimeUserCountdownKillSession: 1 });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_199_000);
    expect(KIV.isLoggedIn()).toBe(true);
  });

  test("leaves no running timer when the session ends", async () => {
    const { KIV, signIn } = fakeKivWithSession({ responses: { logout: OK } });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(600_000);
    KIV.resetSession();
    signIn({ ...oneTimeUser, userid: 9 }, "s2");
    KIV.startCountdownKillSession();
    // The first countdown began 1700 s ago and the second 1100 s ago. A timer left from the first
    // would have fired at 1200 s and signed user 9 out, whereas the second countdown runs until
    // 1800 s.
    await vi.advanceTimersByTimeAsync(1_100_000);
    expect(KIV.getLoggedUserId()).toBe(9);
  });
});

test("passes the session's limits to handlers that are set later", () => {
  vi.useFakeTimers({ now: 450_000 });
  const { KIV, signIn } = fakeKivWithSession();
  const handleIdle = vi.fn();
  const handleAbsolute = vi.fn();
  // No handler is set yet, so notifySessionLimits must later pass on what KIV has kept from this
  // sign-in.
  signIn({ session: { idle_expiration: 500, idle_duration: 60, absolute_expiration: 900 } });
  KIV.handleIdleExpiration = handleIdle;
  KIV.handleAbsoluteExpiration = handleAbsolute;
  KIV.notifySessionLimits();
  expect(handleIdle.mock.lastCall).toEqual([500, 60, false]);
  expect(handleAbsolute.mock.lastCall?.[0]).toBe(900);
  KIV.resetSession();
  // The last calls held 500 and 900 before, so undefined proves that the reset has called both
  // handlers again to withdraw the limits.
  expect([handleIdle.mock.lastCall?.[0], handleAbsolute.mock.lastCall?.[0]]).toEqual([undefined, undefined]);
});

test.each([
  ["an hour ahead", 3600],
  ["an hour behind", -3600],
])("a session lasts its full time if the device's clock is %s", (_case, clockErrorS) => {
  const now = 1_700_000_000;
  vi.useFakeTimers({ now: (now + clockErrorS) * 1000 });
  const { KIV, signIn } = fakeKivWithSession();
  const [handleIdle, handleAbsolute] = [vi.fn(), vi.fn()];
  Object.assign(KIV, { handleIdleExpiration: handleIdle, handleAbsoluteExpiration: handleAbsolute });
  // The limits are in the platform's time, but the handlers need the device's. The idle limit
  // minus its duration is the platform's time at the sign-in, which reveals the clock error. With
  // a device an hour ahead, the idle limit becomes 1700000000 + 3600 + 1800 = 1700005400; left as
  // sent, it would already have passed. The duration may come as text.
  signIn({ session: { idle_expiration: now + 1800, idle_duration: "1800", absolute_expiration: now + 7200 } });
  expect(handleIdle.mock.lastCall?.[0]).toBe(now + clockErrorS + 1800);
  expect(handleAbsolute.mock.lastCall?.[0]).toBe(now + clockErrorS + 7200);
});

test("a session without an idle limit ends at its absolute limit, whatever the idle duration is", () => {
  const { KIV, signIn } = fakeKivWithSession();
  const handleAbsolute = vi.fn();
  KIV.handleAbsoluteExpiration = handleAbsolute;
  const end = Math.floor(Date.now() / 1000) + 3600;
  // Without an idle limit the 600 s cannot be set against an end, so they say nothing about the
  // platform's clock. The absolute limit must arrive unshifted, as 1700003600.
  signIn({ session: { idle_expiration: "", idle_duration: 600, absolute_expiration: end } });
  expect(handleAbsolute.mock.lastCall?.[0]).toBe(end);
});

// For patients any validation_required from 0 upwards switches the validation on. For staff two
// times are compared: a validation at 40 is older than the required 50 and must be repeated, one
// at 60 is not.
test.each([
  ["a patient if validation_required is 0", { validation_required: 0 }, { is_admin: 0 }, true],
  ["no patient if validation_required is not set", {}, { is_admin: 0 }, false],
  ["an operator whose code is too old", { backofficeUsersVcodeEnabled: 50 }, { is_admin: "4", validated: 40 }, true],
  ["no operator with a newer code", { backofficeUsersVcodeEnabled: 50 }, { is_admin: 4, validated: 60 }, false],
])("contacts are validated for %s", (_case, settings, user, expected) => {
  const { KIV, signIn } = fakeKivWithSession({ settings });
  signIn(user);
  expect(KIV.isValidationEnabled()).toBe(expected);
});

/**
 * In these routes %3D stands for = and %26 for &. The pattern for booking routes is tested against
 * the route as it is, so it accepts reservationid with either form.
 */
const SLOTS_ROUTE = "availabilities/query/activityid%3D7%26userid%3D42";
const RESCHEDULE_ROUTE = "availabilities/query/reservationid%3D7%26userid%3D42";
const PATIENT_DATA_ROUTE = "profile/admin/profile/42";

// Each row's user is added to is_admin 4, so an empty one is an operator, and the position
// "resource" makes a doctor. A page that meets no condition for a return gives way to the agenda
// for doctors and to the patients for operators. The two rows with PATIENT_DATA_ROUTE differ in
// the right to update patients, which decides whether the form opens again.
test.each([
  ["the summary of a booking", "availabilities", "summary", {}, "availabilities summary"],
  [
    "the slots for an appointment that was being rescheduled",
    "availabilities",
    RESCHEDULE_ROUTE,
    {},
    `availabilities ${RESCHEDULE_ROUTE}`,
  ],
  [
    "a deferred request",
    "availabilities",
    "availabilities/deferred/query/x",
    {},
    "availabilities availabilities/deferred/query/x",
  ],
  ["the slots for a caller", "availabilities", SLOTS_ROUTE, {}, `availabilities ${SLOTS_ROUTE}`],
  [
    "the patients instead of the search that was open before",
    "search",
    "search/activity/query/x",
    {},
    "patients query/&",
  ],
  ["a doctor's agenda", "agenda", "5/summary", { position: "resource" }, "agenda 5/summary"],
  ["a doctor's conversation with a patient", "talk_doctor", "issue/5", { position: "resource" }, "talk_doctor issue/5"],
  ["the patient whose page the session has ended on", "patients", "user/42", {}, "patients user/42"],
  [
    "the form with a patient's data",
    "profile",
    PATIENT_DATA_ROUTE,
    { is_allowed_to_update_patient: 1 as const },
    `profile ${PATIENT_DATA_ROUTE}`,
  ],
  [
    "the agenda instead of patient data that a colleague was editing",
    "profile",
    PATIENT_DATA_ROUTE,
    { position: "resource" },
    "agenda",
  ],
  ["the patients instead of their own profile", "profile", "profile/edit", {}, "patients query/&"],
  ["the agenda if the user is a doctor", "search", "", { position: "resource" }, "agenda"],
  ["the patients if the user is an operator", "search", "", {}, "patients query/&"],
])("after the sign-in a back-office user lands on %s", (_case, anchorPage, anchorPageRoute, user, expected) => {
  const { KIV, signIn, getOpenedPage } = fakeKivWithSession();
  signIn({ is_admin: 4, ...user });
  // Set after the sign-in, so that the landing page is chosen from these values whatever the
  // sign-in does to the store.
  KIV.localStorage.set({ anchorPage, anchorPageRoute });
  KIV.notUserLandingPageAfterLogin();
  expect(getOpenedPage()).toBe(expected);
});

test("a login code is pending at every centre with the same session, and can be entered at any of them", () => {
  const { KIV, signIn } = fakeKivWithSession();
  signIn({}, "s1");
  // KIV is not told of this store and has to find the record in the browser's storage by itself.
  // Its loginCodePending holds a time, which getLoginCodeSentAt returns; further down it is simply
  // true.
  const otherCentreStore = new StorageModel<SharedValues>({ id: "KIV.permanent.demo-padova", type: "localStorage" });
  otherCentreStore.set({ sessionid: "s1", loginCodePending: 1770000000 });
  expect([KIV.isLoginCodePending(), KIV.getLoginCodeSentAt()]).toEqual([true, 1770000000]);
  KIV.completeLoginCode();
  expect([KIV.isLoginCodePending(), otherCentreStore.has("loginCodePending")]).toEqual([false, false]);
  // The mark is there again, but under session s0 while the user has s1, so it must not count.
  otherCentreStore.set({ sessionid: "s0", loginCodePending: true });
  expect(KIV.isLoginCodePending()).toBe(false);
});

test.each([
  ["ignores the pending login code of another session", "s1", false],
  ["keeps the pending login code of the same session", "s2", true],
])("%s", (_, storedSessionid, isCodePending) => {
  const { KIV, signIn } = fakeKivWithSession();
  // Stored before the sign-in, which has to compare this session id with its own s2 before it
  // keeps or drops the mark.
  KIV.permanentLocalStorage.set({ sessionid: storedSessionid, loginCodePending: true });
  signIn({}, "s2");
  expect(KIV.isLoginCodePending()).toBe(isCodePending);
});
