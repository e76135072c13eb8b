import { isFree, mayShowPrice, showPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { aboutVisit } from "./about-visit.ts";
import { refundNow } from "./refund.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { finalPrice } from "./reservation-price.ts";
import { isPaymentOpen } from "./reservation-status.ts";

function moneyBack(KIV: Kiv, later: ReservationFields): string {
  const refund = refundNow(KIV, later);
  if (!refund) return "";
  if (refund === "atDesk") return t("Wait Swap Refund Desk");
  return refund === "never" || refund.percent === 0
    ? t("Wait Swap Refund None")
    : t("Wait Swap Refund", [refund.amount]);
}

function priceToPay(KIV: Kiv, offered: ReservationFields): string {
  const price = finalPrice(offered);
  const isDue = isPaymentOpen(offered) && mayShowPrice(KIV, offered) && !isFree(price);
  return isDue ? t("Wait Swap Price", [showPrice(KIV, price)]) : "";
}

/**
 * What taking an earlier time means: which visit it costs, what comes back of that one's money, and what the new one
 * costs. The later visit may not be known.
 */
export const swapTerms = (KIV: Kiv, offered: ReservationFields, later?: ReservationFields): string =>
  [later && t("Wait Swap Given Up", [aboutVisit(KIV, later)]), later && moneyBack(KIV, later), priceToPay(KIV, offered)]
    .filter(Boolean)
    .join(" ");
