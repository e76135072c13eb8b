import { getTimestamp } from "../../utilities/clock.ts";
import type { SessionRecord } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

type Limit = number | string | undefined;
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

export function sessionLimits(KIV: Kiv) {
  const handleIdle = keptHandler(KIV, "handleIdleExpiration");
  const handleAbsolute = keptHandler(KIV, "handleAbsoluteExpiration");
  return {
    followSessionLimits(session?: SessionRecord | null) {
      const { idle_expiration: end, idle_duration, absolute_expiration } = session ?? {};
      const [now, lasts] = [getTimestamp(), Number(idle_duration)];
      // A session of which the platform tells is not over: only this device's clock can be ahead. Whoever has set it by
      // hand would be signed out as soon as they are signed in.
      const ahead = lasts && Number(end) < now ? now + lasts - Number(end) : 0;
      const here = (moment: Limit) => (Number(moment) ? Number(moment) + ahead : moment);
      handleIdle(here(end), idle_duration);
      handleAbsolute(here(absolute_expiration));
    },
  };
}
