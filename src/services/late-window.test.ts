/*
 * Checks that `openWhenFound` sends a late address exactly one way: to the window opened at the
 * press, to the app's own place, or to the phone. The browser's rule about presses is imitated by
 * two flags that the fake `window.open` reads, and `beforeEach` restores what a case has changed.
 */
import { beforeEach, expect, test, vi } from "vitest";
import * as leaving from "../core/navigation/leave-page.ts";
import { fakeKiv } from "../core/testing.ts";
import { openWhenFound } from "./late-window.ts";

const ADDRESS = "https://clinic.example/letter.pdf";
let isPressed = false;
let opensWindows = true;
const openInSystem = vi.fn();
const KIV = fakeKiv({ bridge: { openInSystem } });
const opened = { document: { body: {} }, location: { replace: vi.fn() }, close: vi.fn() };

/** A browser opens a window only in the very task of a press. */
function press<Result>(action: () => Result): Result {
  isPressed = true;
  try {
    return action();
  } finally {
    // Runs as soon as `action` has returned its promise, not when that promise settles, so a
    // window requested after an `await` would be refused.
    isPressed = false;
  }
}

beforeEach(() => {
  opensWindows = true;
  window.KIV_globals = undefined;
  vi.clearAllMocks();
  vi.spyOn(leaving, "leaveTo").mockReturnValue();
  vi.spyOn(window, "open").mockImplementation(() => (isPressed && opensWindows ? (opened as never) : null));
});

const later = async (address?: string) => {
  // Waits for a new task, by which time `press` has ended.
  await new Promise((resolve) => setTimeout(resolve));
  return address;
};

test.each([
  ["opens in the window of the press", () => {}, "window"],
  ["takes the app's place where the browser opens no window", () => (opensWindows = false), "place"],
  ["is handed to the phone", () => (window.KIV_globals = { fromMobileApp: true }), "phone"],
])("an address that comes late %s", async (_case, arrange, expected) => {
  arrange();
  expect(await press(() => openWhenFound(KIV, () => later(ADDRESS)))).toBe(true);
  const ways = { window: opened.location.replace, place: vi.mocked(leaving.leaveTo), phone: openInSystem };
  // Collects the calls of all three ways, so an address sent twice fails as well.
  const calls = Object.entries(ways).flatMap(([way, { mock }]) => mock.calls.map(([address]) => [way, address]));
  expect(calls).toEqual([[expected, ADDRESS]]);
});

test("without an address no empty window is left", async () => {
  expect(await press(() => openWhenFound(KIV, () => later()))).toBe(false);
  await expect(press(() => openWhenFound(KIV, () => Promise.reject(new Error("offline"))))).rejects.toThrow("offline");
  expect(opened.close).toHaveBeenCalledTimes(2);
  expect(opened.location.replace).not.toHaveBeenCalled();
});
