import type { Kiv } from "../../core/kiv.ts";
import { runAt } from "./clock.ts";
import { loadWarning, showWarning } from "./warning.ts";
import type { WarningType } from "./warning-content.ts";

const MINUTE = 60_000;

/** How long before its end a session warns: whoever works at a front desk has more to finish. */
const leads: Record<WarningType, { patient: number; backOffice: number }> = {
  DIALOG_TYPE_IDLE: { patient: MINUTE / 2, backOffice: 15 * MINUTE },
  DIALOG_TYPE_ABSOLUTE: { patient: 5 * MINUTE, backOffice: 30 * MINUTE },
};

interface LimitActions {
  onWarning: () => void;
  onExpiry: () => void;
}

/** This window's own timers and dialog for one limit of the session. */
export function limitTimers(KIV: Kiv, type: WarningType, { onWarning, onExpiry }: LimitActions) {
  let end: number | undefined;
  let sessionid: string | undefined;
  let running: (() => void)[] = [];
  let closeWarning: (() => void) | undefined;

  const hideWarning = () => {
    closeWarning?.();
    closeWarning = undefined;
  };
  const disarm = () => {
    for (const cancel of running) cancel();
    running = [];
    end = undefined;
    hideWarning();
  };

  return {
    /** When the present session ends; undefined while its limit is not watched. */
    end: () => (sessionid === KIV.getSessionid() ? end : undefined),
    disarm,
    hideWarning,
    arm(moment: number) {
      disarm();
      end = moment;
      sessionid = KIV.getSessionid();
      const lead = leads[type][KIV.isAdminLoggedIn() ? "backOffice" : "patient"];
      running = [
        // Early, so that the dialog shows in time on a slow connection; if this fails, the showing tries again.
        runAt(moment - lead - MINUTE, () => loadWarning().catch(() => {})),
        runAt(moment - lead, onWarning),
        runAt(moment, () => {
          disarm();
          onExpiry();
        }),
      ];
    },
    warn(onConfirm: () => void) {
      hideWarning();
      if (end !== undefined) closeWarning = showWarning(KIV, { type, end, onConfirm });
    },
  };
}
