import type { Flag, Id } from "../core/envelope.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import { isFree } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { isPaymentMade, isPaymentReturned, isPaymentTaken } from "../records/reservation-status.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { DOCUMENT_EXPIRED_TYPE, DOCUMENT_NOT_DOWNLOADABLE_TYPE, DOCUMENT_OPENABLE_TYPE } from "./constants.ts";

/** A document as the platform sends it, in an episode's `downloads` or by itself. */
export interface DossierDocumentFields {
  downloadid: Id;
  episodeid?: Id;
  /** A file type such as "pdf", or a content type. */
  type?: string;
  filename?: string;
  /** Empty while the clinic's own system still has the content. Only tested, never opened. */
  url?: string | null;
  /** 0 medical report, 1 invoice, 2 diagnostic image, 3 generic, 4 prescription. */
  category?: string | number;
  /** Phrase key: the document's title. */
  category_description?: string;
  description?: { title?: string; notes?: string } | null;
  /** Days in the clinic's format. */
  created?: string;
  date?: string | null;
  /** How often it was downloaded; "0" is never. */
  downloads?: string | number;
  expired?: Flag;
  is_downloadable?: Flag;
  /** The clinic makes it when it is asked for. */
  ondemand?: Flag;
  /** When it was asked for. */
  demanded?: string | null;
  max_processing_hours?: number | string;
  payment_required?: number | string;
  price?: string | number | null;
  payment_status?: number | string | null;
  payment_info?: string | null;
}

/** What the patient knows a document by. */
export const aboutDocument = ({ description, category_description }: DossierDocumentFields): string =>
  description?.title || t(category_description || "KIV Generic Document");

/** For an episode without a name of its own. */
export const firstDocumentName = ([first]: DossierDocumentFields[] = []): string =>
  first ? aboutDocument(first) : t("KIV Generic Document");

/** What happened to the money: it is the clinic's, on its way there, or still to be paid. */
export type DocumentPayment = "paid" | "submitted" | "due" | "none";

export function getDocumentPayment(document: DossierDocumentFields): DocumentPayment {
  if (!(Number(document.payment_required) > 0) || isFree(document.price)) return "none";
  if (isPaymentTaken(document)) return "paid";
  // What was given back can be paid again, unless the clinic has left the document to the patient.
  if (isPaymentReturned(document) && !empty(document.is_downloadable)) return "none";
  return isPaymentMade(document) ? "submitted" : "due";
}

/** By the day on which the clinic released it: a document stays new for a week. */
export function isRecentDocument(KIV: Kiv, { created }: Pick<DossierDocumentFields, "created">): boolean {
  if (empty(created)) return false;
  const day = humanDateToDateObj(KIV, created).getTime() / 1000;
  return day > getTimestamp() - KIV.constants.NEW_DOCUMENT_DOSSIER_THRESHOLD;
}

export const isNewDossierDocument = (KIV: Kiv, document: DossierDocumentFields): boolean =>
  empty(document.expired) && String(document.downloads) === "0" && isRecentDocument(KIV, document);

export const hasNewDossierDocuments = (KIV: Kiv, { downloads }: { downloads?: DossierDocumentFields[] }): boolean =>
  (downloads ?? []).some((document) => String(document.downloads) === "0" && isRecentDocument(KIV, document));

/** A missing flag counts as set, so that a document is never locked by an answer that says nothing. */
const isSet = (value: unknown) => Number.parseInt(String(value), 10) !== 0;

export function getDocumentAvailability(document: DossierDocumentFields) {
  if (!empty(document.expired)) return DOCUMENT_EXPIRED_TYPE;
  return isSet(document.is_downloadable) || isSet(document.ondemand)
    ? DOCUMENT_OPENABLE_TYPE
    : DOCUMENT_NOT_DOWNLOADABLE_TYPE;
}

export interface DocumentOpenMode {
  open: boolean;
  download: boolean;
}

const ONLY_OPENED = ["pdf", "application/pdf", "ext_viewer", "dcm"];
const ONLY_SAVED = [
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

export function getDocumentOpenMode(KIV: Kiv, type = ""): DocumentOpenMode {
  // Another window, and what is saved, would stay there for the next person.
  if (KIV.isKioskKiv()) return { open: isShownInApp({ type }), download: false };
  const name = type.toLowerCase();
  if (ONLY_OPENED.includes(name)) return { open: true, download: false };
  if (ONLY_SAVED.includes(name)) return { open: false, download: true };
  return { open: true, download: KIV.config.isSettingOn("enableDownloadDocumentButton") };
}

const isPdf = ({ type = "" }: Pick<DossierDocumentFields, "type">): boolean =>
  ["pdf", "application/pdf"].includes(type.toLowerCase());

/** File types that every browser can draw; a scan as TIFF is none of them. */
export const isPicture = (type = ""): boolean => /^(image\/)?(jpe?g|png|gif|bmp|webp)$/i.test(type);

export const isShownInApp = (document: Pick<DossierDocumentFields, "type">): boolean =>
  isPdf(document) || isPicture(document.type);
