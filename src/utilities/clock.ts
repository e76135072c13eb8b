const DAY = 86_400;

/** Now in seconds, with the fraction. */
export const getTimestamp = () => Date.now() / 1000;

/** Today's midnight in UTC, in seconds. */
export function getTodayTimestamp(): number {
  const now = Math.floor(getTimestamp());
  return now - (now % DAY);
}
