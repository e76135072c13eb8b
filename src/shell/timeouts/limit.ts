import type { Kiv } from "../../core/kiv.ts";
import { logoutFromMenu } from "../header/menu-item.ts";
import { runAt } from "./clock.ts";
import type { WarningType } from "./warning.ts";

const MINUTE = 60_000;

/** How long before its end a session warns: whoever works at a front desk has more to finish. */
const leads: Record<Exclude<WarningType, "KIOSK_VISITOR">, { patient: number; backOffice: number }> = {
  DIALOG_TYPE_IDLE: { patient: MINUTE / 2, backOffice: 15 * MINUTE },
  DIALOG_TYPE_ABSOLUTE: { patient: 5 * MINUTE, backOffice: 30 * MINUTE },
};

/** So long the line is left to the first page. */
const AT_REST = 10_000;

const loadWarning = () => import("./warning.ts");

interface LimitActions {
  onWarning: () => void;
  onExpiry: () => void;
}

/** This window's own timers and dialog for one limit of the session. */
export function limitTimers(KIV: Kiv, type: keyof typeof leads, { onWarning, onExpiry }: LimitActions) {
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
        // A bad connection must not let a session end unannounced.
        runAt(Date.now() + AT_REST, () => loadWarning().catch(() => {})),
        runAt(moment - lead, onWarning),
        runAt(moment, () => {
          disarm();
          onExpiry();
        }),
      ];
    },
    warn(onConfirm: () => void) {
      hideWarning();
      if (end === undefined) return;
      const onLeave = KIV.isKioskKiv() ? () => logoutFromMenu(KIV) : undefined;
      const warning = { type, end, onConfirm, onLeave };
      let [isHidden, close] = [false, () => {}];
      closeWarning = () => {
        isHidden = true;
        close();
      };
      loadWarning().then(({ showWarning }) => {
        if (!isHidden) close = showWarning(KIV, warning);
      }, KIV.log);
    },
  };
}
