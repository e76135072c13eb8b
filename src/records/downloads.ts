import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { accepted } from "./accepted-answer.ts";

/** A document that a person may fetch. */
export interface DownloadFields {
  downloadid: Id | null;
  description?: string;
  /** Until when it can be fetched, as it is shown. */
  online_expiration?: string;
  filename?: string;
  category_description?: string;
  url?: string;
  /** When it was fetched before. */
  downloaded?: string;
}

export class Download extends BaseModel<DownloadFields> {
  override defaults(): Partial<DownloadFields> {
    return { downloadid: null };
  }

  override getIdFieldName(): string {
    return "downloadid";
  }
}

export class Downloads extends BaseCollection<Download> {
  override get model() {
    return Download;
  }
}

declare module "../core/kiv.ts" {
  interface Requests {
    "download:entity:new": () => Download;
    "download:entities:new": () => Downloads;
  }
}

/** For pages that show documents, when their code loads. */
export function registerDownloadRecords(KIV: Kiv): void {
  KIV.reqres.setHandlers({
    "download:entity:new": () => new Download(undefined, { KIV }),
    "download:entities:new": () => new Downloads(undefined, { KIV }),
  });
}

/** Somebody with whom a document was shared. */
export interface DownloadShare {
  email?: string;
  created?: string;
  created_timestamp?: number | string;
  expiration_timestamp?: number | string | null;
  onetime?: number | string;
  last_access?: number | string | null;
  passcode_attempts?: number | string;
}

export interface SharedDocument {
  category_description?: string;
  url?: string;
  type?: string;
  filename?: string;
}

const reading = { options: { method: "GET" } } as const;

const returned = async <Value>(request: Promise<ResponseEnvelope<Value>>): Promise<Value | undefined> =>
  (await accepted(request)).return;

/** All but the first reject with the answer that refuses. */
export const DownloadRequests = {
  /** Its `return` is true when the signed-in patient has documents that are new. Nobody is troubled by its failure. */
  getNewDownloads: (KIV: Kiv): Promise<ResponseEnvelope<boolean>> =>
    KIV.ajaxRest({ searchPath: "downloads.new", ajax: reading, handlesNoAnswer: true }),

  getDownload: (KIV: Kiv, id: Id, userid?: Id | null, query: RequestData = {}) =>
    returned(
      KIV.ajaxRest<DownloadFields>({
        searchPath: `downloads/${pathSegment(id)}`,
        querystring: { ...query, ...(!empty(userid) && { userid }) },
        ajax: reading,
      }),
    ),

  getDownloadShares: (KIV: Kiv, id: Id, userid: Id) =>
    returned(
      KIV.ajaxRest<{ results: DownloadShare[] }>({
        searchPath: `downloads/${pathSegment(id)}/shares`,
        ajax: { options: { method: "GET", reset: true }, data: { userid } },
      }),
    ),

  validateDownloadShare: (KIV: Kiv, id: Id, download_sharingid: Id, passcode: string) =>
    returned(
      KIV.ajaxRest<SharedDocument>({
        searchPath: `downloads/${pathSegment(id)}/shares/_validate`,
        ajax: { options: { method: "POST" }, data: { download_sharingid, passcode } },
        bypassCheckResponse: true,
      }),
    ),
};
