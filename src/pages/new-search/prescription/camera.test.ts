/*
 * Describes what callers may expect of startCamera and rearCamera, without a real device. The
 * scanner is a set of mocks and the navigator a stub, both shared by the tests and prepared again
 * before each one. `open` starts a camera with fresh callbacks and returns them with the stop
 * function, so a test can wait for a callback, stop, and then look at the mocks.
 */
import Quagga from "@ericblade/quagga2";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { rearCamera, startCamera } from "./camera.ts";

vi.mock("@ericblade/quagga2", () => {
  const names = ["init", "start", "stop", "onProcessed", "offProcessed", "onDetected", "offDetected"];
  // The methods return promises, so code that awaits them or chains on them works as with
  // asynchronous ones.
  return { default: Object.fromEntries(names.map((name) => [name, vi.fn(async () => {})])) };
});

const stopTrack = vi.fn();
const getUserMedia = vi.fn();
const camera = (label: string, deviceId: string) => ({ kind: "videoinput" as const, label, deviceId });

beforeEach(() => {
  // Resets the call counts, on which checks such as toHaveBeenCalledOnce and not.toHaveBeenCalled
  // depend.
  vi.clearAllMocks();
  getUserMedia.mockResolvedValue({ getTracks: () => [{ stop: stopTrack }] });
  vi.stubGlobal("navigator", {
    mediaDevices: { getUserMedia, enumerateDevices: async () => [camera("back", "b"), camera("front", "f")] },
  });
});
// Puts the real navigator back, so the stub does not reach beyond a test.
afterEach(() => vi.unstubAllGlobals());

function open(isAllowed = async () => true) {
  const heard = { onPlaying: vi.fn(), onDetected: vi.fn(), onProblem: vi.fn() };
  return { ...heard, stop: startCamera({ target: document.body, isAllowed, ...heard }) };
}

it.each([
  ["the last one on the back", [camera("back 1", "1"), camera("back 2", "2"), camera("front", "3")], "2"],
  ["the last one when none says where it is", [camera("", "1"), camera("", "2")], "2"],
  ["none on a device without", [], undefined],
])("takes %s", (_, devices, id) => expect(rearCamera(devices)).toBe(id));

it("lets the camera go, with its handlers, when it is not needed any more", async () => {
  const { onPlaying, stop } = open();
  await vi.waitFor(() => expect(onPlaying).toHaveBeenCalled());
  stop();
  await vi.waitFor(() => expect(Quagga.stop).toHaveBeenCalledOnce());
  expect(vi.mocked(Quagga.offDetected).mock.calls).toEqual(vi.mocked(Quagga.onDetected).mock.calls);
});

it("stays off when the permission comes after the dialog has closed", async () => {
  let permit = (_: unknown) => {};
  // The promise stays open until `permit` is called, which puts `stop` between the request and its
  // answer.
  getUserMedia.mockReturnValue(new Promise((resolve) => (permit = resolve)));
  const { stop } = open();
  await vi.waitFor(() => expect(getUserMedia).toHaveBeenCalled());
  stop();
  permit({ getTracks: () => [{ stop: stopTrack }] });
  // The stream that arrives late must still be stopped, or the device would keep its camera on.
  await vi.waitFor(() => expect(stopTrack).toHaveBeenCalled());
  // A timer fires after the promise steps that are already waiting, so a late init would show up
  // before the check.
  await new Promise((resolve) => setTimeout(resolve));
  expect(Quagga.init).not.toHaveBeenCalled();
});

it("never asks for a picture when the phone denies the camera", async () => {
  const { onProblem } = open(async () => false);
  await vi.waitFor(() => expect(onProblem).toHaveBeenCalledWith("denied"));
  expect(getUserMedia).not.toHaveBeenCalled();
});

it.each([
  ["NotAllowedError", "denied"],
  ["NotFoundError", "failed"],
])("tells a %s as %s", async (name, problem) => {
  getUserMedia.mockRejectedValue(Object.assign(new Error(name), { name }));
  const { onProblem } = open();
  // The second argument is the error itself; a refusal through `isAllowed` reports "denied"
  // without one.
  await vi.waitFor(() => expect(onProblem).toHaveBeenCalledWith(problem, expect.anything()));
});
