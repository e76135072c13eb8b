import type { Bridge, Dialogs, LocationPermission } from "./bridge.ts";
import { createBrowserWindows } from "./browser-windows.ts";

const EXPIRED_COOKIE_ATTRIBUTES = "; path=/; expires=Thu, 01 Jan 1970 00:00:00 GMT";

/** Loads the code of the dialogs on demand, because browsers only need it when they simulate the phone app. */
const lazyBrowserDialogs: Dialogs = {
  alert: async (dialog) => (await import("./browser-dialogs.ts")).browserDialogs.alert(dialog),
  confirm: async (dialog) => (await import("./browser-dialogs.ts")).browserDialogs.confirm(dialog),
};

const requestLocationPermission = () =>
  new Promise<LocationPermission>((resolve) => {
    if (!navigator.geolocation) resolve("denied");
    else
      navigator.geolocation.getCurrentPosition(
        () => resolve("granted-in-use"),
        () => resolve("denied"),
      );
  });

/**
 * Creates the bridge for browsers, which is also used when a browser simulates the phone app. Passwords stay in memory
 * until the page is closed.
 */
export function createBrowserBridge(): Bridge {
  const credentials = new Map<string, string>();
  const { inAppBrowser, browserView } = createBrowserWindows();

  return {
    device: undefined,
    whenReady: async () => {},
    on(event, handler) {
      if (event !== "online" && event !== "offline") return () => {};
      window.addEventListener(event, handler);
      return () => window.removeEventListener(event, handler);
    },
    dialogs: lazyBrowserDialogs,
    inAppBrowser,
    openInSystem: (url) => void inAppBrowser.open(url),
    browserView,
    // Does nothing, because browsers check certificates themselves.
    secureHttp: { trustPinnedCertificates: async () => {} },
    webView: { disableForcedDarkMode() {} },
    cookies: {
      async clear() {
        for (const cookie of document.cookie.split("; ")) {
          // biome-ignore lint/suspicious/noDocumentCookie: older web views have no Cookie Store API
          document.cookie = `${cookie.split("=")[0]}=${EXPIRED_COOKIE_ATTRIBUTES}`;
        }
      },
    },
    credentials: {
      get: async (name) => credentials.get(name),
      set: async (name, secret) => void credentials.set(name, secret),
      remove: async (name) => void credentials.delete(name),
    },
    biometrics: { availableKind: async () => undefined, verify: async () => false },
    security: { isRooted: async () => false },
    push: { register() {} },
    calendar: {
      list: async () => [],
      findEvents: async () => [],
      createInteractively: () => Promise.reject(new Error("There is no device calendar")),
    },
    analytics: undefined,
    rating: {
      async ask({ title, message, rateButton, laterButton, neverButton }) {
        const buttons = [neverButton, laterButton, rateButton];
        const pressedButton = await lazyBrowserDialogs.confirm({ title, message, buttons });
        return pressedButton === 3 ? "rate" : pressedButton === 1 ? "never" : "later";
      },
    },
    apps: { isInstalled: async () => false },
    permissions: {
      isLocationOn: async () => "geolocation" in navigator,
      locationStatus: async () => "not-requested",
      requestLocation: requestLocationPermission,
      // Returns true, because the browser asks for permission when the camera is opened.
      requestCamera: async () => true,
      openSettings() {},
    },
    wallet: { addPass: async (url) => void inAppBrowser.open(url) },
    share: {
      open: (content) => navigator.share?.(content) ?? Promise.reject(new Error("Nothing to share with")),
    },
  };
}
