import type { Kiv } from "../core/kiv.ts";
import { fileServiceSettings } from "../core/start/build-settings.ts";
import { loadExternalScript } from "../services/provider-script.ts";
import { share } from "../services/sharing.ts";

/** Loads the Dropbox script if the clinic uses it. Returns whether files can be saved to Dropbox. */
export async function loadDropboxDropins(KIV: Kiv, enabled: boolean): Promise<boolean> {
  if (!enabled || !fileServiceSettings.scriptUrl || !fileServiceSettings.appKey) return false;
  if ("Dropbox" in window) return true;
  // The Dropbox script finds its own element by this id, and reads the key from it.
  const attributes = { id: "dropboxjs", "data-app-key": fileServiceSettings.appKey };
  return loadExternalScript(KIV, fileServiceSettings.scriptUrl, attributes).then(
    () => true,
    () => false,
  );
}

/** Returns null if the browser cannot save to Dropbox. */
export const saveToDropbox = (KIV: Kiv, url: string, filename: string | undefined): null | undefined =>
  share.buildDropBoxSaveFunction(KIV, [{ url, filename: filename ?? "" }]);
