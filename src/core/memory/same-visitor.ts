import { getTimestamp } from "../../utilities/clock.ts";

/** Seconds: long enough to recover a password on the way. */
const LASTS = 1800;

/** Whether the visitor who was here then is still the one who signs in now. Later it may be somebody else. */
export const isSameVisitor = (since = Number.NEGATIVE_INFINITY): boolean => getTimestamp() - since < LASTS;
