import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaymentKnown } from "../../../records/reservation-status.ts";
import { paymentKey } from "../../../services/payments-under-way.ts";
import { noteFinalRefusal } from "../final-refusals.ts";
import { danger, type EndsOf, hasOtherState, showToOpener, success } from "./ends.ts";

/** No other attempt can mend these. */
const FINAL_REFUSALS = ["E_VELQUIN_REQUEST_EXPIRED", "E_VELQUIN_REQUEST_ERROR", "E_VELQUIN_REQUEST_NOT_PRESENT"];

export const requestEnds: EndsOf = (KIV, entity, id, userid) => {
  const toOutcome = (alert: AlertOptions | null) =>
    showToOpener(KIV, () => KIV.trigger("payment:payRequest", id, userid ?? "", "success", alert));
  const toFailure = (alert: AlertOptions | null) =>
    KIV.trigger("payment:payRequest", id, userid ?? "", "failed", alert);

  return {
    turnsAway() {
      if (!isPaymentKnown(entity)) return false;
      toOutcome(success(t("Request Already Paid")));
      return true;
    },
    paid: (msg) => toOutcome(success(msg ?? t("Transaction Ok Title"))),
    reported(end) {
      if (end === "success") toOutcome(null);
      else if (end === "error") toFailure(danger(t("Transaction Ko Title")));
      return end !== "close";
    },
    refused({ exception = "", msg = "" }) {
      const isFinal = FINAL_REFUSALS.includes(exception);
      if (isFinal) {
        noteFinalRefusal(paymentKey("request", id), msg);
        // The outcome's own page says why.
        toFailure(null);
      }
      return isFinal;
    },
    isCalledOff: () => false,
    calledOff: () => {},
    endsWait: (now) => hasOtherState(now, entity),
    // Nobody knows yet whether a late payment has failed; its own page shows the state as it is.
    waited: () => toOutcome(null),
  };
};
