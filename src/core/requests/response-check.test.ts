/*
 * Checks what checkAjaxResponse does with a response: return it, or handle its exception and
 * throw. A fake Kiv is rebuilt before each test, and several of its methods append their name and
 * arguments to the shared `calls` array. checkResponse runs the check and returns that array with
 * the result or the error text, so the tests can compare the effects as well as their order. Tests
 * change the session, route, environment or device after the setup but before the check.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { View } from "../../framework/view.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { getReturnRoute, saveReturnRoute } from "../navigation/return-route.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createResponseCheckMembers, HandledException } from "./response-check.ts";

let KIV: Kiv;
let device: "apple" | "android" | "other";
/**
 * checkResponse returns this same array rather than a copy, and the setup empties it in place.
 */
const calls: unknown[][] = [];
const recordCall =
  (name: string) =>
  (...args: unknown[]) =>
    void calls.push([name, ...args]);

beforeEach(() => {
  calls.length = 0;
  device = "other";
  location.hash = "";
  KIV = fakeKiv({
    environment: "production",
    constants,
    config: { isAppleDevice: () => device === "apple", isAndroidDevice: () => device === "android" },
    TM: { updateVisibility: vi.fn(), unblockLoading: recordCall("unblock") },
    Common: { Views: { view_functions: { loadingAppDialog: (record: unknown) => record } } },
    mainRegion: { currentView: new View() },
    localStorage: createTestWindowStore(),
    getSessionid: () => "s1",
    // Asks KIV again at each call, so a test that replaces getSessionid also changes the login
    // state.
    isLoggedIn: () => KIV.getSessionid() !== undefined,
    isOneTimeUser: () => false,
    getCurrentPage: () => "reservations",
    getCurrentRoute: () => "reservations/print/5",
    resetSession: recordCall("resetSession"),
    getLoginData: () => undefined,
    changePage: recordCall("changePage"),
  });
  KIV.commands.setHandlers({ "KIV:alert": recordCall("alert"), "KIV:dialog:show": recordCall("dialog") });
  // Needs the finished KIV object, because the check keeps a reference to it. Methods that a test
  // replaces later on that object therefore take effect.
  Object.assign(KIV, createResponseCheckMembers(KIV));
});

/** Returns the calls that the check has made, and its result or error. */
function checkResponse(response: ResponseEnvelope) {
  try {
    return { returned: KIV.checkAjaxResponse(response), calls };
  } catch (error) {
    // Rethrows other errors, so that a failure inside a fake cannot pass as a handled exception.
    if (!(error instanceof HandledException)) throw error;
    return { thrown: error.response.data, calls };
  }
}

const unblockCalls = [["unblock", false]];
/**
 * The order matters: the session ends before the sign-in page opens.
 */
const signInCalls = [
  ["resetSession", { isExpired: true }],
  [
    "changePage",
    "login",
    null,
    { alert: { type: "info", msg: "Kiv Absolute Timeout Expired", translationKey: "Kiv Absolute Timeout Expired" } },
  ],
];
const createDangerAlertCalls = (fields: object) => [["alert", { type: "danger", ...fields }]];

it.each<[string, ResponseEnvelope, unknown[][]]>([
  [
    "an alert",
    { result: "EXCEPTION", exception: "VELQUIN_EMPTY_RESPONSE" },
    createDangerAlertCalls({ msg: undefined }),
  ],
  ["the sign-in page", { result: "EXCEPTION", exception: "VELQUIN_LOGIN_FIRST", msg: "Sign in" }, signInCalls],
  ["the sign-in page", { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" }, signInCalls],
  ["the sign-in page", { result: "ERROR", exception: "HTTP_METHOD_NOT_IMPLEMENTED" }, signInCalls],
  [
    "an alert",
    { result: "EXCEPTION", exception: "INTEGRATION_TIMEOUT", msg: "socket 4" },
    createDangerAlertCalls({ msg: "Kiv not allowed", showChangeSearch: true }),
  ],
  [
    "an alert",
    { result: "EXCEPTION", exception: "ANY_OTHER", msg: "Closed" },
    createDangerAlertCalls({ msg: "Closed" }),
  ],
])("shows %s for %o, and throws a HandledException", (_, response, expected) => {
  // The error keeps the original message even if the alert hides it: INTEGRATION_TIMEOUT alerts
  // "Kiv not allowed" but throws "INTEGRATION_TIMEOUT: socket 4". The unblock call comes last,
  // after the exception has been handled.
  expect(checkResponse(response)).toEqual({
    thrown: `${response.exception}: ${response.msg ?? ""}`,
    calls: [...expected, ...unblockCalls],
  });
});

it.each(["login/otp", "profile/expired", "profile/update_privacy"])(
  "keeps the return route if the session ends during the sign-in, on %s",
  (route) => {
    Object.assign(KIV, { getCurrentPage: () => route.split("/")[0], getCurrentRoute: () => route });
    // Saved before the check, so the test fails if the check replaces it with the sign-in step.
    saveReturnRoute(KIV, { page: "search", route: "" });
    checkResponse({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
    expect(getReturnRoute(KIV).page).toBe("search");
  },
);

it("opens the sign-in page without an alert if a visitor must sign in for a request", () => {
  // Sender and current session are now both null, so they match and the sign-in page still opens.
  // The first call is changePage, without a session reset before it.
  KIV.getSessionid = () => undefined;
  checkResponse({ result: "EXCEPTION", exception: "VELQUIN_LOGIN_FIRST" });
  const anchor = { page: "reservations", route: "reservations/print/5" };
  expect(calls[0]).toEqual(["changePage", "login", null, { anchor }]);
});

// VELQUIN_LOGIN_FIRST counts only with the result "EXCEPTION", unlike the lost-session codes,
// which are handled with "ERROR" too.
it.each<ResponseEnvelope>([
  { result: "OK", exception: "ANY_OTHER" },
  { result: "ERROR", exception: "VELQUIN_LOGIN_FIRST" },
  {},
])("returns %o unchanged", (response) => {
  expect(checkResponse(response)).toEqual({ returned: response, calls: [] });
});

it("shows developers the exception's code and message", () => {
  KIV.environment = "developement";
  vi.spyOn(console, "log").mockReturnValue();
  vi.spyOn(console, "trace").mockReturnValue();
  checkResponse({ result: "EXCEPTION", exception: "INTEGRATION_TIMEOUT", msg: "socket 4" });
  // Development changes just the text. The offer of another search depends on the exception code,
  // so it stays.
  expect(calls[0]).toEqual(["alert", { type: "danger", msg: "INTEGRATION_TIMEOUT: socket 4", showChangeSearch: true }]);
});

it("opens the maintenance page and throws no error", () => {
  // `toEqual` ignores the undefined `returned`. The empty `calls` shows that the check returns
  // before any alert or unblocking.
  expect(checkResponse({ result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED" })).toEqual({ calls: [] });
  expect([location.hash, KIV.isMaintenanceMode]).toEqual(["#maintenance", true]);
});

it.each([
  ["the clinic's own link on Apple devices", "apple", "app-1", "app-1"],
  ["the App Store on Apple devices if the clinic has no link", "apple", "", constants.APP_STORE_URL],
  ["the Play Store on Android devices", "android", "", constants.GOOGLE_PLAY_STORE_URL],
  ["an empty link on other devices", "other", "app-1", ""],
] as const)("offers the update of an old phone app with %s", (_, platform, appleAppLink, link) => {
  device = platform;
  // The response has no buttonMsg, so the button gets its default text, and no androidAppLink, so
  // Android falls back to the store URL.
  checkResponse({ result: "EXCEPTION", exception: "VELQUIN_MOBILE_APP_NOT_UPDATED", msg: "Too old", appleAppLink });
  expect(calls[0]).toEqual(["dialog", { link, msg: "Too old", btn_msg: "Mobile App Do Upgrade", external: true }]);
});
