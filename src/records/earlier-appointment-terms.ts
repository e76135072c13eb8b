import { formatAppointmentDateTime } from "../core/formats/human-dates.ts";
import { canShowPrice, formatPrice, isZeroOrMissingPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { getAppointmentNameWithTime } from "./appointment-name.ts";
import { getRefundIfCancelledNow } from "./refund.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getLowerOnlinePrice } from "./reservation-payment.ts";
import { finalPrice } from "./reservation-price.ts";
import { isOnSiteReservation, isPaymentNotStarted, isUnacceptedOffer } from "./reservation-status.ts";

function getRefundSentence(KIV: Kiv, laterAppointment: ReservationFields): string {
  const refund = getRefundIfCancelledNow(KIV, laterAppointment);
  if (!refund) return "";
  if (refund === "atDesk") return t("Wait Swap Refund Desk");
  return refund === "never" || refund.percent === 0
    ? t("Wait Swap Refund None")
    : t("Wait Swap Refund", [refund.amount]);
}

function getPriceSentence(KIV: Kiv, offeredAppointment: ReservationFields): string {
  const price = finalPrice(offeredAppointment);
  const isDue =
    isPaymentNotStarted(offeredAppointment) && canShowPrice(KIV, offeredAppointment) && !isZeroOrMissingPrice(price);
  if (!isDue) return "";
  // Removes `replaceable_resid`, which marks an offer that is not accepted yet. Otherwise there would be no online
  // price, because only accepted appointments can be paid.
  const onlinePrice = getLowerOnlinePrice(KIV, { ...offeredAppointment, replaceable_resid: null });
  return onlinePrice
    ? t("Wait Swap Price Online", [formatPrice(KIV, price), onlinePrice])
    : t("Wait Swap Price", [formatPrice(KIV, price)]);
}

/** Names the location, because the offered appointment may be at another location of the clinic. */
function getLocationSentence(offeredAppointment: ReservationFields): string {
  const { webTitle, areaTitle, city } = offeredAppointment;
  const name = webTitle || areaTitle || "";
  if (!name || !isOnSiteReservation(offeredAppointment)) return "";
  return t("Wait Swap Place", [city && !name.includes(city) ? `${name}, ${city}` : name]);
}

/**
 * Explains what it means to accept an earlier appointment: its location, the later appointment that is given up, the
 * refund and the new price. The later appointment may be unknown.
 */
export const getEarlierAppointmentTermsText = (
  KIV: Kiv,
  offeredAppointment: ReservationFields,
  laterAppointment?: ReservationFields,
): string =>
  [
    getLocationSentence(offeredAppointment),
    laterAppointment && t("Wait Swap Given Up", [getAppointmentNameWithTime(KIV, laterAppointment)]),
    laterAppointment && getRefundSentence(KIV, laterAppointment),
    getPriceSentence(KIV, offeredAppointment),
  ]
    .filter(Boolean)
    .join(" ");

/**
 * Returns the text that an offer of an earlier appointment stays valid although the later appointment is cancelled.
 * Returns an empty text if there is no such offer.
 */
export function getOfferStillValidText(
  KIV: Kiv,
  laterAppointment: ReservationFields,
  knownAppointments: readonly ReservationFields[],
): string {
  const offeredAppointment = knownAppointments.find(
    (appointment) =>
      isUnacceptedOffer(appointment) && String(appointment.replaceable_resid) === String(laterAppointment.resid),
  );
  const { start_date, startTime } = offeredAppointment ?? {};
  return start_date ? t("Wait Swap Offer Stays", [formatAppointmentDateTime(KIV, start_date, startTime)]) : "";
}
