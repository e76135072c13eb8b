/*
 * Lets a patient pay for an appointment online from the price section. The stored pending payment
 * only adds a sentence to the note, while isPayButtonVisible alone decides whether the button
 * appears. A click first checks the connection, then stores a marker if payment leaves the app,
 * and finally hands the appointment, patient and route to the payment flow.
 */
import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import { getPaymentDeadlineSentence } from "../../../records/payment-deadline.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { isExternalPayment } from "../../../services/instance.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { buildPaymentKey, findPendingPayment } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import type { AppointmentAction } from "./appointment-action.ts";

export const payAction: AppointmentAction = {
  name: "pay",
  place: "price",
  label: () => t("Buy Reservation"),
  icon: "CreditCardRegular",
  isShown: isPayButtonVisible,
  // Either sentence can be absent: false and empty texts are filtered out before joining, so the
  // note has no stray space and is empty when neither applies.
  note(KIV, reservation) {
    const isPending = findPendingPayment(KIV, buildPaymentKey("reservation", reservation.resid ?? ""));
    return [isPending && t("Kiv Payment Under Way"), getPaymentDeadlineSentence(KIV, reservation)]
      .filter(Boolean)
      .join(" ");
  },
  run({ KIV, reservation }) {
    if (notifyIfOffline(KIV)) return;
    const { resid = "", payment_method } = reservation;
    // Makes the appointment's page load again when the patient returns, because some providers open outside the app.
    const leavesApp = isMobileApp() && isExternalPayment(KIV, payment_method ?? "", true);
    // Must be stored before the flow starts, because code after that call may not run once the
    // provider's page takes over.
    if (leavesApp) KIV.localStorage.set("paymentAnchor", 1);
    const user = getPatientId(KIV, reservation);
    // Appointment 12 with patient 7 gives pay/12/userid/7, and without a patient just pay/12.
    const route = `pay/${encodePathSegment(resid)}${empty(user) ? "" : `/userid/${encodePathSegment(user)}`}`;
    startPaymentFlow(KIV, resid ?? "", user, KIV.constants.PAYMENT_RESERVATION, route, null, leavesApp);
  },
};
