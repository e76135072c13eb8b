import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { locateDevice } from "./device-position.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const here = { latitude: 45.4408, longitude: 10.9945 };
type Asked = Parameters<Geolocation["getCurrentPosition"]>;

test("a position that is allowed late is still told", async () => {
  vi.useFakeTimers();
  const getCurrentPosition = vi.fn<(...asked: Asked) => void>();
  vi.stubGlobal("navigator", { geolocation: { getCurrentPosition } });
  const onFound = vi.fn();
  const position = locateDevice(fakeKiv({ config: { isMobileApp: () => false } }), { timeout: 10_000 }, onFound);
  await vi.advanceTimersByTimeAsync(10_000);
  await expect(position).resolves.toBeUndefined();
  getCurrentPosition.mock.calls[0]?.[0]({ coords: here } as GeolocationPosition);
  expect(onFound).toHaveBeenCalledExactlyOnceWith(here);
});

test.each([
  ["tells it", (...[take]: Asked) => take({ coords: here } as GeolocationPosition), here],
  ["may not tell it", (...[, refuse]: Asked) => refuse?.({} as GeolocationPositionError), undefined],
  ["is still waiting for its person's answer", () => {}, undefined],
])("a device that %s is waited for no longer than needed", async (_, getCurrentPosition, expected) => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { geolocation: { getCurrentPosition } });
  const position = locateDevice(fakeKiv({ config: { isMobileApp: () => false } }), { timeout: 10_000 });
  await vi.advanceTimersByTimeAsync(expected ? 0 : 10_000);
  await expect(position).resolves.toEqual(expected);
});
