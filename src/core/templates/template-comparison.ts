/** Settings and wire values come as numbers or as texts of digits, and templates must find 1 and "1" equal. */
export function looselyEqual(a: unknown, b: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: see above
  return a == b;
}

type Comparison = (a: unknown, b: unknown) => boolean;

const comparisons: Record<string, Comparison | undefined> = {
  "==": looselyEqual,
  "!=": (a, b) => !looselyEqual(a, b),
  "===": (a, b) => a === b,
  "<": (a, b) => (a as number) < (b as number),
  "<=": (a, b) => (a as number) <= (b as number),
  ">": (a, b) => (a as number) > (b as number),
  ">=": (a, b) => (a as number) >= (b as number),
  "&&": (a, b) => Boolean(a && b),
  "||": (a, b) => Boolean(a || b),
};

/** False for an operator that does not exist. */
export const compares = (a: unknown, operator: string, b: unknown): boolean => comparisons[operator]?.(a, b) ?? false;

const calculations: Record<string, ((a: number, b: number) => number) | undefined> = {
  "+": (a, b) => a + b,
  "-": (a, b) => a - b,
  "*": (a, b) => a * b,
  "/": (a, b) => a / b,
  "%": (a, b) => a % b,
};

export const calculates = (a: unknown, operator: string, b: unknown): number | undefined =>
  calculations[operator]?.(Number.parseFloat(String(a)), Number.parseFloat(String(b)));
