/*
 * Tests how `locateDevice` settles when the position arrives, is refused, or does not arrive in
 * time. Fake timers stand in for the 10 seconds of waiting, and a stubbed `navigator` decides when
 * the geolocation callbacks run. `isMobileApp` returns false, so no bridge is needed.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { locateDevice } from "./device-position.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const coordinates = { latitude: 45.4408, longitude: 10.9945 };
type PositionArguments = Parameters<Geolocation["getCurrentPosition"]>;

test("calls onFound with a position that arrives after the timeout", async () => {
  vi.useFakeTimers();
  // Only records its arguments and never answers, so that the test can call the success callback
  // itself after the timeout.
  const getCurrentPosition = vi.fn<(...args: PositionArguments) => void>();
  vi.stubGlobal("navigator", { geolocation: { getCurrentPosition } });
  const onFound = vi.fn();
  const position = locateDevice(fakeKiv({ config: { isMobileApp: () => false } }), { timeout: 10_000 }, onFound);
  // The async variant also lets pending promise callbacks run between timers.
  await vi.advanceTimersByTimeAsync(10_000);
  await expect(position).resolves.toBeUndefined();
  getCurrentPosition.mock.calls[0]?.[0]({ coords: coordinates } as GeolocationPosition);
  expect(onFound).toHaveBeenCalledExactlyOnceWith(coordinates);
});

// The third value is the time to advance. With 0, the promise must settle without the timer,
// otherwise it would stay pending.
test.each([
  [
    "returns the position as soon as the device has found it",
    (...[onSuccess]: PositionArguments) => onSuccess({ coords: coordinates } as GeolocationPosition),
    0,
    coordinates,
  ],
  [
    "returns undefined as soon as the device refuses access to its position",
    (...[, onError]: PositionArguments) => onError?.({} as GeolocationPositionError),
    0,
    undefined,
  ],
  ["returns undefined after the timeout if the user has not allowed access yet", () => {}, 10_000, undefined],
])("%s", async (_, getCurrentPosition, waitMs, expected) => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { geolocation: { getCurrentPosition } });
  const position = locateDevice(fakeKiv({ config: { isMobileApp: () => false } }), { timeout: 10_000 });
  await vi.advanceTimersByTimeAsync(waitMs);
  await expect(position).resolves.toEqual(expected);
});
