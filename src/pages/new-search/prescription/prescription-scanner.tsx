/*
 * Runs the camera in an effect and shows a spinner, the picture, a confirmation or an error,
 * depending on what it reports. The effect follows isCodeDetected: true ends the camera through
 * the cleanup, false starts it again. Between scans the picture element stays rendered but hidden,
 * because startCamera needs it as its target.
 */
import { useEffect, useRef, useState } from "react";
import { UiIcon, UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { type CameraProblem, startCamera } from "./barcode-camera.ts";

interface PrescriptionScannerProps {
  /**
   * True while the user must confirm a scanned code, and while the platform checks the prescription. The camera is then
   * off.
   */
  isCodeDetected: boolean;
  onDetected: (code: string) => void;
}

/** Shows the picture of the camera, which reads barcodes. */
export function PrescriptionScanner({ isCodeDetected, onDetected }: PrescriptionScannerProps) {
  const KIV = useKiv();
  const pictureElement = useRef<HTMLDivElement>(null);
  // Lets the effect call the newest callback without depending on it; a parent that passes a new
  // function on each render would otherwise restart the camera.
  const latestOnDetected = useRef(onDetected);
  latestOnDetected.current = onDetected;
  const [isPlaying, setPlaying] = useState(false);
  const [problem, setProblem] = useState<CameraProblem>();

  useEffect(() => {
    if (isCodeDetected || !pictureElement.current) return;
    // Brings the spinner back until the new start reports onPlaying.
    setPlaying(false);
    // The result is the effect's cleanup, which React also calls on unmount.
    return startCamera({
      target: pictureElement.current,
      // Outside the mobile app this resolves to true without asking the bridge.
      isAllowed: async () => !KIV.config.isMobileApp() || KIV.bridge.permissions.requestCamera(),
      onPlaying: () => setPlaying(true),
      onDetected: (code) => latestOnDetected.current(code),
      onProblem: (reason, error) => {
        if (error) KIV.log(error);
        setProblem(reason);
      },
    });
  }, [KIV, isCodeDetected]);

  if (problem) {
    return (
      <div className="scanner scanner--problem" role="alert">
        <UiIcon name="TriangleExclamationSolid" color="danger" size="xl" />
        <p>{t(problem === "denied" ? "KIV Scan Error User Denied" : "KIV Scan Error")}</p>
      </div>
    );
  }
  return (
    <div className="scanner">
      {isCodeDetected ? (
        <div className="scanner__found" role="status">
          <UiIcon name="CircleCheckLight" color="success" size="xl" />
          <p>{t("Kiv Scan Code Detected")}</p>
        </div>
      ) : (
        !isPlaying && <UiSpinner />
      )}
      <div
        ref={pictureElement}
        id="interactive"
        className="viewport scanner__picture"
        hidden={isCodeDetected || !isPlaying}
        aria-hidden="true"
      />
    </div>
  );
}
