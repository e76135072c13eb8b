/*
 * Shows one result document with its title, a back button outside mobile, and a message with a
 * retry button for when loading fails. The exported function wraps the React component as a view,
 * and the same onClose serves both the page's back control and the button.
 */
import { faFileCircleExclamation } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { ZoomableDocument } from "../../health-record/viewer/zoomable-document.tsx";
import { createKitView } from "../../kit/create-kit-view.tsx";
import { UiBackButton, UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import type { DownloadFields } from "../../records/downloads.ts";
import { t } from "../../translations/translator.ts";

interface ResultViewerProps {
  url: string;
  result: Partial<DownloadFields>;
  onClose(): void;
}

function ResultViewer({ url, result: { description = "", filename = "" }, onClose }: ResultViewerProps) {
  const KIV = useKiv();
  // Serves as the document's key: going from 0 to 1 makes React discard the failed document and
  // mount a new one.
  const [attempt, setAttempt] = useState(0);
  // Runs after mounting and again whenever onClose is a different function, so callers should pass
  // a stable one.
  useEffect(() => {
    KIV.trigger("showBack", true, onClose);
  }, [KIV, onClose]);
  // The type is what follows the last dot: "scan.final.pdf" gives "pdf", while a name without a
  // dot is passed whole.
  return (
    <ZoomableDocument
      key={attempt}
      url={url}
      isRefused={false}
      type={filename.split(".").pop()}
      title={description}
      hasZoomButtons
      start={!KIV.config.isMobile() && <UiBackButton onClick={onClose}>{t("Back")}</UiBackButton>}
      failure={
        <div className="document-viewer__message" role="alert">
          <UiIcon name={faFileCircleExclamation} size="xxl" color="danger" />
          <p>{t("Results Not Shown")}</p>
          <UiButton type="light" onClick={() => setAttempt(attempt + 1)}>
            {t("Retry")}
          </UiButton>
        </div>
      }
    />
  );
}

/** Creates a view that shows a result inside the page, so that it disappears together with the page. */
export const createResultViewer = (KIV: Kiv, url: string, result: Partial<DownloadFields>, onClose: () => void) =>
  createKitView(KIV, <ResultViewer url={url} result={result} onClose={onClose} />);
