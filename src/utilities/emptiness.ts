const EMPTY_VALUES: unknown[] = ["", "null", null, undefined, "undefined"];

/**
 * Includes inherited members. Otherwise files and page elements would seem empty, because all their members are
 * inherited.
 */
function hasMembers(value: object): boolean {
  for (const _ in value) return true;
  return false;
}

/**
 * Returns true for empty texts, null, undefined, "null", "undefined", and objects or lists without members. Returns
 * false for 0, "0" and false.
 */
export function realEmpty<Value>(value: Value): value is Extract<Value, "" | null | undefined> {
  return EMPTY_VALUES.includes(value) || (typeof value === "object" && value !== null && !hasMembers(value));
}

/** Like `realEmpty`, but also true for 0, "0" and false, because the platform sends flags in all these forms. */
export function empty<Value>(value: Value): value is Extract<Value, "" | 0 | false | null | undefined> {
  const candidate: unknown = value;
  return candidate === 0 || candidate === "0" || candidate === false || realEmpty(candidate);
}

export const isUndefined = (value: unknown): value is undefined => value === undefined;
