import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import { isZeroOrMissingPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id } from "../core/platform-data.ts";
import { isPaymentReceived, isPaymentRefunded, isPaymentSubmittedOrReceived } from "../records/reservation-status.ts";
import { t } from "../translations/translator.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { DOCUMENT_EXPIRED_TYPE, DOCUMENT_NOT_DOWNLOADABLE_TYPE, DOCUMENT_OPENABLE_TYPE } from "./constants.ts";

/** A document as the platform sends it, alone or in an episode's `downloads`. */
export interface DossierDocumentFields {
  downloadid: Id;
  episodeid?: Id;
  /** A file type such as "pdf", or a MIME type. */
  type?: string;
  filename?: string;
  /**
   * Empty as long as the file is only in the clinic's own system. The app never opens this URL, it only checks whether
   * the field is empty.
   */
  url?: string | null;
  /** 0 medical report, 1 invoice, 2 diagnostic image, 3 generic, 4 prescription. */
  category?: string | number;
  /** Translation key of the category's name. */
  category_description?: string;
  description?: { title?: string; notes?: string } | null;
  /** Dates in the clinic's format. */
  created?: string;
  date?: string | null;
  /** Number of downloads. "0": never downloaded. */
  downloads?: string | number;
  expired?: Flag;
  is_downloadable?: Flag;
  /** The clinic creates the document on request. */
  ondemand?: Flag;
  /** When the patient has asked the clinic to create the document. */
  demanded?: string | null;
  max_processing_hours?: number | string;
  payment_required?: number | string;
  price?: string | number | null;
  payment_status?: number | string | null;
  payment_info?: string | null;
}

/** Returns the document's title, or the name of its category if it has no title. */
export const getDocumentName = ({ description, category_description }: DossierDocumentFields): string =>
  description?.title || t(category_description || "KIV Generic Document");

/** Used as the name of an episode that has none. */
export const getFirstDocumentName = ([firstDocument]: DossierDocumentFields[] = []): string =>
  firstDocument ? getDocumentName(firstDocument) : t("KIV Generic Document");

/**
 * "paid": the clinic has received the payment. "submitted": the payment is not confirmed yet. "due": the patient still
 * has to pay. "none": there is nothing to pay.
 */
export type DocumentPaymentStatus = "paid" | "submitted" | "due" | "none";

export function getDocumentPaymentStatus(document: DossierDocumentFields): DocumentPaymentStatus {
  if (!(Number(document.payment_required) > 0) || isZeroOrMissingPrice(document.price)) return "none";
  if (isPaymentReceived(document)) return "paid";
  // After a refund, a document that is still available costs nothing. A document that is no longer available can be
  // paid for again.
  if (isPaymentRefunded(document) && !empty(document.is_downloadable)) return "none";
  return isPaymentSubmittedOrReceived(document) ? "submitted" : "due";
}

/** Whether the clinic has released the document within the last week. */
export function isRecentDocument(KIV: Kiv, { created }: Pick<DossierDocumentFields, "created">): boolean {
  if (empty(created)) return false;
  const day = humanDateToDateObj(KIV, created).getTime() / 1000;
  return day > getTimestamp() - KIV.constants.NEW_DOCUMENT_DOSSIER_THRESHOLD;
}

export const isNewDossierDocument = (KIV: Kiv, document: DossierDocumentFields): boolean =>
  empty(document.expired) && String(document.downloads) === "0" && isRecentDocument(KIV, document);

export const hasNewDossierDocuments = (KIV: Kiv, { downloads }: { downloads?: DossierDocumentFields[] }): boolean =>
  (downloads ?? []).some((document) => String(document.downloads) === "0" && isRecentDocument(KIV, document));

/** True if the value is missing, so that an incomplete response does not lock a document. */
const isEnabledOrMissing = (value: unknown) => Number.parseInt(String(value), 10) !== 0;

export function getDocumentAvailability(document: DossierDocumentFields) {
  if (!empty(document.expired)) return DOCUMENT_EXPIRED_TYPE;
  return isEnabledOrMissing(document.is_downloadable) || isEnabledOrMissing(document.ondemand)
    ? DOCUMENT_OPENABLE_TYPE
    : DOCUMENT_NOT_DOWNLOADABLE_TYPE;
}

export interface DocumentButtonVisibility {
  open: boolean;
  download: boolean;
}

const OPEN_ONLY_TYPES = ["pdf", "application/pdf", "ext_viewer", "dcm"];
const DOWNLOAD_ONLY_TYPES = [
  "ps",
  "application/postscript",
  "p7m",
  "application/pkcs7-mime",
  "application/x-pkcs7-mime",
  "doc",
  "docx",
  "application/msword",
  "zip",
  "application/zip",
];

export function getDocumentOpenMode(KIV: Kiv, type = ""): DocumentButtonVisibility {
  // On a kiosk nothing opens in another window or is downloaded, because the next person could see it.
  if (KIV.isKioskKiv()) return { open: canShowDocumentInApp({ type }), download: false };
  const name = type.toLowerCase();
  if (OPEN_ONLY_TYPES.includes(name)) return { open: true, download: false };
  if (DOWNLOAD_ONLY_TYPES.includes(name)) return { open: false, download: true };
  return { open: true, download: KIV.config.isSettingOn("enableDownloadDocumentButton") };
}

const isPdf = ({ type = "" }: Pick<DossierDocumentFields, "type">): boolean =>
  ["pdf", "application/pdf"].includes(type.toLowerCase());

/** Whether all browsers can show this type of image. TIFF is not supported everywhere. */
export const isWebImageType = (type = ""): boolean => /^(image\/)?(jpe?g|png|gif|bmp|webp)$/i.test(type);

export const canShowDocumentInApp = (document: Pick<DossierDocumentFields, "type">): boolean =>
  isPdf(document) || isWebImageType(document.type);
