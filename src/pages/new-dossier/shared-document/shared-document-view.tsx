/*
 * Shows the title of a shared document and the ways to get its file: open, download or save to
 * Dropbox. The file links are built on demand by one helper that adds the token from the page's
 * URL, so the recipient's access rests on that token. The document's own url field only decides
 * whether the actions or a loading text appear.
 */
import { faArrowUpRightFromSquare, faDownload } from "@fortawesome/free-solid-svg-icons";
import { isFlagOn } from "../../../core/platform-data.ts";
import { type DossierDocumentFields, getDocumentOpenMode } from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getDocumentCategoryLabel, getDocumentTitle } from "../episode/headers.tsx";
import { Card, Page, SafeMarkup } from "../page-components.tsx";
import { DropboxSection } from "../sharing/dropbox-section.tsx";

/** Shows a shared document to its recipient. Downloads the file with the token in the link's URL. */
export function SharedDocumentView({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const { type = "", url, filename } = document;
  // The two flags are independent. If both are set, the download button is drawn in the light
  // style next to the open button; on its own it becomes the solid main button.
  const { open, download } = getDocumentOpenMode(KIV, type);
  // The token is spread in last, so a query cannot replace it. Opening passes readonly: 1 and
  // yields that plus the token, while a plain download sends the token alone. The Dropbox section
  // gets its URL from here too, with its own extra parameters.
  const getFileUrl = (query = {}) => DocumentLinks.getFileDownloadUrl(KIV, { ...query, token: KIV.querystring.token });
  // Needs the instance's option and a browser outside the mobile app. The optional chaining covers
  // instances that have no viewOptions.
  const canSaveToDropbox = isFlagOn(KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud) && !isMobileApp();
  // Uses || so that an empty title, and not only a missing one, falls back to the category label.
  const title = getDocumentTitle(document) || getDocumentCategoryLabel(document);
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
          <SafeMarkup text={t("Dossier Loading Actions: shared")} />
        ) : (
          <div className="qv-health__actions">
            {open && (
              <UiButton
                icon={faArrowUpRightFromSquare}
                onClick={() => DocumentLinks.openExternalUrl(KIV, getFileUrl({ readonly: 1 }))}
              >
                {t("Show: document")}
              </UiButton>
            )}
            {download && (
              <UiButton
                type={open ? "light" : "solid"}
                icon={faDownload}
                onClick={() => DocumentLinks.openExternalUrl(KIV, getFileUrl())}
              >
                {t("Results Keep Save")}
              </UiButton>
            )}
          </div>
        )}
        {canSaveToDropbox && !empty(url) && (
          <DropboxSection
            filename={filename}
            runWithFileUrl={(save) => save(getFileUrl({ mobile: 0, action_performed: "dropbox" }))}
          />
        )}
      </Card>
    </Page>
  );
}
