import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";

export interface DropboxFile {
  url: string;
  filename: string;
}

interface DropboxSaver {
  isBrowserSupported(): boolean;
  save(options: { files: DropboxFile[]; success: () => void }): void;
}

export interface DocumentShareData {
  id: string | number;
  email?: string;
  note?: string;
  passcode?: string;
  onetime?: unknown;
  expiration?: unknown;
  /** If set, the platform returns a link instead of sending an email. */
  return_link?: 1;
}

const findDropboxSaver = () => {
  const saver = (window as { Dropbox?: DropboxSaver }).Dropbox;
  return saver?.isBrowserSupported() ? saver : undefined;
};

export const share = {
  canSaveToDropBox: (): boolean => findDropboxSaver() !== undefined,

  /**
   * Saves the files to Dropbox. Returns null if this is not possible: without the Dropbox script, in an old browser, or
   * without files.
   */
  buildDropBoxSaveFunction(KIV: Kiv, files?: DropboxFile[] | null): null | undefined {
    assertApp(KIV);
    const saver = findDropboxSaver();
    if (!saver || !files?.length) return null;
    const success = () =>
      KIV.execute("KIV:alert", { type: "success", msg: t("Your request was processed successfully.") });
    saver.save({ files, success });
    return undefined;
  },

  downloadFile(KIV: Kiv, url: string): void {
    assertApp(KIV);
    if (isMobileApp()) KIV.bridge.openInSystem(url);
    else window.open(url, "_blank");
  },

  sendEmail(KIV: Kiv, data: Record<string, unknown>): Promise<ResponseEnvelope | undefined> {
    assertApp(KIV);
    // Uses POST, because the data contain a link with which everybody can open the document. With GET, this link would
    // be written to server logs.
    return KIV.ajax({ fetch_fn: "share_downloads", ajax: { options: { method: "POST" }, data } });
  },

  /**
   * Shares a document by email or link. Shows no error, so the caller has to check the response's `result` and show its
   * `msg`.
   */
  shareWithEmail(
    KIV: Kiv,
    document: DocumentShareData,
    userid: string | number,
    loading = true,
    requestContext?: RequestContext,
  ): Promise<ResponseEnvelope | undefined> {
    assertApp(KIV);
    return KIV.ajaxRest({
      searchPath: `downloads/${encodePathSegment(document.id)}/shares`,
      querystring: { userid },
      ajax: { options: { method: "POST" }, data: { ...document } },
      bypassCheckResponse: true,
      handlesNoResponse: true,
      loading: { enabled: loading },
      requestContext,
    });
  },
};
