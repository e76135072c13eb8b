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
  await simulateInAppWindows(page);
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
        inAppBrowser: {
          open(url: string) {
            const listeners: Record<string, (event: object) => void> = {};
            Object.assign(window, { notifyInAppWindow: (name: string, event: object) => listeners[name]?.(event) });
            window.openInAppWindow(url);
            return {
              addEventListener: (name: string, listener: () => void) => Object.assign(listeners, { [name]: listener }),
              close: () => window.closeInAppWindow(),
            };
          },
        },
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

declare global {
  interface Window {
    openInAppWindow(url: string): void;
    closeInAppWindow(): void;
    notifyInAppWindow(event: "loadstart" | "exit", details: { url?: string }): void;
  }
}

/**
 * Opens the windows of the phone app's in-app browser as pages of the same browser profile. Reports each page that
 * begins to load there, and the end of the window.
 */
async function simulateInAppWindows(appPage: Page): Promise<void> {
  let inAppWindow: Page | undefined;
  const notify = (event: "loadstart" | "exit", url?: string) =>
    appPage
      .evaluate(([name, details]) => window.notifyInAppWindow(name, details), [event, { url }] as const)
      // Ignores events after the end of the test, when the app's page is closed too.
      .catch(() => {});
  await appPage.exposeFunction("openInAppWindow", async (url: string) => {
    const newWindow = await appPage.context().newPage();
    inAppWindow = newWindow;
    newWindow.on("request", (request) => {
      if (request.isNavigationRequest() && request.frame() === newWindow.mainFrame())
        void notify("loadstart", request.url());
    });
    newWindow.on("close", () => void notify("exit"));
    // Does not wait until the page is loaded, because its form opens the next page at once.
    await newWindow.goto(url, { waitUntil: "commit" });
  });
  await appPage.exposeFunction("closeInAppWindow", () => inAppWindow?.close());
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
