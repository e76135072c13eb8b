import Quagga, {
  type QuaggaJSConfigObject,
  type QuaggaJSResultCallbackFunction,
  type QuaggaJSResultObject,
} from "@ericblade/quagga2";

export type CameraProblem = "denied" | "failed";

/** Configures the scanner for Code 39, the barcode of prescriptions and health cards. */
const barcodeScannerSettings = (target: Element, deviceId: string | undefined): QuaggaJSConfigObject => ({
  inputStream: {
    type: "LiveStream",
    target,
    constraints: { facingMode: "environment", deviceId, aspectRatio: { min: 1, max: 1 } },
  },
  locate: true,
  locator: { patchSize: "x-large", halfSample: true },
  decoder: { readers: ["code_39_reader"], multiple: false },
  numOfWorkers: 4,
  frequency: 10,
});

/**
 * Returns the id of the rear camera, which reads small print best, or else of the last camera. Phones reveal the names
 * of cameras only after the user has allowed one.
 */
export function findRearCameraId(devices: readonly Pick<MediaDeviceInfo, "kind" | "label" | "deviceId">[]) {
  const cameras = devices.filter(({ kind }) => kind === "videoinput");
  return (cameras.findLast(({ label }) => label.includes("back")) ?? cameras.at(-1))?.deviceId || undefined;
}

/** Draws the scanner's results over the picture: possible barcodes, the current one, and the line that was read. */
function drawDetectedCodes(result: QuaggaJSResultObject | undefined): void {
  const { overlay: context } = Quagga.canvas.ctx;
  const { overlay: canvas } = Quagga.canvas.dom;
  if (!result || !context || !canvas) return;
  const draw = (path: unknown[], color: string, lineWidth: number, axes: { x: unknown; y: unknown } = { x: 0, y: 1 }) =>
    Quagga.ImageDebug.drawPath(path, axes, context, { color, lineWidth });
  if (result.boxes) {
    context.clearRect(0, 0, canvas.width, canvas.height);
    for (const box of result.boxes) if (box !== result.box) draw(box, "green", 2);
  }
  if (result.box) draw(result.box, "#00F", 2);
  if (result.codeResult?.code) draw(result.line, "red", 3, { x: "x", y: "y" });
}

interface CameraOptions {
  /** The element that shows the picture. */
  target: Element;
  isAllowed: () => Promise<boolean>;
  onPlaying: () => void;
  onDetected: (code: string) => void;
  onProblem: (problem: CameraProblem, error?: unknown) => void;
}

/** Resolves when the previous camera is released. The scanner can use only one at a time. */
let cameraReleasePromise: Promise<unknown> = Promise.resolve();

/** Starts the camera and reads barcodes. Returns a function that stops it. */
export function startCamera({ target, isAllowed, onPlaying, onDetected, onProblem }: CameraOptions): () => void {
  let isStopped = false;
  let isCameraOpen = false;
  const handleDetected: QuaggaJSResultCallbackFunction = ({ codeResult }) => {
    if (!isStopped && codeResult.code) onDetected(codeResult.code);
  };

  const release = async () => {
    if (!isCameraOpen) return;
    isCameraOpen = false;
    Quagga.offProcessed(drawDetectedCodes);
    Quagga.offDetected(handleDetected);
    await Quagga.stop();
  };

  const run = async () => {
    // Treats a failed request for permission as a refusal.
    if (!(await isAllowed().catch(() => false))) return onProblem("denied");
    // Browsers offer no camera to pages without HTTPS.
    const { mediaDevices } = navigator;
    if (!mediaDevices?.getUserMedia) return onProblem("failed");
    await cameraReleasePromise;
    if (isStopped) return;
    const permissionStream = await mediaDevices.getUserMedia({ video: true, audio: false });
    for (const track of permissionStream.getTracks()) track.stop();
    const deviceId = findRearCameraId(await mediaDevices.enumerateDevices());
    if (isStopped) return;
    isCameraOpen = true;
    await Quagga.init(barcodeScannerSettings(target, deviceId));
    if (isStopped) return;
    Quagga.onProcessed(drawDetectedCodes);
    Quagga.onDetected(handleDetected);
    Quagga.start();
    onPlaying();
  };

  const running = run().catch((error: unknown) => {
    if (isStopped) return;
    onProblem(error instanceof Error && error.name === "NotAllowedError" ? "denied" : "failed", error);
  });
  return () => {
    isStopped = true;
    // Waits only for a camera that was opened. Otherwise an unanswered permission prompt would block the next start.
    cameraReleasePromise = isCameraOpen ? running.then(release).catch(console.error) : cameraReleasePromise;
  };
}
