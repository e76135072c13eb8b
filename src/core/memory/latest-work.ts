const KEPT = 10;

/** Staff's work tells of people's health: of their calls, and of what they have written, only the latest is kept. */
export const latestWork = <Value>(record: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(record).slice(-KEPT));
