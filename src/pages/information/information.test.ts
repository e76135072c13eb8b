/*
 * Tests the blog page at three levels: the URL built for its frame, the view's handling of loading
 * mask and footer, and the sign-in guard on its route. Each case builds a fake `KIV` from a menu
 * entry and an optional user.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { appRouter } from "../../framework/index.ts";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { buildInfoPageUrl, ExternalPageView } from "./external-page-view.ts";
import { blog } from "./index.ts";

/**
 * The empty `subscription` is deliberate: no expected URL contains `user_subscription`, so empty
 * fields must be left out, as must absent ones such as `legacyid`.
 */
const patient = { userid: 7, areaid: 3, subscription: "" };

function createClinicKiv(menuEntry: object, user?: object) {
  return fakeKivWithPageHelpers({
    settings: { desktopMenuConfiguration: { blog: menuEntry } },
    members: { isLoggedIn: () => Boolean(user), getLoggedUserData: () => user },
  }).KIV;
}

test.each([
  ["adds the signed-in user's data to the URL", "https://a.example/?x=1", patient, "?x=1&user_userid=7&user_areaid=3"],
  [
    "replaces user parameters that the URL already has",
    "https://a.example/?user_areaid=9",
    patient,
    "?user_areaid=3&user_userid=7",
  ],
  ["keeps the URL unchanged for a visitor", "https://a.example/?x=1", undefined, "?x=1"],
])("%s", (_case, url, user, query) => {
  // In the second case `user_areaid=9` becomes 3 in its old place, and `user_userid=7` is added
  // after it.
  expect(buildInfoPageUrl(createClinicKiv({ url }, user), "blog")).toBe(`https://a.example/${query}`);
});

test.each([
  ["keeps a relative URL", { url: "news.html" }, "news.html"],
  ["returns an empty text for a menu entry without a URL", {}, ""],
])("%s", (_case, menuEntry, expected) => {
  // The patient is signed in here, yet neither URL gains user parameters.
  expect(buildInfoPageUrl(createClinicKiv(menuEntry, patient), "blog")).toBe(expected);
});

beforeEach(() => {
  document.body.innerHTML = `<div id="loading-region"></div><main id="main-region"></main><footer id="footer-region"></footer>`;
});

test("hides the loading mask and shows the footer if the user leaves before the page has loaded", () => {
  const KIV = createClinicKiv({ url: "about:blank" });
  KIV.TM.blockLoading = vi.fn();
  KIV.TM.unblockLoading = vi.fn();
  const view = new ExternalPageView(KIV, "blog", "App Menu Blog");
  view.render().show();
  const footer = document.getElementById("footer-region");
  // Proves that the footer was hidden, so that the empty class after `destroy` shows a real
  // change.
  expect([footer?.className, document.querySelectorAll("#main-region iframe").length]).toEqual(["qv-hide", 1]);
  view.destroy();
  expect([footer?.className, vi.mocked(KIV.TM.unblockLoading).mock.calls.length]).toEqual(["", 1]);
});

test.each([
  ["redirects a visitor to the sign-in if the clinic requires it", { login_required: "1" }, undefined, 0],
  ["shows the page to a visitor if no sign-in is required", { login_required: 0 }, undefined, 1],
  ["shows the page to a patient", { login_required: 1 }, patient, 1],
])("%s", (_case, menuEntry, user, expectedShowCount) => {
  const KIV = createClinicKiv(menuEntry, user);
  const show = vi.fn();
  KIV.mainRegion = { show } as never;
  KIV.changePage = vi.fn();
  KIV.getCurrentRoute = () => "blog";
  // Runs the action only if the guard agrees, so the number of `show` calls reveals the guard's
  // answer.
  KIV.executeAction = (_name, action, parameters, guard) => {
    if (guard?.()) action(...(parameters ?? ([] as never)));
  };
  blog.register(KIV);
  KIV.start();
  location.hash = "blog";
  appRouter.start("/");
  // Router and hash outlive a case, so both are reset for the next one.
  appRouter.stop();
  location.hash = "";
  expect(show).toHaveBeenCalledTimes(expectedShowCount);
  const pageChanges = vi.mocked(KIV.changePage).mock.calls;
  expect(pageChanges).toEqual(expectedShowCount ? [] : [["login", null, { anchor: { page: "blog", route: "blog" } }]]);
});
