/*
 * Leads every outcome of a payment request to its result page by triggering "payment:payRequest"
 * with "success" or "failed". The result page loads the record itself, so these handlers pass on
 * at most an alert and, through the stored refusal, a reason.
 */
import type { AlertOptions } from "../../../core/page/commands.ts";
import { isPaymentStarted } from "../../../records/reservation-status.ts";
import { buildPaymentKey } from "../../../services/pending-payments.ts";
import { t } from "../../../translations/translator.ts";
import { setFinalRefusal } from "../final-refusals.ts";
import {
  type CreateResultHandlers,
  createDangerAlert,
  createSuccessAlert,
  deletePendingPaymentAndGetPaidText,
  hasPaymentStatusChanged,
  returnToOpenerOrShowResult,
} from "./result-handlers.ts";

/** Codes of errors after which another attempt cannot succeed. */
const FINAL_REFUSAL_CODES = ["E_VELQUIN_REQUEST_EXPIRED", "E_VELQUIN_REQUEST_ERROR", "E_VELQUIN_REQUEST_NOT_PRESENT"];

export const createRequestResultHandlers: CreateResultHandlers = (KIV, entity, id, userid) => {
  const key = buildPaymentKey("request", id);
  // The result page's own pay button triggers the same event without a result, so the third
  // argument is what asks for the result page.
  const showResult = (alert: AlertOptions | null) =>
    returnToOpenerOrShowResult(KIV, () => KIV.trigger("payment:payRequest", id, userid ?? "", "success", alert));
  const showFailure = (alert: AlertOptions | null) =>
    KIV.trigger("payment:payRequest", id, userid ?? "", "failed", alert);

  return {
    redirectIfNotPayable() {
      if (!isPaymentStarted(entity)) return false;
      // Also deletes the stored pending payment, which is no longer needed once the platform knows
      // of the payment.
      const paidText = deletePendingPaymentAndGetPaidText(KIV, key, entity, t("Request Already Paid"));
      showResult(createSuccessAlert(paidText));
      return true;
    },
    onPaid: (msg) => showResult(createSuccessAlert(msg ?? t("Transaction Ok Title"))),
    onProviderResult(result) {
      if (result === "success") showResult(null);
      else if (result === "error") showFailure(createDangerAlert(t("Transaction Ko Title")));
      // After "close", no page is opened and false is returned, so the patient stays where the
      // payment was started.
      return result !== "close";
    },
    onRefused({ exception = "", msg = "" }) {
      const isFinal = FINAL_REFUSAL_CODES.includes(exception);
      if (isFinal) {
        // Must be stored before the result page opens, because `payRequestDone` takes the reason
        // with the same key while it starts.
        setFinalRefusal(key, msg);
        // Shows no alert, because the result page explains the error.
        showFailure(null);
      }
      // Other errors return false without opening a page, so that the patient can try again.
      return isFinal;
    },
    isCancelled: () => false,
    onCancelled: () => {},
    // Compares with the record from before the payment, so any change of status ends the wait, not
    // only a success.
    shouldStopWaiting: (currentRecord) => hasPaymentStatusChanged(currentRecord, entity),
    // Shows the result page after the wait. It displays the current status, because a late payment may still succeed.
    onWaitFinished: () => showResult(null),
  };
};
