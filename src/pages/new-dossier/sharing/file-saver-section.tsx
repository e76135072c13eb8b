import { faDropbox } from "@fortawesome/free-brands-svg-icons";
import { useEffect, useState } from "react";
import { loadDropboxDropins, saveToFileService } from "../../../health-record/file-saver.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";

interface FileSaverSectionProps {
  filename?: string;
  /** Calls back with the address of the file, as soon as there is one that is valid. */
  withAddress(save: (address: string) => void): void;
}

/** The outside file service. Its script comes ahead, since the service opens its window only at the very tap. */
export function FileSaverSection({ filename, withAddress }: FileSaverSectionProps) {
  const KIV = useKiv();
  const [isOffered, setIsOffered] = useState(false);
  useEffect(() => void loadDropboxDropins(KIV, true).then(setIsOffered), [KIV]);
  if (!isOffered) return null;
  const save = (address: string) => {
    trackDocument(KIV, "Save to Dropbox");
    saveToFileService(KIV, address, filename);
  };
  return (
    <section className="qv-health__section">
      <h2>{t("Dossier Downloadable Document Save Title")}</h2>
      <UiButton type="light" icon={faDropbox} onClick={() => withAddress(save)}>
        {t("Results Keep Dropbox")}
      </UiButton>
    </section>
  );
}
