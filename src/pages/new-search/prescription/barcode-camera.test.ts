/*
 * Tests the choice of a camera and the life of a scan, from the permission to the release, with a
 * mocked scanner and a stubbed navigator. startCamera returns its stop function at once while the
 * start goes on in the background, so the tests wait for a callback or a mock call before they act
 * or check.
 */
import Quagga from "@ericblade/quagga2";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { findRearCameraId, startCamera } from "./barcode-camera.ts";

// Vitest moves this call above the imports, so the names have to be defined inside the factory.
vi.mock("@ericblade/quagga2", () => {
  const methodNames = ["init", "start", "stop", "onProcessed", "offProcessed", "onDetected", "offDetected"];
  return { default: Object.fromEntries(methodNames.map((name) => [name, vi.fn(async () => {})])) };
});

const stopTrack = vi.fn();
const getUserMedia = vi.fn();
const createDevice = (label: string, deviceId: string) => ({ kind: "videoinput" as const, label, deviceId });

beforeEach(() => {
  vi.clearAllMocks();
  // Set again before each test, because clearAllMocks forgets the calls but keeps a pending or
  // rejected result from an earlier test.
  getUserMedia.mockResolvedValue({ getTracks: () => [{ stop: stopTrack }] });
  vi.stubGlobal("navigator", {
    mediaDevices: {
      getUserMedia,
      enumerateDevices: async () => [createDevice("back", "b"), createDevice("front", "f")],
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

function openCamera(isAllowed = async () => true) {
  const callbacks = { onPlaying: vi.fn(), onDetected: vi.fn(), onProblem: vi.fn() };
  return { ...callbacks, stop: startCamera({ target: document.body, isAllowed, ...callbacks }) };
}

it.each([
  ["the last rear camera", [createDevice("back 1", "1"), createDevice("back 2", "2"), createDevice("front", "3")], "2"],
  ["the last camera if none is named as the rear one", [createDevice("", "1"), createDevice("", "2")], "2"],
  ["no camera if the device has none", [], undefined],
])("uses %s", (_, devices, id) => expect(findRearCameraId(devices)).toBe(id));

it("releases the camera and its handlers when it is stopped", async () => {
  const { onPlaying, stop } = openCamera();
  await vi.waitFor(() => expect(onPlaying).toHaveBeenCalled());
  stop();
  await vi.waitFor(() => expect(Quagga.stop).toHaveBeenCalledOnce());
  // Equal calls prove that the very handler that was registered is removed. A new function with
  // the same body would leave the old one attached.
  expect(vi.mocked(Quagga.offDetected).mock.calls).toEqual(vi.mocked(Quagga.onDetected).mock.calls);
});

it("does not start if the user gives the permission after the dialog has closed", async () => {
  // Will hold the promise's resolve function, so the test can answer the permission prompt after
  // it has called `stop`.
  let allowCamera = (_: unknown) => {};
  getUserMedia.mockReturnValue(new Promise((resolve) => (allowCamera = resolve)));
  const { stop } = openCamera();
  await vi.waitFor(() => expect(getUserMedia).toHaveBeenCalled());
  stop();
  allowCamera({ getTracks: () => [{ stop: stopTrack }] });
  await vi.waitFor(() => expect(stopTrack).toHaveBeenCalled());
  // Lets the remaining steps of the start run, such as listing the devices. Without this pause,
  // the check below could pass before init had a chance to be called.
  await new Promise((resolve) => setTimeout(resolve));
  expect(Quagga.init).not.toHaveBeenCalled();
});

it("does not open the camera if the phone denies the permission", async () => {
  const { onProblem } = openCamera(async () => false);
  await vi.waitFor(() => expect(onProblem).toHaveBeenCalledWith("denied"));
  expect(getUserMedia).not.toHaveBeenCalled();
});

it.each([
  ["NotAllowedError", "denied"],
  ["NotFoundError", "failed"],
])("reports a %s as %s", async (name, expectedProblem) => {
  // A plain Error is named "Error", so the name is set on the object, which is where startCamera
  // looks to tell a refusal from a failure.
  getUserMedia.mockRejectedValue(Object.assign(new Error(name), { name }));
  const { onProblem } = openCamera();
  await vi.waitFor(() => expect(onProblem).toHaveBeenCalledWith(expectedProblem, expect.anything()));
});
