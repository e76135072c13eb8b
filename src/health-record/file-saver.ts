import type { Kiv } from "../core/kiv.ts";
import { fileSaver } from "../core/start/build-settings.ts";
import { loadProviderScript } from "../services/provider-script.ts";
import { share } from "../services/sharing.ts";

/** Resolves with whether the outside file service can be offered: its script comes only where the clinic wants it. */
export async function loadDropboxDropins(KIV: Kiv, enabled: boolean): Promise<boolean> {
  if (!enabled || !fileSaver.address || !fileSaver.appKey) return false;
  if ("Dropbox" in window) return true;
  // The service's script looks for itself by this id, and reads the key from there.
  const attributes = { id: "dropboxjs", "data-app-key": fileSaver.appKey };
  return loadProviderScript(KIV, fileSaver.address, attributes).then(
    () => true,
    () => false,
  );
}

/** Null when the browser cannot save there. */
export const saveToFileService = (KIV: Kiv, url: string, filename: string | undefined): null | undefined =>
  share.buildDropBoxSaveFunction(KIV, [{ url, filename: filename ?? "" }]);
