import { isFree } from "../../../core/formats/money.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { getAppointmentNameWithTime } from "../../../records/appointment-name.ts";
import {
  isPaymentReceived,
  isPaymentRefunded,
  isPaymentStarted,
  isReservationCancelled,
  isReservationPaymentDisabled,
} from "../../../records/reservation-status.ts";
import { buildPaymentKey } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toWholeNumber } from "../../../utilities/numbers.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { openPageAfterPayment } from "../kiosk-end-page.ts";
import { getPayableAmount } from "../payment-model.ts";
import type { PaymentEntity } from "../payment-types.ts";
import { getCallingAppScheme, returnToAppFromReservationPayment } from "../return-urls.ts";
import {
  addPatientNameToAlert,
  type CreateResultHandlers,
  clearAttemptAndGetPaidText,
  danger,
  hasPaymentStatusChanged,
  removePaymentPageFromHistory,
  returnToOpener,
  returnToOpenerOrShow,
  success,
  warning,
} from "./result-handlers.ts";

/** Returns the text for a cancelled appointment that is paid: the clinic still has the money, or has refunded it. */
const getPaidButCancelledText = (entity: PaymentEntity): string =>
  t(isPaymentRefunded(entity) ? "Kiv Payment Of Cancelled Refunded" : "Kiv Payment Of Cancelled Received");

export const createReservationResultHandlers: CreateResultHandlers = (KIV, entity, id, userid) => {
  const { RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW } = KIV.constants;
  const resid = entity.resid ?? id;
  const patient = userid ?? undefined;

  /** Opens the page that shows the result. If the phone app has opened the payment page, returns to the app instead. */
  const openResultPage = (originalAlert: AlertOptions | null, showPage: (alert: AlertOptions | null) => void) => {
    const alert = addPatientNameToAlert(KIV, entity, originalAlert);
    const showInApp = () => showPage(alert);
    removePaymentPageFromHistory(KIV);
    if (!getCallingAppScheme(KIV, "reservation")) return openPageAfterPayment(KIV, resid, alert, showInApp);
    const type = alert?.type === "info" || !alert?.type ? "warning" : alert.type;
    const response = type === "success" ? "success" : "error";
    const returnParams = [response, type, alert?.msg ?? "", resid, userid] as const;
    returnToOpener(KIV, () => returnToAppFromReservationPayment(KIV, ...returnParams), showInApp);
  };
  const showAppointment = (originalAlert: AlertOptions | null, force = false) =>
    openResultPage(originalAlert, (alert) => KIV.goToPrintReservation(resid, patient, alert, force));
  const showAppointmentList = (originalAlert: AlertOptions, cancelled = false) =>
    openResultPage(originalAlert, (alert) => KIV.goToMyReservations(patient, alert, cancelled));
  const returnToAppointment = (originalAlert: AlertOptions | null) =>
    openResultPage(originalAlert, (alert) =>
      returnToOpenerOrShow(KIV, () => KIV.goToPrintReservation(resid, patient, alert)),
    );
  /**
   * Returns the appointment's name, because a cancelled appointment is no longer in the list. Staff see the patient's
   * name instead.
   */
  const getAppointmentPrefix = (currentRecord: PaymentEntity) =>
    KIV.isAdminLoggedIn() ? "" : `${escapeMarkup(getAppointmentNameWithTime(KIV, currentRecord))}: `;
  const handleCancelled = (currentRecord: PaymentEntity) => {
    if (isPaymentStarted(currentRecord)) showAppointment(warning(getPaidButCancelledText(currentRecord)), true);
    else
      showAppointmentList(
        warning(`${getAppointmentPrefix(currentRecord)}${t("Kiv Reservation Cancelled Payment Denied")}`),
        true,
      );
  };

  return {
    redirectIfNotPayable(provider) {
      const unpayableStatuses: number[] = [RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW];
      if (provider?.ProviderUtilities.checkReservationResponse(entity) === false) {
        showAppointmentList(danger(t("Kiv Payment Provider Error")), true);
      } else if (empty(entity.resid)) {
        showAppointmentList(danger(t("Reservation Not Available")));
      } else if (unpayableStatuses.includes(toWholeNumber(entity.is_pending))) {
        showAppointment(
          warning(isPaymentStarted(entity) ? getPaidButCancelledText(entity) : t("KIV Reservation Not Payable")),
        );
      } else if (!isPaymentStarted(entity) && isFree(getPayableAmount(entity, "reservation"))) {
        showAppointment(success(t("Kiv Payment Nothing Due")), true);
      } else if (!empty(entity.insurance_payment_disabled)) {
        showAppointmentList(warning(t("Kiv Payment Disabled Alert")), true);
      } else if (isReservationPaymentDisabled(entity)) {
        showAppointment(warning(t("Payment Forbidden Unverified Patient")), true);
      } else if (isPaymentStarted(entity)) {
        showAppointment(
          success(
            clearAttemptAndGetPaidText(KIV, buildPaymentKey("reservation", id), entity, t("Appointment Already Paid")),
          ),
          true,
        );
      } else if (!provider) {
        showAppointment(warning(t("Kiv Payment Provider Error")), true);
      } else {
        return false;
      }
      return true;
    },
    onPaid: (msg) => returnToAppointment(success(msg ?? t("Transaction Ok Title"))),
    onProviderResult(result) {
      // Shows no alert on a kiosk, because its last page shows the payment status and offers another attempt.
      if (KIV.isKioskKiv()) showAppointment(null);
      else if (result === "success") showAppointment(success(t("Kiv Payment Being Confirmed")), true);
      // Opens the appointment, where the patient can pay again.
      else if (result === "close") showAppointment(warning(t("Kiv Reservation Cancelled Payment")));
      else showAppointment(danger(t("Transaction Ko Title")));
      return true;
    },
    onRefused({ exception, msg = "" }) {
      if (exception === "VELQUIN_RESERVATION_ERROR") showAppointmentList(warning(msg), true);
      else if (exception === "VELQUIN_PAYMENT_LEGACY_ERROR") returnToAppointment(warning(msg));
      else if (getCallingAppScheme(KIV, "reservation")) showAppointment(danger(msg));
      else return false;
      return true;
    },
    isCancelled: isReservationCancelled,
    onCancelled: handleCancelled,
    shouldStopWaiting: (currentRecord) =>
      !empty(currentRecord.resid) &&
      (isReservationCancelled(currentRecord) || hasPaymentStatusChanged(currentRecord, entity)),
    onWaitFinished(currentRecord) {
      if (currentRecord && isReservationCancelled(currentRecord)) handleCancelled(currentRecord);
      else if (currentRecord && isPaymentStarted(currentRecord) && getCallingAppScheme(KIV, "reservation"))
        returnToAppointment(
          success(t(isPaymentReceived(currentRecord) ? "Pay Success Banner" : "Kiv Payment Being Confirmed")),
        );
      else returnToAppointment(null);
    },
  };
};
