import { requireApp } from "../core/app-argument.ts";
import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { pathSegment } from "../utilities/path-segment.ts";

export interface SavedFile {
  url: string;
  filename: string;
}

interface DropboxSaver {
  isBrowserSupported(): boolean;
  save(options: { files: SavedFile[]; success: () => void }): void;
}

export interface SharedDocument {
  id: string | number;
  email?: string;
  note?: string;
  passcode?: string;
  onetime?: unknown;
  expiration?: unknown;
  /** 1 asks for a link in place of a mail. */
  return_link?: 1;
}

const dropBoxSaver = () => {
  const saver = (window as { Dropbox?: DropboxSaver }).Dropbox;
  return saver?.isBrowserSupported() ? saver : undefined;
};

export const share = {
  canSaveToDropBox: (): boolean => dropBoxSaver() !== undefined,

  /** Null when nothing can be saved: no saver in the page, an old browser, or no file. */
  buildDropBoxSaveFunction(KIV: Kiv, files?: SavedFile[] | null): null | undefined {
    requireApp(KIV);
    const saver = dropBoxSaver();
    if (!saver || !files?.length) return null;
    const success = () =>
      KIV.execute("KIV:alert", { type: "success", msg: t("Your request was processed successfully.") });
    saver.save({ files, success });
    return undefined;
  },

  downloadFile(KIV: Kiv, address: string): void {
    requireApp(KIV);
    if (isMobileApp()) KIV.bridge.openInSystem(address);
    else window.open(address, "_blank");
  },

  sendEmail(KIV: Kiv, data: Record<string, unknown>): Promise<ResponseEnvelope | undefined> {
    requireApp(KIV);
    // Posted: the link opens the document for anybody, and addresses are written to logs.
    return KIV.ajax({ fetch_fn: "share_downloads", ajax: { options: { method: "POST" }, data } });
  },

  /** The caller examines `result` and shows `msg`. */
  shareWithEmail(
    KIV: Kiv,
    document: SharedDocument,
    userid: string | number,
    loading = true,
    outcome?: Outcome,
  ): Promise<ResponseEnvelope | undefined> {
    requireApp(KIV);
    return KIV.ajaxRest({
      searchPath: `downloads/${pathSegment(document.id)}/shares`,
      querystring: { userid },
      ajax: { options: { method: "POST" }, data: { ...document } },
      bypassCheckResponse: true,
      handlesNoAnswer: true,
      loading: { enabled: loading },
      outcome,
    });
  },
};
