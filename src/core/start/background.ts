/*
 * Refreshes cached data on a timer: start runs at once and then after every delay, and each tick
 * begins the tasks whose interval has passed. The last run of each task is kept in seconds in one
 * record of KIV.localStorage, which decides what is due. Ticks do not wait for requests, and stop
 * ends the timer but not a request under way.
 */
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";

/** Keeps cached data fresh while the app is open. */
export interface BackgroundModule {
  delay: number;
  intervalID: ReturnType<typeof setInterval> | undefined;
  start(): void;
  stop(): void;
  run(): void;
}

type Task = "check_recache" | "reservations";

const catalogue = ["insurances", "typologies", "activities", "areas", "resources", "workingtime", "provinces"];

const now = () => Math.floor(Date.now() / 1000);

export function backgroundModule(KIV: Kiv): BackgroundModule {
  const lastRuns = () => KIV.localStorage.get("background") ?? {};
  // With a last run at 1000 and the default of 300 seconds, the task is due from 1301 on. Without
  // a record it is due at once.
  const isDue = (task: Task) => (lastRuns()[task] ?? 0) + (KIV.config.getAjaxPolling(task) ?? 300) < now();
  // Copies the current record, so that one task keeps the other's time.
  const record = (task: Task) => KIV.localStorage.set("background", { ...lastRuns(), [task]: now() });

  /** The platform changes its stamp whenever the clinic's catalogue changes. */
  const checkCatalogue = async () => {
    const answer = await KIV.ajax({ fetch_fn: "check_recache", loading: { enabled: false }, background: true });
    record("check_recache");
    if (answer?.result !== "OK" || empty(answer.return)) return;
    const stamp = wholeNumber(answer.return);
    if (stamp === KIV.permanentLocalStorage.get("lastRecacheTimestamp")) return;
    for (const name of catalogue) KIV.clearResponseCacheItemsByJsonFn(name);
    // Stored after the clearing. If that throws, the stamp still differs on the next run and the
    // caches are cleared again.
    KIV.permanentLocalStorage.set("lastRecacheTimestamp", stamp);
  };

  const fetchReservations = async () => {
    const querystring = { pastRes: true, pager_limit: 0, userid: KIV.getLoggedUserId() };
    const answer = await KIV.ajaxRest({
      searchPath: "reservations",
      querystring,
      ajax: { options: { method: "GET" } },
      loading: { enabled: false },
      background: true,
    });
    if (answer.result === "OK") record("reservations");
  };

  // A task that fails is not recorded, so that the next tick tries it again.
  const attempt = (task: () => Promise<void>) => task().catch((failure) => KIV.log(failure));

  const background: BackgroundModule = {
    delay: 60_000,
    intervalID: undefined,
    start() {
      // A second start would otherwise leave two timers running, and stop could end only the later
      // one.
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
      if (config.isSettingOn("wantsRecache") && isDue("check_recache")) attempt(checkCatalogue);
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (isPatient && config.isSettingOn("searchReservationsCache") && isDue("reservations")) {
        attempt(fetchReservations);
      }
    },
  };
  return background;
}
