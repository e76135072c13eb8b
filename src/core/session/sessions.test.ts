import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { SharedValues } from "../memory/remembered.ts";
import { StorageModel } from "../memory/storage.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { windowStore } from "../testing.ts";
import { sessionKiv } from "./session-testing.ts";

const oneTimeUser = { onetime_user: 1 } as const;
const OK = { result: "OK" } as const;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  vi.spyOn(window, "alert").mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test("nothing of the person before stays with the next one", () => {
  const { KIV, signIn } = sessionKiv();
  signIn({ is_admin: 4, is_allowed_to_access_sensitive_data: 1, fname: "Olga" });
  signIn({ userid: 8, fname: "Ana" }, "s2");
  expect(KIV.getLoggedUserData()).toMatchObject({ id: 8, fname: "Ana", sessionid: "s2" });
  expect(KIV.isAdminLoggedIn()).toBe(false);
  expect(KIV.getLoggedUserDataField("is_allowed_to_access_sensitive_data")).toBeUndefined();
  expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s2");
  KIV.setSession();
  expect(KIV.isLoggedIn()).toBe(false);
  expect(KIV.permanentLocalStorage.has("sessionid")).toBe(false);
});

describe("a one-time user", () => {
  test("goes on counting in a new window, and is signed out when the time is over", async () => {
    const { KIV, signIn, changePage } = sessionKiv({ answers: { logout: OK } });
    signIn(oneTimeUser);
    KIV.permanentLocalStorage.set("OneTimeUserCountdownKillSession", Date.now() / 1000 - 1000);
    KIV.localStorage = windowStore();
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

  test("stays for as long as they go on in another window, and hears once each time that it is nearly over", async () => {
    const { KIV, signIn } = sessionKiv({ answers: { logout: OK } });
    const warned = vi.fn();
    KIV.on("one-visit:ending", warned);
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_190_000);
    KIV.permanentLocalStorage.set("OneTimeUserCountdownKillSession", Date.now() / 1000);
    await vi.advanceTimersByTimeAsync(1_199_000);
    expect([KIV.isLoggedIn(), warned.mock.calls.length]).toEqual([true, 2]);
    await vi.advanceTimersByTimeAsync(1000);
    expect(KIV.isLoggedIn()).toBe(false);
  });

  test.each([
    ["refuses", { logout: { result: "ERROR" as const, msg: "No" } }],
    ["cannot be reached", { logout: { result: "ERROR" as const, exception: NO_ANSWER } }],
  ])("is signed out on expiry also when the platform %s", async (_case, answers) => {
    const { KIV, signIn, place } = sessionKiv({ answers, querystring: { otupost: "1" } });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_200_000);
    expect(KIV.isLoggedIn()).toBe(false);
    expect(place()).toBe("search");
  });

  test("is signed out on expiry also when the platform never answers", async () => {
    const { KIV, signIn, place } = sessionKiv();
    KIV.ajaxRest = () => new Promise(() => {});
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_215_000);
    expect([KIV.isLoggedIn(), place()]).toEqual([false, "profile profile/ot_registration"]);
  });

  test.each([
    ["may have an account", {}, "login"],
    ["comes for one visit, too", { otufirst: "1" }, "profile profile/ot_registration"],
  ])("gives way at a kiosk to the next one, who %s", async (_case, query, next) => {
    const { KIV, signIn, place } = sessionKiv({ answers: { logout: OK }, querystring: { kiosk: "7", ...query } });
    signIn(oneTimeUser);
    KIV.killOneTimeSession();
    await vi.advanceTimersByTimeAsync(0);
    expect(place()).toBe(next);
  });

  test("has the whole time again with another session, also where the browser was closed in the middle of one", async () => {
    const { KIV, signIn } = sessionKiv({ answers: { logout: OK } });
    KIV.permanentLocalStorage.set({ userid: 7, sessionid: "s0", OneTimeUserCountdownKillSession: 1 });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_199_000);
    expect(KIV.isLoggedIn()).toBe(true);
  });

  test("takes the clock along when the session ends", async () => {
    const { KIV, signIn } = sessionKiv({ answers: { logout: OK } });
    signIn(oneTimeUser);
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(600_000);
    KIV.resetSession();
    signIn({ ...oneTimeUser, userid: 9 }, "s2");
    KIV.startCountdownKillSession();
    await vi.advanceTimersByTimeAsync(1_100_000);
    expect(KIV.getLoggedUserId()).toBe(9);
  });
});

test("the limits of a session reach whoever watches them, also one who comes later", () => {
  vi.useFakeTimers({ now: 450_000 });
  const { KIV, signIn } = sessionKiv();
  const idle = vi.fn();
  const absolute = vi.fn();
  signIn({ session: { idle_expiration: 500, idle_duration: 60, absolute_expiration: 900 } });
  KIV.handleIdleExpiration = idle;
  KIV.handleAbsoluteExpiration = absolute;
  KIV.tellSessionLimits();
  expect(idle.mock.lastCall).toEqual([500, 60]);
  expect(absolute.mock.lastCall?.[0]).toBe(900);
  KIV.resetSession();
  expect([idle.mock.lastCall?.[0], absolute.mock.lastCall?.[0]]).toEqual([undefined, undefined]);
});

test.each([
  ["an hour ahead", 3600],
  ["an hour behind", -3600],
])("a session lasts its time on a device whose clock is %s", (_case, wrongBy) => {
  const now = 1_700_000_000;
  vi.useFakeTimers({ now: (now + wrongBy) * 1000 });
  const { KIV, signIn } = sessionKiv();
  const [idle, absolute] = [vi.fn(), vi.fn()];
  Object.assign(KIV, { handleIdleExpiration: idle, handleAbsoluteExpiration: absolute });
  signIn({ session: { idle_expiration: now + 1800, idle_duration: "1800", absolute_expiration: now + 7200 } });
  expect(idle.mock.lastCall?.[0]).toBe(now + wrongBy + 1800);
  expect(absolute.mock.lastCall?.[0]).toBe(now + wrongBy + 7200);
});

test("a session without an idle limit ends when the platform says, whatever duration stands beside it", () => {
  const { KIV, signIn } = sessionKiv();
  const absolute = vi.fn();
  KIV.handleAbsoluteExpiration = absolute;
  const end = Math.floor(Date.now() / 1000) + 3600;
  signIn({ session: { idle_expiration: "", idle_duration: 600, absolute_expiration: end } });
  expect(absolute.mock.lastCall?.[0]).toBe(end);
});

test.each([
  ["a patient, by 0", { validation_required: 0 }, { is_admin: 0 }, true],
  ["no patient without the setting", {}, { is_admin: 0 }, false],
  ["an operator whose code is too old", { backofficeUsersVcodeEnabled: 50 }, { is_admin: "4", validated: 40 }, true],
  ["no operator with a newer code", { backofficeUsersVcodeEnabled: 50 }, { is_admin: 4, validated: 60 }, false],
])("contacts are validated for %s", (_case, settings, user, expected) => {
  const { KIV, signIn } = sessionKiv({ settings });
  signIn(user);
  expect(KIV.isValidationEnabled()).toBe(expected);
});

const TIMES = "availabilities/query/activityid%3D7%26userid%3D42";
const MOVING = "availabilities/query/reservationid%3D7%26userid%3D42";
const DATA = "profile/admin/profile/42";

test.each([
  ["the summary of a booking", "availabilities", "summary", {}, "availabilities summary"],
  ["the times for an appointment that was being moved", "availabilities", MOVING, {}, `availabilities ${MOVING}`],
  [
    "a request to the clinic",
    "availabilities",
    "availabilities/deferred/query/x",
    {},
    "availabilities availabilities/deferred/query/x",
  ],
  ["the free times for a caller", "availabilities", TIMES, {}, `availabilities ${TIMES}`],
  ["no search with which the app has begun", "search", "search/activity/query/x", {}, "patients query/&"],
  ["a doctor's agenda", "agenda", "5/summary", { position: "resource" }, "agenda 5/summary"],
  ["a doctor's conversation with a patient", "talk_doctor", "issue/5", { position: "resource" }, "talk_doctor issue/5"],
  ["the patient whose page the session has ended on", "patients", "user/42", {}, "patients user/42"],
  [
    "the patient's data being entered",
    "profile",
    DATA,
    { is_allowed_to_update_patient: 1 as const },
    `profile ${DATA}`,
  ],
  ["no data that a colleague was entering", "profile", DATA, { position: "resource" }, "agenda"],
  ["no page of their own profile", "profile", "profile/edit", {}, "patients query/&"],
  ["a doctor", "search", "", { position: "resource" }, "agenda"],
  ["an operator", "search", "", {}, "patients query/&"],
])("a back-office user lands on %s", (_case, anchorPage, anchorPageRoute, user, expected) => {
  const { KIV, signIn, place } = sessionKiv();
  signIn({ is_admin: 4, ...user });
  KIV.localStorage.set({ anchorPage, anchorPageRoute });
  KIV.notUserLandingPageAfterLogin();
  expect(place()).toBe(expected);
});

test("a sign-in code is owed at every centre that shares the session, and given at any of them", () => {
  const { KIV, signIn } = sessionKiv();
  signIn({}, "s1");
  const other = new StorageModel<SharedValues>({ id: "KIV.permanent.demo-padova", type: "localStorage" });
  other.set({ sessionid: "s1", loginCodePending: 1770000000 });
  expect([KIV.isLoginCodePending(), KIV.loginCodeSentAt()]).toEqual([true, 1770000000]);
  KIV.acceptLoginCode();
  expect([KIV.isLoginCodePending(), other.has("loginCodePending")]).toEqual([false, false]);
  other.set({ sessionid: "s0", loginCodePending: true });
  expect(KIV.isLoginCodePending()).toBe(false);
});

test.each([
  ["nobody asks for the code of a session that has ended at another centre", "s1", false],
  ["whoever owes the code of this session goes on owing it", "s2", true],
])("%s", (_, known, isOwed) => {
  const { KIV, signIn } = sessionKiv();
  KIV.permanentLocalStorage.set({ sessionid: known, loginCodePending: true });
  signIn({}, "s2");
  expect(KIV.isLoginCodePending()).toBe(isOwed);
});
