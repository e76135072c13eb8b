import Quagga, {
  type QuaggaJSConfigObject,
  type QuaggaJSResultCallbackFunction,
  type QuaggaJSResultObject,
} from "@ericblade/quagga2";

export type CameraProblem = "denied" | "failed";

/** Prescriptions and health cards carry Code 39. */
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

/** The camera on the back, which reads small print best; phones name theirs only once one may be used. */
export function rearCamera(devices: readonly Pick<MediaDeviceInfo, "kind" | "label" | "deviceId">[]) {
  const cameras = devices.filter(({ kind }) => kind === "videoinput");
  return (cameras.findLast(({ label }) => label.includes("back")) ?? cameras.at(-1))?.deviceId || undefined;
}

/** Shows what the decoder sees: what may be a barcode, what it reads, and the line it has read. */
function drawFindings(result: QuaggaJSResultObject | undefined): void {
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
  /** The picture appears in it. */
  target: Element;
  isAllowed: () => Promise<boolean>;
  onPlaying: () => void;
  onDetected: (code: string) => void;
  onProblem: (problem: CameraProblem, error?: unknown) => void;
}

/** There is one decoder: a start waits until the camera of the one before is let go. */
let released: Promise<unknown> = Promise.resolve();

/** Reads barcodes until the answered operation is called. */
export function startCamera({ target, isAllowed, onPlaying, onDetected, onProblem }: CameraOptions): () => void {
  let isOver = false;
  let isOpen = false;
  const detected: QuaggaJSResultCallbackFunction = ({ codeResult }) => {
    if (!isOver && codeResult.code) onDetected(codeResult.code);
  };

  const release = async () => {
    if (!isOpen) return;
    isOpen = false;
    Quagga.offProcessed(drawFindings);
    Quagga.offDetected(detected);
    await Quagga.stop();
  };

  const run = async () => {
    // A phone that cannot ask has not been allowed either.
    if (!(await isAllowed().catch(() => false))) return onProblem("denied");
    // Browsers hide the camera from pages that are not safe.
    const { mediaDevices } = navigator;
    if (!mediaDevices?.getUserMedia) return onProblem("failed");
    await released;
    if (isOver) return;
    const proof = await mediaDevices.getUserMedia({ video: true, audio: false });
    for (const track of proof.getTracks()) track.stop();
    const deviceId = rearCamera(await mediaDevices.enumerateDevices());
    if (isOver) return;
    isOpen = true;
    await Quagga.init(barcodeScannerSettings(target, deviceId));
    if (isOver) return;
    Quagga.onProcessed(drawFindings);
    Quagga.onDetected(detected);
    Quagga.start();
    onPlaying();
  };

  const running = run().catch((error: unknown) => {
    if (isOver) return;
    onProblem(error instanceof Error && error.name === "NotAllowedError" ? "denied" : "failed", error);
  });
  return () => {
    isOver = true;
    // A permission that is never answered must not keep the next start waiting: nothing is open yet.
    released = isOpen ? running.then(release).catch(console.error) : released;
  };
}
