import { getTimestamp } from "../../utilities/clock.ts";
import type { SessionRecord } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

const MINUTE = 60;

type Limit = number | string | undefined;
export interface LimitMembers {
  /** Hands the limits of a session record on; an empty record takes them away. */
  followSessionLimits(session?: SessionRecord | null): void;
  /** Set by the page shell. What is called before is kept and handed over once the page shell sets it. */
  handleIdleExpiration?: (expiry?: number | string, duration?: number | string) => void;
  handleAbsoluteExpiration?: (expiry?: number | string) => void;
}

type LimitHandler = (expiry?: Limit, duration?: Limit) => void;

/**
 * The platform tells the limits of a session before the header, which watches them, is on the page, and each new header
 * watches anew. So what was last told is kept, and handed to every handler that is put in place.
 */
function keptHandler(KIV: Kiv, name: "handleIdleExpiration" | "handleAbsoluteExpiration"): LimitHandler {
  let handler: LimitHandler | undefined;
  let told: [Limit, Limit] | undefined;
  const tell: LimitHandler = (expiry, duration) => {
    told = [expiry, duration];
    handler?.(expiry, duration);
  };
  Object.defineProperty(KIV, name, {
    configurable: true,
    enumerable: true,
    get: () => tell,
    set(next: LimitHandler | undefined) {
      handler = next;
      if (told) next?.(...told);
    },
  });
  return tell;
}

/**
 * By how many seconds this device's clock is ahead, where that is certain: a session of which the platform tells is not
 * over yet, and its time has begun. Otherwise whoever has set the clock by hand is signed out as soon as they are signed in.
 */
function clockAhead(end: number, duration: number): number {
  const now = Math.floor(getTimestamp());
  const begin = end - duration;
  return end && duration && (end <= now || begin > now + MINUTE) ? now - begin : 0;
}

export function sessionLimits(KIV: Kiv): LimitMembers {
  const handleIdle = keptHandler(KIV, "handleIdleExpiration");
  const handleAbsolute = keptHandler(KIV, "handleAbsoluteExpiration");
  return {
    followSessionLimits(session?: SessionRecord | null) {
      const { idle_expiration, idle_duration, absolute_expiration } = session ?? {};
      const ahead = clockAhead(Number(idle_expiration), Number(idle_duration));
      const here = (moment: Limit) => (Number(moment) ? Number(moment) + ahead : moment);
      handleIdle(here(idle_expiration), idle_duration);
      handleAbsolute(here(absolute_expiration));
    },
  };
}
