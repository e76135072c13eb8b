import type { Kiv } from "../kiv.ts";
import type { RefreshFunction } from "./page-refresh.ts";
import { clearCachedResponses } from "./request-context.ts";

declare module "../kiv.ts" {
  interface KivEventMap {
    /** The user has returned to the app, perhaps from the device's settings. Platform data are refreshed separately. */
    "app:seen": [];
    /** The page that has just been shown was restored from memory, so its data may be old. */
    "page:kept": [];
  }
}

/** When the user returns, browsers fire `focus`, `visibilitychange` or both. The delay merges them into one return. */
const RETURN_EVENTS_DEBOUNCE_MS = 50;
/** Limits the refreshes of users who switch between two windows all the time. */
const MIN_REFRESH_INTERVAL_MS = 10_000;
const AUTO_REFRESH_INTERVAL_MS = 30_000;
/** Delays before a failed refresh runs again. A device may wake up before it has a network. */
const RETRY_DELAYS_MS = [2000, 5000, 15_000, 30_000, 60_000, 300_000];

/**
 * Refreshes the page and its parts when data have changed and when the user returns to the app. Some pages are also
 * refreshed at regular intervals. Retries a failed refresh until it succeeds or its page has gone, and also when the
 * device is online again.
 */
export function startAutoRefresh(KIV: Kiv): void {
  const dueRefreshes = new Set<RefreshFunction>();
  const latestRunIds = new WeakMap<RefreshFunction, symbol>();
  let attempts = 0;
  let retryTimer: ReturnType<typeof setTimeout>;
  let lastRefreshAt = Date.now();

  const getPageRegion = () => (KIV.mainRegion.currentView ? KIV.mainRegion : KIV.mainTransitionRegion);
  const getShownRefreshes = (): RefreshFunction[] =>
    [...KIV.partRefreshes, getPageRegion().currentView && getPageRegion().refresh].filter(
      (refresh) => typeof refresh === "function",
    );
  const runDueRefreshes = () => {
    clearTimeout(retryTimer);
    const retryDelay = RETRY_DELAYS_MS[Math.min(attempts, RETRY_DELAYS_MS.length - 1)];
    attempts += 1;
    const refreshesToRun = getShownRefreshes().filter((refresh) => dueRefreshes.has(refresh));
    dueRefreshes.clear();
    if (refreshesToRun.length > 0) clearCachedResponses(KIV, "appointments");
    for (const refresh of refreshesToRun) {
      const runId = Symbol();
      const isLatest = () => latestRunIds.get(refresh) === runId;
      latestRunIds.set(refresh, runId);
      const refreshing = refresh(isLatest).catch(KIV.log);
      void refreshing.then((hasSucceeded) => {
        if (hasSucceeded || !isLatest()) return;
        dueRefreshes.add(refresh);
        clearTimeout(retryTimer);
        retryTimer = setTimeout(runDueRefreshesIfVisible, retryDelay);
      });
    }
  };
  /** Refreshes only while the window is visible. Otherwise the refresh runs when the user returns. */
  const runDueRefreshesIfVisible = () => void (document.visibilityState !== "hidden" && runDueRefreshes());
  const markAllAsDue = () => {
    for (const refresh of getShownRefreshes()) dueRefreshes.add(refresh);
  };
  const refreshAll = () => {
    markAllAsDue();
    runDueRefreshesIfVisible();
  };

  let timers: ReturnType<typeof setTimeout>[] = [];
  const scheduleRefreshOnReturn = () => {
    for (const timer of timers) clearTimeout(timer);
    const announceReturn = () => void KIV.trigger("app:seen");
    const refreshNow = () => {
      lastRefreshAt = Date.now();
      attempts = 0;
      refreshAll();
    };
    const refreshDelay = Math.max(RETURN_EVENTS_DEBOUNCE_MS, lastRefreshAt + MIN_REFRESH_INTERVAL_MS - Date.now());
    timers = [setTimeout(announceReturn, RETURN_EVENTS_DEBOUNCE_MS), setTimeout(refreshNow, refreshDelay)];
  };
  window.addEventListener("focus", scheduleRefreshOnReturn);
  document.addEventListener(
    "visibilitychange",
    () => document.visibilityState === "visible" && scheduleRefreshOnReturn(),
  );
  KIV.on("page:kept", () => {
    const { refresh } = getPageRegion();
    if (typeof refresh === "function") dueRefreshes.add(refresh);
    attempts = 0;
    runDueRefreshesIfVisible();
  });
  KIV.on("data:changed", (data) => {
    // Ignores changes to the user's family, because the pages that show the family handle this event themselves.
    if (data === "family") return;
    markAllAsDue();
    attempts = 0;
    // Runs the refreshes after the current code has finished, so that several changes cause only one refresh. If that
    // code has already replaced the page, the previous page is not refreshed.
    queueMicrotask(runDueRefreshes);
  });
  window.addEventListener("online", () => {
    attempts = 0;
    runDueRefreshesIfVisible();
  });
  setInterval(() => getPageRegion().isAutoRefreshed && refreshAll(), AUTO_REFRESH_INTERVAL_MS);
}
