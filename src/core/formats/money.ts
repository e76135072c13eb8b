import { empty } from "../../utilities/emptiness.ts";
import { localizeDecimalSeparator } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";

/** A price from the platform: a number, a text with a decimal point, or a description by the clinic. */
export type PriceOrDescription = number | string | null | undefined;

/**
 * Converts a price into whole cents, because decimal numbers do not add up exactly. Returns 0 for a description such as
 * "on request".
 */
export const toCents = (price: PriceOrDescription): number => Math.round((Number.parseFloat(String(price)) || 0) * 100);

/** True for 0, "0.00" and a missing price. False for a clinic's description, such as "on request". */
export const isZeroOrMissingPrice = (price: unknown): boolean => empty(price) || Number(price) === 0;

export const sumInCents = (prices: readonly PriceOrDescription[]): number =>
  prices.reduce<number>((sum, price) => sum + toCents(price), 0);

/** Formats 3550 as "35.50", or "35,50" in Italian, and 3500 as "35". */
const formatCents = (cents: number): string =>
  localizeDecimalSeparator((cents / 100).toFixed(cents % 100 === 0 ? 0 : 2));

/** Whether the clinic shows prices, and the insurance of this slot or appointment does not hide them. */
export const canShowPrice = ({ config }: Kiv, slot?: { insurance_isHiddenPrice?: unknown }): boolean =>
  config.isSettingOn("price") && empty(slot?.insurance_isHiddenPrice);

/**
 * Formats a price, for example as "35.50" in English. Returns a description by the clinic, such as "on request",
 * unchanged.
 */
export const formatPriceWithoutCurrency = (price: PriceOrDescription): string =>
  typeof price === "string" && Number.isNaN(Number(price)) ? price : formatCents(toCents(price));

/** Returns the amount with the clinic's currency. A non-breaking space keeps both on one line. */
export const formatPrice = (KIV: Kiv, price: PriceOrDescription): string =>
  `${KIV.config.getCurrencySymbol() ?? ""}\u00a0${formatPriceWithoutCurrency(price)}`.trim();

export const formatPriceFromCents = (KIV: Kiv, cents: number): string => formatPrice(KIV, cents / 100);
