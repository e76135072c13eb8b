import { expect, it, vi } from "vitest";
import * as pageProblem from "../core/navigation/page-problem.ts";
import { markPageAsLeft } from "../core/page/page-left-check.ts";
import { fakeKiv } from "../core/testing.ts";
import { showLazyScreen } from "./lazy-screen.ts";

const rejectWithError = () => Promise.reject(new Error("broken"));
const doNothing = () => {};

it.each([
  ["whose code cannot be loaded", rejectWithError, doNothing, false, 1],
  ["that cannot be shown", async () => {}, rejectWithError, false, 1],
  ["that is loaded after the user has left the page", async () => {}, rejectWithError, true, 0],
  ["that fails after the user has left the page", rejectWithError, doNothing, true, 0],
])(
  "a screen %s neither keeps its spinner nor covers the next page",
  async (_what, load, showScreen, leavesPage, failedPageCount) => {
    const failedPage = vi.spyOn(pageProblem, "showFailedPage").mockReset().mockImplementation(doNothing);
    const KIV = fakeKiv({
      getCurrentPage: () => "reservations",
      getCurrentRoute: () => "reservations",
      TM: { blockLoading: doNothing },
      retryLoad: (load: () => unknown) => load(),
      log: doNothing,
    });
    const show = vi.fn(showScreen);
    const screenLoad = showLazyScreen(KIV, load, show);
    if (leavesPage) markPageAsLeft();
    await screenLoad;
    expect(failedPage).toHaveBeenCalledTimes(failedPageCount);
    if (leavesPage) expect(show).not.toHaveBeenCalled();
  },
);
