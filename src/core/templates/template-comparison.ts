/**
 * Compares with `==`, because settings and responses contain numbers or texts of digits, and templates must treat 1 and
 * "1" as equal.
 */
export function isLooselyEqual(a: unknown, b: unknown): boolean {
  // biome-ignore lint/suspicious/noDoubleEquals: see above
  return a == b;
}

type Comparison = (a: unknown, b: unknown) => boolean;

const COMPARISONS: Record<string, Comparison | undefined> = {
  "==": isLooselyEqual,
  "!=": (a, b) => !isLooselyEqual(a, b),
  "===": (a, b) => a === b,
  "<": (a, b) => (a as number) < (b as number),
  "<=": (a, b) => (a as number) <= (b as number),
  ">": (a, b) => (a as number) > (b as number),
  ">=": (a, b) => (a as number) >= (b as number),
  "&&": (a, b) => Boolean(a && b),
  "||": (a, b) => Boolean(a || b),
};

/** Returns false for an unknown operator. */
export const evaluateComparison = (a: unknown, operator: string, b: unknown): boolean =>
  COMPARISONS[operator]?.(a, b) ?? false;

const CALCULATIONS: Record<string, ((a: number, b: number) => number) | undefined> = {
  "+": (a, b) => a + b,
  "-": (a, b) => a - b,
  "*": (a, b) => a * b,
  "/": (a, b) => a / b,
  "%": (a, b) => a % b,
};

export const evaluateCalculation = (a: unknown, operator: string, b: unknown): number | undefined =>
  CALCULATIONS[operator]?.(Number.parseFloat(String(a)), Number.parseFloat(String(b)));
