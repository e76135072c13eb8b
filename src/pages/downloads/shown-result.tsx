/*
 * Displays a result document inside the page and offers a retry when it cannot be loaded. The
 * exported function turns the component into a view for the page's regions. Closing goes through
 * onClose, whether it comes from the page's back control or from the button shown outside mobile.
 */
import { faFileCircleExclamation } from "@fortawesome/free-solid-svg-icons";
import { useEffect, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { DocumentFrame } from "../../health-record/viewer/document-frame.tsx";
import { UiBackButton, UiButton, UiIcon, useKiv } from "../../kit/index.ts";
import { kitView } from "../../kit/kit-view.tsx";
import { t } from "../../phrases/translator.ts";
import type { DownloadFields } from "../../records/downloads.ts";

interface ShownResultProps {
  address: string;
  result: Partial<DownloadFields>;
  onClose(): void;
}

function ShownResult({ address, result: { description = "", filename = "" }, onClose }: ShownResultProps) {
  const KIV = useKiv();
  // Used as the frame's key, so raising it from 0 to 1 on retry mounts a fresh frame instead of
  // updating the failed one.
  const [attempt, setAttempt] = useState(0);
  // Hands onClose to the page's back control, and does so again if a later render brings another
  // function.
  useEffect(() => {
    KIV.trigger("showBack", true, onClose);
  }, [KIV, onClose]);
  // The file type comes from the last part of the name: "report.pdf" gives "pdf", and a missing
  // name gives an empty string.
  return (
    <DocumentFrame
      key={attempt}
      address={address}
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

/** A result inside the page, which goes with it. */
export const shownResult = (KIV: Kiv, address: string, result: Partial<DownloadFields>, onClose: () => void) =>
  kitView(KIV, <ShownResult address={address} result={result} onClose={onClose} />);
