import { expect, test, vi } from "vitest";
import * as leaving from "../../core/navigation/leave-page.ts";
import { Region } from "../../screen/index.ts";
import { type ShellState, shellKiv } from "../testing.ts";
import { footerData, registerFooter } from "./index.ts";

function app({ settings, config, members }: ShellState = {}) {
  return shellKiv({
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

test("a logo takes the place of the clinic's own markup", () => {
  const both = footerData(app({ settings: { showFooterLogo: "/logo.png", showFooterHtml: "<b>Us</b>" } }));
  expect(both).toMatchObject({ show_footer_logo: "/logo.png" });
  expect(both).not.toHaveProperty("show_footer_html");
});

test("first free appointments are offered where people search", () => {
  const settings = { firstAvailLastSearchTimestamp: 5, showActivitiesFirstAvailability: 1 };
  const on = (page: string) => footerData(app({ settings, members: { getPageFromRoute: () => page } }));
  expect(on("search")).toHaveProperty("showFirstAvailabilities", true);
  expect(on("profile")).not.toHaveProperty("showFirstAvailabilities");
});

const mark = "dontLetKivIframeBecomeParentOnMobile=1";

test.each([
  ["https://clinic.example/book", `https://clinic.example/book?${mark}`],
  ["https://clinic.example/?a=1#top", `https://clinic.example/?a=1&${mark}#top`],
  ["javascript:alert(1)", undefined],
  ["/kiv/index.php", undefined],
])("the way back to %s", (kivIframeReturnPage, expected) => {
  const leaveTo = vi.spyOn(leaving, "leaveTo").mockImplementation(() => {});
  document.body.innerHTML = `<footer id="footer-region"></footer>`;
  const KIV = app({
    config: { isMobile: () => true },
    members: { querystring: { kivIframeReturnPage }, footerRegion: new Region("#footer-region") },
  });
  registerFooter(KIV);
  KIV.start();
  document.querySelector<HTMLElement>("#iFrameReturnPageBtn")?.click();
  expect(leaveTo.mock.calls.flat()).toEqual(expected ? [expected] : []);
});
