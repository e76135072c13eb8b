/*
 * Checks what becomes of an answer from the platform: given back, shown to the user, or turned
 * into a sign-in, an update offer or maintenance. A fake app records its calls in `steps`, in
 * order, and `check` returns them with the answer or the error text. Tests change the session,
 * device or environment after the setup and before the check, which reads them only when it runs.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { View } from "../../screen/view.ts";
import { constants } from "../constants.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { setWayBack, wayBack } from "../navigation/way-back.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { answerCheckMembers, HandledException } from "./answer-check.ts";

let KIV: Kiv;
let device: "apple" | "android" | "other";
const steps: unknown[][] = [];
const step =
  (name: string) =>
  (...args: unknown[]) =>
    void steps.push([name, ...args]);

beforeEach(() => {
  // Emptied in place, because the recording functions and `check` share this one array.
  steps.length = 0;
  device = "other";
  location.hash = "";
  KIV = fakeKiv({
    environment: "production",
    constants,
    config: { isAppleDevice: () => device === "apple", isAndroidDevice: () => device === "android" },
    TM: { updateVisibility: vi.fn(), unblockLoading: step("unblock") },
    Common: { Views: { view_functions: { loadingAppDialog: (record: unknown) => record } } },
    mainRegion: { currentView: new View() },
    localStorage: windowStore(),
    getSessionid: () => "s1",
    // Asks through `KIV`, so a test that replaces `getSessionid` also changes whether somebody is
    // signed in.
    isLoggedIn: () => KIV.getSessionid() !== undefined,
    isOneTimeUser: () => false,
    getCurrentPage: () => "reservations",
    getCurrentRoute: () => "reservations/print/5",
    resetSession: step("resetSession"),
    getLoginData: () => undefined,
    changePage: step("changePage"),
  });
  KIV.commands.setHandlers({ "KIV:alert": step("alert"), "KIV:dialog:show": step("dialog") });
  Object.assign(KIV, answerCheckMembers(KIV));
});

/** What the check did about the answer, and the error that it raised. */
function check(answer: ResponseEnvelope) {
  try {
    return { given: KIV.checkAjaxResponse(answer), steps };
  } catch (error) {
    // Any other error is a failure of the code under test and must not pass for a handled
    // exception.
    if (!(error instanceof HandledException)) throw error;
    return { raised: error.response.data, steps };
  }
}

/**
 * The masks are cleared just before the error is raised, so this step follows whatever the
 * exception itself caused.
 */
const masksCleared = [["unblock", false]];
/**
 * With session "s1" the person counts as signed in: the session is reset before the page changes,
 * and an alert tells why.
 */
const signIn = [
  ["resetSession", { isAwaited: true }],
  [
    "changePage",
    "login",
    null,
    { alert: { type: "info", msg: "Kiv Absolute Timeout Expired", phrase: "Kiv Absolute Timeout Expired" } },
  ],
];
const danger = (fields: object) => [["alert", { type: "danger", ...fields }]];

// Two cases have the result "ERROR" and still lead to the sign-in, since a lost session is known
// by its code alone. For INTEGRATION_TIMEOUT the user reads a general phrase, while the raised
// text keeps "socket 4".
it.each<[ResponseEnvelope, unknown[][]]>([
  [{ result: "EXCEPTION", exception: "VELQUIN_EMPTY_RESPONSE" }, danger({ msg: undefined })],
  [{ result: "EXCEPTION", exception: "VELQUIN_LOGIN_FIRST", msg: "Sign in" }, signIn],
  [{ result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" }, signIn],
  [{ result: "ERROR", exception: "HTTP_METHOD_NOT_IMPLEMENTED" }, signIn],
  [
    { result: "EXCEPTION", exception: "INTEGRATION_TIMEOUT", msg: "socket 4" },
    danger({ msg: "Kiv not allowed", showChangeSearch: true }),
  ],
  [{ result: "EXCEPTION", exception: "ANY_OTHER", msg: "Closed" }, danger({ msg: "Closed" })],
])("acts on %o and ends its handling", (answer, expected) => {
  expect(check(answer)).toEqual({
    raised: `${answer.exception}: ${answer.msg ?? ""}`,
    steps: [...expected, ...masksCleared],
  });
});

it.each([
  ["login", "login/otp"],
  ["profile", "profile/expired"],
  ["profile", "profile/update_privacy"],
])("keeps the way back when the session ends on a step of the sign-in: %s %s", (page, route) => {
  Object.assign(KIV, { getCurrentPage: () => page, getCurrentRoute: () => route });
  // Set before the check, so that the last line can show it outlived the end of the session.
  setWayBack(KIV, { page: "search", route: "" });
  check({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
  expect(wayBack(KIV).page).toBe("search");
});

it("has nothing to tell a visitor whom the sign-in page tells why it is needed", () => {
  KIV.getSessionid = () => undefined;
  check({ result: "EXCEPTION", exception: "VELQUIN_LOGIN_FIRST" });
  // The page that was left goes along as the anchor. `toEqual` passes over the `alert` key, which
  // is undefined for a visitor.
  const anchor = { page: "reservations", route: "reservations/print/5" };
  expect(steps[0]).toEqual(["changePage", "login", null, { anchor }]);
});

// VELQUIN_LOGIN_FIRST counts only with the result "EXCEPTION", unlike the codes of a lost session.
// No mask is cleared for these answers either.
it.each<ResponseEnvelope>([
  { result: "OK", exception: "ANY_OTHER" },
  { result: "ERROR", exception: "VELQUIN_LOGIN_FIRST" },
  {},
])("gives %o back untouched", (answer) => {
  expect(check(answer)).toEqual({ given: answer, steps: [] });
});

it("shows developers the code and the message", () => {
  KIV.environment = "developement";
  vi.spyOn(console, "log").mockReturnValue();
  vi.spyOn(console, "trace").mockReturnValue();
  check({ result: "EXCEPTION", exception: "INTEGRATION_TIMEOUT", msg: "socket 4" });
  // Only the message differs for developers; the offer of another search depends on the code
  // alone.
  expect(steps[0]).toEqual(["alert", { type: "danger", msg: "INTEGRATION_TIMEOUT: socket 4", showChangeSearch: true }]);
});

// The check returns before the masks are cleared, hence no steps and an undefined answer.
it("switches to the maintenance page without an error", () => {
  expect(check({ result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED" })).toEqual({ steps: [] });
  expect([location.hash, KIV.isMaintenanceMode]).toEqual(["#maintenance", true]);
});

// An empty link falls back to the store's address. On other devices the link stays empty, even
// though the answer brings "app-1".
it.each([
  ["apple", "app-1", "app-1"],
  ["apple", "", constants.APP_STORE_URL],
  ["android", "", constants.GOOGLE_PLAY_STORE_URL],
  ["other", "app-1", ""],
] as const)("offers the update on %s devices (link %j)", (platform, appleAppLink, link) => {
  device = platform;
  check({ result: "EXCEPTION", exception: "VELQUIN_MOBILE_APP_NOT_UPDATED", msg: "Too old", appleAppLink });
  expect(steps[0]).toEqual(["dialog", { link, msg: "Too old", btn_msg: "Mobile App Do Upgrade", external: true }]);
});
