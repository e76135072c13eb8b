import { DOCUMENT_NOT_DOWNLOADABLE_TYPE, DOCUMENT_OPENABLE_TYPE } from "../../../health-record/constants.ts";
import {
  type DossierDocumentFields,
  getDocumentAvailability,
  getDocumentPaymentStatus,
} from "../../../health-record/document.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** What the patient can do on the page of a document. */
export type DocumentPageState =
  | "DOCUMENT_DOWNLOADABLE"
  | "DOCUMENT_ONDEMAND"
  | "DOCUMENT_TO_PAY"
  /** The payment is not confirmed yet. */
  | "DOCUMENT_PAYMENT_SUBMITTED"
  | "DOCUMENT_PAYED";

export function getDocumentPageState(document: DossierDocumentFields): DocumentPageState {
  const payment = getDocumentPaymentStatus(document);
  if (payment === "due") return "DOCUMENT_TO_PAY";
  if (payment === "submitted") return "DOCUMENT_PAYMENT_SUBMITTED";
  if (payment === "paid") return "DOCUMENT_PAYED";
  const { ondemand, is_downloadable } = document;
  return !empty(ondemand) && Number.parseInt(String(is_downloadable), 10) === 0
    ? "DOCUMENT_ONDEMAND"
    : "DOCUMENT_DOWNLOADABLE";
}

/**
 * Like `getDocumentAvailability`, but a locked document with a price counts as openable, because its page shows the
 * payment.
 */
export function getDocumentPageAvailability(document: DossierDocumentFields) {
  const availability = getDocumentAvailability(document);
  const isPayable = availability === DOCUMENT_NOT_DOWNLOADABLE_TYPE && getDocumentPaymentStatus(document) !== "none";
  return isPayable ? DOCUMENT_OPENABLE_TYPE : availability;
}

export const canOpenDocumentPage = (document: DossierDocumentFields): boolean =>
  getDocumentPageAvailability(document) === DOCUMENT_OPENABLE_TYPE;

/**
 * Returns whether the patient can read the document's content now. An unpaid document has a page, but its content is
 * locked.
 */
export const canReadDocument = (document: DossierDocumentFields): boolean =>
  canOpenDocumentPage(document) && ["DOCUMENT_DOWNLOADABLE", "DOCUMENT_PAYED"].includes(getDocumentPageState(document));
