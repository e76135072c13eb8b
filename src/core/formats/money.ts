import { empty } from "../../utilities/emptiness.ts";
import { written } from "../../utilities/numbers.ts";
import type { Kiv } from "../kiv.ts";

/** A price as the platform sends it: a number, or a text with a decimal point. */
export type Price = number | string | null | undefined;

/** Sums are made of whole cents: decimals do not add up exactly. What is no price counts as nothing. */
export const toCents = (price: Price): number => Math.round((Number.parseFloat(String(price)) || 0) * 100);

/** Nothing to pay: also "0.00". A clinic's words are a price. */
export const isFree = (price: unknown): boolean => empty(price) || Number(price) === 0;

export const sumInCents = (prices: readonly Price[]): number =>
  prices.reduce<number>((sum, price) => sum + toCents(price), 0);

/** "35.50", but "35" for a whole amount. */
const formatCents = (cents: number): string => written((cents / 100).toFixed(cents % 100 === 0 ? 0 : 2));

/** Whether the clinic, and the insurance that pays for this time or appointment, want its price to be seen. */
export const mayShowPrice = ({ config }: Kiv, priced?: { insurance_isHiddenPrice?: unknown }): boolean =>
  config.isSettingOn("price") && empty(priced?.insurance_isHiddenPrice);

/** A clinic's words stay as they are. */
export const formatAmount = (price: Price): string =>
  typeof price === "string" && Number.isNaN(Number(price)) ? price : formatCents(toCents(price));

/** An amount in the clinic's currency, which stays on one line. */
export const showPrice = (KIV: Kiv, price: Price): string =>
  `${KIV.config.getCurrencySymbol() ?? ""}\u00a0${formatAmount(price)}`.trim();

export const showCents = (KIV: Kiv, cents: number): string => showPrice(KIV, cents / 100);
