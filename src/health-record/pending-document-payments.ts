import type { Kiv } from "../core/kiv.ts";
import { invalidateData } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { pollPayment } from "../services/payment-result.ts";
import { buildPaymentKey, deletePendingPayment, findPendingPayment } from "../services/pending-payments.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { type DossierDocumentFields, getDocumentPaymentStatus } from "./document.ts";
import { getDownload } from "./requests.ts";

/** Whether the patient has started to pay in this browser, and has not seen the result yet. */
const hasPendingPayment = (KIV: Kiv, { downloadid }: DossierDocumentFields): boolean =>
  findPendingPayment(KIV, buildPaymentKey("document", downloadid)) !== undefined;

/** Whether the patient has started to pay in this browser, and the clinic has not confirmed the payment yet. */
export const isPaymentUnconfirmed = (KIV: Kiv, document: DossierDocumentFields): boolean =>
  ["due", "submitted"].includes(getDocumentPaymentStatus(document)) && hasPendingPayment(KIV, document);

/**
 * Polls documents with a pending payment, and refreshes the page when the payment has arrived or was submitted. Thanks
 * the patient once for payments that have arrived already. Returns a function that stops the polling.
 */
export function pollDocumentPayments(KIV: Kiv, userid: Id, documents: DossierDocumentFields[]): () => void {
  const stopFunctions = documents.flatMap((document) => {
    const payment = getDocumentPaymentStatus(document);
    if (payment === "none" || !hasPendingPayment(KIV, document)) return [];
    if (payment === "paid") {
      deletePendingPayment(KIV, buildPaymentKey("document", document.downloadid));
      KIV.execute("KIV:alert", { type: "success", msg: t("Dossier Payment Arrived") });
      return [];
    }
    const hasPaymentChanged = (currentDocument: DossierDocumentFields) => {
      const currentPayment = getDocumentPaymentStatus(currentDocument);
      // After the payment, the platform may need a moment to release the document.
      if (currentPayment === "paid") return !empty(currentDocument.is_downloadable) || !empty(currentDocument.ondemand);
      return payment === "due" && currentPayment !== "due";
    };
    const fetchDocument = () => getDownload(KIV, document.downloadid, userid, true).catch(() => undefined);
    return pollPayment(
      KIV,
      fetchDocument,
      (response) => response?.result === "OK" && response.return !== undefined && hasPaymentChanged(response.return),
      () => invalidateData(KIV, "documents"),
    );
  });
  return () => {
    for (const stopPolling of stopFunctions) stopPolling();
  };
}
