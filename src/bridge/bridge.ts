import { createBrowserBridge } from "./browser-bridge.ts";
import { createPhoneBridge } from "./phone-bridge.ts";

/**
 * The app's interface to the device. On a phone, the plugins of the phone app implement it. In a browser,
 * `createBrowserBridge` replaces them.
 */
export interface Bridge {
  /**
   * Data about the phone; undefined in a browser. Must always be the same object, because the app adds `token` to it
   * after the registration for push notifications.
   */
  readonly device: DeviceData | undefined;
  /** Resolves when the plugins can be called. */
  whenReady(): Promise<void>;
  /** Returns a function that removes the handler. */
  on(event: BridgeEvent, handler: (event: Event) => void): () => void;

  readonly dialogs: Dialogs;
  readonly inAppBrowser: InAppBrowser;
  /** Opens a URL outside the app: a web page, a store page or another app. */
  openInSystem(url: string): void;
  readonly browserView: SystemBrowserView;

  readonly secureHttp: {
    /**
     * From now on, refuses connections to servers without the clinic's certificate. This must include all requests of
     * the web view, because the app sends patient data with `fetch`. Rejects if the phone app cannot do this.
     */
    trustPinnedCertificates(): Promise<void>;
  };
  readonly webView: { disableForcedDarkMode(): void };
  readonly cookies: { clear(): Promise<void> };
  readonly credentials: CredentialStore;
  readonly biometrics: Biometrics;
  readonly security: { isRooted(): Promise<boolean> };

  readonly push: { register(options: PushOptions, listeners: PushListeners): void };
  readonly calendar: DeviceCalendarApi;
  /**
   * `analytics` and `rating` are undefined if the phone app has no plugin for them. `analytics` is also undefined in a
   * browser.
   */
  readonly analytics: Analytics | undefined;
  readonly rating: { ask(prompt: RatingPromptOptions): Promise<RatingChoice> } | undefined;
  readonly apps: { isInstalled(schemeOrPackage: string): Promise<boolean> };
  readonly permissions: Permissions;
  readonly wallet: { addPass(url: string): Promise<void> };
  readonly share: { open(content: { url: string }): Promise<void> };
}

export type BridgeEvent = "resume" | "pause" | "back" | "online" | "offline";

export interface DeviceData {
  model?: string;
  platform?: string;
  uuid?: string;
  version?: string;
  token?: string;
}

export interface Dialogs {
  /** Resolves when the user has closed the dialog. */
  alert(dialog: { message: string; title?: string; button: string }): Promise<void>;
  /** Returns the number of the pressed button, from 1, or 0 if the dialog was closed without one. */
  confirm(dialog: { message: string; title?: string; buttons: string[] }): Promise<number>;
}

export interface InAppBrowser {
  /**
   * Opens a browser window above the app. Has the same parameters as `window.open`. The target "_system" opens the URL
   * outside the app.
   */
  open(url: string, target?: string, options?: string): InAppWindow;
}

export interface InAppWindow {
  /**
   * "loadstart" has the URL of each page that begins to load, also if its scheme is unknown to the phone, because a
   * sign-in on another site ends with a link into the app. "exit" means that the window was closed.
   */
  addEventListener(event: "loadstart" | "exit", listener: (event: { url?: string }) => void): void;
  close(): void;
}

/** The system's browser inside the app. It has the user's existing sign-ins, and the app cannot read its content. */
export interface SystemBrowserView {
  isAvailable(): Promise<boolean>;
  /** Resolves when the page is shown, not when the user closes it. Rejects if the URL cannot be shown. */
  open(url: string, options?: { barColor?: string; onClosed?: () => void }): Promise<void>;
  hide(): void;
}

/**
 * Saves passwords. The phone encrypts them, and a browser only keeps them in memory. They are never written to web
 * storage.
 */
export interface CredentialStore {
  get(name: string): Promise<string | undefined>;
  set(name: string, secret: string): Promise<void>;
  remove(name: string): Promise<void>;
}

export interface Biometrics {
  /** Returns the available kind, such as "face" or "finger", or undefined if there is none. */
  availableKind(): Promise<string | undefined>;
  /** Returns true if the user was recognised, false after a failure or a cancellation. */
  verify(prompt: { description: string }): Promise<boolean>;
}

/** The options of each platform's push service, such as `{ ios: { badge: "true" } }`. */
export type PushOptions = Record<"android" | "ios", Record<string, string>>;

export interface PushListeners {
  registration(registrationData: { registrationId: string }): void;
  notification(notification: PushNotification): void;
}

export interface PushNotification {
  message?: string;
  additionalData?: {
    /** 1, "1" or true if the app was on the screen when the notification arrived. */
    foreground?: boolean | number | string;
    custom_kiv_reason?: unknown;
    custom_kiv_forcePage?: string;
    custom_kiv_forceRoute?: string;
    custom?: { kiv?: { forcePage?: string; forceRoute?: string } };
  };
}

export interface DeviceCalendarInfo {
  id: string | number;
  name: string;
}

export interface CalendarEvent {
  title?: string;
  location?: string;
  notes?: string;
  startDate: Date | string;
  endDate: Date | string;
  /** True for birthdays and holidays. Android's start and end of such an event are those of the day in UTC. */
  allDay?: boolean;
}

export interface DeviceCalendarApi {
  list(): Promise<DeviceCalendarInfo[]>;
  findEvents(calendar: DeviceCalendarInfo, from: Date | undefined, to: Date | undefined): Promise<CalendarEvent[]>;
  /** Opens the phone's calendar editor, in which the user confirms the event. */
  createInteractively(event: CalendarEvent): Promise<void>;
}

export interface Analytics {
  start(tracker: string, dispatchSeconds: number): void;
  setAppVersion(version: string): void;
  trackView(name: string): void;
  trackEvent(category: string, action: string): void;
}

export interface RatingPromptOptions {
  title: string;
  message: string;
  rateButton: string;
  laterButton: string;
  neverButton: string;
  /** The app's page in each store: an id for iOS, and a URL for Android. */
  stores: { ios: string; android: string };
}

export type RatingChoice = "rate" | "later" | "never";

export type LocationPermission = "granted" | "granted-in-use" | "not-requested" | "denied";

export interface Permissions {
  isLocationOn(): Promise<boolean>;
  locationStatus(): Promise<LocationPermission>;
  requestLocation(): Promise<LocationPermission>;
  /** Returns whether the app may use the camera. */
  requestCamera(): Promise<boolean>;
  /** Opens the app's page in the system settings. */
  openSettings(): void;
}

export function createBridge(): Bridge {
  const browser = createBrowserBridge();
  const globals = window.KIV_globals;
  return globals?.fromMobileApp && !globals.isFakeMobileApp ? createPhoneBridge(browser) : browser;
}
