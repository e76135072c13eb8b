import { type Price, showPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { wholeNumber, written } from "../utilities/numbers.ts";

/** By how much a discount or a surcharge changes a price: "-10%", "+€ 5". */
export const showChange = (KIV: Kiv, sign: "+" | "-", type: unknown, amount: Price): string =>
  `${sign}${wholeNumber(type) === 0 ? `${written(amount ?? "")}%` : showPrice(KIV, amount)}`;
