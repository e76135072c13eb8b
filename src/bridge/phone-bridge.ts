import type { Bridge, BridgeEvent } from "./bridge.ts";

type Plugins = Partial<Omit<Bridge, "on" | "whenReady" | "openInSystem">>;

declare global {
  interface Window {
    /**
     * The plugins of the phone app, with the names and operations of `Bridge`. When they can be called, the phone app
     * sets `isReady` and fires "deviceready" on the document.
     */
    KIV_shell?: Plugins & { isReady?: boolean };
  }
}

const DOCUMENT_EVENT_NAMES: Record<BridgeEvent, string> = {
  resume: "resume",
  pause: "pause",
  back: "backbutton",
  online: "online",
  offline: "offline",
};

/**
 * Replacements for missing plugins whose browser version would do the wrong thing on a phone. All other missing plugins
 * are replaced by their browser version.
 */
const MISSING_PLUGIN_FALLBACKS: Plugins = {
  browserView: {
    isAvailable: async () => false,
    open: () => Promise.reject(new Error("The shell has no browser view")),
    hide() {},
  },
  // Rejects, because the app must not start without pinned certificates. Otherwise health data would be unprotected.
  secureHttp: { trustPinnedCertificates: () => Promise.reject(new Error("The shell cannot pin certificates")) },
  wallet: { addPass: () => Promise.reject(new Error("The shell has no wallet")) },
  rating: undefined,
};

/**
 * Plugin operations that reject after a timeout. They do not wait for the user, and a plugin that does not respond
 * would block the app forever.
 */
const OPERATIONS_WITH_TIMEOUT: { [Group in keyof Plugins]?: (keyof NonNullable<Plugins[Group]>)[] } = {
  apps: ["isInstalled"],
  biometrics: ["availableKind"],
  browserView: ["isAvailable"],
  credentials: ["get"],
  permissions: ["isLocationOn", "locationStatus"],
  security: ["isRooted"],
};
const PLUGIN_TIMEOUT_MS = 5000;

/** Returns the plugin. Its operations in `OPERATIONS_WITH_TIMEOUT` reject if they take too long. */
function addTimeouts(group: string, plugin: unknown): unknown {
  const operationNames: string[] | undefined = (OPERATIONS_WITH_TIMEOUT as Record<string, string[]>)[group];
  if (!operationNames || !plugin) return plugin;
  return new Proxy(plugin, {
    get(target, name) {
      const operation: unknown = Reflect.get(target, name);
      if (typeof operation !== "function") return operation;
      if (!operationNames.includes(String(name))) return operation.bind(target);
      return async (...parameters: unknown[]) => {
        const timeout = new Promise((_, reject) =>
          setTimeout(reject, PLUGIN_TIMEOUT_MS, new Error(`${group} is silent`)),
        );
        return Promise.race([operation.apply(target, parameters), timeout]);
      };
    },
  });
}

/**
 * Creates the bridge for the phone app. Looks up the plugins on each call, because they may be loaded after the app.
 */
export function createPhoneBridge(browser: Bridge): Bridge {
  const ready = new Promise<void>((resolve) => {
    if (window.KIV_shell?.isReady) resolve();
    else document.addEventListener("deviceready", () => resolve(), { once: true });
  });
  const ownOperations: Pick<Bridge, "whenReady" | "on" | "openInSystem"> = {
    whenReady: () => ready,
    on(event, handler) {
      document.addEventListener(DOCUMENT_EVENT_NAMES[event], handler);
      return () => document.removeEventListener(DOCUMENT_EVENT_NAMES[event], handler);
    },
    openInSystem: (url) => void bridge.inAppBrowser.open(url, "_system"),
  };
  const fallbacks = { ...browser, ...MISSING_PLUGIN_FALLBACKS, ...ownOperations };
  const bridge: Bridge = new Proxy(fallbacks, {
    get: (target, name) =>
      name in ownOperations
        ? Reflect.get(ownOperations, name)
        : (addTimeouts(String(name), Reflect.get(window.KIV_shell ?? {}, name)) ?? Reflect.get(target, name)),
  }) as Bridge;
  return bridge;
}
