const MAX_ENTRIES = 10;

/**
 * Returns the last ten entries of a record. The phone calls and drafts of staff are about patients' health, so the app
 * does not keep older ones.
 */
export const getLatestEntries = <Value>(record: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(record).slice(-MAX_ENTRIES));
