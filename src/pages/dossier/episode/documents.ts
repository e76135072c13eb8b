/*
 * Turns the raw fields of a dossier document into what a list row shows. `rowState` reduces the
 * fields to a single state, and `documentRow` derives the link, the payable and on-request flags
 * and most of the state text from it, so that these agree with each other. `orderDocuments` is
 * independent of that and only arranges the list.
 */
import { showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  type DossierDocumentFields,
  getDocumentPayment,
  isNewDossierDocument,
} from "../../../health-record/document.ts";
import { isPaymentAwaited } from "../../../health-record/late-payment.ts";
import { t } from "../../../phrases/translator.ts";
import { isPaymentReturned } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** Medical reports, pictures, invoices, general papers, and then all others; each kind in its own order. */
const ORDER = ["0", "2", "1", "3"];

export function orderDocuments(documents: DossierDocumentFields[]): DossierDocumentFields[] {
  const place = ({ category }: DossierDocumentFields) => {
    const found = ORDER.indexOf(empty(category) ? "0" : String(category));
    // Unlisted categories share the place after the last listed one. "2" gives 1, but "7" is not
    // found and gives 4; its raw index of -1 would put it first.
    return found < 0 ? ORDER.length : found;
  };
  // Sorts a copy, because `sort` works in place and the array belongs to the caller. Documents
  // with equal places keep their given order.
  return [...documents].sort((one, other) => place(one) - place(other));
}

export type RowState = "expired" | "payable" | "submitted" | "onRequest" | "requested" | "locked" | "open";

/** The one thing that can be done with a document, or why nothing can. */
export function rowState(document: DossierDocumentFields): RowState {
  // The order of these checks matters: an expired document stays expired even if it is
  // downloadable, and a downloadable one is open whatever its payment says.
  if (!empty(document.expired)) return "expired";
  if (!empty(document.is_downloadable)) return "open";
  const payment = getDocumentPayment(document);
  if (payment === "due") return "payable";
  if (payment === "submitted") return payment;
  // Reached only if no payment is due or submitted, so a document that must be paid for first does
  // not offer a request yet.
  if (!empty(document.ondemand)) return empty(document.demanded) ? "onRequest" : "requested";
  return "locked";
}

function stateText(state: RowState, document: DossierDocumentFields): string | undefined {
  const { max_processing_hours } = document;
  if (state === "expired") return t("Dossier Document Expired");
  if (state === "submitted") return t("Dossier Payment Submitted");
  if (state === "payable" && isPaymentReturned(document)) return t("Dossier Payment Returned");
  if (state === "onRequest") return t("Dossier Request Document", [max_processing_hours]);
  if (state === "requested") return t("Dossier Request Document Requested", [max_processing_hours]);
  if (state === "locked") return t("Dossier Document Not Downloadable");
  return undefined;
}

/** What every page says of a document: its kind, its own title, and the doctor's note. */
export const documentTexts = ({ category_description, description }: DossierDocumentFields) => ({
  document_title_text: t(category_description || "KIV Generic Document"),
  title: description?.title,
  document_description_text: description?.notes,
});

export function documentRow(KIV: Kiv, document: DossierDocumentFields, route: string) {
  const state = rowState(document);
  // The note is taken out of the spread because payable and expired rows must not show it.
  const { document_description_text, ...texts } = documentTexts(document);
  return {
    ...texts,
    downloadid: document.downloadid,
    price: empty(document.price) ? "" : showPrice(KIV, document.price),
    route: state === "open" && route,
    isPayable: state === "payable",
    isOnRequest: state === "onRequest",
    isNew: isNewDossierDocument(KIV, document),
    document_description_text: state === "payable" || state === "expired" ? undefined : document_description_text,
    stateText:
      isPaymentAwaited(KIV, document) && state === "payable"
        ? t("Dossier Payment Under Way")
        : stateText(state, document),
  };
}
