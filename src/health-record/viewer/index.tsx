import { faDownload, faFileCircleExclamation } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useState } from "react";
import type { Id } from "../../core/envelope.ts";
import { UiBackButton, UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { useHeaderBack } from "../../shell/components/index.ts";
import { DocumentLinks, type DocumentToken } from "../document-links.ts";
import { useDocumentToken } from "../use-document-token.tsx";
import { DocumentFrame } from "./document-frame.tsx";

interface DocumentViewerProps {
  downloadid: Id;
  /** Decides between picture and PDF. */
  type?: string;
  title: string;
  /** One that the page before has fetched. */
  token?: DocumentToken | null;
  onToken?(token: DocumentToken): void;
  onBack(): void;
  hasZoomButtons?: boolean;
}

/** On a phone the document has the screen for itself, and the header's arrow leads back. */
function usePhoneScreen(onBack: () => void): boolean {
  const KIV = useKiv();
  const isMobile = KIV.config.isMobile();
  useHeaderBack(isMobile ? onBack : undefined);
  useEffect(() => {
    if (!isMobile) return;
    const regions = ["#footer-region", "#banner-region"];
    KIV.TM.updateVisibility({ hide: regions });
    return () => KIV.TM.updateVisibility({ show: regions });
  }, [KIV, isMobile]);
  return isMobile;
}

/** A patient's own document inside the app. */
export function DocumentViewer({
  downloadid,
  type,
  title,
  token: given,
  onToken,
  onBack,
  ...props
}: DocumentViewerProps) {
  const KIV = useKiv();
  const isPhoneScreen = usePhoneScreen(onBack);
  const { token, isLoading, isRefused, withToken, renew, dialog } = useDocumentToken(downloadid, {
    given,
    onToken,
  });
  /** The token that the content was opened with: what stands on the page stays when it is renewed for a download. */
  const [opened, setOpened] = useState<string>();
  useEffect(() => {
    if (token) setOpened((before) => before ?? token);
  }, [token]);
  const reload = () => {
    setOpened(undefined);
    void renew();
  };
  const save = (valid: string) =>
    DocumentLinks.openDownloadUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { token: valid }));

  const isMissing = isRefused && !opened;
  return (
    <>
      {!isMissing && dialog}
      <DocumentFrame
        address={opened && DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token: opened })}
        isRefused={isMissing}
        type={type}
        title={title}
        hasZoomButtons={props.hasZoomButtons ?? true}
        start={!isPhoneScreen && <UiBackButton onClick={onBack}>{t("Kiv Dossier Back To Document")}</UiBackButton>}
        end={
          // What is saved on a kiosk stays there for the next person.
          !KIV.isKioskKiv() && (
            <span>
              <UiButton icon={faDownload} loading={isLoading} onClick={() => (isMissing ? reload() : withToken(save))}>
                {t("Results Keep Save")}
              </UiButton>
            </span>
          )
        }
        failure={
          <div className="document-viewer__message" role="alert">
            <UiIcon name={faFileCircleExclamation} size="xxl" color="danger" />
            <p>{t("KIV PDF Viewer Error Loading")}</p>
            <UiButton type="light" onClick={reload}>
              {t("Retry")}
            </UiButton>
          </div>
        }
      />
    </>
  );
}
