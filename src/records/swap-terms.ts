import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import { isFree, mayShowPrice, showPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { aboutVisit } from "./about-visit.ts";
import { refundNow } from "./refund.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { lowerOnlinePrice } from "./reservation-payment.ts";
import { finalPrice } from "./reservation-price.ts";
import { isOnlyOffered, isOnSiteReservation, isPaymentOpen } from "./reservation-status.ts";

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
  if (!isDue) return "";
  // It can be paid as soon as it is no longer only offered.
  const online = lowerOnlinePrice(KIV, { ...offered, replaceable_resid: null });
  return online
    ? t("Wait Swap Price Online", [showPrice(KIV, price), online])
    : t("Wait Swap Price", [showPrice(KIV, price)]);
}

/** The patient may wait for an earlier time in any of the clinic's places. */
function newPlace(offered: ReservationFields): string {
  const { webTitle, areaTitle, city } = offered;
  const name = webTitle || areaTitle || "";
  if (!name || !isOnSiteReservation(offered)) return "";
  return t("Wait Swap Place", [city && !name.includes(city) ? `${name}, ${city}` : name]);
}

/**
 * What taking an earlier time means: where the new visit is, which one it costs, what comes back of that one's money, and what
 * the new one costs. The later visit may not be known.
 */
export const swapTerms = (KIV: Kiv, offered: ReservationFields, later?: ReservationFields): string =>
  [
    newPlace(offered),
    later && t("Wait Swap Given Up", [aboutVisit(KIV, later)]),
    later && moneyBack(KIV, later),
    priceToPay(KIV, offered),
  ]
    .filter(Boolean)
    .join(" ");

/**
 * What becomes of an earlier time that was offered in place of a visit which is cancelled: the patient has it all the same,
 * and may want neither.
 */
export function offerThatStays(KIV: Kiv, later: ReservationFields, known: readonly ReservationFields[]): string {
  const offered = known.find((one) => isOnlyOffered(one) && String(one.replaceable_resid) === String(later.resid));
  const { start_date, startTime } = offered ?? {};
  return start_date ? t("Wait Swap Offer Stays", [formatAppointmentTime(KIV, start_date, startTime)]) : "";
}
