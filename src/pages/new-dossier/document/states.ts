import { DOCUMENT_NOT_DOWNLOADABLE_TYPE, DOCUMENT_OPENABLE_TYPE } from "../../../health-record/constants.ts";
import {
  type DossierDocumentFields,
  getDocumentAvailability,
  getDocumentPayment,
} from "../../../health-record/document.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** What a patient can do with a document on its page. */
export type DocumentState =
  | "DOCUMENT_DOWNLOADABLE"
  | "DOCUMENT_ONDEMAND"
  | "DOCUMENT_TO_PAY"
  /** The bank has not confirmed the payment yet. */
  | "DOCUMENT_PAYMENT_SUBMITTED"
  | "DOCUMENT_PAYED";

export function getDocumentState(document: DossierDocumentFields): DocumentState {
  const payment = getDocumentPayment(document);
  if (payment === "due") return "DOCUMENT_TO_PAY";
  if (payment === "submitted") return "DOCUMENT_PAYMENT_SUBMITTED";
  if (payment === "paid") return "DOCUMENT_PAYED";
  const { ondemand, is_downloadable } = document;
  return !empty(ondemand) && Number.parseInt(String(is_downloadable), 10) === 0
    ? "DOCUMENT_ONDEMAND"
    : "DOCUMENT_DOWNLOADABLE";
}

/** What stands in a list: a document that waits for its payment has a page, where it can be paid. */
export function documentAvailability(document: DossierDocumentFields) {
  const availability = getDocumentAvailability(document);
  const isForSale = availability === DOCUMENT_NOT_DOWNLOADABLE_TYPE && getDocumentPayment(document) !== "none";
  return isForSale ? DOCUMENT_OPENABLE_TYPE : availability;
}

export const canBeOpened = (document: DossierDocumentFields): boolean =>
  documentAvailability(document) === DOCUMENT_OPENABLE_TYPE;

/** Whether its content is the patient's to read now. */
export const canBeRead = (document: DossierDocumentFields): boolean =>
  canBeOpened(document) && ["DOCUMENT_DOWNLOADABLE", "DOCUMENT_PAYED"].includes(getDocumentState(document));
