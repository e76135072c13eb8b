/*
 * Turns a document's fields into what its row shows: a state, texts, a price and a route. The
 * state is worked out first, and the rest of the row follows from it, so the link, the buttons and
 * the explanation agree with each other. The document page takes its texts from here too, and
 * other pages use the state to decide whether a document may be opened.
 */
import { formatPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  type DossierDocumentFields,
  getDocumentPaymentStatus,
  isNewDossierDocument,
} from "../../../health-record/document.ts";
import { isPaymentUnconfirmed } from "../../../health-record/pending-document-payments.ts";
import { isPaymentRefunded } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** Platform categories in display order: medical reports, images, invoices, general documents. All others follow. */
const CATEGORY_ORDER = ["0", "2", "1", "3"];

export function orderDocuments(documents: DossierDocumentFields[]): DossierDocumentFields[] {
  const getSortIndex = ({ category }: DossierDocumentFields) => {
    // An empty category is sorted as "0". The conversion to text lets a numeric 2 match "2", which
    // gives index 1.
    const index = CATEGORY_ORDER.indexOf(empty(category) ? "0" : String(category));
    // A category outside the list, such as "7", gets index 4, behind the four known ones.
    return index < 0 ? CATEGORY_ORDER.length : index;
  };
  // Sorts a copy, so the episode's own array keeps its order. Documents with equal indexes stay in
  // the order they came in.
  return [...documents].sort((first, second) => getSortIndex(first) - getSortIndex(second));
}

export type DocumentState = "expired" | "payable" | "submitted" | "onRequest" | "requested" | "locked" | "open";

/** Returns what the user can do with a document, or why nothing can be done. */
export function getDocumentState(document: DossierDocumentFields): DocumentState {
  // The order of the checks matters. Expiry beats everything, and a downloadable document is open
  // whatever its payment fields say. Payment comes before the request on demand, so an unpaid
  // document made on request is "payable" first.
  if (!empty(document.expired)) return "expired";
  if (!empty(document.is_downloadable)) return "open";
  const payment = getDocumentPaymentStatus(document);
  if (payment === "due") return "payable";
  if (payment === "submitted") return payment;
  // A filled demanded field, such as "01/02/2026 10:00", means that the request has been made.
  if (!empty(document.ondemand)) return empty(document.demanded) ? "onRequest" : "requested";
  return "locked";
}

function getStateText(state: DocumentState, document: DossierDocumentFields): string | undefined {
  const { max_processing_hours } = document;
  if (state === "expired") return t("Dossier Document Expired");
  if (state === "submitted") return t("Dossier Payment Submitted");
  // A refunded payment leaves the document payable, so the text tells why it has to be paid again.
  // Otherwise "payable" has no text of its own, and neither has "open".
  if (state === "payable" && isPaymentRefunded(document)) return t("Dossier Payment Returned");
  if (state === "onRequest") return t("Dossier Request Document", [max_processing_hours]);
  if (state === "requested") return t("Dossier Request Document Requested", [max_processing_hours]);
  if (state === "locked") return t("Dossier Document Not Downloadable");
  return undefined;
}

/** Returns a document's category, its title and the doctor's notes as texts for the page. */
export const getDocumentTexts = ({ category_description, description }: DossierDocumentFields) => ({
  document_title_text: t(category_description || "KIV Generic Document"),
  title: description?.title,
  document_description_text: description?.notes,
});

export function getDocumentRow(KIV: Kiv, document: DossierDocumentFields, route: string) {
  const state = getDocumentState(document);
  // The notes are taken out of the spread, because they are left out of the row while the document
  // is payable or expired.
  const { document_description_text, ...texts } = getDocumentTexts(document);
  // The route is false unless the document is open, so the row has no link then. The text for a
  // payment under way replaces the usual one just for "payable". Once the state has moved on, for
  // example to "submitted", that state's own text is used.
  return {
    ...texts,
    downloadid: document.downloadid,
    price: empty(document.price) ? "" : formatPrice(KIV, document.price),
    route: state === "open" && route,
    isPayable: state === "payable",
    isOnRequest: state === "onRequest",
    isNew: isNewDossierDocument(KIV, document),
    document_description_text: state === "payable" || state === "expired" ? undefined : document_description_text,
    stateText:
      isPaymentUnconfirmed(KIV, document) && state === "payable"
        ? t("Dossier Payment Under Way")
        : getStateText(state, document),
  };
}
