import { isFree } from "../../../core/formats/money.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import {
  isPaymentKnown,
  isPaymentReturned,
  isPaymentTaken,
  isReservationCancelled,
  isReservationPaymentDisabled,
} from "../../../records/reservation-status.ts";
import { paymentKey } from "../../../services/payments-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { goOnFromAppointment } from "../kiosk.ts";
import type { PaymentEntity } from "../model.ts";
import { amountOf } from "../payment-model.ts";
import { callingApp, returnToAppFromReservationPayment } from "../return-addresses.ts";
import {
  closePage,
  danger,
  type EndsOf,
  handBack,
  hasOtherState,
  named,
  paidText,
  showToOpener,
  success,
  warning,
} from "./ends.ts";

/** The appointment is cancelled, and the clinic has the patient's money, or gives it back. */
const paidInVain = (entity: PaymentEntity): string =>
  t(isPaymentReturned(entity) ? "Kiv Payment Of Cancelled Refunded" : "Kiv Payment Of Cancelled Received");

export const reservationEnds: EndsOf = (KIV, entity, id, userid) => {
  const { RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW } = KIV.constants;
  const resid = entity.resid ?? id;
  const patient = userid ?? undefined;

  /** The phone app shows the outcome by itself when it has opened the page. */
  const lead = (told: AlertOptions | null, show: (alert: AlertOptions | null) => void) => {
    const alert = named(KIV, entity, told);
    const open = () => show(alert);
    closePage(KIV);
    if (!callingApp(KIV, "reservation")) return goOnFromAppointment(KIV, resid, alert, open);
    const type = alert?.type === "info" || !alert?.type ? "warning" : alert.type;
    const response = type === "success" ? "success" : "error";
    const details = [response, type, alert?.msg ?? "", resid, userid] as const;
    handBack(KIV, () => returnToAppFromReservationPayment(KIV, ...details), open);
  };
  const toAppointment = (told: AlertOptions | null, force = false) =>
    lead(told, (alert) => KIV.goToPrintReservation(resid, patient, alert, force));
  const toList = (told: AlertOptions, cancelled = false) =>
    lead(told, (alert) => KIV.goToMyReservations(patient, alert, cancelled));
  const backToAppointment = (told: AlertOptions | null) =>
    lead(told, (alert) => showToOpener(KIV, () => KIV.goToPrintReservation(resid, patient, alert)));
  /** The list no longer holds the visit. Staff read the patient's name. */
  const about = (now: PaymentEntity) => (KIV.isAdminLoggedIn() ? "" : `${escapeMarkup(aboutVisit(KIV, now))}: `);
  const calledOff = (now: PaymentEntity) => {
    if (isPaymentKnown(now)) toAppointment(warning(paidInVain(now)), true);
    else toList(warning(`${about(now)}${t("Kiv Reservation Cancelled Payment Denied")}`), true);
  };

  return {
    turnsAway(provider) {
      const states: number[] = [RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW];
      if (provider?.ProviderUtilities.checkReservationResponse(entity) === false) {
        toList(danger(t("Kiv Payment Provider Error")), true);
      } else if (empty(entity.resid)) {
        toList(danger(t("Reservation Not Available")));
      } else if (states.includes(wholeNumber(entity.is_pending))) {
        toAppointment(warning(isPaymentKnown(entity) ? paidInVain(entity) : t("KIV Reservation Not Payable")));
      } else if (!isPaymentKnown(entity) && isFree(amountOf(entity, "reservation"))) {
        toAppointment(success(t("Kiv Payment Nothing Due")), true);
      } else if (!empty(entity.insurance_payment_disabled)) {
        toList(warning(t("Kiv Payment Disabled Alert")), true);
      } else if (isReservationPaymentDisabled(entity)) {
        toAppointment(warning(t("Payment Forbidden Unverified Patient")), true);
      } else if (isPaymentKnown(entity)) {
        toAppointment(
          success(paidText(KIV, paymentKey("reservation", id), entity, t("Appointment Already Paid"))),
          true,
        );
      } else if (!provider) {
        toAppointment(warning(t("Kiv Payment Provider Error")), true);
      } else {
        return false;
      }
      return true;
    },
    paid: (msg) => backToAppointment(success(msg ?? t("Transaction Ok Title"))),
    reported(end) {
      // A kiosk's last page says by itself whether it is paid, and offers another try.
      if (KIV.isKioskKiv()) toAppointment(null);
      else if (end === "success") toAppointment(success(t("Kiv Payment Being Confirmed")), true);
      // There the patient can try again.
      else if (end === "close") toAppointment(warning(t("Kiv Reservation Cancelled Payment")));
      else toAppointment(danger(t("Transaction Ko Title")));
      return true;
    },
    refused({ exception, msg = "" }) {
      if (exception === "VELQUIN_RESERVATION_ERROR") toList(warning(msg), true);
      else if (exception === "VELQUIN_PAYMENT_LEGACY_ERROR") backToAppointment(warning(msg));
      else if (callingApp(KIV, "reservation")) toAppointment(danger(msg));
      else return false;
      return true;
    },
    isCalledOff: isReservationCancelled,
    calledOff,
    endsWait: (now) => !empty(now.resid) && (isReservationCancelled(now) || hasOtherState(now, entity)),
    waited(now) {
      if (now && isReservationCancelled(now)) calledOff(now);
      else if (now && isPaymentKnown(now) && callingApp(KIV, "reservation"))
        backToAppointment(success(t(isPaymentTaken(now) ? "Pay Success Banner" : "Kiv Payment Being Confirmed")));
      else backToAppointment(null);
    },
  };
};
