/*
 * Checks what the footer shows and where its return button leads. The first tests inspect the data
 * from `getFooterData` without drawing anything; the last one registers the footer, starts the app
 * and clicks the button in the document.
 */
import { expect, test, vi } from "vitest";
import * as leavePageModule from "../../core/navigation/leave-page.ts";
import { Region } from "../../framework/index.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "../testing.ts";
import { getFooterData, registerFooter } from "./index.ts";

/**
 * The given members are spread last, so a test can replace a default such as the "search" route.
 */
function createClinicKiv({ settings, config, members }: FakeKivOptions = {}) {
  return fakeKivWithPageHelpers({
    settings,
    config,
    members: {
      querystring: {},
      getPageFromRoute: () => "search",
      getCurrentPage: () => "search",
      isSearchPage: (page: string) => page.includes("search"),
      ...members,
    },
  }).KIV;
}

test("the footer shows the clinic's logo instead of its HTML", () => {
  const footerWithBoth = getFooterData(
    createClinicKiv({ settings: { showFooterLogo: "/logo.png", showFooterHtml: "<b>Us</b>" } }),
  );
  expect(footerWithBoth).toMatchObject({ show_footer_logo: "/logo.png" });
  // `toMatchObject` accepts additional properties, so the absence of the HTML needs its own check.
  expect(footerWithBoth).not.toHaveProperty("show_footer_html");
});

test("the footer shows the link to the first free appointments only on search pages", () => {
  const settings = { firstAvailLastSearchTimestamp: 5, showActivitiesFirstAvailability: 1 };
  // The settings stay the same for both pages, so the route alone explains a different result.
  const getFooterDataOn = (page: string) =>
    getFooterData(createClinicKiv({ settings, members: { getPageFromRoute: () => page } }));
  expect(getFooterDataOn("search")).toHaveProperty("showFirstAvailabilities", true);
  expect(getFooterDataOn("profile")).not.toHaveProperty("showFirstAvailabilities");
});

const returnParameter = "dontLetKivIframeBecomeParentOnMobile=1";

// The parameter has to come before the fragment: "?a=1#top" becomes "?a=1&…#top". Undefined means
// that no page may be opened.
test.each([
  [
    "opens the clinic's page with an additional parameter",
    "https://clinic.example/book",
    `https://clinic.example/book?${returnParameter}`,
  ],
  [
    "keeps the parameters and the fragment of the clinic's URL",
    "https://clinic.example/?a=1#top",
    `https://clinic.example/?a=1&${returnParameter}#top`,
  ],
  ["runs no script from the URL", "javascript:alert(1)", undefined],
  ["opens no relative URL", "/kiv/index.php", undefined],
])("the button that returns to the clinic's website %s", (_, kivIframeReturnPage, expected) => {
  // Replaces the navigation, so the test records the URL and stays on its page.
  const openUrl = vi.spyOn(leavePageModule, "openUrlInThisWindow").mockImplementation(() => {});
  // The region's element has to exist before the footer is drawn into it.
  document.body.innerHTML = `<footer id="footer-region"></footer>`;
  const KIV = createClinicKiv({
    config: { isMobile: () => true },
    members: { querystring: { kivIframeReturnPage }, footerRegion: new Region("#footer-region") },
  });
  registerFooter(KIV);
  KIV.start();
  document.querySelector<HTMLElement>("#iFrameReturnPageBtn")?.click();
  // Flattening joins the arguments of all calls, so this also proves a single call with one
  // argument. Where nothing is expected, a missing button passes as well, because the click is
  // optional.
  expect(openUrl.mock.calls.flat()).toEqual(expected ? [expected] : []);
});
