/*
 * Checks the sign-in pages from the outside: who may open them, where others are led, how the
 * provider redirect posts its form, and which parameters routes and events deliver. The guard and
 * the redirect are called directly on a fake KIV whose members are replaced per test. The last
 * test goes through register and the real router instead, with a fake executeAction that records
 * parameters. The address, the history state and the document are shared between tests, so the
 * tests reset what they depend on.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { appRouter } from "../../framework/index.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { register } from "./index.ts";
import { signInPageGuard } from "./sign-in-page-guard.ts";
import { handleSSOPostRedirection } from "./single-sign-on/provider-redirect.ts";

beforeEach(() => {
  document.body.innerHTML = "";
});

// A row holds the end of the test name, the situation, the guard's expected result and the
// expected arguments of changePage, where undefined stands for no page change. The landing page is
// a hash, so that going there stays in the test document and can be read back.
test.each([
  ["open for a visitor", { route: "login" }, true, undefined],
  ["redirect a signed-in user to the profile", { route: "login", isLoggedIn: true }, false, ["profile"]],
  [
    "redirect a signed-in user with a deferred request to this request",
    { route: "login/deferred", isLoggedIn: true },
    false,
    ["availabilities", "deferred"],
  ],
  [
    "open for a user who must still enter a code",
    { route: "login/otp", isLoggedIn: true, landingPage: "#own" },
    true,
    undefined,
  ],
  [
    "redirect a visitor to the clinic's own sign-in page",
    { route: "login/forgot", landingPage: "#own" },
    false,
    undefined,
  ],
])(
  "the sign-in pages %s",
  (_who, { route, isLoggedIn = false, landingPage }: GuardCase, isAllowed, expectedPageChange) => {
    // The address outlives a row, so a hash set by an earlier one would distort the check at the
    // end.
    window.location.hash = "";
    const changePage = vi.fn();
    const { KIV } = fakeKivWithPageHelpers({
      settings: { kivLoginLandingPage: landingPage },
      members: { changePage, isLoggedIn: () => isLoggedIn, getCurrentRoute: () => route },
    });
    expect(signInPageGuard(KIV)).toBe(isAllowed);
    // Comparing the whole list of calls also catches a second, unwanted page change.
    expect(changePage.mock.calls).toEqual(expectedPageChange ? [expectedPageChange] : []);
    // A landing page applies to visitors alone: the row with "login/otp" has one too, but its
    // signed-in user must stay where they are.
    expect(window.location.hash).toBe(landingPage && !isLoggedIn ? landingPage : "");
  },
);

test.each([
  ["continues with the selected slot", false, ["availabilities", "query/x/summary/9"]],
  ["opens the profile first if a verification is pending", true, ["profile"]],
])("after a sign-in in another window, %s", (_, hasPendingVerification, expectedPageChange) => {
  const changePage = vi.fn();
  // Reports through the same mock as changePage, so one list shows which of the two ways the guard
  // took.
  const goToAnchorPage = () => changePage("availabilities", "query/x/summary/9");
  const { KIV } = fakeKivWithPageHelpers({
    members: {
      changePage,
      goToAnchorPage,
      isLoggedIn: () => true,
      isNavigationBlocked: () => hasPendingVerification,
      getCurrentRoute: () => "login",
    },
  });
  // Gives the guard a page to return to. Both rows have it, so the pending verification alone
  // makes the difference.
  KIV.localStorage.set("anchorPage", "availabilities");
  expect(signInPageGuard(KIV)).toBe(false);
  expect(changePage.mock.calls).toEqual([expectedPageChange]);
});

test("skips the sign-in page when a signed-in user goes back or forward", () => {
  const historyMoves: string[] = [];
  // The replaced methods record the direction without moving, so the history entry and its state
  // stay in place for the next call.
  vi.spyOn(window.history, "back").mockImplementation(() => void historyMoves.push("back"));
  vi.spyOn(window.history, "forward").mockImplementation(() => void historyMoves.push("forward"));
  // The fake reads this variable on each call, which lets the same KIV change from visitor to
  // signed-in user.
  let isLoggedIn = false;
  const { KIV } = fakeKivWithPageHelpers({
    members: { isLoggedIn: () => isLoggedIn, getCurrentRoute: () => "login", currentApp: { page: "search" } },
  });
  // The first call is made as a visitor, as when the page is really opened. The three calls after
  // the sign-in must then alternate, beginning with back.
  signInPageGuard(KIV);
  isLoggedIn = true;
  for (const _ of "123") expect(signInPageGuard(KIV)).toBe(false);
  expect(historyMoves).toEqual(["back", "forward", "back"]);
  // Clears the state of the shared history entry for the tests that follow.
  window.history.replaceState(null, "");
});

interface GuardCase {
  route: string;
  isLoggedIn?: boolean;
  landingPage?: string;
}

test("posts the fields to the identity provider in order, even a field named submit", () => {
  const postedForms: [string, string | null, string[]][] = [];
  // Replaced on the prototype, because an input named "submit" hides the form's own method. A
  // regular function is needed for access to the form as this.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    const fields = [...this.querySelectorAll("input")].map(({ name, value }) => `${name}=${value}`);
    // Reads attributes instead of properties, since the input named "action" hides form.action in
    // the same way.
    postedForms.push([this.getAttribute("action") ?? "", this.getAttribute("target"), fields]);
  });
  // The quotes and angle brackets show whether a value arrives unchanged and is not taken for
  // markup.
  const params = [
    { key: "submit", value: '"<1>"' },
    { key: "action", value: "2" },
  ];
  const allowFrameScrolling = vi.fn();
  const frameConfig = { isInIFrame: () => true, isMobile: () => true };
  handleSSOPostRedirection(fakeKivWithPageHelpers().KIV, "idp.example/sso?to=a%2Fb c", params);
  handleSSOPostRedirection(
    fakeKivWithPageHelpers({ config: frameConfig, members: { parentPage: { allowFrameScrolling } } }).KIV,
    "http://idp.example",
    params,
  );
  const fields = ['submit="<1>"', "action=2"];
  expect(postedForms).toEqual([
    ["https://idp.example/sso?to=a%2Fb%20c", "_self", fields],
    ["http://idp.example", "_top", fields],
  ]);
  expect(allowFrameScrolling).toHaveBeenCalledOnce();
  // The forms must be gone from the document after posting.
  expect(document.forms).toHaveLength(0);
});

/**
 * Starts the sub-app with an executeAction that notes the first parameter and runs neither the
 * action nor the guard, so no screen is loaded. Members from the options come last and can replace
 * these defaults.
 */
function createStartedApp(options: FakeKivOptions = {}) {
  const actions: unknown[] = [];
  const executeAction = (_name: string, _action: unknown, parameters: unknown[]) => actions.push(parameters[0]);
  const { KIV } = fakeKivWithPageHelpers({
    ...options,
    members: { executeAction, navigate: vi.fn(), ...options.members },
  });
  // Must precede start, because register adds the initializer that declares the routes.
  register(KIV);
  KIV.start();
  return { KIV, actions };
}

test("passes the parameters of routes and events to the pages", () => {
  const { KIV, actions } = createStartedApp();
  // Encoding keeps the JSON within one segment of the route.
  const getSpidRoute = (params: string) =>
    `login/spidFromApp/url/https%3A%2F%2Fidp.example%2F/params/${encodeURIComponent(params)}`;
  appRouter.start("/kiv/");
  for (const route of [
    "login/deferred",
    "login/forgot/username/ana%40clinic.it",
    "login/email-validation-code/abc",
    getSpidRoute('[{"key":"a","value":"1"}]'),
    getSpidRoute('{"key":"a"}'),
    getSpidRoute("[1]"),
  ]) {
    appRouter.navigate(route, { trigger: true });
  }
  appRouter.stop();
  KIV.trigger("login:index:forced", { status: "waiting" });
  // Six routes are visited, but four leave an entry: the last two carry JSON that is not a list of
  // key and value pairs. The fifth entry comes from the event.
  expect(actions).toEqual([
    { isDeferred: true },
    { username: "ana@clinic.it" },
    "abc",
    { url: "https://idp.example/", params: [{ key: "a", value: "1" }] },
    { status: "waiting", forced: true },
  ]);
  expect(KIV.navigate).toHaveBeenCalledWith("login/forced", {});
});
