/*
 * Decides where the user goes after each outcome of an appointment payment, including a
 * cancellation during the payment. The handlers choose an alert and a target, either the
 * appointment or the list of appointments, and `openResultPage` then picks the phone app, the
 * kiosk's last page or the normal page. Checks before the payment use the record loaded with the
 * page, while the handlers for waiting and cancelling receive the current one.
 */
import { isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { getAppointmentNameWithTime } from "../../../records/appointment-name.ts";
import {
  isPaymentReceived,
  isPaymentStarted,
  isReservationCancelled,
  isReservationPaymentDisabled,
} from "../../../records/reservation-status.ts";
import { buildPaymentKey } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { getCancelledAppointmentPaymentText } from "../changes.ts";
import { openKioskEndOrDefaultPage } from "../kiosk-end-page.ts";
import { getPayableAmount } from "../payment-model.ts";
import type { PayableRecord } from "../payment-types.ts";
import { findPhoneAppScheme, returnToAppFromReservationPayment } from "../return-urls.ts";
import {
  addPatientNameToAlert,
  type CreateResultHandlers,
  createDangerAlert,
  createSuccessAlert,
  createWarningAlert,
  deletePendingPaymentAndGetPaidText,
  hasPaymentStatusChanged,
  removePaymentPageFromHistory,
  returnToOpener,
  returnToOpenerOrShowResult,
} from "./result-handlers.ts";

export const createReservationResultHandlers: CreateResultHandlers = (KIV, entity, id, userid) => {
  const { RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW } = KIV.constants;
  // The fallback keeps the navigation working if the record has no id of its own.
  // `redirectIfNotPayable` checks `entity.resid` itself, so it still notices the missing id.
  const resid = entity.resid ?? id;
  const patient = userid ?? undefined;

  /** Opens the page that shows the result. If the phone app has opened the payment page, returns to the app instead. */
  const openResultPage = (originalAlert: AlertOptions | null, showPage: (alert: AlertOptions | null) => void) => {
    const alert = addPatientNameToAlert(KIV, entity, originalAlert);
    const showInApp = () => showPage(alert);
    removePaymentPageFromHistory(KIV);
    if (!findPhoneAppScheme(KIV, "reservation")) return openKioskEndOrDefaultPage(KIV, resid, alert, showInApp);
    // "info" and a missing alert are sent to the app as "warning". Since only "success" gives a
    // successful response, a null alert reaches the app as "error" with "warning" and an empty
    // text, whereas a success alert gives "success" twice.
    const type = alert?.type === "info" || !alert?.type ? "warning" : alert.type;
    const response = type === "success" ? "success" : "error";
    const returnParams = [response, type, alert?.msg ?? "", resid, userid] as const;
    returnToOpener(KIV, () => returnToAppFromReservationPayment(KIV, ...returnParams), showInApp);
  };
  // Both helpers go through `openResultPage`, so the page in the callback is opened only if the
  // user does not return to the app and no kiosk page takes its place.
  const showAppointment = (originalAlert: AlertOptions | null, force = false) =>
    openResultPage(originalAlert, (alert) => KIV.goToPrintReservation(resid, patient, alert, force));
  const showAppointmentList = (originalAlert: AlertOptions, cancelled = false) =>
    openResultPage(originalAlert, (alert) => KIV.goToMyReservations(patient, alert, cancelled));
  // Differs from `showAppointment` by trying the opener before it shows the appointment. The inner
  // alert already contains the patient's name, so it must not be added again.
  const returnToAppointment = (originalAlert: AlertOptions | null) =>
    openResultPage(originalAlert, (alert) =>
      returnToOpenerOrShowResult(KIV, () => KIV.goToPrintReservation(resid, patient, alert)),
    );
  /**
   * Returns the appointment's name for the alert, so that the patient knows which appointment was cancelled. Returns an
   * empty text for staff, who see the patient's name instead.
   */
  const getAppointmentPrefix = (currentRecord: PayableRecord) =>
    KIV.isAdminLoggedIn() ? "" : `${escapeHtml(getAppointmentNameWithTime(KIV, currentRecord))}: `;
  // If a payment was started, the appointment itself opens, so the alert needs no name. Otherwise
  // the list opens, where the prefix tells which appointment is meant.
  const handleCancelled = (currentRecord: PayableRecord) => {
    const text = getCancelledAppointmentPaymentText(currentRecord);
    if (isPaymentStarted(currentRecord)) showAppointment(createWarningAlert(text), true);
    else showAppointmentList(createWarningAlert(`${getAppointmentPrefix(currentRecord)}${text}`), true);
  };

  return {
    // The first matching case wins, so the order decides which message the user sees. Each case
    // but the last opens a page and leads to true.
    redirectIfNotPayable(provider) {
      const unpayableStatuses: number[] = [RES_USER_CANCELLED, RES_ADMIN_CANCELLED, RES_NO_SHOW];
      // Compares with false because a missing provider gives undefined here. That case is left to
      // a later branch, after the reasons that concern the appointment itself.
      if (provider?.ProviderUtilities.checkReservationResponse(entity) === false) {
        showAppointmentList(createDangerAlert(t("Kiv Payment Provider Error")), true);
      } else if (empty(entity.resid)) {
        showAppointmentList(createDangerAlert(t("Reservation Not Available")));
      } else if (unpayableStatuses.includes(toInteger(entity.is_pending))) {
        // A cancelled or missed appointment is handled before the price and the payment, so a paid
        // appointment that was cancelled gets the cancellation text instead of "already paid".
        showAppointment(
          createWarningAlert(
            isPaymentStarted(entity) ? getCancelledAppointmentPaymentText(entity) : t("KIV Reservation Not Payable"),
          ),
        );
      } else if (!isPaymentStarted(entity) && isZeroOrMissingPrice(getPayableAmount(entity, "reservation"))) {
        // Applies only if no payment was started. A paid appointment with nothing left to pay
        // reaches the "already paid" case below.
        showAppointment(createSuccessAlert(t("Kiv Payment Nothing Due")), true);
      } else if (!empty(entity.insurance_payment_disabled)) {
        showAppointmentList(createWarningAlert(t("Kiv Payment Disabled Alert")), true);
      } else if (isReservationPaymentDisabled(entity)) {
        showAppointment(createWarningAlert(t("Payment Forbidden Unverified Patient")), true);
      } else if (isPaymentStarted(entity)) {
        showAppointment(
          createSuccessAlert(
            deletePendingPaymentAndGetPaidText(
              KIV,
              buildPaymentKey("reservation", id),
              entity,
              t("Appointment Already Paid"),
            ),
          ),
          true,
        );
      } else if (!provider) {
        // Comes after the check for a payment, so that an appointment that is already paid is
        // reported as paid even if its provider is unknown.
        showAppointment(createWarningAlert(t("Kiv Payment Provider Error")), true);
      } else {
        // The one way to stay on the payment page.
        return false;
      }
      return true;
    },
    onPaid: (msg) => returnToAppointment(createSuccessAlert(msg ?? t("Transaction Ok Title"))),
    onProviderResult(result) {
      // Shows no alert on a kiosk, because its last page shows the payment status and offers another attempt.
      if (KIV.isKioskKiv()) showAppointment(null);
      else if (result === "success") showAppointment(createSuccessAlert(t("Kiv Payment Being Confirmed")), true);
      // Opens the appointment, where the patient can pay again.
      else if (result === "close") showAppointment(createWarningAlert(t("Kiv Reservation Cancelled Payment")));
      else showAppointment(createDangerAlert(t("Transaction Ko Title")));
      // Every result of the provider opens a page, so the caller has nothing left to show.
      return true;
    },
    // The two named codes have their own targets. Any other error, or one without a code, returns
    // to the phone app if it has opened the page. Otherwise false leaves the message to the
    // caller, and the payment page stays open.
    onRefused({ exception, msg = "" }) {
      if (exception === "VELQUIN_RESERVATION_ERROR") showAppointmentList(createWarningAlert(msg), true);
      else if (exception === "VELQUIN_PAYMENT_LEGACY_ERROR") returnToAppointment(createWarningAlert(msg));
      else if (findPhoneAppScheme(KIV, "reservation")) showAppointment(createDangerAlert(msg));
      else return false;
      return true;
    },
    isCancelled: isReservationCancelled,
    onCancelled: handleCancelled,
    // A response without an appointment id is ignored, so an incomplete record does not end the
    // wait. A cancellation ends it even if the payment status is the same as before.
    shouldStopWaiting: (currentRecord) =>
      !empty(currentRecord.resid) &&
      (isReservationCancelled(currentRecord) || hasPaymentStatusChanged(currentRecord, entity)),
    onWaitFinished(currentRecord) {
      // A cancellation is checked first, because it matters even if the payment has arrived. The
      // app needs an explicit success alert in the next case: with null, `openResultPage` would
      // report "error" for a payment that was started. In the browser, null is enough, because the
      // appointment opens without a message.
      if (currentRecord && isReservationCancelled(currentRecord)) handleCancelled(currentRecord);
      else if (currentRecord && isPaymentStarted(currentRecord) && findPhoneAppScheme(KIV, "reservation"))
        returnToAppointment(
          createSuccessAlert(
            t(isPaymentReceived(currentRecord) ? "Pay Success Banner" : "Kiv Payment Being Confirmed"),
          ),
        );
      else returnToAppointment(null);
    },
  };
};
