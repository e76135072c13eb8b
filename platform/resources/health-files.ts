import type { HealthDocument } from "../demo/health-records.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, service } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";
import { canOpenDocument, findHealthDocument } from "./episode-record.ts";
import { takeSharedDocument } from "./health-shares.ts";

const contentTypes: Record<string, string> = {
  pdf: "application/pdf",
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
};

export const createExpiredLinkResponse = () => new Response("This link can no longer be used.", { status: 403 });

const createFileResponse = (document: HealthDocument, isInline: boolean): Response => {
  const content = new Uint8Array(document.content());
  const headers = {
    "content-type": contentTypes[document.type] ?? "application/octet-stream",
    "content-disposition": `${isInline ? "inline" : "attachment"}; filename*=UTF-8''${encodeURIComponent(document.filename)}`,
  };
  return new Response(content, { headers: { ...headers, "accept-ranges": "bytes" } });
};

/**
 * Returns the document's file and counts the download. Returns an error response if the document cannot be opened, for
 * example before it is paid, or if the clinic's own system has no file.
 */
const countDownloadAndCreateResponse = (clinic: Clinic, document: HealthDocument, data: Fields): Response => {
  if (!canOpenDocument(clinic, document)) return createExpiredLinkResponse();
  if (document.fetchSeconds === Number.POSITIVE_INFINITY)
    return new Response("The clinic sent no file.", { status: 502 });
  document.downloads += 1;
  return createFileResponse(document, isFlagOn(data.readonly));
};

/**
 * Returns the file of a health document and counts the download. Returns an error response if the document cannot be
 * opened, or undefined if no health record contains it.
 */
export const createHealthDownloadResponse = (
  clinic: Clinic,
  downloadid: string,
  data: Fields,
): Response | undefined => {
  const match = findHealthDocument(clinic, downloadid);
  return match && countDownloadAndCreateResponse(clinic, match.document, data);
};

export const sharedFileEndpoints: Endpoint[] = [
  service(
    "GET",
    "token.php/download/file",
    "unchecked",
    { accepts: "token mobile readonly action_performed" },
    ({ clinic, data }) => {
      const match = takeSharedDocument(clinic, toText(data.token));
      return match ? countDownloadAndCreateResponse(clinic, match.document, data) : createExpiredLinkResponse();
    },
  ),
];
