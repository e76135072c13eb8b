import { faAngleLeft, faDownload, faFileCircleExclamation } from "@fortawesome/free-solid-svg-icons";
import { useCallback, useEffect, useRef, useState } from "react";
import type { Id } from "../../core/envelope.ts";
import { isTimestampBeforeNow } from "../../core/formats/date-helpers.ts";
import { UiButton, UiConfirmDialog, UiIcon, useKiv, useMobileLayout } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { DocumentLinks, type DocumentToken } from "../document-links.ts";
import { DocumentFrame } from "./document-frame.tsx";
import { ToolButton } from "./tool-button.tsx";

interface DocumentViewerProps {
  downloadid: Id;
  /** Decides between picture and PDF. */
  type?: string;
  title: string;
  /** One that the page before has fetched for this document. */
  token?: DocumentToken | null;
  onToken?(token: DocumentToken): void;
  onBack(): void;
  hasZoomButtons?: boolean;
}

/** On a phone the document has the screen for itself, and the header's arrow leads back. */
function usePhoneScreen(onBack: () => void): boolean {
  const KIV = useKiv();
  const isMobile = KIV.config.isMobile();
  const goBack = useRef(onBack);
  goBack.current = onBack;
  useEffect(() => {
    if (!isMobile) {
      KIV.trigger("showBack", false);
      return;
    }
    const regions = ["#footer-region", "#banner-region"];
    KIV.TM.updateVisibility({ hide: regions });
    KIV.trigger("showBack", true, () => goBack.current());
    return () => KIV.TM.updateVisibility({ show: regions });
  }, [KIV, isMobile]);
  return isMobile;
}

/** A patient's own document inside the app. */
export function DocumentViewer({ downloadid, type, title, onToken, onBack, ...props }: DocumentViewerProps) {
  const KIV = useKiv();
  const isPhoneScreen = usePhoneScreen(onBack);
  const isMobile = useMobileLayout();
  const [token, setToken] = useState(String(props.token?.downloadid) === String(downloadid) ? props.token : undefined);
  /** What stands on the page stays, also when the token behind it is renewed. */
  const [address, setAddress] = useState<string>();
  const [isAsking, setIsAsking] = useState(false);
  const [isRefused, setIsRefused] = useState(false);
  const download = useRef<HTMLSpanElement>(null);
  const told = useRef(onToken);
  told.current = onToken;

  const show = useCallback(
    ({ token }: DocumentToken) => setAddress(DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token })),
    [KIV],
  );

  const renew = useCallback(
    async (force: boolean) => {
      setIsRefused(false);
      try {
        const fresh = await DocumentLinks.getDocumentToken(KIV, downloadid, force);
        setToken(fresh);
        told.current?.(fresh);
        return fresh;
      } catch {
        KIV.execute("KIV:alert", { type: "danger", msg: t("There were errors") });
        setIsRefused(true);
        setIsAsking(true);
      }
    },
    [KIV, downloadid],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each document
  useEffect(() => {
    let isGone = false;
    const start = async () => {
      const usable = token && !isTimestampBeforeNow(token.expiration) ? token : await renew(false);
      if (usable && !isGone) show(usable);
    };
    start();
    return () => {
      isGone = true;
    };
  }, [downloadid]);

  const save = () => {
    if (!token || isTimestampBeforeNow(token.expiration)) return setIsAsking(true);
    DocumentLinks.openDownloadUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { token: token.token }));
  };
  const retry = async () => {
    setIsAsking(false);
    const fresh = await renew(true);
    if (fresh && !address) show(fresh);
  };
  const reload = async () => {
    setAddress(undefined);
    const fresh = await renew(true);
    if (fresh) show(fresh);
  };

  return (
    <>
      <UiConfirmDialog
        open={isAsking}
        label={t("Kiv Token Expired Message")}
        confirmLabel={t("Kiv Token Expired Retry")}
        onConfirm={retry}
        // Where no link can be had, the person must still find the way back.
        onCancel={isRefused ? () => setIsAsking(false) : undefined}
        anchorEl={download.current}
      />
      <DocumentFrame
        address={address}
        isRefused={isRefused && !address}
        type={type}
        title={title}
        hasZoomButtons={props.hasZoomButtons ?? true}
        start={!isPhoneScreen && <ToolButton label={t("Back")} icon={faAngleLeft} onClick={onBack} />}
        end={
          <span ref={download}>
            <UiButton size={isMobile ? "small" : "normal"} icon={faDownload} onClick={save}>
              {t("Results Keep Save")}
            </UiButton>
          </span>
        }
        failure={
          <div className="document-viewer__failure" role="alert">
            <UiIcon name={faFileCircleExclamation} size="xl" color="danger" />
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
