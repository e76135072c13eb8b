const EMPTY_VALUES: unknown[] = ["", "null", null, undefined, "undefined"];

/** Inherited members count too: a chosen file or a page element holds all of its members on its prototype. */
function hasMembers(value: object): boolean {
  for (const _ in value) return true;
  return false;
}

/** Empty texts, their spelled-out forms and records or lists without members; 0, "0" and false are values. */
export function realEmpty<Value>(value: Value): value is Extract<Value, "" | null | undefined> {
  return EMPTY_VALUES.includes(value) || (typeof value === "object" && value !== null && !hasMembers(value));
}

/** As `realEmpty`, and 0, "0" and false are empty too: the platform's flags arrive as any of them. */
export function empty<Value>(value: Value): value is Extract<Value, "" | 0 | false | null | undefined> {
  const candidate: unknown = value;
  return candidate === 0 || candidate === "0" || candidate === false || realEmpty(candidate);
}

export const isUndefined = (value: unknown): value is undefined => value === undefined;
