import type { Kiv } from "../../../core/kiv.ts";
import { UiFlexBox, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { getUnrefundedPaymentText } from "../../../records/refund.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPaymentMethodNoticeVisible } from "../../../records/reservation-notices.ts";
import {
  isOnSiteReservation,
  isPatientExpected,
  isReservationCancelled,
  isReservationOver,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getPaymentInstructions, getVisibleDeadlineText } from "../price/payment-instructions.ts";
import { isAppointmentPaymentUnconfirmed } from "../price/pending-payment.ts";

const isUserCertified = (KIV: Kiv) => KIV.getLoggedUser().isUserCertified();

/**
 * Asks unverified patients to bring a document. Returns an empty text if the clinic lets them check in with the app,
 * and for appointments that are by phone or video, over or cancelled.
 */
function getVerificationNotice(KIV: Kiv, reservation: ReservationFields): string {
  const isExpected = isPatientExpected(reservation) && !isReservationOver(KIV, reservation);
  if (!isOnSiteReservation(reservation) || !isExpected) return "";
  const canCheckIn = ["view", "submit"].every((action) => KIV.config.isExternalUserAllowed(KIV, "checkin", action));
  return isUserCertified(KIV) || canCheckIn ? "" : t("KIV No Certified User Banner Print");
}

function needsPaymentMethod(KIV: Kiv, reservation: ReservationFields): boolean {
  return (
    isPaymentMethodNoticeVisible(KIV, reservation) &&
    empty(KIV.getLoggedUserDataField("user_payment")) &&
    !KIV.isAdminLoggedIn() &&
    // One-time users have no profile in which a payment method could be stored.
    !KIV.isOneTimeUser() &&
    !KIV.isFromKEZ111() &&
    (isUserCertified(KIV) || KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod"))
  );
}

function getClinicNotice(KIV: Kiv, reservation: ReservationFields): string {
  const forOneTimeUsers = KIV.config.getInstanceConfig("ot_printReservationAdditionalInfo");
  if (KIV.isOneTimeUser() && !empty(forOneTimeUsers)) return String(forOneTimeUsers);
  const general = KIV.config.getInstanceConfig("printReservationAdditionalInfo");
  if (!empty(general)) return String(general);
  return (KIV.config.isPortalInstance() && reservation.printReservationAdditionalInfo) || "";
}

/**
 * Returns a text about the payment of a cancelled appointment. Returns an empty text if nothing was paid, or if the
 * money was refunded.
 */
function getCancelledPaymentNotice(KIV: Kiv, reservation: ReservationFields): string {
  const paymentText = getUnrefundedPaymentText(KIV, reservation);
  return paymentText || (isAppointmentPaymentUnconfirmed(KIV, reservation) ? t("Kiv Payment Under Way Cancelled") : "");
}

/**
 * Returns how and until when to pay, for patients who see no pay button. The deadline is normally shown next to that
 * button.
 */
function getPaymentInstructionsNotice(KIV: Kiv, reservation: ReservationFields): string {
  const instructions = getPaymentInstructions(KIV, reservation);
  return instructions && `${getVisibleDeadlineText(KIV, reservation)} ${instructions}`.trim();
}

/** Shows notices above the appointment, for example how to pay or which document to bring. */
export function AppointmentNotices({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const notices = [
    { text: getPaymentInstructionsNotice(KIV, reservation), onClick: undefined },
    {
      text: isReservationCancelled(reservation) ? getCancelledPaymentNotice(KIV, reservation) : "",
      onClick: undefined,
    },
    { text: getVerificationNotice(KIV, reservation), onClick: undefined },
    {
      text: needsPaymentMethod(KIV, reservation) ? t("Add Payment Method Banner") : "",
      onClick: () => KIV.changePage("profile", "profile/payment_method"),
    },
    { text: getClinicNotice(KIV, reservation), onClick: undefined },
  ].filter(({ text }) => !empty(text));
  if (notices.length === 0) return null;
  return (
    <UiFlexBox gap="small">
      {notices.map(({ text, onClick }) => (
        <UiNotice key={text} customClass="qv-customer-alert" onClick={onClick}>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
          <UiText size="medium" isClinicText dangerouslySetInnerHTML={text} />
        </UiNotice>
      ))}
    </UiFlexBox>
  );
}
