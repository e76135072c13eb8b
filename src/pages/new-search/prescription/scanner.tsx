/*
 * Runs the camera while no code waits for confirmation and hands each code it reads to the parent.
 * The parent answers through isCodeDetected: true ends the running effect, false starts the camera
 * again. Until the picture plays a spinner is shown, and a camera problem replaces the whole view.
 */
import { useEffect, useRef, useState } from "react";
import { UiIcon, UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type CameraProblem, startCamera } from "./camera.ts";

interface PrescriptionScannerProps {
  /** A code that was read waits to be confirmed; meanwhile the camera rests. */
  isCodeDetected: boolean;
  onDetected: (code: string) => void;
}

/** The camera, which reads barcodes. */
export function PrescriptionScanner({ isCodeDetected, onDetected }: PrescriptionScannerProps) {
  const KIV = useKiv();
  const picture = useRef<HTMLDivElement>(null);
  // Holds the newest callback, so the effect does not depend on onDetected. Otherwise a parent
  // that passes a new function on each render would restart the camera each time.
  const report = useRef(onDetected);
  report.current = onDetected;
  const [isPlaying, setPlaying] = useState(false);
  const [problem, setProblem] = useState<CameraProblem>();

  useEffect(() => {
    if (isCodeDetected || !picture.current) return;
    // The previous run may have left this true, which would show the picture before the new one
    // plays.
    setPlaying(false);
    return startCamera({
      target: picture.current,
      isAllowed: async () => !KIV.config.isMobileApp() || KIV.bridge.permissions.requestCamera(),
      onPlaying: () => setPlaying(true),
      onDetected: (code) => report.current(code),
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
  // The picture element is hidden rather than removed, because the effect needs picture.current as
  // soon as isCodeDetected turns false.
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
        ref={picture}
        id="interactive"
        className="viewport scanner__picture"
        hidden={isCodeDetected || !isPlaying}
        aria-hidden="true"
      />
    </div>
  );
}
