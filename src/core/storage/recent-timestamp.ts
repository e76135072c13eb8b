import { getTimestamp } from "../../utilities/clock.ts";

/**
 * After half an hour, the app assumes that another visitor uses the browser. The time is long enough to recover a
 * password.
 */
const SAME_VISITOR_MAX_S = 1800;

/** Whether the browser is probably still used by the same visitor as at `lastSeenAt`, a time in seconds. */
export const isRecentTimestamp = (lastSeenAt = Number.NEGATIVE_INFINITY): boolean =>
  getTimestamp() - lastSeenAt < SAME_VISITOR_MAX_S;
