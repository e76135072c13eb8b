/*
 * Runs navigation on a fake KIV with a session: what `navigate` writes into the hash, which page
 * opens after a sign-in, and when a return route survives, along with the user's language, page
 * URLs and frames. The tests of the return route put `anchorPage` and `anchorPageRoute` into the
 * local storage themselves, then check which page opens or what is left of the two keys. The
 * router is one object shared by the tests, so it is stopped after each of them.
 */
import { afterEach, expect, test, vi } from "vitest";
import { appRouter } from "../../framework/index.ts";
import { createDomModule } from "../page/dom.ts";
import { fakeKivWithSession } from "../session/session-testing.ts";
import { createPageUrlBuilder } from "./page-url.ts";
import { saveOuterReturnRoute } from "./return-route.ts";

afterEach(() => appRouter.stop());

test("removes double slashes from a route, but not from a URL in it", () => {
  const { KIV } = fakeKivWithSession();
  Object.assign(KIV.config, { isNewLauncher: () => true });
  Object.assign(KIV, { sendMessageToParentFrame: vi.fn() });
  appRouter.start(window.location.pathname);
  // The third argument keeps the scroll position. The hash gets the collapsed route, while the
  // parent frame is told the route exactly as it was passed.
  KIV.navigate("search//query///x", {}, true);
  expect(window.location.hash).toBe("#search/query/x");
  expect(KIV.sendMessageToParentFrame).toHaveBeenCalledWith({
    fn: "kivLauncher-updateRoute",
    route: "search//query///x",
  });
  // Slashes collapse only after a character other than a colon followed by a slash, so "://" stays
  // whole.
  KIV.navigate("out/https://a.example", {}, true);
  expect(window.location.hash).toBe("#out/https://a.example");
});

test.each([
  ["a patient's health record", 0, "dossier", "dossier episodes"],
  ["the search instead of a health record for an operator", "4", "dossier", "search"],
  ["the sign-in page if no return route is saved", 0, undefined, "login"],
])("goToAnchorPage opens %s", (_case, is_admin, anchorPage, expected) => {
  const { KIV, signIn, getOpenedPage } = fakeKivWithSession();
  signIn({ is_admin });
  // Matters for the third case: without a return route `goToAnchorPage` hands over to
  // `goToLastPage`, where the saved page and the default fallback are both "login".
  KIV.setLastPage("login", "login");
  if (anchorPage) KIV.localStorage.set("anchorPage", anchorPage).set("anchorPageRoute", "episodes");
  KIV.goToAnchorPage();
  expect(getOpenedPage()).toBe(expected);
  expect([KIV.localStorage.has("anchorPage"), KIV.localStorage.has("anchorPageRoute")]).toEqual([false, false]);
});

test("after a session has expired on a detour, the user returns to the detour and then to the original page", () => {
  const { KIV, signIn, getOpenedPage } = fakeKivWithSession();
  signIn();
  KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "summary/9" });
  // Has to run before the next line, which overwrites the same two keys with the detour.
  saveOuterReturnRoute(KIV);
  KIV.localStorage.set({ anchorPage: "profile", anchorPageRoute: "family/new" });
  // The first call uses up the detour, the second the original page, and the third finds nothing
  // left.
  const openedRoutes = [1, 2, 3].map(() => {
    KIV.goToAnchorPage();
    return getOpenedPage();
  });
  expect(openedRoutes).toEqual(["profile family/new", "availabilities summary/9", "login"]);
});

test.each([
  ["a detour to the profile keeps", ["profile", "availabilities"], true],
  ["opening the appointments deletes", ["profile", "reservations"], false],
])("%s the return route to the booking", (_case, pages, hasReturnRoute) => {
  const { KIV, signIn } = fakeKivWithSession();
  signIn();
  KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "query/a/summary/9" });
  // The listener spares "login", "profile" and the return page itself. "reservations" is none of
  // these, so the route goes, but only because the user is signed in.
  for (const page of pages) KIV.trigger("subapp:start", page);
  expect(KIV.localStorage.has("anchorPage")).toBe(hasReturnRoute);
});

// Only the string "0" yields the user's language; the number 0 does not.
test.each([
  ["0", "it", "it"],
  [0, "en", undefined],
  [undefined, "it", undefined],
  [1, "it", undefined],
])(
  'with disableKivLanguageChoice = %s and a user whose language is "%s", checkUserLanguage returns %j',
  (setting, language, expected) => {
    const { KIV, signIn } = fakeKivWithSession({ settings: { disableKivLanguageChoice: setting } });
    signIn({ language });
    expect(KIV.checkUserLanguage()).toBe(expected);
  },
);

test("adds the session to a URL only if there is no cookie for it", () => {
  const { KIV, signIn } = fakeKivWithSession();
  signIn();
  const getQuery = (isSecure: boolean, parameters = {}) => {
    Object.assign(KIV.config, { isSecureConnection: () => isSecure, areCookiesEnabled: () => true });
    return createPageUrlBuilder(KIV)({ page: "search", route: "search" }, parameters).replace(/^.*\?/, "");
  };
  expect(getQuery(true, { a: "b c" })).toBe("a=b+c#search");
  expect(getQuery(false)).toBe("sessionid=s1#search");
  // A session passed as a parameter wins over the current one.
  expect(getQuery(false, { sessionid: "s2" })).toBe("sessionid=s2#search");
});

test("a frame shows an https URL, and its close link removes the frame", () => {
  const { KIV } = fakeKivWithSession();
  document.body.innerHTML = "<div id='place'></div>";
  const closeFunc = vi.fn();
  createDomModule(KIV).newIFrameElement({
    container: "#place",
    url: "https://results.example/",
    showClose: true,
    closeFunc,
  });
  expect(document.querySelector("iframe")?.src).toBe("https://results.example/");
  document.querySelector<HTMLElement>("#place a")?.click();
  expect([document.querySelector("#place")?.children.length, closeFunc.mock.calls.length]).toEqual([0, 1]);
});
