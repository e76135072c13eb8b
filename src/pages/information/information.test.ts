import { beforeEach, expect, test, vi } from "vitest";
import { history } from "../../screen/index.ts";
import { shellKiv } from "../../shell/testing.ts";
import { blog } from "./index.ts";
import { buildInfoPageUrl, InformationView } from "./view.ts";

const patient = { userid: 7, areaid: 3, subscription: "" };

function clinicKiv(entry: object, user?: object) {
  return shellKiv({
    settings: { desktopMenuConfiguration: { blog: entry } },
    members: { isLoggedIn: () => Boolean(user), getLoggedUserData: () => user },
  }).KIV;
}

test.each([
  ["tells the clinic's page who is signed in", "https://a.example/?x=1", patient, "?x=1&user_userid=7&user_areaid=3"],
  [
    "replaces what the address says of the person",
    "https://a.example/?user_areaid=9",
    patient,
    "?user_areaid=3&user_userid=7",
  ],
  ["tells nothing of a visitor", "https://a.example/?x=1", undefined, "?x=1"],
])("%s", (_case, url, user, query) => {
  expect(buildInfoPageUrl(clinicKiv({ url }, user), "blog")).toBe(`https://a.example/${query}`);
});

test.each([
  ["a relative address stays as it is", { url: "news.html" }, "news.html"],
  ["an entry without an address gives none", {}, ""],
])("%s", (_case, entry, expected) => {
  expect(buildInfoPageUrl(clinicKiv(entry, patient), "blog")).toBe(expected);
});

beforeEach(() => {
  document.body.innerHTML = `<div id="loading-region"></div><main id="main-region"></main><footer id="footer-region"></footer>`;
});

test("leaving before the page has arrived brings back footer and page", () => {
  const KIV = clinicKiv({ url: "about:blank" });
  KIV.TM.blockLoading = vi.fn();
  KIV.TM.unblockLoading = vi.fn();
  const view = new InformationView(KIV, "blog", "App Menu Blog");
  view.render().show();
  const footer = document.getElementById("footer-region");
  expect([footer?.className, document.querySelectorAll("#main-region iframe").length]).toEqual(["qv-hide", 1]);
  view.destroy();
  expect([footer?.className, vi.mocked(KIV.TM.unblockLoading).mock.calls.length]).toEqual(["", 1]);
});

test.each([
  ["a visitor signs in first where the clinic wants it", { login_required: "1" }, undefined, 0],
  ["a visitor may read what is open", { login_required: 0 }, undefined, 1],
  ["a patient reads it", { login_required: 1 }, patient, 1],
])("%s", (_case, entry, user, shown) => {
  const KIV = clinicKiv(entry, user);
  const show = vi.fn();
  KIV.mainRegion = { show } as never;
  KIV.changePage = vi.fn();
  KIV.getCurrentRoute = () => "blog";
  KIV.executeAction = (_name, action, parameters, guard) => {
    if (guard?.()) action(...(parameters ?? ([] as never)));
  };
  blog.register(KIV);
  KIV.start();
  location.hash = "blog";
  history.start("/");
  history.stop();
  location.hash = "";
  expect(show).toHaveBeenCalledTimes(shown);
  const toSignIn = vi.mocked(KIV.changePage).mock.calls;
  expect(toSignIn).toEqual(shown ? [] : [["login", null, { anchor: { page: "blog", route: "blog" } }]]);
});
