import { useEffect, useState } from "react";
import { formatWeekdayDateMonth } from "../../../core/formats/human-dates.ts";
import { showPrice } from "../../../core/formats/money.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { followPayments, isPaymentAwaited } from "../../../health-record/late-payment.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaymentReturned } from "../../../records/reservation-status.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { useDossier } from "../store.ts";
import { DownloadableDocumentBody } from "./readable-body.tsx";
import type { DocumentState } from "./states.ts";

interface Transaction {
  id: string;
  /** Unix seconds. */
  timestamp: number;
}

/** The text holds a record whose only key is the payment's id. */
export function readTransaction(info: string | null | undefined): Transaction | undefined {
  try {
    const [entry] = Object.entries(JSON.parse(info || "{}") as Record<string, { timestamp?: unknown } | null>);
    return entry && { id: entry[0], timestamp: Number(entry[1]?.timestamp) };
  } catch {
    return undefined;
  }
}

interface PayableDocumentBodyProps {
  document: DossierDocumentFields;
  tagId: string;
  state: DocumentState;
}

export function PayableDocumentBody({ document, tagId, state }: PayableDocumentBodyProps) {
  const KIV = useKiv();
  const userid = useDossier((store) => store.currentUserId) ?? "";
  const [isLeaving, setIsLeaving] = useState(false);
  const { downloadid, episodeid, price, payment_info } = document;
  const isPaid = state === "DOCUMENT_PAYED";
  const paymentText = isPaymentReturned(document)
    ? "Dossier Payment Returned"
    : "Dossier Payment Required To Open Doc Text";
  const transaction = isPaid ? readTransaction(payment_info) : undefined;

  useEffect(() => followPayments(KIV, userid, [document]), [KIV, userid, document]);

  const payDocument = () => {
    setIsLeaving(true);
    const route = `document/${downloadid}/userid/${userid}`;
    startPaymentFlow(KIV, downloadid, userid, KIV.constants.PAYMENT_DOCUMENT, route, null, false, {
      id_episode: episodeid,
    });
  };
  return (
    <>
      {state === "DOCUMENT_TO_PAY" && (
        <p role="status">{isPaymentAwaited(KIV, document) ? t("Dossier Payment Under Way") : t(paymentText)}</p>
      )}
      {state === "DOCUMENT_PAYMENT_SUBMITTED" && <p role="status">{t("Dossier Payment Submitted")}</p>}
      <dl className="qv-health__facts">
        <dt>{t("Dossier Document Price Label")}</dt>
        <dd>{showPrice(KIV, price)}</dd>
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
          <UiButton loading={isLeaving} onClick={payDocument}>
            {t("Dossier Buy Document", [showPrice(KIV, price)])}
          </UiButton>
        </div>
      )}
    </>
  );
}
