/** For clocks and dates. */
export const twoDigits = (value: number): string => String(value).padStart(2, "0");

/** With the decimal sign of the page's language: to be read, and never to be sent. */
export const written = (value: number | string): string =>
  String(value).replace(".", () => (0.5).toLocaleString(document.documentElement.lang || "en").charAt(1));

/** The whole number at the start of a value, 1 for a flag that says "true"; NaN for a missing one, which equals no code. */
export const wholeNumber = (value: unknown): number =>
  Number.parseInt(String(value).replace("true", "1").replace("false", "0"), 10);

export const wholeOrZero = (value: unknown): number => wholeNumber(value) || 0;

export function convertMeasureOrder(value: number, from: number, to: number): number {
  const values = [value, from, to];
  if (values.includes(undefined as never)) throw new Error("The parameter has to be 3");
  if (values.some((each) => typeof each !== "number" || Number.isNaN(each))) {
    throw new TypeError("All parameter has to be number");
  }
  return (value * to) / from;
}

/** The platform's rounding: halves go away from zero, or as the named mode says. */
export function round(value: number, precision: number, mode?: string | null): number {
  if ([value, precision].some((each) => typeof each !== "number" || Number.isNaN(each))) {
    throw new TypeError("The parameter has to be a number");
  }
  if (mode && typeof mode !== "string") throw new TypeError("The parameter has to be a string");
  if (precision < 0) throw new RangeError("The parameter has to be >= 0");
  const factor = 10 ** Math.trunc(precision);
  const product = value * factor;
  return (Math.abs(product % 1) === 0.5 ? roundHalf(product, mode) : Math.round(product)) / factor;
}

function roundHalf(value: number, mode?: string | null): number {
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
