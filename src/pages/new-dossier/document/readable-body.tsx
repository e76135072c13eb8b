/*
 * Offers the actions for a readable document: open, download, share and save to the cloud.
 * Opening, downloading and saving each go through `withToken`, which passes a token to a callback
 * that builds the address or opens the viewer. The open mode of the document type and the
 * instance's view options decide which actions appear. Opening and downloading also mark the
 * document as known in the store.
 */
import { faArrowUpRightFromSquare, faDownload, faFileLines } from "@fortawesome/free-solid-svg-icons";
import { useEffect } from "react";
import { isOn } from "../../../core/envelope.ts";
import { type DossierDocumentFields, getDocumentOpenMode, isShownInApp } from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { useDocumentToken } from "../../../health-record/use-document-token.tsx";
import { loadViewerAhead } from "../../../health-record/viewer/ahead.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { openFromList } from "../../../shell/list-place.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { FileSaverSection } from "../sharing/file-saver-section.tsx";
import { ShareSection } from "../sharing/share-section.tsx";
import { markDocumentKnown, useDossier, useDossierDispatch } from "../store.ts";

interface DocumentBodyProps {
  document: DossierDocumentFields;
  tagId: string;
}

/** Whatever can be done with a document that is the patient's to read. */
export function DownloadableDocumentBody({ document, tagId }: DocumentBodyProps) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId);
  // Both buttons share `isLoading`, so they show the loading state together. `dialog` has to be
  // rendered below, since it belongs to this hook.
  const { isLoading, withToken, dialog } = useDocumentToken(document.downloadid);
  const { downloadid, type = "", filename } = document;
  const { open, download } = getDocumentOpenMode(KIV, type);
  // Without a "viewOptions" entry both options are undefined.
  const { shareView, saveOnCloud } = KIV.config.getInstanceConfig("viewOptions") ?? {};
  // Cloud saving needs the option switched on and is left out in the mobile app and on a kiosk.
  const canSave = isOn(saveOnCloud) && !isMobileApp() && !KIV.isKioskKiv();

  const isInApp = isShownInApp(document);
  // Starts loading the viewer for this type before the click, and skips it for documents that open
  // outside the app.
  useEffect(() => {
    if (isInApp) loadViewerAhead(type);
  }, [isInApp, type]);

  const openDocument = (token: string) => {
    trackDocument(KIV, "Open");
    dispatch(markDocumentKnown(downloadid));
    const showDocument = () => KIV.trigger("new-dossier:showDocumentViewer", userid, tagId, downloadid);
    // The in-app viewer gets the document by its id through the event and does not use the token;
    // the external address carries it.
    if (isInApp) openFromList(KIV, showDocument);
    else DocumentLinks.openExternalUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token }));
  };
  const downloadDocument = (token: string) => {
    dispatch(markDocumentKnown(downloadid));
    DocumentLinks.openDownloadUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { token }));
  };
  // Built when a token arrives, so the address handed to `save` contains the token of that very
  // call.
  const savedAddress = (token: string) =>
    DocumentLinks.getDocumentDownloadUrl(KIV, { token, mobile: 0, action_performed: "dropbox" });

  return (
    <>
      {dialog}
      {!open && !download && <p className="qv-health__text">{t("Dossier Document Not On Kiosk")}</p>}
      <div className="qv-health__actions">
        {open && (
          <UiButton
            icon={isInApp ? faFileLines : faArrowUpRightFromSquare}
            loading={isLoading}
            onClick={() => withToken(openDocument)}
          >
            {t("Dossier Open")}
          </UiButton>
        )}
        {download && (
          <UiButton
            type={open ? "light" : "solid"}
            icon={faDownload}
            loading={isLoading}
            onClick={() => withToken(downloadDocument)}
          >
            {t("Results Keep Save")}
          </UiButton>
        )}
      </div>
      {(isOn(shareView) || canSave) && <ShareSection document={document} canShare={isOn(shareView)} />}
      {canSave && (
        <FileSaverSection filename={filename} withAddress={(save) => withToken((token) => save(savedAddress(token)))} />
      )}
    </>
  );
}
