import type { Kiv } from "../core/kiv.ts";
import { fileSaver } from "../core/start/build-settings.ts";
import { share } from "../services/sharing.ts";

/** Resolves with whether the outside file service can be offered: its script comes only where the clinic wants it. */
export function loadDropboxDropins(enabled: boolean): Promise<boolean> {
  if (!enabled || !fileSaver.address || !fileSaver.appKey) return Promise.resolve(false);
  if ("Dropbox" in window) return Promise.resolve(true);
  const script = document.createElement("script");
  // The service's script looks for itself by this id, and reads the key from there.
  script.id = "dropboxjs";
  script.dataset.appKey = fileSaver.appKey;
  script.src = fileSaver.address;
  return new Promise((resolve) => {
    script.onload = () => resolve(true);
    script.onerror = () => {
      script.remove();
      resolve(false);
    };
    document.head.append(script);
  });
}

/** Null when the browser cannot save there. */
export const saveToFileService = (KIV: Kiv, url: string, filename: string | undefined): null | undefined =>
  share.buildDropBoxSaveFunction(KIV, [{ url, filename: filename ?? "" }]);
