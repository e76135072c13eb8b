import { formatPrice, type PriceOrDescription } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { localizeDecimalSeparator, toInteger } from "../utilities/numbers.ts";

/** Formats a discount or a surcharge, for example "-10%" or "+€ 5". */
export const formatDiscountOrSurcharge = (
  KIV: Kiv,
  sign: "+" | "-",
  type: unknown,
  amount: PriceOrDescription,
): string =>
  `${sign}${toInteger(type) === 0 ? `${localizeDecimalSeparator(amount ?? "")}%` : formatPrice(KIV, amount)}`;
