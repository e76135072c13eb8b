import type { Kiv } from "../kiv.ts";
import { dropAnswers } from "./outcome.ts";
import type { Reading } from "./readings.ts";

declare module "../kiv.ts" {
  interface AppEvents {
    /** Somebody looks at the app again, perhaps from the device's settings. What the platform has is read by itself. */
    "app:seen": [];
    /** The page that has just been shown is what was kept from earlier. */
    "page:kept": [];
  }
}

/** Browsers tell of one return by two events, and by either alone where a window was only covered or another one used. */
const TOGETHER = 50;
/** Whoever works in two windows beside each other comes back all the time. */
const AT_MOST_EVERY = 10_000;
const WATCHED_EVERY = 30_000;
/** After a reading that has failed: a device is awake before it has a network, and says only once that it has one. */
const TRIES = [2000, 5000, 15_000, 30_000, 60_000, 300_000];

/**
 * Has what stands there read anew whenever something has changed or somebody comes back to it, and again until that has
 * worked or it is gone.
 */
export function watchReturns(KIV: Kiv): void {
  const due = new Set<Reading>();
  const latest = new WeakMap<Reading, symbol>();
  let tries = 0;
  let nextTry: ReturnType<typeof setTimeout>;
  let readAt = Date.now();

  const page = () => (KIV.mainRegion.currentView ? KIV.mainRegion : KIV.mainTransitionRegion);
  const standing = (): Reading[] =>
    [...KIV.readings, page().currentView && page().reading].filter((reading) => typeof reading === "function");
  const readDue = () => {
    clearTimeout(nextTry);
    const wait = TRIES[Math.min(tries, TRIES.length - 1)];
    tries += 1;
    const readings = standing().filter((reading) => due.has(reading));
    due.clear();
    if (readings.length > 0) dropAnswers(KIV, "appointments");
    for (const reading of readings) {
      const turn = Symbol();
      const isLatest = () => latest.get(reading) === turn;
      latest.set(reading, turn);
      const reads = reading(isLatest).catch(KIV.log);
      void reads.then((hasWorked) => {
        if (hasWorked || !isLatest()) return;
        due.add(reading);
        clearTimeout(nextTry);
        nextTry = setTimeout(readSeen, wait);
      });
    }
  };
  /** Where nobody looks, whoever comes back has it read then. */
  const readSeen = () => void (document.visibilityState !== "hidden" && readDue());
  const addAll = () => {
    for (const reading of standing()) due.add(reading);
  };
  const readAll = () => {
    addAll();
    readSeen();
  };

  let timers: ReturnType<typeof setTimeout>[] = [];
  const comeBack = () => {
    for (const timer of timers) clearTimeout(timer);
    const seen = () => void KIV.trigger("app:seen");
    const read = () => {
      readAt = Date.now();
      tries = 0;
      readAll();
    };
    const wait = Math.max(TOGETHER, readAt + AT_MOST_EVERY - Date.now());
    timers = [setTimeout(seen, TOGETHER), setTimeout(read, wait)];
  };
  window.addEventListener("focus", comeBack);
  document.addEventListener("visibilitychange", () => document.visibilityState === "visible" && comeBack());
  KIV.on("page:kept", () => {
    const { reading } = page();
    if (typeof reading === "function") due.add(reading);
    tries = 0;
    readSeen();
  });
  KIV.on("data:changed", (data) => {
    // The family is known here by then.
    if (data === "family") return;
    addAll();
    tries = 0;
    // Once for all that changes together, and not on a page that the change leads away from.
    queueMicrotask(readDue);
  });
  window.addEventListener("online", () => {
    tries = 0;
    readSeen();
  });
  setInterval(() => page().isWatched && readAll(), WATCHED_EVERY);
}
