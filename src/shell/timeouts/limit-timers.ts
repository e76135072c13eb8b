import type { Kiv } from "../../core/kiv.ts";
import { logoutFromMenu } from "../header/menu-item.ts";
import { scheduleAt } from "./timers.ts";
import type { WarningReason } from "./warning.ts";

const MINUTE_MS = 60_000;

/**
 * How long before the end of the session the warning appears. Staff are warned earlier, because they have more work to
 * finish.
 */
const WARNING_LEAD_TIMES_MS: Record<
  Exclude<WarningReason, "KIOSK_VISITOR">,
  { patient: number; backOffice: number }
> = {
  DIALOG_TYPE_IDLE: { patient: MINUTE_MS / 2, backOffice: 15 * MINUTE_MS },
  DIALOG_TYPE_ABSOLUTE: { patient: 5 * MINUTE_MS, backOffice: 30 * MINUTE_MS },
};

/**
 * Delay after the start of the timers before the code of the warning is preloaded, so that the first page loads faster.
 */
const WARNING_PRELOAD_DELAY_MS = 10_000;

const importWarning = () => import("./warning.ts");

interface LimitCallbacks {
  onWarning: () => void;
  onExpiry: () => void;
}

/** Creates the timers and the warning for one limit of the session in this window. */
export function createLimitTimers(
  KIV: Kiv,
  reason: keyof typeof WARNING_LEAD_TIMES_MS,
  { onWarning, onExpiry }: LimitCallbacks,
) {
  let endTimestamp: number | undefined;
  let sessionid: string | undefined;
  let cancelFunctions: (() => void)[] = [];
  let closeWarning: (() => void) | undefined;

  const hideWarning = () => {
    closeWarning?.();
    closeWarning = undefined;
  };
  const stop = () => {
    for (const cancel of cancelFunctions) cancel();
    cancelFunctions = [];
    endTimestamp = undefined;
    hideWarning();
  };

  return {
    /** Returns when the current session ends, or undefined if the limit is not active. */
    getEnd: () => (sessionid === KIV.getSessionid() ? endTimestamp : undefined),
    stop,
    hideWarning,
    start(timestamp: number, warnsStaffEarlier = true) {
      stop();
      endTimestamp = timestamp;
      sessionid = KIV.getSessionid();
      const leadTimeMs =
        WARNING_LEAD_TIMES_MS[reason][warnsStaffEarlier && KIV.isAdminLoggedIn() ? "backOffice" : "patient"];
      cancelFunctions = [
        // Preloads the warning, so that it appears even if the connection is lost later.
        scheduleAt(Date.now() + WARNING_PRELOAD_DELAY_MS, () => importWarning().catch(() => {})),
        scheduleAt(timestamp - leadTimeMs, onWarning),
        scheduleAt(timestamp, () => {
          stop();
          onExpiry();
        }),
      ];
    },
    openWarning(onConfirm: () => void) {
      hideWarning();
      if (endTimestamp === undefined) return;
      const onLeave = KIV.isKioskKiv() ? () => logoutFromMenu(KIV) : undefined;
      const warning = { reason, end: endTimestamp, onConfirm, onLeave };
      let [isClosed, close] = [false, () => {}];
      closeWarning = () => {
        isClosed = true;
        close();
      };
      importWarning().then(({ showWarning }) => {
        if (!isClosed) close = showWarning(KIV, warning);
      }, KIV.log);
    },
  };
}
