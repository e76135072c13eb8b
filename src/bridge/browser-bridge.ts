import type { Bridge, Dialogs, LocationPermission } from "./bridge.ts";
import { browserWindows } from "./browser-windows.ts";

const EXPIRED = "; path=/; expires=Thu, 01 Jan 1970 00:00:00 GMT";

/** Only the phone app asks in this way. */
const browserDialogs: Dialogs = {
  alert: async (dialog) => (await import("./browser-dialogs.ts")).browserDialogs.alert(dialog),
  confirm: async (dialog) => (await import("./browser-dialogs.ts")).browserDialogs.confirm(dialog),
};

const askForPosition = () =>
  new Promise<LocationPermission>((resolve) => {
    if (!navigator.geolocation) resolve("denied");
    else
      navigator.geolocation.getCurrentPosition(
        () => resolve("granted-in-use"),
        () => resolve("denied"),
      );
  });

/** Lets the app run in a browser, also with the phone app's logic. Secrets stay in memory until the page is left. */
export function browserBridge(): Bridge {
  const secrets = new Map<string, string>();
  const { inAppBrowser, browserView } = browserWindows();

  return {
    device: undefined,
    whenReady: async () => {},
    on(event, handler) {
      if (event !== "online" && event !== "offline") return () => {};
      window.addEventListener(event, handler);
      return () => window.removeEventListener(event, handler);
    },
    dialogs: browserDialogs,
    inAppBrowser,
    openInSystem: (address) => void inAppBrowser.open(address),
    browserView,
    // A browser trusts certificates by its own rules.
    secureHttp: { trustPinnedCertificates: async () => {} },
    webView: { disableForcedDarkMode() {} },
    cookies: {
      async clear() {
        for (const cookie of document.cookie.split("; ")) {
          // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing in older web views
          document.cookie = `${cookie.split("=")[0]}=${EXPIRED}`;
        }
      },
    },
    credentials: {
      get: async (name) => secrets.get(name),
      set: async (name, secret) => void secrets.set(name, secret),
      remove: async (name) => void secrets.delete(name),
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
        const pressed = await browserDialogs.confirm({ title, message, buttons });
        return pressed === 3 ? "rate" : pressed === 1 ? "never" : "later";
      },
    },
    apps: { isInstalled: async () => false },
    permissions: {
      isLocationOn: async () => "geolocation" in navigator,
      locationStatus: async () => "not-requested",
      requestLocation: askForPosition,
      // The browser asks by itself when the camera is opened.
      requestCamera: async () => true,
      openSettings() {},
    },
    wallet: { addPass: async (address) => void inAppBrowser.open(address) },
    share: {
      open: (content) => navigator.share?.(content) ?? Promise.reject(new Error("Nothing to share with")),
    },
  };
}
