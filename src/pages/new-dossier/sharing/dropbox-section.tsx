import { faDropbox } from "@fortawesome/free-brands-svg-icons";
import { useEffect, useState } from "react";
import { loadDropboxDropins, saveToDropbox } from "../../../health-record/dropbox.ts";
import { trackDocumentAction } from "../../../health-record/tracking.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";

interface DropboxSectionProps {
  filename?: string;
  /** Calls `save` with the URL of the file, unless the token for the URL has expired. */
  runWithFileUrl(save: (url: string) => void): void;
}

/**
 * Saves a document to Dropbox. Loads Dropbox's script in advance, because browsers only allow a popup directly after a
 * click.
 */
export function DropboxSection({ filename, runWithFileUrl }: DropboxSectionProps) {
  const KIV = useKiv();
  const [isAvailable, setIsAvailable] = useState(false);
  useEffect(() => void loadDropboxDropins(KIV, true).then(setIsAvailable), [KIV]);
  if (!isAvailable) return null;
  const save = (url: string) => {
    trackDocumentAction(KIV, "Save to Dropbox");
    saveToDropbox(KIV, url, filename);
  };
  return (
    <section className="qv-health__section">
      <h2>{t("Dossier Downloadable Document Save Title")}</h2>
      <UiButton type="light" icon={faDropbox} onClick={() => runWithFileUrl(save)}>
        {t("Results Keep Dropbox")}
      </UiButton>
    </section>
  );
}
