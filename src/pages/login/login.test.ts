import { beforeEach, expect, test, vi } from "vitest";
import { history } from "../../screen/index.ts";
import { type ShellState, shellKiv } from "../../shell/testing.ts";
import { register } from "./index.ts";
import { loginGuard } from "./login-guard.ts";
import { handleSSOPostRedirection } from "./single-sign-on/redirection.ts";

beforeEach(() => {
  document.body.innerHTML = "";
});

test.each([
  ["a visitor", { route: "login" }, true, undefined],
  ["a signed-in person", { route: "login", isLoggedIn: true }, false, ["profile"]],
  [
    "a signed-in person who wants a call",
    { route: "login/deferred", isLoggedIn: true },
    false,
    ["availabilities", "deferred"],
  ],
  ["a person who owes a code", { route: "login/otp", isLoggedIn: true, landing: "#own" }, true, undefined],
  ["a visitor of a clinic with its own sign-in", { route: "login/forgot", landing: "#own" }, false, undefined],
])("the login routes for %s", (_who, { route, isLoggedIn = false, landing }: GuardCase, allowed, target) => {
  window.location.hash = "";
  const changePage = vi.fn();
  const { KIV } = shellKiv({
    settings: { kivLoginLandingPage: landing },
    members: { changePage, isLoggedIn: () => isLoggedIn, getCurrentRoute: () => route },
  });
  expect(loginGuard(KIV)).toBe(allowed);
  expect(changePage.mock.calls).toEqual(target ? [target] : []);
  expect(window.location.hash).toBe(landing && !isLoggedIn ? landing : "");
});

test.each([
  ["goes on to the chosen time", false, ["availabilities", "query/x/summary/9"]],
  ["keeps it while something else is owed first", true, ["profile"]],
])("whoever was signed in by another window %s", (_, isHeld, target) => {
  const changePage = vi.fn();
  const goToAnchorPage = () => changePage("availabilities", "query/x/summary/9");
  const { KIV } = shellKiv({
    members: {
      changePage,
      goToAnchorPage,
      isLoggedIn: () => true,
      isUserHeld: () => isHeld,
      getCurrentRoute: () => "login",
    },
  });
  KIV.localStorage.set("anchorPage", "availabilities");
  expect(loginGuard(KIV)).toBe(false);
  expect(changePage.mock.calls).toEqual([target]);
});

test("back and forward lead whoever has signed in past the sign-in page", () => {
  const ways: string[] = [];
  vi.spyOn(window.history, "back").mockImplementation(() => void ways.push("back"));
  vi.spyOn(window.history, "forward").mockImplementation(() => void ways.push("forward"));
  let isLoggedIn = false;
  const { KIV } = shellKiv({
    members: { isLoggedIn: () => isLoggedIn, getCurrentRoute: () => "login", currentApp: { page: "search" } },
  });
  loginGuard(KIV);
  isLoggedIn = true;
  for (const _ of "123") expect(loginGuard(KIV)).toBe(false);
  expect(ways).toEqual(["back", "forward", "back"]);
  window.history.replaceState(null, "");
});

interface GuardCase {
  route: string;
  isLoggedIn?: boolean;
  landing?: string;
}

test("the sign-on form posts its fields in order, also one that is called like the form's operation", () => {
  const posted: [string, string | null, string[]][] = [];
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    const fields = [...this.querySelectorAll("input")].map(({ name, value }) => `${name}=${value}`);
    posted.push([this.getAttribute("action") ?? "", this.getAttribute("target"), fields]);
  });
  const params = [
    { key: "submit", value: '"<1>"' },
    { key: "action", value: "2" },
  ];
  const allowFrameScrolling = vi.fn();
  const framed = { isInIFrame: () => true, isMobile: () => true };
  handleSSOPostRedirection(shellKiv().KIV, "idp.example/sso?to=a%2Fb c", params);
  handleSSOPostRedirection(
    shellKiv({ config: framed, members: { embeddingPage: { allowFrameScrolling } } }).KIV,
    "http://idp.example",
    params,
  );
  const fields = ['submit="<1>"', "action=2"];
  expect(posted).toEqual([
    ["https://idp.example/sso?to=a%2Fb%20c", "_self", fields],
    ["http://idp.example", "_top", fields],
  ]);
  expect(allowFrameScrolling).toHaveBeenCalledOnce();
  expect(document.forms).toHaveLength(0);
});

function started(state: ShellState = {}) {
  const actions: unknown[] = [];
  const executeAction = (_name: string, _action: unknown, parameters: unknown[]) => actions.push(parameters[0]);
  const { KIV } = shellKiv({ ...state, members: { executeAction, navigate: vi.fn(), ...state.members } });
  register(KIV);
  KIV.start();
  return { KIV, actions };
}

test("routes and page events hand the page what belongs to it", () => {
  const { KIV, actions } = started();
  const spid = (params: string) =>
    `login/spidFromApp/url/https%3A%2F%2Fidp.example%2F/params/${encodeURIComponent(params)}`;
  history.start("/kiv/");
  for (const route of [
    "login/deferred",
    "login/forgot/username/ana%40clinic.it",
    "login/email-validation-code/abc",
    spid('[{"key":"a","value":"1"}]'),
    spid('{"key":"a"}'),
    spid("[1]"),
  ]) {
    history.navigate(route, { trigger: true });
  }
  history.stop();
  KIV.trigger("login:index:forced", { status: "waiting" });
  expect(actions).toEqual([
    { isDeferred: true },
    { username: "ana@clinic.it" },
    "abc",
    { url: "https://idp.example/", params: [{ key: "a", value: "1" }] },
    { status: "waiting", forced: true },
  ]);
  expect(KIV.navigate).toHaveBeenCalledWith("login/forced", {});
});
