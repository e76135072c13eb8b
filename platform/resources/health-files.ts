import type { HealthDocument } from "../demo/health-records.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, service } from "../kernel/endpoint.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";
import { sharedDocument } from "./health-shares.ts";
import { findHealthDocument, isOpenable } from "./health-store.ts";

const contentTypes: Record<string, string> = {
  pdf: "application/pdf",
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
};

export const closedLink = () => new Response("This link can no longer be used.", { status: 403 });

const fileResponse = (document: HealthDocument, isShown: boolean): Response => {
  const content = new Uint8Array(document.content());
  const headers = {
    "content-type": contentTypes[document.type] ?? "application/octet-stream",
    "content-disposition": `${isShown ? "inline" : "attachment"}; filename*=UTF-8''${encodeURIComponent(document.filename)}`,
  };
  return new Response(content, { headers: { ...headers, "accept-ranges": "bytes" } });
};

/** The file behind an address that has been let through; nothing when the clinic's own system has none. */
const deliver = (clinic: Clinic, document: HealthDocument, data: Fields): Response => {
  if (!isOpenable(clinic, document)) return closedLink();
  if (document.fetchTime === Number.POSITIVE_INFINITY) return new Response("The clinic sent no file.", { status: 502 });
  document.downloads += 1;
  return fileResponse(document, flag(data.readonly));
};

/** What a patient's own token opens; undefined for a document that is not in a health record. */
export const healthFile = (clinic: Clinic, downloadid: string, data: Fields): Response | undefined => {
  const known = findHealthDocument(clinic, downloadid);
  return known && deliver(clinic, known.document, data);
};

export const healthFiles: Endpoint[] = [
  service(
    "GET",
    "token.php/download/file",
    "unchecked",
    { accepts: "token mobile readonly action_performed" },
    ({ clinic, data }) => {
      const known = sharedDocument(clinic, text(data.token));
      return known ? deliver(clinic, known.document, data) : closedLink();
    },
  ),
];
