/*
 * Checks which bridge `createBridge` picks from the window globals, and how it copes with plugins
 * that are late, silent or simulated. Each test sets `KIV_globals` first, because `createBridge`
 * reads it once, while the phone bridge looks up `KIV_shell` on each access.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createBridge } from "./bridge.ts";

afterEach(() => {
  window.KIV_globals = undefined;
  window.KIV_shell = undefined;
});

test("on a phone the bridge uses the plugins, even if they are loaded after the app", async () => {
  window.KIV_globals = { fromMobileApp: true };
  const bridge = createBridge();
  const onReady = vi.fn();
  bridge.whenReady().then(onReady);
  // Without a shell, the phone fallbacks answer: pinning rejects and the browser view is
  // unavailable. The browser versions would resolve and return true.
  await expect(bridge.secureHttp.trustPinnedCertificates()).rejects.toThrow();
  expect(await bridge.browserView.isAvailable()).toBe(false);
  expect(onReady).not.toHaveBeenCalled();

  const openInAppBrowser = vi.fn();
  window.KIV_shell = {
    device: { uuid: "u1" },
    secureHttp: { trustPinnedCertificates: async () => {} },
    inAppBrowser: { open: openInAppBrowser },
  };
  // `isReady` is not set, so readiness depends on this event, for which `createBridge` has already
  // registered its listener.
  document.dispatchEvent(new Event("deviceready"));
  await bridge.whenReady();
  await bridge.secureHttp.trustPinnedCertificates();
  expect(bridge.device?.uuid).toBe("u1");
  bridge.openInSystem("https://clinic.example");
  expect(openInAppBrowser).toHaveBeenCalledWith("https://clinic.example", "_system");
});

test("rejects if a plugin does not respond", async () => {
  vi.useFakeTimers();
  window.KIV_globals = { fromMobileApp: true };
  const getCredential = vi.fn<(name: string) => Promise<string | undefined>>(async () => "open sesame");
  window.KIV_shell = { credentials: { get: getCredential, set: async () => {}, remove: async () => {} } };
  const { credentials } = createBridge();
  expect(await credentials.get("login")).toBe("open sesame");
  // This promise never settles, so only the 5000 ms timeout can end the call. The fake timers let
  // it elapse without real waiting.
  getCredential.mockReturnValue(new Promise(() => {}));
  const result = credentials.get("login").catch(() => "broken");
  await vi.runAllTimersAsync();
  expect(await result).toBe("broken");
  vi.useRealTimers();
});

test("a browser that simulates the phone app keeps passwords in memory only", async () => {
  // The second flag selects the browser bridge, whose credentials live in a Map.
  window.KIV_globals = { fromMobileApp: true, isFakeMobileApp: true };
  const { credentials } = createBridge();
  await credentials.set("login", "open sesame");
  expect(await credentials.get("login")).toBe("open sesame");
  expect(JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.cookie])).not.toContain("sesame");
  await credentials.remove("login");
  expect(await credentials.get("login")).toBeUndefined();
});
