import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { awaitPayment } from "../services/late-payment.ts";
import { findUnderWay, forgetUnderWay, paymentKey } from "../services/payments-under-way.ts";
import { empty } from "../utilities/emptiness.ts";
import { type DossierDocumentFields, getDocumentPayment } from "./document.ts";
import { getDownload } from "./requests.ts";

/** The person has begun to pay in this browser, and nobody has thanked them yet. */
const isBegun = (KIV: Kiv, { downloadid }: DossierDocumentFields): boolean =>
  findUnderWay(KIV, paymentKey("document", downloadid)) !== undefined;

/** The clinic has not heard of a payment that was begun here. */
export const isPaymentAwaited = (KIV: Kiv, document: DossierDocumentFields): boolean =>
  ["due", "submitted"].includes(getDocumentPayment(document)) && isBegun(KIV, document);

/**
 * Has the page show late payments as soon as they arrive, and thanks for those that have led the person out of the app,
 * once. Answers with how to end it.
 */
export function followPayments(KIV: Kiv, userid: Id, documents: DossierDocumentFields[]): () => void {
  const ends = documents.flatMap((document) => {
    const payment = getDocumentPayment(document);
    if (payment === "none" || !isBegun(KIV, document)) return [];
    if (payment === "paid") {
      forgetUnderWay(KIV, paymentKey("document", document.downloadid));
      KIV.execute("KIV:alert", { type: "success", msg: t("Dossier Payment Arrived") });
      return [];
    }
    const isOther = (now: DossierDocumentFields) => {
      const then = getDocumentPayment(now);
      // The platform may need a moment to release what is paid.
      if (then === "paid") return !empty(now.is_downloadable) || !empty(now.ondemand);
      return payment === "due" && then !== "due";
    };
    const read = () => getDownload(KIV, document.downloadid, userid, true).catch(() => undefined);
    return awaitPayment(
      KIV,
      read,
      (answer) => answer?.result === "OK" && answer.return !== undefined && isOther(answer.return),
      () => announceChange(KIV, "documents"),
    );
  });
  return () => {
    for (const end of ends) end();
  };
}
