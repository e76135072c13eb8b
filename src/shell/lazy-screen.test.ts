/*
 * Checks `showLazyScreen` in four combinations of a failing step and a user who stays or leaves.
 * An error page is expected only if the user is still there.
 */
import { expect, it, vi } from "vitest";
import * as pageProblemModule from "../core/navigation/error-page.ts";
import { markPageAsLeft } from "../core/page/page-left-check.ts";
import { fakeKiv } from "../core/testing.ts";
import { showLazyScreen } from "./lazy-screen.ts";

const rejectWithError = () => Promise.reject(new Error("broken"));
const doNothing = () => {};

// Each row gives the title, the load function, the show function, whether the user leaves, and the
// expected number of error pages. In the third row `showScreen` would reject, but it must not even
// be called.
it.each([
  ["shows an error page if its code cannot be loaded", rejectWithError, doNothing, false, 1],
  ["shows an error page if it cannot be rendered", async () => {}, rejectWithError, false, 1],
  ["shows nothing if it is loaded after the user has left the page", async () => {}, rejectWithError, true, 0],
  ["shows no error page if it fails after the user has left the page", rejectWithError, doNothing, true, 0],
])("a lazy screen %s", async (_what, load, showScreen, leavesPage, failedPageCount) => {
  const showFailedPage = vi.spyOn(pageProblemModule, "showErrorPage").mockReset().mockImplementation(doNothing);
  const KIV = fakeKiv({
    getCurrentPage: () => "reservations",
    getCurrentRoute: () => "reservations",
    TM: { blockLoading: doNothing },
    // Loads once without repeating, so a rejected load reaches the error handling directly.
    retryLoad: (load: () => unknown) => load(),
    log: doNothing,
  });
  const showMock = vi.fn(showScreen);
  const screenLoad = showLazyScreen(KIV, load, showMock);
  if (leavesPage) markPageAsLeft();
  await screenLoad;
  expect(showFailedPage).toHaveBeenCalledTimes(failedPageCount);
  if (leavesPage) expect(showMock).not.toHaveBeenCalled();
});
