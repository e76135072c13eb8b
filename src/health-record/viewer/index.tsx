import { faDownload, faFileCircleExclamation } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useState } from "react";
import type { Id } from "../../core/platform-data.ts";
import { UiBackButton, UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import { useHeaderBackButton } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import { DocumentLinks, type DocumentToken } from "../document-links.ts";
import { useDocumentToken } from "../use-document-token.tsx";
import { ZoomableDocument } from "./zoomable-document.tsx";

interface DocumentViewerProps {
  downloadid: Id;
  /** Determines whether an image or a PDF is shown. */
  type?: string;
  title: string;
  /** A token that the previous page has already fetched. */
  token?: DocumentToken | null;
  onToken?(token: DocumentToken): void;
  onBack(): void;
  hasZoomButtons?: boolean;
}

/**
 * On phones, hides the footer and the banner, and uses the back button of the header. Returns whether this is a phone.
 */
function useFullPhoneScreen(onBack: () => void): boolean {
  const KIV = useKiv();
  const isMobile = KIV.config.isMobile();
  useHeaderBackButton(isMobile ? onBack : undefined);
  useEffect(() => {
    if (!isMobile) return;
    const regions = ["#footer-region", "#banner-region"];
    KIV.TM.updateVisibility({ hide: regions });
    return () => KIV.TM.updateVisibility({ show: regions });
  }, [KIV, isMobile]);
  return isMobile;
}

/** Shows a document of the user or a family member inside the app. */
export function DocumentViewer({
  downloadid,
  type,
  title,
  token: initialToken,
  onToken,
  onBack,
  ...props
}: DocumentViewerProps) {
  const KIV = useKiv();
  const isPhoneScreen = useFullPhoneScreen(onBack);
  const { token, isLoading, isRefused, runWithToken, renew, dialog } = useDocumentToken(downloadid, {
    initialToken,
    onToken,
  });
  /**
   * The token with which the file was opened. It stays the same when the token is renewed for a download, so that the
   * file is not loaded again.
   */
  const [openedToken, setOpenedToken] = useState<string>();
  useEffect(() => {
    if (token) setOpenedToken((previousToken) => previousToken ?? token);
  }, [token]);
  const reload = () => {
    setOpenedToken(undefined);
    void renew();
  };
  const save = (validToken: string) =>
    DocumentLinks.openDownloadUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { token: validToken }));

  const isMissing = isRefused && !openedToken;
  return (
    <>
      {!isMissing && dialog}
      <ZoomableDocument
        url={openedToken && DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token: openedToken })}
        isRefused={isMissing}
        type={type}
        title={title}
        hasZoomButtons={props.hasZoomButtons ?? true}
        start={!isPhoneScreen && <UiBackButton onClick={onBack}>{t("Kiv Dossier Back To Document")}</UiBackButton>}
        end={
          // On a kiosk nothing is downloaded, because the next person could open it.
          !KIV.isKioskKiv() && (
            <span>
              <UiButton
                icon={faDownload}
                loading={isLoading}
                onClick={() => (isMissing ? reload() : runWithToken(save))}
              >
                {t("Results Keep Save")}
              </UiButton>
            </span>
          )
        }
        failure={
          <div className="document-viewer__message" role="alert">
            <UiIcon name={faFileCircleExclamation} size="xxl" color="danger" />
            <p>{t(KIV.isKioskKiv() ? "KIV PDF Viewer Error Loading: kiosk" : "KIV PDF Viewer Error Loading")}</p>
            <UiButton type="light" onClick={reload}>
              {t("Retry")}
            </UiButton>
          </div>
        }
      />
    </>
  );
}
