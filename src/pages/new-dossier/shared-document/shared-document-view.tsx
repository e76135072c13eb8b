import { faArrowUpRightFromSquare, faDownload } from "@fortawesome/free-solid-svg-icons";
import { isOn } from "../../../core/envelope.ts";
import { type DossierDocumentFields, getDocumentOpenMode } from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { documentKind, documentName } from "../episode/headers.tsx";
import { Card, Markup, Page } from "../frame.tsx";
import { FileSaverSection } from "../sharing/file-saver-section.tsx";

/** The link's own token opens the file; nothing of the patient's record is known here. */
export function SharedDocumentView({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const { type = "", url, filename } = document;
  const { open, download } = getDocumentOpenMode(KIV, type);
  const address = (query = {}) => DocumentLinks.getFileDownloadUrl(KIV, { ...query, token: KIV.querystring.token });
  const canSave = isOn(KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud) && !isMobileApp();
  const title = documentName(document) || documentKind(document);
  return (
    <Page>
      <Card>
        <header className="qv-health-header">
          <div>
            <p className="qv-health__text">{t("Dossier Shared With You")}</p>
            <h1>{title}</h1>
          </div>
        </header>
        {empty(url) ? (
          <Markup text={t("Dossier Loading Actions")} />
        ) : (
          <div className="qv-health__actions">
            {open && (
              <UiButton
                icon={faArrowUpRightFromSquare}
                onClick={() => DocumentLinks.openExternalUrl(KIV, address({ readonly: 1 }))}
              >
                {t("Show: document")}
              </UiButton>
            )}
            {download && (
              <UiButton
                type={open ? "light" : "solid"}
                icon={faDownload}
                onClick={() => DocumentLinks.openDownloadUrl(KIV, address())}
              >
                {t("Results Keep Save")}
              </UiButton>
            )}
          </div>
        )}
        {canSave && !empty(url) && (
          <FileSaverSection
            filename={filename}
            withAddress={(save) => save(address({ mobile: 0, action_performed: "dropbox" }))}
          />
        )}
      </Card>
    </Page>
  );
}
