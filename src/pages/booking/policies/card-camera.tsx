import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { UiButton, UiIcon, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { isIOSDevice, isMobileApp, isSafariBrowser } from "../../../utilities/browser.ts";
import { UrlHelpers } from "../../../utilities/url-helpers.ts";
import { pictureInFrame } from "./capture.ts";

interface PhotoLabels {
  takePhotoLabel: string;
  takePhotoSubLabel: string;
  previewPhotoLabel: string;
  previewPhotoSubLabel: string;
}

interface CardPhotoStreamProps {
  photosNumber: number;
  /** One record a photo. */
  photoLabels: readonly PhotoLabels[];
  /** Takes the photos as data URLs once the last one is accepted. */
  storeOutside: (photos: string[]) => void;
  closeStream: () => void;
}

type StreamView =
  | "STREAM_VIEW_LOADING"
  | "STREAM_VIEW_CAMERA"
  | "STREAM_VIEW_PREVIEW"
  | "STREAM_VIEW_USER_DENIED_ERROR"
  | "STREAM_VIEW_MEDIA_ERROR";

const DESKTOP = { width: 472, height: 290 };
/** The window counts in larger dots than the camera, and a card's small print has to be read. */
const SHARPNESS = 3;
const BROWSER_DOWNLOAD = "https://www.google.com/chrome/";

const hasCameraInterface = () => Boolean(navigator.mediaDevices?.getUserMedia);

const stop = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

/** Plays the camera in the video, and lets go of it as soon as the component is gone. */
function useCamera(video: RefObject<HTMLVideoElement | null>, isMobile: boolean, fail: (view: StreamView) => void) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the camera starts once
  useEffect(() => {
    let isGone = false;
    let stream: MediaStream | undefined;
    const start = async () => {
      const { innerWidth, innerHeight } = window;
      const size = isMobile ? { width: innerWidth || DESKTOP.width, height: innerHeight || DESKTOP.height } : DESKTOP;
      // Browsers hide the camera from pages that are not safe.
      if (!hasCameraInterface()) throw new Error("There is no camera interface");
      const granted = await navigator.mediaDevices.getUserMedia({
        video: { width: size.width * SHARPNESS, height: size.height * SHARPNESS, facingMode: "environment" },
        audio: false,
      });
      if (isGone || !video.current) return stop(granted);
      stream = granted;
      video.current.srcObject = granted;
    };
    start().catch((error: unknown) => {
      if (isGone) return;
      const isDenied = error instanceof Error && error.name === "NotAllowedError";
      fail(isDenied ? "STREAM_VIEW_USER_DENIED_ERROR" : "STREAM_VIEW_MEDIA_ERROR");
    });
    return () => {
      isGone = true;
      if (stream) stop(stream);
    };
  }, []);
}

/** Takes the photos of a card one after the other. */
export function CardPhotoStream({ photosNumber, photoLabels, storeOutside, closeStream }: CardPhotoStreamProps) {
  const isMobile = useKiv().config.isMobile();
  const video = useRef<HTMLVideoElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<StreamView>("STREAM_VIEW_LOADING");
  const [photos, setPhotos] = useState<string[]>([]);
  useCamera(video, isMobile, setView);

  const take = () => {
    if (!video.current?.videoWidth || !canvas.current) return;
    const { videoWidth: width, videoHeight: height } = video.current;
    const part = frame.current
      ? pictureInFrame(frame.current.getBoundingClientRect(), video.current.getBoundingClientRect(), { width, height })
      : { left: 0, top: 0, width, height };
    canvas.current.width = Math.round(part.width);
    canvas.current.height = Math.round(part.height);
    canvas.current
      .getContext("2d")
      ?.drawImage(
        video.current,
        part.left,
        part.top,
        part.width,
        part.height,
        0,
        0,
        canvas.current.width,
        canvas.current.height,
      );
    setView("STREAM_VIEW_PREVIEW");
  };
  const proceed = () => {
    if (!canvas.current) return;
    const taken = [...photos, canvas.current.toDataURL("image/png")];
    setPhotos(taken);
    if (taken.length < photosNumber) return setView("STREAM_VIEW_CAMERA");
    closeStream();
    storeOutside(taken);
  };

  if (view === "STREAM_VIEW_USER_DENIED_ERROR" || view === "STREAM_VIEW_MEDIA_ERROR") {
    return (
      <CameraProblem closeStream={closeStream}>
        {view === "STREAM_VIEW_MEDIA_ERROR" ? <MediaProblem /> : t("KIV Stream User Denied Webcam Access")}
      </CameraProblem>
    );
  }
  const labels = photoLabels[photos.length];
  const isPreview = view === "STREAM_VIEW_PREVIEW";
  const isLoading = view === "STREAM_VIEW_LOADING";
  return (
    <div className={`qv-card-camera qv-card-camera--${isMobile ? "full" : "mirrored"}`}>
      {isMobile && (
        <div className="qv-card-camera__header">
          <h2>{t("KIV Add Policy Title")}</h2>
          <CloseButton onClick={closeStream} />
        </div>
      )}
      {isLoading && <SvgSpinner size="large" />}
      {!isLoading && (
        <div className="qv-card-camera__labels" aria-live="polite">
          <UiText size="medium" weight="medium">
            {isPreview ? labels?.previewPhotoLabel : `${photos.length + 1}. ${labels?.takePhotoLabel}`}
          </UiText>
          <UiText>{isPreview ? labels?.previewPhotoSubLabel : labels?.takePhotoSubLabel}</UiText>
        </div>
      )}
      <div className="qv-card-camera__stage" data-view={view}>
        <video ref={video} autoPlay playsInline muted onCanPlay={() => isLoading && setView("STREAM_VIEW_CAMERA")}>
          {t("Video stream not available.")}
        </video>
        {isMobile && <div ref={frame} className="qv-card-camera__frame" />}
        <canvas ref={canvas} role="img" aria-label={labels?.previewPhotoLabel} />
      </div>
      <div className="qv-card-camera__actions">
        {isPreview && (
          <>
            <UiButton type="light" onClick={() => setView("STREAM_VIEW_CAMERA")}>
              {t("Retry")}
            </UiButton>
            <UiButton onClick={proceed}>{t("Proceed")}</UiButton>
          </>
        )}
        {view === "STREAM_VIEW_CAMERA" && !isMobile && (
          <UiButton icon="CameraSolid" onClick={take}>
            {t("Kiv Take Photo")}
          </UiButton>
        )}
        {view === "STREAM_VIEW_CAMERA" && isMobile && (
          <button type="button" className="qv-card-camera__shutter" aria-label={t("Kiv Take Photo")} onClick={take}>
            <UiIcon name="CameraSolid" size="xl" />
          </button>
        )}
      </div>
    </div>
  );
}

const CloseButton = ({ onClick }: { onClick: () => void }) => (
  <button type="button" className="ui-square-button qv-card-camera__close" aria-label={t("Close")} onClick={onClick}>
    <UiIcon name="XmarkSolid" size="large" />
  </button>
);

function CameraProblem({ closeStream, children }: { closeStream: () => void; children: ReactNode }) {
  const isMobile = useKiv().config.isMobile();
  return (
    <div className="qv-card-camera-problem">
      {isMobile && <CloseButton onClick={closeStream} />}
      <UiIcon name="TriangleExclamationSolid" color="warning" size="xxxl" />
      <div role="alert">{children}</div>
      {/* Beside the dialog's own mark, a second one would not tell what it closes. */}
      {!isMobile && (
        <UiButton type="light" onClick={closeStream}>
          {t("Kiv Policy Back To Card")}
        </UiButton>
      )}
    </div>
  );
}

function MediaProblem() {
  // Many computers have no camera, or another program holds it: no other browser would help.
  if (hasCameraInterface()) return t("Kiv No Camera");
  if (isIOSDevice() && !isSafariBrowser()) return t("KIV iOS Browser Not Supported");
  const images = UrlHelpers.getImageBaseUrl(isMobileApp());
  return (
    <>
      {t("KIV Browser Not Supported")}
      <div className="qv-card-camera-problem__browser">
        <img src={`${images}/browser-logos/google-chrome-logo.png`} alt="google chrome logo" width="48" height="48" />
        <strong>Google Chrome</strong>
        <UiButton onClick={() => void window.open(BROWSER_DOWNLOAD, "_blank", "noopener")}>{t("Download")}</UiButton>
      </div>
    </>
  );
}
