import { isOffline } from "../../../core/device/offline-dialog.ts";
import { t } from "../../../phrases/translator.ts";
import { deadlineText } from "../../../records/payment-deadline.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { isExternalPayment } from "../../../services/instance.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { findUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import type { AppointmentAction } from "./action.ts";

export const pay: AppointmentAction = {
  name: "pay",
  place: "price",
  label: () => t("Buy Reservation"),
  icon: "CreditCardRegular",
  isShown: isPayButtonVisible,
  note(KIV, reservation) {
    const isUnderWay = findUnderWay(KIV, paymentKey("reservation", reservation.resid ?? ""));
    return [isUnderWay && t("Kiv Payment Under Way"), deadlineText(KIV, reservation)].filter(Boolean).join(" ");
  },
  run({ KIV, reservation }) {
    if (isOffline(KIV)) return;
    const { resid = "", payment_method } = reservation;
    // Some providers take the person out of the app, which has to show the appointment afresh when they return.
    const leavesApp = isMobileApp() && isExternalPayment(KIV, payment_method ?? "", true);
    if (leavesApp) KIV.localStorage.set("paymentAnchor", 1);
    const user = patientOf(KIV, reservation);
    const route = `pay/${pathSegment(resid)}${empty(user) ? "" : `/userid/${pathSegment(user)}`}`;
    startPaymentFlow(KIV, resid ?? "", user, KIV.constants.PAYMENT_RESERVATION, route, null, leavesApp);
  },
};
