import type { Locator, Page } from "playwright-core";
import { expect } from "vitest";
import type { Platform } from "../platform/start-platform.ts";

/**
 * Simulates the phone app for an Android phone, and returns the URL of its start page. The phone app contains a copy of
 * the built app, which has another origin than the platform and therefore no cookies. What its plugins store survives a
 * restart of the app. The check for a rooted phone always fails.
 */
export async function simulatePhoneShell(page: Page, platform: Platform): Promise<string> {
  const shellOrigin = `http://127.0.0.1:${platform.port}`;
  // The phone app has only files. So a request for data that the app sends to its own origin must fail.
  await page.context().route(new RegExp(`^${shellOrigin}/(?!kiv/)`), (route) => route.abort());
  await page.context().addInitScript(
    ([origin, hostname]) => {
      if (window.location.origin !== origin) return;
      const calendarEvents = [
        // Android returns the start and end of an all-day event in UTC.
        { title: "Holidays", allDay: true, startDate: "2026-02-02 01:00:00", endDate: "2026-03-02 01:00:00" },
        { title: "Dentist", allDay: false, startDate: "2026-02-05 09:00:00", endDate: "2026-02-05 10:00:00" },
      ];
      const shell = {
        device: { platform: "Android", model: "Phone", uuid: "phone-1", version: "14" },
        isReady: false,
        secureHttp: { trustPinnedCertificates: async () => {} },
        security: { isRooted: () => Promise.reject(new Error("The check failed")) },
        biometrics: { availableKind: async () => "face", verify: async () => true },
        calendar: { list: async () => [{ id: 1, name: "Personal" }], findEvents: async () => calendarEvents },
        credentials: {
          get: async (name: string) => localStorage[`phone.${name}`],
          set: async (name: string, secret: string) => Object.assign(localStorage, { [`phone.${name}`]: secret }),
          remove: async (name: string) => localStorage.removeItem(`phone.${name}`),
        },
        push: {
          register(_: unknown, callbacks: { notification(notification: object): void }) {
            Object.assign(window, { notify: callbacks.notification });
            const { tappedNotification } = sessionStorage;
            if (tappedNotification) callbacks.notification(JSON.parse(tappedNotification));
          },
        },
      };
      Object.assign(window, { KIV_globals: { fromMobileApp: true, dbName: "demo", hostname }, KIV_shell: shell });
      setTimeout(() => {
        shell.isReady = true;
        document.dispatchEvent(new Event("deviceready"));
      }, 200);
    },
    [shellOrigin, new URL(platform.url).host] as const,
  );
  return `${shellOrigin}/kiv/index.html`;
}

/**
 * Chooses a file like Android's web view, which takes each part of the input's `accept` attribute for a MIME type and
 * offers no other files.
 */
export async function chooseFileOnAndroid(
  page: Page,
  addButton: Locator,
  file: { name: string; mimeType: string; buffer: Buffer },
): Promise<void> {
  const [fileChooser] = await Promise.all([page.waitForEvent("filechooser"), addButton.click()]);
  const offeredTypes = (await fileChooser.element().getAttribute("accept"))?.split(",");
  expect(offeredTypes).toContain(file.mimeType);
  await fileChooser.setFiles(file);
}
