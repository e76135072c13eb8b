export const formatTwoDigits = (value: number): string => String(value).padStart(2, "0");

/**
 * Replaces the decimal point by the separator of the page's language. Use this only for texts on the page, never for
 * requests.
 */
export const localizeDecimalSeparator = (value: number | string): string =>
  String(value).replace(".", () => (0.5).toLocaleString(document.documentElement.lang || "en").charAt(1));

/**
 * Returns the whole number at the start of a value, 1 for true, and 0 for false. Returns NaN for all other values, so
 * that they are not equal to any of the platform's codes.
 */
export const toInteger = (value: unknown): number =>
  Number.parseInt(String(value).replace("true", "1").replace("false", "0"), 10);

export const toIntegerOrZero = (value: unknown): number => toInteger(value) || 0;

export function convertMeasureOrder(value: number, from: number, to: number): number {
  const values = [value, from, to];
  if (values.includes(undefined as never)) throw new Error("The parameter has to be 3");
  if (values.some((number) => typeof number !== "number" || Number.isNaN(number))) {
    throw new TypeError("All parameter has to be number");
  }
  return (value * to) / from;
}

/** Rounds a number like the platform. Halves are rounded away from zero, unless `mode` has another rule. */
export function round(value: number, precision: number, mode?: string | null): number {
  if ([value, precision].some((number) => typeof number !== "number" || Number.isNaN(number))) {
    throw new TypeError("The parameter has to be a number");
  }
  if (mode && typeof mode !== "string") throw new TypeError("The parameter has to be a string");
  if (precision < 0) throw new RangeError("The parameter has to be >= 0");
  const factor = 10 ** Math.trunc(precision);
  const product = value * factor;
  return (Math.abs(product % 1) === 0.5 ? roundHalfwayNumber(product, mode) : Math.round(product)) / factor;
}

function roundHalfwayNumber(value: number, mode?: string | null): number {
  const [towardsZero, awayFromZero] = [Math.trunc(value), Math.trunc(value) + Math.sign(value)];
  const even = towardsZero % 2 === 0 ? towardsZero : awayFromZero;
  switch (mode) {
    case "PHP_ROUND_HALF_DOWN":
      return towardsZero;
    case "PHP_ROUND_HALF_EVEN":
      return even;
    case "PHP_ROUND_HALF_ODD":
      return even === towardsZero ? awayFromZero : towardsZero;
    default:
      return awayFromZero;
  }
}
