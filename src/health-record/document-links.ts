import type { Id } from "../core/envelope.ts";
import { isTimestampBeforeNow } from "../core/formats/date-helpers.ts";
import type { Kiv } from "../core/kiv.ts";
import { leaveTo } from "../core/navigation/leave-page.ts";
import { awaitOutcome } from "../core/page/outcome.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { t } from "../phrases/translator.ts";
import { openWhenFound } from "../services/late-window.ts";
import { coverPage } from "../shell/cover-page.ts";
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

/** A file may have to come from the clinic's own system first. */
const PATIENCE = 60_000;

/** Asked before the app gives way to a file's address, where a refusal is a bare page without a way back. */
async function canBeFetched(url: string): Promise<boolean> {
  const request = new AbortController();
  const timer = setTimeout(() => request.abort(), PATIENCE);
  try {
    const answer = await fetch(`${url}&readonly=1`, { headers: { Range: "bytes=0-0" }, signal: request.signal });
    return answer.ok;
  } catch {
    // A platform elsewhere may not let scripts read its files.
    return new URL(url, window.location.href).origin !== window.location.origin;
  } finally {
    clearTimeout(timer);
    request.abort();
  }
}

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

  /** Stays in the app, and says so, where the file cannot be had. */
  async openDownloadUrl(KIV: Kiv, url: string): Promise<void> {
    const opensElsewhere = isMobileApp() || (KIV.config.isInIFrame() && KIV.config.isMobile());
    const outcome = awaitOutcome(KIV, { about: "" });
    const find = async () => ((await coverPage(KIV, () => canBeFetched(url))) ? url : undefined);
    const isThere = await (opensElsewhere ? openWhenFound(KIV, find) : find());
    if (!isThere) outcome.tell({ type: "danger", msg: t("Dossier File Missing") });
    else if (!opensElsewhere) leaveTo(url);
  },

  openExternalUrl(_KIV: Kiv, url: string): void {
    window.open(url, isMobileApp() ? "_system" : "_blank");
  },

  async checkTokenNotExpired(expiration: unknown): Promise<void> {
    if (isTimestampBeforeNow(Number.parseInt(String(expiration), 10))) return Promise.reject();
  },
};
