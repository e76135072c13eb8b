import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/change-tracker.ts";
import { getResponseItems, type Id, type ResponseList } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { NOT_OFFERED_EXCEPTION } from "../../core/requests/response-check.ts";
import { t } from "../../translations/translator.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

export interface UploadedDocument {
  /** The platform's id, or a generated id while the document has not been uploaded. */
  downloadid: Id;
  token: string;
  /** Key of the clinic's custom field for which the document is uploaded. */
  id?: string;
  filename?: string;
  /** Kind of document, such as `constants.DOCUMENT_GENERIC`. */
  type?: number | string;
  /** The file as a data URL, until the document has been uploaded. */
  content?: string;
  category_description?: string;
  created?: string;
}

/** Adds a number to repeated filenames ("image.jpg (2)"), because phones often reuse a name. */
export const getDistinctFilenames = (documents: readonly UploadedDocument[]): string[] =>
  documents.map(({ filename = "" }, index) => {
    const sameNameCount = documents.slice(0, index).filter((document) => document.filename === filename).length;
    return sameNameCount > 0 ? `${filename} (${sameNameCount + 1})` : filename;
  });

export const getReservationDocumentsPath = (resid: Id | undefined, downloadid?: Id) =>
  `reservations/${encodePathSegment(resid)}/downloads${downloadid ? `/${encodePathSegment(downloadid)}` : ""}`;

/** Exceptions after which a later attempt may succeed, because the platform offers the list of documents. */
const TEMPORARY_EXCEPTIONS = [
  NO_RESPONSE_EXCEPTION,
  "VELQUIN_SERVICE_UNAVAILABLE",
  "VELQUIN_EMPTY_RESPONSE",
  "VELQUIN_MAX_API_THROUGHPUT_REACHED",
  "VELQUIN_NOT_LOGGED_IN",
];

/**
 * Fetches the documents of an appointment in the background. Rejects if the platform returns an error or no response.
 * Platforms without this list refuse the request in different ways. So the error's message is `NOT_OFFERED_EXCEPTION`
 * unless a later attempt may succeed. With `redirectsToSignIn`, an ended session leads to the sign-in.
 */
export async function fetchReservationDocuments(
  KIV: Kiv,
  resid: Id | undefined,
  redirectsToSignIn = false,
): Promise<UploadedDocument[]> {
  const response = await KIV.ajaxRest<ResponseList<UploadedDocument>>({
    searchPath: getReservationDocumentsPath(resid),
    ajax: { options: { method: "GET" } },
    background: true,
    isOptional: true,
  });
  if (redirectsToSignIn && response.exception === "VELQUIN_NOT_LOGGED_IN") KIV.checkAjaxResponse(response);
  if (response.result !== "OK") {
    const { exception = "" } = response;
    throw new Error(TEMPORARY_EXCEPTIONS.includes(exception) ? exception : NOT_OFFERED_EXCEPTION);
  }
  return getResponseItems(response.return);
}

interface NewDocumentCheckData {
  resid: Id;
  filename: string;
  /**
   * Ids of the appointment's documents before the upload, if known. They distinguish the new document from older ones
   * with the same filename.
   */
  existingIds: string[] | undefined;
}

export const newDocumentChange: ChangeKind<NewDocumentCheckData, UploadedDocument> = {
  name: "newDocumentChange",
  invalidates: "documents",
  createsRecord: true,
  isEasilyConfused: (previous, next) => String(previous.resid) === String(next.resid),
  // Treats all changes with the same `subject` as the same change, because the subject contains the filename and size.
  isSameChange: () => true,
  async check(KIV, { resid, filename, existingIds }) {
    const documents = await fetchReservationDocuments(KIV, resid);
    if (!existingIds) return {};
    const newDocument = documents.find(
      (document) => document.filename === filename && !existingIds.includes(String(document.downloadid)),
    );
    return { isMade: newDocument !== undefined, currentRecord: newDocument };
  },
  getAlert(_, { existingIds }, { state, response }) {
    if (state === "made") return { msg: t("Your request was processed successfully.") };
    if (state === "unknown" && !existingIds) return { msg: t("Kiv Booking Files Unknown") };
    // If the platform gives no reason for rejecting the file, shows a general text, because a technical error would not
    // help the user.
    const hasReason = response?.result === "ERROR" && response.msg;
    return state === "refused" && !hasReason ? { msg: t("KIV Summary Upload Document Error") } : {};
  },
};

export const removedDocumentChange: ChangeKind<{ resid: Id; downloadid: Id }> = {
  name: "removedDocumentChange",
  invalidates: "documents",
  async check(KIV, { resid, downloadid }) {
    const documents = await fetchReservationDocuments(KIV, resid);
    return { isMade: !documents.some((document) => String(document.downloadid) === String(downloadid)) };
  },
  getAlert: (_KIV, _data, { state }) =>
    state === "made" ? { msg: t("Your request was processed successfully.") } : {},
};
