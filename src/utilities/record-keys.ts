/**
 * Copies objects with only some of their fields, chosen by key or by value; the originals stay
 * unchanged.
 */
export function pickKeys<Fields extends object, Key extends keyof Fields>(
  record: Fields | null | undefined,
  keys: readonly Key[],
): Partial<Pick<Fields, Key>> {
  const picked: Partial<Pick<Fields, Key>> = {};
  // Skips keys that the record lacks or only inherits, so a null or undefined record gives an
  // empty object.
  for (const key of keys) if (record && Object.hasOwn(record, key)) picked[key] = record[key];
  return picked;
}

export const omitKeys = <Fields extends object, Key extends keyof Fields>(
  record: Fields,
  keys: readonly Key[],
): Omit<Fields, Key> =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key as Key))) as Omit<Fields, Key>;

/** Returns a new object without undefined and null values. */
export const omitMissingFields = (record: object): Record<string, unknown> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined && value !== null));
