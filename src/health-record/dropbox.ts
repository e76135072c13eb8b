import type { Kiv } from "../core/kiv.ts";
import { fileServiceSettings } from "../core/start/build-settings.ts";
import { loadExternalScript } from "../services/external-script.ts";
import { share } from "../services/sharing.ts";

/**
 * Loads the Dropbox script if `enabled` is true and the app has a Dropbox key. Returns whether files can be saved to
 * Dropbox.
 */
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

/** Saves a file to Dropbox. Returns null if this is not possible, for example without the Dropbox script. */
export const saveToDropbox = (KIV: Kiv, url: string, filename: string | undefined): null | undefined =>
  share.buildDropBoxSaveFunction(KIV, [{ url, filename: filename ?? "" }]);
