/*
 * Starting the refresh runs a check at once and then on a timer, and each check decides per task
 * whether to send a request. The decision rests on the Unix times of the last runs, which both
 * tasks keep in one local storage record, so a reload does not reset the intervals. A changed
 * catalogue timestamp clears cached lists, while the reservations request leaves its response
 * unused here.
 */
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";

/** Refreshes cached data at regular intervals while the app is open. */
export interface CacheRefresh {
  delay: number;
  intervalID: ReturnType<typeof setInterval> | undefined;
  start(): void;
  stop(): void;
  run(): void;
}

type BackgroundTask = "check_recache" | "reservations";

const CATALOGUE_LIST_NAMES = [
  "insurances",
  "typologies",
  "activities",
  "areas",
  "resources",
  "workingtime",
  "provinces",
];

const getUnixTime = () => Math.floor(Date.now() / 1000);

export function createCacheRefresh(KIV: Kiv): CacheRefresh {
  const getLastRuns = () => KIV.localStorage.get("background") ?? {};
  // Times are in seconds. With a last run at 1000 and an interval of 300, the task is due from
  // 1301. A task without a saved run counts from 0, so it is due at once.
  const isDue = (task: BackgroundTask) =>
    (getLastRuns()[task] ?? 0) + (KIV.config.getAjaxPolling(task) ?? 300) < getUnixTime();
  // Reads the record again just before writing, so that the other task's time is kept.
  const saveLastRun = (task: BackgroundTask) =>
    KIV.localStorage.set("background", { ...getLastRuns(), [task]: getUnixTime() });

  /** Deletes the cached catalogue lists if the platform's timestamp shows that the catalogue has changed. */
  const checkCatalogue = async () => {
    const response = await KIV.ajax({ fetch_fn: "check_recache", loading: { enabled: false }, background: true });
    // Saved before the result is checked, so a response other than "OK" also waits for the full
    // interval. A rejected request saves nothing and is repeated at the next tick.
    saveLastRun("check_recache");
    if (response?.result !== "OK" || empty(response.return)) return;
    const catalogueTimestamp = toInteger(response.return);
    if (catalogueTimestamp === KIV.permanentLocalStorage.get("lastRecacheTimestamp")) return;
    // The new timestamp is stored only after this loop. If clearing throws, the next check still
    // sees a change.
    for (const name of CATALOGUE_LIST_NAMES) KIV.clearResponseCacheItemsByJsonFn(name);
    KIV.permanentLocalStorage.set("lastRecacheTimestamp", catalogueTimestamp);
  };

  const fetchReservations = async () => {
    const querystring = { pastRes: true, pager_limit: 0, userid: KIV.getLoggedUserId() };
    const response = await KIV.ajaxRest({
      searchPath: "reservations",
      querystring,
      ajax: { options: { method: "GET" } },
      loading: { enabled: false },
      background: true,
    });
    // Without "OK" the task stays due, so the next tick tries again.
    if (response.result === "OK") saveLastRun("reservations");
  };

  // Only logs a failure, because the task runs again later.
  const runTask = (task: () => Promise<void>) => task().catch((failure) => KIV.log(failure));

  const background: CacheRefresh = {
    delay: 60_000,
    intervalID: undefined,
    start() {
      // Prevents a second timer if the refresh is already running.
      background.stop();
      background.run();
      background.intervalID = setInterval(background.run, background.delay);
    },
    stop() {
      clearInterval(background.intervalID);
      background.intervalID = undefined;
    },
    run() {
      const { config } = KIV;
      if (config.isSettingOn("wantsRecache") && isDue("check_recache")) runTask(checkCatalogue);
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (isPatient && config.isSettingOn("searchReservationsCache") && isDue("reservations")) {
        runTask(fetchReservations);
      }
    },
  };
  return background;
}
