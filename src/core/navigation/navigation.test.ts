import { afterEach, expect, test, vi } from "vitest";
import { history } from "../../screen/index.ts";
import { domModule } from "../page/dom.ts";
import { sessionKiv } from "../session/session-testing.ts";
import { kivPageUrl } from "./page-address.ts";
import { keepWayBackBehind } from "./way-back.ts";

afterEach(() => history.stop());

test("slashes of empty route parts collapse, those of an address stay", () => {
  const { KIV } = sessionKiv();
  Object.assign(KIV.config, { isNewLauncher: () => true });
  Object.assign(KIV, { sendMessageToParentFrame: vi.fn() });
  history.start(window.location.pathname);
  KIV.navigate("search//query///x", {}, true);
  expect(window.location.hash).toBe("#search/query/x");
  expect(KIV.sendMessageToParentFrame).toHaveBeenCalledWith({
    fn: "kivLauncher-updateRoute",
    route: "search//query///x",
  });
  KIV.navigate("out/https://a.example", {}, true);
  expect(window.location.hash).toBe("#out/https://a.example");
});

test.each([
  ["a patient's health record", 0, "dossier", "dossier episodes"],
  ["the search in place of a health record for an operator", "4", "dossier", "search"],
  ["the sign-in page without any place to return to", 0, undefined, "login"],
])("the way back leads to %s", (_case, is_admin, anchorPage, expected) => {
  const { KIV, signIn, place } = sessionKiv();
  signIn({ is_admin });
  KIV.setLastPage("login", "login");
  if (anchorPage) KIV.localStorage.set("anchorPage", anchorPage).set("anchorPageRoute", "episodes");
  KIV.goToAnchorPage();
  expect(place()).toBe(expected);
  expect([KIV.localStorage.has("anchorPage"), KIV.localStorage.has("anchorPageRoute")]).toEqual([false, false]);
});

test("a session that ends on a detour leads back to it, and from there to where the detour began", () => {
  const { KIV, signIn, place } = sessionKiv();
  signIn();
  KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "summary/9" });
  keepWayBackBehind(KIV);
  KIV.localStorage.set({ anchorPage: "profile", anchorPageRoute: "family/new" });
  const places = [1, 2, 3].map(() => {
    KIV.goToAnchorPage();
    return place();
  });
  expect(places).toEqual(["profile family/new", "availabilities summary/9", "login"]);
});

test.each([
  ["a detour to the profile, and the booking again", ["profile", "availabilities"], true],
  ["the appointments, where the booking was given up", ["profile", "reservations"], false],
])("after %s, what is saved next leads back to the booking: %s", (_case, pages, isKept) => {
  const { KIV, signIn } = sessionKiv();
  signIn();
  KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "query/a/summary/9" });
  for (const page of pages) KIV.trigger("subapp:start", page);
  expect(KIV.localStorage.has("anchorPage")).toBe(isKept);
});

test.each([
  ["0", "it", "it"],
  [0, "en", undefined],
  [undefined, "it", undefined],
  [1, "it", undefined],
])("with disableKivLanguageChoice %s and the language %s the app switches to %s", (setting, language, expected) => {
  const { KIV, signIn } = sessionKiv({ settings: { disableKivLanguageChoice: setting } });
  signIn({ language });
  expect(KIV.checkUserLanguage()).toBe(expected);
});

test("the session stands in an address only where no cookie carries it", () => {
  const { KIV, signIn } = sessionKiv();
  signIn();
  const address = (isSecure: boolean, parameters = {}) => {
    Object.assign(KIV.config, { isSecureConnection: () => isSecure, areCookiesEnabled: () => true });
    return kivPageUrl(KIV)({ page: "search", route: "search" }, parameters).replace(/^.*\?/, "");
  };
  expect(address(true, { a: "b c" })).toBe("a=b+c#search");
  expect(address(false)).toBe("sessionid=s1#search");
  expect(address(false, { sessionid: "s2" })).toBe("sessionid=s2#search");
});

test("a frame keeps its https address, and its close link empties the place", () => {
  const { KIV } = sessionKiv();
  document.body.innerHTML = "<div id='place'></div>";
  const closeFunc = vi.fn();
  domModule(KIV).newIFrameElement({ container: "#place", url: "https://results.example/", showClose: true, closeFunc });
  expect(document.querySelector("iframe")?.src).toBe("https://results.example/");
  document.querySelector<HTMLElement>("#place a")?.click();
  expect([document.querySelector("#place")?.children.length, closeFunc.mock.calls.length]).toEqual([0, 1]);
});
