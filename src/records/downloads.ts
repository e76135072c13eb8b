import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";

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

export const DownloadRequests = {
  /** Its `return` is true when the signed-in patient has documents that are new. Nobody is troubled by its failure. */
  getNewDownloads: (KIV: Kiv): Promise<ResponseEnvelope<boolean>> =>
    KIV.ajaxRest({
      searchPath: "downloads.new",
      ajax: { options: { method: "GET" } },
      background: true,
    }),
};
