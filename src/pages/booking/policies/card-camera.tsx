/*
 * Shows the device's camera, takes a given number of card photos and hands them over together as
 * PNG data URLs. useCameraStream starts the camera once and attaches it to the video element.
 * CardPhotoStream then moves between camera and preview, with the canvas carrying each picture
 * from takePhoto to acceptPhoto. Closing early drops the photos accepted so far. If the camera
 * cannot start, CameraError takes the place of the whole view.
 */
import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { UiButton, UiIcon, UiText, useKiv } from "../../../kit/index.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { isIOSDevice, isMobileApp, isSafariBrowser } from "../../../utilities/browser.ts";
import { UrlHelpers } from "../../../utilities/url-helpers.ts";
import { getFramedArea } from "./get-framed-area.ts";

interface PhotoLabels {
  takePhotoLabel: string;
  takePhotoSubLabel: string;
  previewPhotoLabel: string;
  previewPhotoSubLabel: string;
}

interface CardPhotoStreamProps {
  photosNumber: number;
  /** The labels of each photo, in order. */
  photoLabels: readonly PhotoLabels[];
  /** Receives all photos as data URLs after the last one is accepted. */
  storeOutside: (photos: string[]) => void;
  /**
   * Called by the close buttons, and also just before storeOutside when the last photo is
   * accepted. storeOutside must therefore still work after this call.
   */
  closeStream: () => void;
}

/**
 * Loading turns into camera once the video can play, and then camera and preview alternate.
 * Nothing in the component leads out of the two error states, so another try needs a new mount.
 */
type CameraState =
  | "STREAM_VIEW_LOADING"
  | "STREAM_VIEW_CAMERA"
  | "STREAM_VIEW_PREVIEW"
  | "STREAM_VIEW_USER_DENIED_ERROR"
  | "STREAM_VIEW_MEDIA_ERROR";

const DESKTOP_VIDEO_SIZE = { width: 472, height: 290 };
/** Requests more pixels than the screen shows, because the small print on a card must be readable. */
const RESOLUTION_FACTOR = 3;
const CHROME_DOWNLOAD_URL = "https://www.google.com/chrome/";

/**
 * Browsers leave mediaDevices undefined on pages without a secure connection, although its type
 * says that it exists.
 */
const hasCameraApi = () => Boolean(navigator.mediaDevices?.getUserMedia);

/**
 * The camera stays on while any of its tracks is live, even if no element shows the stream.
 */
const stop = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

/** Shows the camera in the video element, and stops it when the component unmounts. */
function useCameraStream(
  videoRef: RefObject<HTMLVideoElement | null>,
  isMobile: boolean,
  onError: (view: CameraState) => void,
) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: starts the camera only once
  useEffect(() => {
    let isUnmounted = false;
    let stream: MediaStream | undefined;
    const startCamera = async () => {
      // Example: a mobile window of 390 by 844 leads to a request for 1170 by 2532 pixels, and the
      // desktop size to 1416 by 870. A window size of 0 falls back to the desktop value.
      const { innerWidth, innerHeight } = window;
      const size = isMobile
        ? { width: innerWidth || DESKTOP_VIDEO_SIZE.width, height: innerHeight || DESKTOP_VIDEO_SIZE.height }
        : DESKTOP_VIDEO_SIZE;
      // Browsers offer the camera only to pages with HTTPS.
      if (!hasCameraApi()) throw new Error("There is no camera interface");
      // Plain values are preferences here, not demands. A camera with fewer pixels, or a device
      // without a rear camera, is still accepted.
      const cameraStream = await navigator.mediaDevices.getUserMedia({
        video: {
          width: size.width * RESOLUTION_FACTOR,
          height: size.height * RESOLUTION_FACTOR,
          facingMode: "environment",
        },
        audio: false,
      });
      // The user may answer the permission prompt after the component has unmounted. The cleanup
      // has then already run without this stream, so the camera would stay on if it were not
      // stopped here.
      if (isUnmounted || !videoRef.current) return stop(cameraStream);
      stream = cameraStream;
      videoRef.current.srcObject = cameraStream;
    };
    startCamera().catch((error: unknown) => {
      if (isUnmounted) return;
      // Browsers use this name when the user or a setting refuses access. Other failures,
      // including the missing interface above, count as media errors.
      const isDenied = error instanceof Error && error.name === "NotAllowedError";
      onError(isDenied ? "STREAM_VIEW_USER_DENIED_ERROR" : "STREAM_VIEW_MEDIA_ERROR");
    });
    return () => {
      isUnmounted = true;
      if (stream) stop(stream);
    };
  }, []);
}

/** Takes the photos of an insurance card, one after another. */
export function CardPhotoStream({ photosNumber, photoLabels, storeOutside, closeStream }: CardPhotoStreamProps) {
  const isMobile = useKiv().config.isMobile();
  const videoRef = useRef<HTMLVideoElement>(null);
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const frameRef = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<CameraState>("STREAM_VIEW_LOADING");
  const [photos, setPhotos] = useState<string[]>([]);
  useCameraStream(videoRef, isMobile, setView);

  const takePhoto = () => {
    // videoWidth is 0 until the video's metadata has loaded, so there is no picture to take yet.
    if (!videoRef.current?.videoWidth || !canvasRef.current) return;
    const { videoWidth: width, videoHeight: height } = videoRef.current;
    // On mobile only the part inside the frame is kept, measured in the video's own pixels, as
    // drawImage expects for its source. Desktop has no frame, so the whole picture is used.
    const area = frameRef.current
      ? getFramedArea(frameRef.current.getBoundingClientRect(), videoRef.current.getBoundingClientRect(), {
          width,
          height,
        })
      : { left: 0, top: 0, width, height };
    // The canvas gets the pixel size of the area and not its size on the screen, which keeps the
    // camera's resolution. Setting it also clears the previous picture.
    canvasRef.current.width = Math.round(area.width);
    canvasRef.current.height = Math.round(area.height);
    canvasRef.current
      .getContext("2d")
      ?.drawImage(
        videoRef.current,
        area.left,
        area.top,
        area.width,
        area.height,
        0,
        0,
        canvasRef.current.width,
        canvasRef.current.height,
      );
    setView("STREAM_VIEW_PREVIEW");
  };
  const acceptPhoto = () => {
    if (!canvasRef.current) return;
    // Collected in a local list, because photos keeps its old value until the next render.
    const takenPhotos = [...photos, canvasRef.current.toDataURL("image/png")];
    setPhotos(takenPhotos);
    // Example with photosNumber 2: the first accepted photo gives length 1 and returns to the
    // camera. The second gives 2, so the camera closes and both are handed over.
    if (takenPhotos.length < photosNumber) return setView("STREAM_VIEW_CAMERA");
    closeStream();
    storeOutside(takenPhotos);
  };

  if (view === "STREAM_VIEW_USER_DENIED_ERROR" || view === "STREAM_VIEW_MEDIA_ERROR") {
    return (
      <CameraError closeStream={closeStream}>
        {view === "STREAM_VIEW_MEDIA_ERROR" ? <CameraErrorText /> : t("KIV Stream User Denied Webcam Access")}
      </CameraError>
    );
  }
  // The number of accepted photos is the index, so after one photo the second labels appear,
  // numbered 2.
  const labels = photoLabels[photos.length];
  const isPreview = view === "STREAM_VIEW_PREVIEW";
  // Also guards onCanPlay. That event can fire more than once, and would otherwise throw the user
  // out of the preview.
  const isLoading = view === "STREAM_VIEW_LOADING";
  // The video and canvas stay mounted in all the remaining views. Without the video element the
  // attached stream would be lost, and without the canvas the picture that acceptPhoto reads.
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
        <video ref={videoRef} autoPlay playsInline muted onCanPlay={() => isLoading && setView("STREAM_VIEW_CAMERA")}>
          {t("Video stream not available.")}
        </video>
        {isMobile && <div ref={frameRef} className="qv-card-camera__frame" />}
        <canvas ref={canvasRef} role="img" aria-label={labels?.previewPhotoLabel} />
      </div>
      <div className="qv-card-camera__actions">
        {isPreview && (
          <>
            <UiButton type="light" onClick={() => setView("STREAM_VIEW_CAMERA")}>
              {t("Retry")}
            </UiButton>
            <UiButton onClick={acceptPhoto}>{t("Proceed")}</UiButton>
          </>
        )}
        {view === "STREAM_VIEW_CAMERA" && !isMobile && (
          <UiButton icon="CameraSolid" onClick={takePhoto}>
            {t("Kiv Take Photo")}
          </UiButton>
        )}
        {view === "STREAM_VIEW_CAMERA" && isMobile && (
          <button
            type="button"
            className="qv-card-camera__shutter"
            aria-label={t("Kiv Take Photo")}
            onClick={takePhoto}
          >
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

/**
 * Mobile needs a close icon here, because setPolicyViewType hides the dialog's frame for the
 * camera.
 */
function CameraError({ closeStream, children }: { closeStream: () => void; children: ReactNode }) {
  const isMobile = useKiv().config.isMobile();
  return (
    <div className="qv-card-camera-problem">
      {isMobile && <CloseButton onClick={closeStream} />}
      <UiIcon name="TriangleExclamationSolid" color="warning" size="xxxl" />
      <div role="alert">{children}</div>
      {/* On desktop the button has a text, because the dialog already has a close icon of its own. */}
      {!isMobile && (
        <UiButton type="light" onClick={closeStream}>
          {t("Kiv Policy Back To Card")}
        </UiButton>
      )}
    </div>
  );
}

function CameraErrorText() {
  // The browser supports cameras, but there is none, or another program uses it. Another browser would not help.
  if (hasCameraApi()) return t("Kiv No Camera");
  // Other browsers on iOS get only this text, without the offer to download Chrome.
  if (isIOSDevice() && !isSafariBrowser()) return t("KIV iOS Browser Not Supported");
  const imagesUrl = UrlHelpers.getImageBaseUrl(isMobileApp());
  return (
    <>
      {t("KIV Browser Not Supported")}
      <div className="qv-card-camera-problem__browser">
        <img
          src={`${imagesUrl}/browser-logos/google-chrome-logo.png`}
          alt="google chrome logo"
          width="48"
          height="48"
        />
        <strong>Google Chrome</strong>
        <UiButton onClick={() => void window.open(CHROME_DOWNLOAD_URL, "_blank", "noopener")}>{t("Download")}</UiButton>
      </div>
    </>
  );
}
