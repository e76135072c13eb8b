const MAX_ENTRIES = 10;

/**
 * Returns the last ten entries. Values of staff's phone calls and texts are about patients' health, so older ones are
 * dropped.
 */
export const getLatestEntries = <Value>(record: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(record).slice(-MAX_ENTRIES));
