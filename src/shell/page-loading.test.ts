/*
 * Checks that showPageLoading replaces the old page by a failure placeholder when the phone app is
 * offline.
 */
import { expect, onTestFinished, test } from "vitest";
import { appRouter, Region, View } from "../framework/index.ts";
import { showPageLoading } from "./page-loading.ts";
import { fakeKivWithPageHelpers } from "./testing.ts";

test("without a network, the phone app does not show the previous page under the next page's URL", () => {
  document.body.innerHTML = '<main id="main-region"></main><div id="loading-region"></div>';
  appRouter.start("/");
  onTestFinished(() => appRouter.stop());
  const { KIV } = fakeKivWithPageHelpers({
    config: { isMobileApp: () => true },
    members: {
      state: { networkReachability: false },
      mainRegion: new Region("#main-region"),
      loadingRegion: new Region("#loading-region"),
      alertRegion: {},
      getCurrentPage: () => "notifications",
      getCurrentRoute: () => "notifications",
      getFirstActivePage: () => ({ page: "notifications", route: "" }),
    },
  });
  // There must be a page beforehand, because showPageLoading compares the view before and after it
  // asks for the mask.
  KIV.mainRegion.show(new View(), "never ages");
  const isStillWaiting = showPageLoading(KIV);
  // The placeholder is in place before the view to wait for is noted, so the user still counts as
  // waiting.
  expect([KIV.mainRegion.currentView?.placeholderKind, isStillWaiting()]).toEqual(["failed", true]);
});
