import type { Bridge, BridgeEvent } from "./bridge.ts";

type Plugins = Partial<Omit<Bridge, "on" | "whenReady" | "openInSystem">>;

declare global {
  interface Window {
    /**
     * The phone shell's plugin objects, one a group of `Bridge` and with its operations. The shell sets `isReady`
     * and then raises "deviceready" on the document once they can be called.
     */
    KIV_shell?: Plugins & { isReady?: boolean };
  }
}

const eventNames: Record<BridgeEvent, string> = {
  resume: "resume",
  pause: "pause",
  back: "backbutton",
  online: "online",
  offline: "offline",
};

/** What holds for a plugin that the shell lacks, where a browser's way would be wrong on a phone. */
const withoutPlugin: Plugins = {
  browserView: {
    isAvailable: async () => false,
    open: () => Promise.reject(new Error("The shell has no browser view")),
    hide() {},
  },
  // Without pinning the app must not start: health data would travel over an unchecked connection.
  secureHttp: { trustPinnedCertificates: () => Promise.reject(new Error("The shell cannot pin certificates")) },
  wallet: { addPass: () => Promise.reject(new Error("The shell has no wallet")) },
  rating: undefined,
};

/** What a device answers at once, since nobody is asked for it. Without an answer the app would wait for ever. */
const answeredAtOnce: { [Group in keyof Plugins]?: (keyof NonNullable<Plugins[Group]>)[] } = {
  apps: ["isInstalled"],
  biometrics: ["availableKind"],
  browserView: ["isAvailable"],
  credentials: ["get"],
  permissions: ["isLocationOn", "locationStatus"],
  security: ["isRooted"],
};
const PATIENCE = 5000;

/** The plugin itself, except that a silent one counts as broken. */
function answering(group: string, plugin: unknown): unknown {
  const prompt: string[] | undefined = (answeredAtOnce as Record<string, string[]>)[group];
  if (!prompt || !plugin) return plugin;
  return new Proxy(plugin, {
    get(target, name) {
      const operation: unknown = Reflect.get(target, name);
      if (typeof operation !== "function") return operation;
      if (!prompt.includes(String(name))) return operation.bind(target);
      return async (...given: unknown[]) => {
        const silence = new Promise((_, reject) => setTimeout(reject, PATIENCE, new Error(`${group} is silent`)));
        return Promise.race([operation.apply(target, given), silence]);
      };
    },
  });
}

/** Hands every call to the shell's plugins, looked up at the call since the shell adds them while the app loads. */
export function phoneBridge(browser: Bridge): Bridge {
  const ready = new Promise<void>((resolve) => {
    if (window.KIV_shell?.isReady) resolve();
    else document.addEventListener("deviceready", () => resolve(), { once: true });
  });
  const own: Pick<Bridge, "whenReady" | "on" | "openInSystem"> = {
    whenReady: () => ready,
    on(event, handler) {
      document.addEventListener(eventNames[event], handler);
      return () => document.removeEventListener(eventNames[event], handler);
    },
    openInSystem: (address) => void bridge.inAppBrowser.open(address, "_system"),
  };
  const fixed = { ...browser, ...withoutPlugin, ...own };
  const bridge: Bridge = new Proxy(fixed, {
    get: (target, name) =>
      name in own
        ? Reflect.get(own, name)
        : (answering(String(name), Reflect.get(window.KIV_shell ?? {}, name)) ?? Reflect.get(target, name)),
  }) as Bridge;
  return bridge;
}
