import { afterEach, expect, test, vi } from "vitest";
import { createBridge } from "./bridge.ts";

afterEach(() => {
  window.KIV_globals = undefined;
  window.KIV_shell = undefined;
});

test("on a phone the shell's plugins answer, also those that arrive after the app has loaded", async () => {
  window.KIV_globals = { fromMobileApp: true };
  const bridge = createBridge();
  const ready = vi.fn();
  bridge.whenReady().then(ready);
  await expect(bridge.secureHttp.trustPinnedCertificates()).rejects.toThrow();
  expect(await bridge.browserView.isAvailable()).toBe(false);
  expect(ready).not.toHaveBeenCalled();

  const open = vi.fn();
  window.KIV_shell = {
    device: { uuid: "u1" },
    secureHttp: { trustPinnedCertificates: async () => {} },
    inAppBrowser: { open },
  };
  document.dispatchEvent(new Event("deviceready"));
  await bridge.whenReady();
  await bridge.secureHttp.trustPinnedCertificates();
  expect(bridge.device?.uuid).toBe("u1");
  bridge.openInSystem("https://clinic.example");
  expect(open).toHaveBeenCalledWith("https://clinic.example", "_system");
});

test("nobody waits for ever for a plugin that stays silent", async () => {
  vi.useFakeTimers();
  window.KIV_globals = { fromMobileApp: true };
  const get = vi.fn<(name: string) => Promise<string | undefined>>(async () => "open sesame");
  window.KIV_shell = { credentials: { get, set: async () => {}, remove: async () => {} } };
  const { credentials } = createBridge();
  expect(await credentials.get("login")).toBe("open sesame");
  get.mockReturnValue(new Promise(() => {}));
  const outcome = credentials.get("login").catch(() => "broken");
  await vi.runAllTimersAsync();
  expect(await outcome).toBe("broken");
  vi.useRealTimers();
});

test("a browser that plays the phone app keeps secrets out of every store", async () => {
  window.KIV_globals = { fromMobileApp: true, isFakeMobileApp: true };
  const { credentials } = createBridge();
  await credentials.set("login", "open sesame");
  expect(await credentials.get("login")).toBe("open sesame");
  expect(JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.cookie])).not.toContain("sesame");
  await credentials.remove("login");
  expect(await credentials.get("login")).toBeUndefined();
});
