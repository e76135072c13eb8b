/*
 * Drives `startAutoRefresh` with fake timers, a simulated window visibility and a page whose
 * refresh succeeds or fails to order. `showPage` builds the app and starts the refreshing; the
 * tests then raise events, advance the clock and count calls. Each app has its own `KIV` and
 * mocks, because the listeners on `window` and `document` outlive a test and also hear the events
 * of later ones.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { View } from "../../framework/index.ts";
import { sleep } from "../../utilities/promises.ts";
import { fakeKiv } from "../testing.ts";
import { startAutoRefresh } from "./auto-refresh.ts";
import type { PageRefreshMode, RefreshFunction } from "./page-refresh.ts";

/**
 * The mocked value must be in place before the event, because the listener reads `visibilityState`
 * when it runs.
 */
const setVisibility = (visibilityState: DocumentVisibilityState) => {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue(visibilityState);
  document.dispatchEvent(new Event("visibilitychange"));
};
/**
 * The async variant also lets promise callbacks run between timers; a retry timer is set only in
 * such a callback.
 */
const advanceSeconds = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** Each letter in `results` is the result of one refresh: "y" for success, "n" for failure. The last one repeats. */
function showPage(results = "y") {
  const remainingResults = [...results];
  const refresh = vi.fn<RefreshFunction>(
    async () => (remainingResults.length > 1 ? remainingResults.shift() : remainingResults[0]) === "y",
  );
  const [page, otherRegion] = [
    { currentView: new View() as View | undefined, refresh: refresh as PageRefreshMode },
    {},
  ];
  const KIV = fakeKiv({
    mainRegion: page,
    mainTransitionRegion: otherRegion,
    clearResponseCacheItemsByJsonFn: () => true,
    log: () => {},
  });
  startAutoRefresh(KIV);
  const leaveAndReturn = async (seconds: number) => {
    setVisibility("hidden");
    await advanceSeconds(seconds);
    setVisibility("visible");
    window.dispatchEvent(new Event("focus"));
    await advanceSeconds(1);
  };
  return { KIV, page, refresh, leaveAndReturn };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // Leaves the window hidden for the next test. The one about changed data relies on that for its
  // first refresh.
  setVisibility("hidden");
  vi.clearAllTimers();
  vi.useRealTimers();
});

it("refreshes the page when the user returns, but only once for quick changes between two windows", async () => {
  const { KIV, refresh, leaveAndReturn } = showPage();
  const partRefresh = vi.fn<RefreshFunction>(async () => true);
  const onSeen = vi.fn();
  KIV.partRefreshes.add(partRefresh);
  KIV.on("app:seen", onSeen);
  await leaveAndReturn(20);
  expect([refresh, partRefresh, onSeen].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  // The first refresh ran about 20 s after the start, so the next is due at about 30 s. The
  // returns at 22, 25 and 27 s each replace the waiting timer, but each announces `app:seen` after
  // 50 ms.
  for (const seconds of [1, 2, 1]) await leaveAndReturn(seconds);
  expect([refresh, partRefresh, onSeen].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 4]);
  // The data may have changed after the previous refresh, so the page is refreshed again ten seconds later.
  await advanceSeconds(10);
  expect(refresh).toHaveBeenCalledTimes(2);
  await advanceSeconds(600);
  expect(refresh).toHaveBeenCalledTimes(2);
});

it("retries until a refresh succeeds, at once when the network is back, but not while the window is hidden or after a page change", async () => {
  const { KIV, page, refresh, leaveAndReturn } = showPage("nnny");
  const partRefresh = vi.fn<RefreshFunction>(async () => true);
  KIV.partRefreshes.add(partRefresh);
  // The first run fails and is retried after 2 s. Going online resets the delays and starts the
  // third run at once; the fourth follows 2 s later and succeeds.
  await leaveAndReturn(60);
  await advanceSeconds(2);
  expect(refresh).toHaveBeenCalledTimes(2);
  window.dispatchEvent(new Event("online"));
  await advanceSeconds(0);
  expect(refresh).toHaveBeenCalledTimes(3);
  await advanceSeconds(600);
  expect(refresh).toHaveBeenCalledTimes(4);
  expect(partRefresh).toHaveBeenCalledTimes(1);

  // A rejection counts as a failure too, because the `log` of this app returns nothing.
  refresh.mockRejectedValue(new Error("no network"));
  await leaveAndReturn(60);
  setVisibility("hidden");
  refresh.mockClear();
  await advanceSeconds(3600);
  // The retry timer fires once in the hidden window and does nothing, but the refresh stays due
  // until the user returns.
  expect(refresh).not.toHaveBeenCalled();
  await leaveAndReturn(60);
  expect(refresh).toHaveBeenCalledTimes(1);
  // Only functions count as refreshes, so the waiting retry finds nothing to run.
  page.refresh = "never ages";
  await advanceSeconds(600);
  expect(refresh).toHaveBeenCalledTimes(1);
});

it("refreshes once for several changed kinds of data, also in a hidden window, and marks older refreshes as outdated", async () => {
  const { KIV, refresh, leaveAndReturn } = showPage("nyy");
  KIV.trigger("data:changed", "appointments");
  KIV.trigger("data:changed", "documents");
  KIV.trigger("data:changed", "family");
  await advanceSeconds(1);
  expect(refresh).toHaveBeenCalledTimes(1);
  // The first refresh has failed, so it is retried.
  await leaveAndReturn(0);
  await advanceSeconds(15);
  refresh.mockClear();
  refresh.mockImplementationOnce(() => sleep(5000).then(() => false));
  KIV.trigger("data:changed", "appointments");
  await advanceSeconds(0);
  KIV.trigger("data:changed", "appointments");
  await advanceSeconds(0);
  // The first run is still waiting when the second replaces its id. Its failure after 5 s is
  // therefore ignored, and no third call follows.
  expect(refresh.mock.calls.map(([isLatest]) => isLatest())).toEqual([false, true]);
  await advanceSeconds(600);
  expect(refresh).toHaveBeenCalledTimes(2);
});

it("refreshes a page restored from memory at once, and retries until that succeeds", async () => {
  const { KIV, refresh } = showPage("yny");
  setVisibility("visible");
  // Lets the refresh pass that becoming visible schedules for ten seconds after the start, so that
  // it does not disturb the counts below.
  await advanceSeconds(11);
  refresh.mockClear();
  KIV.trigger("page:kept");
  // No time passes before this line: `page:kept` runs the refresh synchronously, without the delay
  // for returns.
  expect(refresh).toHaveBeenCalledTimes(1);
  await advanceSeconds(600);
  expect(refresh).toHaveBeenCalledTimes(2);
});

it("refreshes an auto-refreshed page at regular intervals while it is visible", async () => {
  const { page, refresh } = showPage();
  setVisibility("visible");
  await advanceSeconds(11);
  refresh.mockClear();
  await advanceSeconds(300);
  expect(refresh).not.toHaveBeenCalled();
  Object.assign(page, { isAutoRefreshed: true });
  await advanceSeconds(300);
  expect(refresh).toHaveBeenCalledTimes(10);
  setVisibility("hidden");
  await advanceSeconds(300);
  expect(refresh).toHaveBeenCalledTimes(10);
});
