import { getTimestamp } from "../../utilities/clock.ts";
import type { SessionRecord } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

const MINUTE = 60;

type Limit = number | string | undefined;
export interface LimitMembers {
  /** Hands the limits of a session record on; an empty record takes them away. */
  followSessionLimits(session?: SessionRecord | null): void;
  /** Tells the latest ones again: the platform names them before the header, which watches them, is on the page. */
  tellSessionLimits(): void;
  /** Set by the page shell. */
  handleIdleExpiration?: (expiry?: Limit, duration?: Limit) => void;
  handleAbsoluteExpiration?: (expiry?: Limit) => void;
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
  let tell = () => {};
  return {
    tellSessionLimits: () => tell(),
    followSessionLimits(session?: SessionRecord | null) {
      const { idle_expiration, idle_duration, absolute_expiration } = session ?? {};
      const ahead = clockAhead(Number(idle_expiration), Number(idle_duration));
      const here = (moment: Limit) => (Number(moment) ? Number(moment) + ahead : moment);
      const [idle, absolute] = [here(idle_expiration), here(absolute_expiration)];
      tell = () => {
        KIV.handleIdleExpiration?.(idle, idle_duration);
        KIV.handleAbsoluteExpiration?.(absolute);
      };
      tell();
    },
  };
}
