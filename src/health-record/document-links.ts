import { isTimestampBeforeNow } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import { openUrlInThisWindow } from "../core/navigation/leave-page.ts";
import { createRequestContext } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { openUrlWhenReady } from "../services/open-url-when-ready.ts";
import { runWithLoadingMask } from "../shell/run-with-loading-mask.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

/** A token that opens only the document with this id. */
export interface DocumentToken extends AccessToken {
  downloadid: Id;
}

type DownloadQuery = Record<string, unknown>;

const buildDocumentUrl = (
  KIV: Kiv,
  accessPoint: "download_document" | "download_file",
  query: DownloadQuery,
): string => {
  const commonQuery = { dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0 };
  return `${KIV.config.getAccessPointConfig("token")?.[accessPoint]}&${encodePlatformQuery({ ...commonQuery, ...query })}`;
};

/** The timeout is long, because the file may have to be loaded from the clinic's own system first. */
const FILE_CHECK_TIMEOUT_MS = 60_000;

/**
 * Returns false if the platform cannot send the file. Call this before the URL opens, because an error would replace the
 * app with an empty page without a back button. A failed request says nothing about the file, because the platform may
 * redirect to another server that does not allow this request.
 */
async function isFileAvailable(url: string): Promise<boolean> {
  const request = new AbortController();
  const timer = setTimeout(() => request.abort(), FILE_CHECK_TIMEOUT_MS);
  try {
    const response = await fetch(`${url}&readonly=1`, { headers: { Range: "bytes=0-0" }, signal: request.signal });
    return response.ok;
  } catch {
    return navigator.onLine;
  } finally {
    clearTimeout(timer);
    request.abort();
  }
}

/** Creates and opens URLs of documents. The URLs contain a token, so they need no session. */
export const DocumentLinks = {
  /** Rejects if the platform gives no token. The page then offers a retry. */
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

  /** For documents of the patient and of family members. */
  getDocumentDownloadUrl: (KIV: Kiv, query: DownloadQuery): string => buildDocumentUrl(KIV, "download_document", query),
  /** For documents that somebody else has shared. */
  getFileDownloadUrl: (KIV: Kiv, query: DownloadQuery): string => buildDocumentUrl(KIV, "download_file", query),

  /** Opens the user's own file, or shows an error if it is not available. */
  async openDownloadUrl(KIV: Kiv, url: string): Promise<void> {
    const opensInNewWindow = isMobileApp() || (KIV.config.isInIFrame() && KIV.config.isMobile());
    const requestContext = createRequestContext(KIV, { subjectName: "" });
    const getAvailableUrl = async () => ((await runWithLoadingMask(KIV, () => isFileAvailable(url))) ? url : undefined);
    const isAvailable = await (opensInNewWindow ? openUrlWhenReady(KIV, getAvailableUrl) : getAvailableUrl());
    if (!isAvailable) requestContext.notify({ type: "danger", msg: t("Dossier File Missing") });
    else if (!opensInNewWindow) openUrlInThisWindow(url);
  },

  /**
   * Opens the URL in a new window. Use this also to download a shared file, because an error page would replace the app
   * in this window. `openDownloadUrl` would open the file's link twice, but the link may work only once.
   */
  openExternalUrl(_KIV: Kiv, url: string): void {
    window.open(url, isMobileApp() ? "_system" : "_blank");
  },

  async checkTokenNotExpired(expiration: unknown): Promise<void> {
    if (isTimestampBeforeNow(Number.parseInt(String(expiration), 10))) return Promise.reject();
  },
};
