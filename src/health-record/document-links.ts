import type { Id } from "../core/envelope.ts";
import { isTimestampBeforeNow } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { encodeFormData } from "../utilities/query.ts";

/** A token opens one document only, so it is kept with the id of that one. */
export interface DocumentToken extends AccessToken {
  downloadid: Id;
}

type DownloadQuery = Record<string, unknown>;

const address = (KIV: Kiv, accessPoint: "download_document" | "download_file", query: DownloadQuery): string => {
  const standard = { dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0 };
  return `${KIV.config.getAccessPointConfig("token")?.[accessPoint]}&${encodeFormData({ ...standard, ...query })}`;
};

/** The ways to a document's content, which need no session: each address carries a token. */
export const DocumentLinks = {
  /** Rejects when the platform gives none; the page then offers another try. */
  async getDocumentToken(KIV: Kiv, downloadid: Id, force = false): Promise<DocumentToken> {
    const { GET_TOKEN_ENTITY_DOWNLOAD, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT } = KIV.constants;
    const token = await TokenService(
      KIV,
      GET_TOKEN_ENTITY_DOWNLOAD,
      downloadid,
      GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT,
      force,
    );
    return { ...token, downloadid };
  },

  /** Of the patient's own documents, and of relatives'. */
  getDocumentDownloadUrl: (KIV: Kiv, query: DownloadQuery): string => address(KIV, "download_document", query),
  /** Of a document that somebody has shared. */
  getFileDownloadUrl: (KIV: Kiv, query: DownloadQuery): string => address(KIV, "download_file", query),

  openDownloadUrl(KIV: Kiv, url: string): void {
    const isInPhoneFrame = KIV.config.isInIFrame() && KIV.config.isMobile();
    if (isMobileApp() || isInPhoneFrame) window.open(url, "_system");
    else window.location.assign(url);
  },

  openExternalUrl(_KIV: Kiv, url: string): void {
    window.open(url, isMobileApp() ? "_system" : "_blank");
  },

  async checkTokenNotExpired(expiration: unknown): Promise<void> {
    if (isTimestampBeforeNow(Number.parseInt(String(expiration), 10))) return Promise.reject();
  },
};
