import { getTimestamp } from "../../utilities/clock.ts";

/** After this time the visitor may be somebody else. It is long enough to recover a password. */
const SAME_VISITOR_MAX_S = 1800;

/** Whether the visitor from that time is probably still the same person. After half an hour it may be somebody else. */
export const isSameVisitor = (lastSeenAt = Number.NEGATIVE_INFINITY): boolean =>
  getTimestamp() - lastSeenAt < SAME_VISITOR_MAX_S;
