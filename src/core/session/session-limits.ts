import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import type { SessionTimeLimits } from "../platform-data.ts";

const CLOCK_TOLERANCE_S = 60;

/** After this time without input the app ends a session whose limits it does not know. */
const DEFAULT_IDLE_DURATION_S = 30 * 60;

type LimitValue = number | string | undefined;
export interface SessionLimitMembers {
  /**
   * Passes the time limits of a session to the page's handlers. Empty limits remove them. Uses the app's own limit if
   * the platform has sent none.
   */
  updateSessionLimits(session?: SessionTimeLimits | null): void;
  /**
   * Passes the latest limits to the handlers again. The platform sends the limits before the header, which sets the
   * handlers, is on the page.
   */
  notifySessionLimits(): void;
  /** The page's header sets these handlers. With `extendsOnInput` each input of the user extends the limit. */
  handleIdleExpiration?: (expiry?: LimitValue, duration?: LimitValue, extendsOnInput?: boolean) => void;
  handleAbsoluteExpiration?: (expiry?: LimitValue) => void;
}

/**
 * Returns by how many seconds the device's clock is ahead of the platform's, or 0 if it looks right. The clock is wrong
 * if a session that the platform has just sent seems to be over, or not to have begun. Without this correction the app
 * would end the session at once.
 */
function getClockOffset(end: number, duration: number): number {
  const now = Math.floor(getTimestamp());
  const start = end - duration;
  return end && duration && (end <= now || start > now + CLOCK_TOLERANCE_S) ? now - start : 0;
}

export function createSessionLimitMembers(KIV: Kiv): SessionLimitMembers {
  let notifyHandlers = () => {};
  return {
    notifySessionLimits: () => notifyHandlers(),
    updateSessionLimits(session?: SessionTimeLimits | null) {
      const areLimitsUnknown =
        KIV.isLoggedIn() && session?.idle_expiration === undefined && session?.absolute_expiration === undefined;
      const defaultLimits = {
        idle_expiration: getTimestamp() + DEFAULT_IDLE_DURATION_S,
        idle_duration: DEFAULT_IDLE_DURATION_S,
      };
      const limits: SessionTimeLimits = areLimitsUnknown ? defaultLimits : (session ?? {});
      const { idle_expiration, idle_duration, absolute_expiration } = limits;
      const clockOffset = getClockOffset(Number(idle_expiration), Number(idle_duration));
      const toDeviceTime = (timestamp: LimitValue) => (Number(timestamp) ? Number(timestamp) + clockOffset : timestamp);
      const [idle, absolute] = [toDeviceTime(idle_expiration), toDeviceTime(absolute_expiration)];
      notifyHandlers = () => {
        KIV.handleIdleExpiration?.(idle, idle_duration, areLimitsUnknown);
        KIV.handleAbsoluteExpiration?.(absolute);
      };
      notifyHandlers();
    },
  };
}
