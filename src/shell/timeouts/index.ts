import type { Kiv } from "../../core/kiv.ts";
import { reloadPage } from "../../core/navigation/leave-page.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { getSessionEndAlert } from "../../core/session/link-session.ts";
import { t } from "../../translations/translator.ts";
import { createLimitTimers } from "./limit-timers.ts";
import { createSessionEndHandler } from "./session-end.ts";
import { loadTimeouts, saveTimeouts, secondsToMilliseconds } from "./stored-timeouts.ts";

type ExpireSession = (isIdle: boolean) => void;

/** Whether the back office has opened the app for staff, and therefore controls their session. */
const isSessionControlledByParentPage = (KIV: Kiv) =>
  KIV.isAdminLoggedIn() && KIV.config.isInternalKiv() && !KIV.config.isLanzaderaKiv();

/** The shortest time between two extensions by the user's input, because each extension writes to browser storage. */
const MIN_EXTENSION_INTERVAL_MS = 10_000;

function createIdleLimit(KIV: Kiv, expire: ExpireSession) {
  /**
   * By how much each input extends the app's own limit. 0 if the platform has sent a limit, which only the platform can
   * extend.
   */
  let inputExtensionMs = 0;
  const timers = createLimitTimers(KIV, "DIALOG_TYPE_IDLE", {
    onWarning() {
      if (syncWithSavedLimit()) return;
      if (loadTimeouts(KIV).absolute_accepted) KIV.getLoggedUser().extendSession().catch(KIV.log);
      else timers.openWarning(extendSession);
    },
    onExpiry: () => syncWithSavedLimit() || expire(true),
  });

  /**
   * Starts the timers for a limit. The app's own limit is so short that staff are warned as late as patients. In the
   * launcher it does not end the session, because the app does not notice work in other parts of the launcher.
   */
  function startTimers(end: number): void {
    if (inputExtensionMs && KIV.config.isLanzaderaKiv()) timers.stop();
    else timers.start(end, !inputExtensionMs);
  }

  /** Extends the limit and returns true if the saved limit is later, because the user was active in any window. */
  function syncWithSavedLimit(): boolean {
    const { idle_timer = 0 } = loadTimeouts(KIV);
    if (idle_timer <= Math.max(Date.now(), timers.getEnd() ?? 0)) return false;
    startTimers(idle_timer);
    return true;
  }

  function extendOnInput(): void {
    const end = Date.now() + inputExtensionMs;
    if (!inputExtensionMs || end - (loadTimeouts(KIV).idle_timer ?? 0) < MIN_EXTENSION_INTERVAL_MS) return;
    saveTimeouts(KIV, { idle_timer: end });
  }
  for (const type of ["pointerdown", "keydown", "wheel"]) window.addEventListener(type, extendOnInput, true);

  async function extendSession(): Promise<void> {
    try {
      // The platform responds with the new limits, which `updateSessionLimits` passes to `setExpiry`.
      await KIV.getLoggedUser().extendSession();
      KIV.execute("KIV:alert", { type: "success", msg: t("Kiv Idle Timeout Extended") });
    } catch (error) {
      const { msg } = (error ?? {}) as Partial<ResponseEnvelope>;
      KIV.execute("KIV:alert", { type: "danger", msg: msg || t("Something Went Wrong") });
    }
    timers.hideWarning();
  }

  return {
    syncWithOtherWindow: () => timers.getEnd() !== undefined && syncWithSavedLimit(),
    setExpiry(expiry?: number | string, duration?: number | string, extendsOnInput = false): void {
      const end = secondsToMilliseconds(expiry);
      inputExtensionMs = extendsOnInput ? secondsToMilliseconds(duration) : 0;
      if (isSessionControlledByParentPage(KIV)) {
        KIV.parentPage.handleIdleExpiration(extendsOnInput ? undefined : expiry);
      } else if (end) {
        startTimers(end);
        const { idle_timer = 0, idle_timer_duration = secondsToMilliseconds(duration) } = loadTimeouts(KIV);
        saveTimeouts(KIV, { idle_timer: Math.max(idle_timer, end), idle_timer_duration });
      } else {
        timers.stop();
        saveTimeouts(KIV, { idle_timer: undefined, idle_timer_duration: undefined });
      }
    },
  };
}

function createAbsoluteLimit(KIV: Kiv, expire: ExpireSession) {
  const isAccepted = () => loadTimeouts(KIV).absolute_accepted === true;
  const timers = createLimitTimers(KIV, "DIALOG_TYPE_ABSOLUTE", {
    onWarning: () => isAccepted() || timers.openWarning(acceptWarning),
    onExpiry: () => expire(false),
  });
  const acceptWarning = () => {
    timers.hideWarning();
    saveTimeouts(KIV, { absolute_accepted: true });
  };

  return {
    syncWithOtherWindow: () => isAccepted() && timers.hideWarning(),
    setExpiry(expiry?: number | string): void {
      if (isSessionControlledByParentPage(KIV)) return;
      const end = secondsToMilliseconds(expiry);
      if (!end) {
        timers.stop();
        saveTimeouts(KIV, { absolute_timer: undefined, absolute_accepted: undefined });
      } else if (timers.getEnd() === undefined) {
        timers.start(end);
        const { absolute_timer = end } = loadTimeouts(KIV);
        saveTimeouts(KIV, { absolute_timer });
      }
    },
  };
}

/**
 * Warns before the session expires, and then signs the user out in all windows of the browser. In the phone app, only
 * the sessions of one-time users have a limit. At a kiosk, first checks whether the previous user is still there.
 */
export async function startSessionTimeouts(KIV: Kiv): Promise<void> {
  KIV.on("one-visit:ending", (end) => {
    import("./warn-one-time-user.ts").then((code) => code.warnOneTimeUser(KIV, 1000 * end), KIV.log);
  });
  if (KIV.config.isMobileApp()) return;
  const sessionEndHandler = createSessionEndHandler(KIV);
  const expire = (isIdle: boolean) => {
    if (KIV.config.isLanzaderaKiv()) KIV.parentPage.handleLogout(isIdle);
    else sessionEndHandler.expire(getSessionEndAlert(KIV, isIdle ? "Kiv Idle Timeout Expired" : undefined));
  };
  const idleLimit = createIdleLimit(KIV, expire);
  const absoluteLimit = createAbsoluteLimit(KIV, expire);
  KIV.handleIdleExpiration = idleLimit.setExpiry;
  KIV.handleAbsoluteExpiration = absoluteLimit.setExpiry;
  KIV.notifySessionLimits();
  window.addEventListener("storage", (event) => {
    if (event.key !== KIV.permanentLocalStorage.id) return;
    sessionEndHandler.syncWithOtherWindow(event);
    idleLimit.syncWithOtherWindow();
    absoluteLimit.syncWithOtherWindow();
  });
  // Reloads a page that the browser has restored from its cache if the session has changed, because the page may show
  // another user's data.
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted || KIV.permanentLocalStorage.get("sessionid") === KIV.getSessionid()) return;
    document.body.hidden = true;
    reloadPage();
  });
  if (KIV.isKioskKiv()) await (await KIV.retryLoad(() => import("./kiosk-presence-check.ts"))).startPresenceCheck(KIV);
}
