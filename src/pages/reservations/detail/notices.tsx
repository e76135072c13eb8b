/*
 * Collects the notices for a patient, from payment advice to the clinic's own information, and
 * shows them as a list. Each helper returns a text, or an empty one if its notice does not apply.
 * The component drops the empty ones and renders the rest in the order of its array, so a new
 * notice needs only a helper and an entry there.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { UiFlexBox, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { moneyOfCancelledText } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPaymentPolicyVisible } from "../../../records/reservation-notices.ts";
import {
  isOnSiteReservation,
  isPatientExpected,
  isReservationCancelled,
  isVisitPast,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isPaymentUnderWay } from "../price/late-payment.ts";
import { dueText, wayToPayInstead } from "../price/pay-instead.ts";

const isCertified = (KIV: Kiv) => KIV.getLoggedUser().isUserCertified();

/** Nobody brings a document to a visit by telephone, or to one that is over. */
function certification(KIV: Kiv, reservation: ReservationFields): string {
  const isExpected = isPatientExpected(reservation) && !isVisitPast(KIV, reservation);
  if (!isOnSiteReservation(reservation) || !isExpected) return "";
  // Both rights are needed: a user who may view the check-in but not submit it still gets the
  // notice.
  const mayCheckIn = ["view", "submit"].every((action) => KIV.config.isExternalUserAllowed(KIV, "checkin", action));
  return isCertified(KIV) || mayCheckIn ? "" : t("KIV No Certified User Banner Print");
}

/**
 * All conditions must hold. The last one lets users who are not certified see the notice only if
 * the clinic allows them to save a payment method.
 */
function asksForPaymentMethod(KIV: Kiv, reservation: ReservationFields): boolean {
  return (
    isPaymentPolicyVisible(KIV, reservation) &&
    empty(KIV.getLoggedUserDataField("user_payment")) &&
    !KIV.isAdminLoggedIn() &&
    // Who comes once has no profile to keep it in.
    !KIV.isOneTimeUser() &&
    !KIV.isFromKEZ111() &&
    (isCertified(KIV) || KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod"))
  );
}

/**
 * The first filled source wins: the text for one-time users, then the general text, then the
 * reservation's own text on portal instances. A one-time user gets the general text if the special
 * one is empty.
 */
function additionalInformation(KIV: Kiv, reservation: ReservationFields): string {
  const forOneTimeUsers = KIV.config.getInstanceConfig("ot_printReservationAdditionalInfo");
  if (KIV.isOneTimeUser() && !empty(forOneTimeUsers)) return String(forOneTimeUsers);
  const general = KIV.config.getInstanceConfig("printReservationAdditionalInfo");
  if (!empty(general)) return String(general);
  return (KIV.config.isPortalInstance() && reservation.printReservationAdditionalInfo) || "";
}

/** Of a cancelled appointment, until the money is back. */
function moneyAdvice(KIV: Kiv, reservation: ReservationFields): string {
  const money = moneyOfCancelledText(KIV, reservation);
  // The text about the cancelled appointment's money comes first. The payment under way is checked
  // only if that text is empty.
  return money || (isPaymentUnderWay(KIV, reservation) ? t("Kiv Payment Under Way Cancelled") : "");
}

/** For whom there is no button, beside which the deadline would stand. */
function paymentAdvice(KIV: Kiv, reservation: ReservationFields): string {
  const instead = wayToPayInstead(KIV, reservation);
  // Without instructions the result is empty, so a deadline never appears alone. Without a
  // deadline, trim removes the space that would be left in front.
  return instead && `${dueText(KIV, reservation)} ${instead}`.trim();
}

/** What the clinic wants to be read before the appointment itself. */
export function Notices({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const notices = [
    { text: paymentAdvice(KIV, reservation), onClick: undefined },
    { text: isReservationCancelled(reservation) ? moneyAdvice(KIV, reservation) : "", onClick: undefined },
    { text: certification(KIV, reservation), onClick: undefined },
    {
      text: asksForPaymentMethod(KIV, reservation) ? t("Add Payment Method Banner") : "",
      // This is the only notice with a click handler. The other entries set undefined explicitly,
      // so that all entries have the same shape.
      onClick: () => KIV.changePage("profile", "profile/payment_method"),
    },
    { text: additionalInformation(KIV, reservation), onClick: undefined },
  ].filter(({ text }) => !empty(text));
  // Avoids an empty flex box. The texts also serve as React keys below, so two notices must not
  // have the same text.
  if (notices.length === 0) return null;
  return (
    <UiFlexBox gap="small">
      {notices.map(({ text, onClick }) => (
        <UiNotice key={text} customClass="qv-customer-alert" onClick={onClick}>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
          <UiText size="medium" dangerouslySetInnerHTML={text} />
        </UiNotice>
      ))}
    </UiFlexBox>
  );
}
