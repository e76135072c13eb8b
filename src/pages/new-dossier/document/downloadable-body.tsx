/*
 * Offers the actions for a readable document: open, download, share and save to Dropbox. Each URL
 * for the file needs a token, so the buttons hand their action to `runWithToken`, which calls it
 * with one. Opening leads either to the viewer in the app or to an external URL, depending on
 * `canShowDocumentInApp`. Opening and downloading both mark the document as opened in the store.
 */
import { faArrowUpRightFromSquare, faDownload, faFileLines } from "@fortawesome/free-solid-svg-icons";
import { useEffect } from "react";
import { isFlagOn } from "../../../core/platform-data.ts";
import {
  canShowDocumentInApp,
  type DossierDocumentFields,
  getDocumentOpenMode,
} from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { trackDocumentAction } from "../../../health-record/tracking.ts";
import { useDocumentToken } from "../../../health-record/use-document-token.tsx";
import { preloadViewer } from "../../../health-record/viewer/preload-viewer.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { DropboxSection } from "../sharing/dropbox-section.tsx";
import { ShareSection } from "../sharing/share-section.tsx";
import { markDocumentOpened, useDossier, useDossierDispatch } from "../store.ts";

interface DownloadableDocumentBodyProps {
  document: DossierDocumentFields;
  tagId: string;
}

/** Buttons that open, download, share and save a document. Shown only if the patient can read it. */
export function DownloadableDocumentBody({ document, tagId }: DownloadableDocumentBodyProps) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId);
  // `dialog` must be rendered with the buttons, because it belongs to the token request that
  // `runWithToken` starts.
  const { isLoading, runWithToken, dialog } = useDocumentToken(document.downloadid);
  const { downloadid, type = "", filename } = document;
  // The two modes are independent. If both are off, a text replaces the buttons; if only
  // `download` is on, its button takes the solid style.
  const { open, download } = getDocumentOpenMode(KIV, type);
  // Without `viewOptions` both flags are undefined instead of the destructuring failing.
  const { shareView, saveOnCloud } = KIV.config.getInstanceConfig("viewOptions") ?? {};
  // The setting alone is not enough: the Dropbox section is also left out in the mobile app and on
  // a kiosk.
  const canSaveToDropbox = isFlagOn(saveOnCloud) && !isMobileApp() && !KIV.isKioskKiv();

  const opensInApp = canShowDocumentInApp(document);
  useEffect(() => {
    // Starts loading the viewer as soon as the buttons are shown, so less is left to load on a
    // click. It runs again if the type changes.
    if (opensInApp) preloadViewer(type);
  }, [opensInApp, type]);

  const openDocument = (token: string) => {
    trackDocumentAction(KIV, "Open");
    dispatch(markDocumentOpened(downloadid));
    const showDocument = () => KIV.trigger("new-dossier:showDocumentViewer", userid, tagId, downloadid);
    // The viewer route gets only ids, so the token is used just for the external URL.
    // `openFromList` receives the navigation as a callback and so controls when it happens.
    if (opensInApp) openFromList(KIV, showDocument);
    else DocumentLinks.openExternalUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token }));
  };
  const downloadDocument = (token: string) => {
    dispatch(markDocumentOpened(downloadid));
    DocumentLinks.openDownloadUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { token }));
  };
  // The URL is built only when saving starts, since it contains the token. `runWithFileUrl` below
  // first gets the token, then passes the finished URL to `save`.
  const getDropboxUrl = (token: string) =>
    DocumentLinks.getDocumentDownloadUrl(KIV, { token, mobile: 0, action_performed: "dropbox" });

  return (
    <>
      {dialog}
      {!open && !download && <p className="qv-health__text">{t("Dossier Document Not On Kiosk")}</p>}
      <div className="qv-health__actions">
        {open && (
          <UiButton
            icon={opensInApp ? faFileLines : faArrowUpRightFromSquare}
            loading={isLoading}
            onClick={() => runWithToken(openDocument)}
          >
            {t("Dossier Open")}
          </UiButton>
        )}
        {download && (
          <UiButton
            type={open ? "light" : "solid"}
            icon={faDownload}
            loading={isLoading}
            onClick={() => runWithToken(downloadDocument)}
          >
            {t("Results Keep Save")}
          </UiButton>
        )}
      </div>
      {(isFlagOn(shareView) || canSaveToDropbox) && <ShareSection document={document} canShare={isFlagOn(shareView)} />}
      {canSaveToDropbox && (
        <DropboxSection
          filename={filename}
          runWithFileUrl={(save) => runWithToken((token) => save(getDropboxUrl(token)))}
        />
      )}
    </>
  );
}
