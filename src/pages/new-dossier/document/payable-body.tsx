/*
 * Shows the price and payment state of a document that costs money, with a button that starts the
 * payment while it is due. The `state` prop chooses the parts: a status text, the transaction
 * details, the payment button or, once paid, the body for opening and downloading. While the
 * component is mounted it also polls for payments of this document.
 */
import { useEffect, useState } from "react";
import { formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import { formatPrice } from "../../../core/formats/money.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { isPaymentUnconfirmed, pollDocumentPayments } from "../../../health-record/pending-document-payments.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { isPaymentRefunded } from "../../../records/reservation-status.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { t } from "../../../translations/translator.ts";
import { useDossier } from "../store.ts";
import type { DocumentPageState } from "./document-state.ts";
import { DownloadableDocumentBody } from "./downloadable-body.tsx";

interface PaymentTransaction {
  id: string;
  /** Unix time in seconds. */
  timestamp: number;
}

/** Parses JSON like {"PAY-1": {"timestamp": 1780000000}}. Returns undefined if it contains no payment. */
export function parseTransaction(info: string | null | undefined): PaymentTransaction | undefined {
  // `JSON.parse` throws on malformed text, and `Object.entries` throws on a parsed `null`; both
  // end in the `catch` and give undefined.
  try {
    // Takes the first entry and ignores the others. Null and "" are read as "{}", which has no
    // entries, so `entry` is undefined.
    const [entry] = Object.entries(JSON.parse(info || "{}") as Record<string, { timestamp?: unknown } | null>);
    // A missing timestamp becomes NaN. The page shows the date if `timestamp > 0`, which is false
    // for NaN, so the id then appears without a date.
    return entry && { id: entry[0], timestamp: Number(entry[1]?.timestamp) };
  } catch {
    return undefined;
  }
}

interface PayableDocumentBodyProps {
  document: DossierDocumentFields;
  tagId: string;
  state: DocumentPageState;
}

export function PayableDocumentBody({ document, tagId, state }: PayableDocumentBodyProps) {
  const KIV = useKiv();
  const userid = useDossier((store) => store.currentUserId) ?? "";
  const [isRedirecting, setIsRedirecting] = useState(false);
  const { downloadid, episodeid, price, payment_info } = document;
  const isPaid = state === "DOCUMENT_PAYED";
  // Used in the "DOCUMENT_TO_PAY" state, where a refunded document can be bought again and gets
  // its own text.
  const paymentTextKey = isPaymentRefunded(document)
    ? "Dossier Payment Returned"
    : "Dossier Payment Required To Open Doc Text";
  const transaction = isPaid ? parseTransaction(payment_info) : undefined;

  // The value returned by `pollDocumentPayments` becomes the effect's cleanup. A new `document`
  // object from the store ends this run and starts another with the current data.
  useEffect(() => pollDocumentPayments(KIV, userid, [document]), [KIV, userid, document]);

  const payDocument = () => {
    setIsRedirecting(true);
    const route = `document/${downloadid}/userid/${userid}`;
    startPaymentFlow(KIV, downloadid, userid, KIV.constants.PAYMENT_DOCUMENT, route, null, false, {
      id_episode: episodeid,
    });
  };
  return (
    <>
      {state === "DOCUMENT_TO_PAY" && (
        <p role="status">{isPaymentUnconfirmed(KIV, document) ? t("Dossier Payment Under Way") : t(paymentTextKey)}</p>
      )}
      {state === "DOCUMENT_PAYMENT_SUBMITTED" && <p role="status">{t("Dossier Payment Submitted")}</p>}
      <dl className="qv-health__facts">
        <dt>{t("Dossier Document Price Label")}</dt>
        <dd>{formatPrice(KIV, price)}</dd>
        {transaction && (
          <>
            <dt>{t("Transaction")}</dt>
            <dd>
              {transaction.id}
              {transaction.timestamp > 0 && (
                <div>{formatWeekdayDateMonth(KIV, new Date(transaction.timestamp * 1000))}</div>
              )}
            </dd>
          </>
        )}
      </dl>
      {isPaid && <DownloadableDocumentBody document={document} tagId={tagId} />}
      {state === "DOCUMENT_TO_PAY" && (
        <div className="qv-health__actions">
          <UiButton loading={isRedirecting} onClick={payDocument}>
            {t("Dossier Buy Document", [formatPrice(KIV, price)])}
          </UiButton>
        </div>
      )}
    </>
  );
}
