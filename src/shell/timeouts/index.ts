import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { reloadPage } from "../../core/navigation/leave-page.ts";
import { endOfSession } from "../../core/session/link-session.ts";
import { t } from "../../phrases/translator.ts";
import { limitTimers } from "./limit.ts";
import { sessionEnd } from "./session-end.ts";
import { changeTimeouts, readTimeouts, toMilliseconds } from "./timeouts-record.ts";

type Expire = (isIdle: boolean) => void;

/** A page of the back office watches over the session of its own users. */
const isWatchedOutside = (KIV: Kiv) =>
  KIV.isAdminLoggedIn() && KIV.config.isInternalKiv() && !KIV.config.isLanzaderaKiv();

function idleLimit(KIV: Kiv, expire: Expire) {
  const timers = limitTimers(KIV, "DIALOG_TYPE_IDLE", {
    onWarning() {
      if (followOtherWindow()) return;
      if (readTimeouts(KIV).absolute_accepted) KIV.getLoggedUser().extendSession().catch(KIV.log);
      else timers.warn(keepSignedIn);
    },
    onExpiry: () => followOtherWindow() || expire(true),
  });

  /** Whoever goes on working in one window keeps the others alive. */
  function followOtherWindow(): boolean {
    const { idle_timer = 0 } = readTimeouts(KIV);
    if (idle_timer <= Math.max(Date.now(), timers.end() ?? 0)) return false;
    timers.arm(idle_timer);
    return true;
  }

  async function keepSignedIn(): Promise<void> {
    try {
      // The answer's new limits come back to this module by way of the user's record.
      await KIV.getLoggedUser().extendSession();
      KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Idle Timeout Extended") });
    } catch (failure) {
      const { msg } = (failure ?? {}) as Partial<ResponseEnvelope>;
      KIV.execute("KIV:alert", { type: "danger", msg: msg || t("Something Went Wrong") });
    }
    timers.hideWarning();
  }

  return {
    followOtherWindow: () => timers.end() !== undefined && followOtherWindow(),
    handle(expiry?: number | string, duration?: number | string): void {
      const end = toMilliseconds(expiry);
      if (isWatchedOutside(KIV)) {
        KIV.embeddingPage.handleIdleExpiration(expiry);
      } else if (end) {
        timers.arm(end);
        const { idle_timer = 0, idle_timer_duration = toMilliseconds(duration) } = readTimeouts(KIV);
        changeTimeouts(KIV, { idle_timer: Math.max(idle_timer, end), idle_timer_duration });
      } else {
        timers.disarm();
        changeTimeouts(KIV, { idle_timer: undefined, idle_timer_duration: undefined });
      }
    },
  };
}

function absoluteLimit(KIV: Kiv, expire: Expire) {
  const isAccepted = () => readTimeouts(KIV).absolute_accepted === true;
  const timers = limitTimers(KIV, "DIALOG_TYPE_ABSOLUTE", {
    onWarning: () => isAccepted() || timers.warn(accept),
    onExpiry: () => expire(false),
  });
  const accept = () => {
    timers.hideWarning();
    changeTimeouts(KIV, { absolute_accepted: true });
  };

  return {
    followOtherWindow: () => isAccepted() && timers.hideWarning(),
    handle(expiry?: number | string): void {
      if (isWatchedOutside(KIV)) return;
      const end = toMilliseconds(expiry);
      if (!end) {
        timers.disarm();
        changeTimeouts(KIV, { absolute_timer: undefined, absolute_accepted: undefined });
      } else if (timers.end() === undefined) {
        timers.arm(end);
        const { absolute_timer = end } = readTimeouts(KIV);
        changeTimeouts(KIV, { absolute_timer });
      }
    },
  };
}

/**
 * Warns before the session ends and signs the person out when it does, in every window of the browser alike. In the
 * phone app only that of somebody without an account has a limit. Resolves once it is certain whose turn it is.
 */
export async function startSessionTimeouts(KIV: Kiv): Promise<void> {
  KIV.on("one-visit:ending", (end) => {
    import("./one-visit.ts").then((code) => code.warnVisitor(KIV, 1000 * end), KIV.log);
  });
  if (KIV.config.isMobileApp()) return;
  const session = sessionEnd(KIV);
  const expire = (isIdle: boolean) => {
    if (KIV.config.isLanzaderaKiv()) KIV.embeddingPage.handleLogout(isIdle);
    else session.expire(endOfSession(KIV, isIdle ? "Kiv Idle Timeout Expired" : undefined));
  };
  const idle = idleLimit(KIV, expire);
  const absolute = absoluteLimit(KIV, expire);
  KIV.handleIdleExpiration = idle.handle;
  KIV.handleAbsoluteExpiration = absolute.handle;
  KIV.tellSessionLimits();
  window.addEventListener("storage", (event) => {
    if (event.key !== KIV.permanentLocalStorage.id) return;
    session.followOtherWindow(event);
    idle.followOtherWindow();
    absolute.followOtherWindow();
  });
  // Browsers keep a page that was left as it stood, and what it knows of the stores may be of somebody who has gone since.
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted || KIV.permanentLocalStorage.get("sessionid") === KIV.getSessionid()) return;
    document.body.hidden = true;
    reloadPage();
  });
  if (KIV.isKioskKiv()) await (await KIV.retryLoad(() => import("./kiosk-visitor.ts"))).watchVisitors(KIV);
}
