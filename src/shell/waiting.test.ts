/*
 * Checks that waitForPage, where no loading mask replaces the page before, puts the offer of
 * another try in its place.
 */
import { expect, onTestFinished, test } from "vitest";
import { history, Region, View } from "../screen/index.ts";
import { shellKiv } from "./testing.ts";
import { waitForPage } from "./waiting.ts";

test("in a phone without a network the page before does not stay at the address of the next one", () => {
  document.body.innerHTML = '<main id="main-region"></main><div id="loading-region"></div>';
  history.start("/");
  onTestFinished(() => history.stop());
  const { KIV } = shellKiv({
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
  // Has to stand there before the call, since waitForPage replaces only a view that it found.
  KIV.mainRegion.show(new View(), "never ages");
  const isWaiting = waitForPage(KIV);
  // isWaiting compares with the view taken after the replacement, so the failure page itself does
  // not end the waiting.
  expect([KIV.mainRegion.currentView?.standsFor, isWaiting()]).toEqual(["a page that failed", true]);
});
