import type { Kiv } from "../core/kiv.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";

/** A document that the user can download. */
export interface DownloadFields {
  downloadid: Id | null;
  description?: string;
  /** The last date on which the document can be downloaded, as text. */
  online_expiration?: string;
  filename?: string;
  category_description?: string;
  url?: string;
  /** The date of the user's earlier download, if there was one. */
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
  interface InternalRequests {
    "download:entity:new": () => Download;
    "download:entities:new": () => Downloads;
  }
}

/** Call this when the code of a page with documents loads. */
export function registerDownloadRecords(KIV: Kiv): void {
  KIV.reqres.setHandlers({
    "download:entity:new": () => new Download(undefined, { KIV }),
    "download:entities:new": () => new Downloads(undefined, { KIV }),
  });
}

export const DownloadRequests = {
  /** In the response, `return` is true if the signed-in patient has new documents. Errors show no message. */
  getNewDownloads: (KIV: Kiv): Promise<ResponseEnvelope<boolean>> =>
    KIV.ajaxRest({
      searchPath: "downloads.new",
      ajax: { options: { method: "GET" } },
      background: true,
    }),
};
