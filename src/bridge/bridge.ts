import { browserBridge } from "./browser-bridge.ts";
import { phoneBridge } from "./phone-bridge.ts";

/**
 * What the app asks of the device that it runs on. The phone shell answers through its plugins, a browser through the
 * stand-in that also serves to try the phone app's logic.
 */
export interface Bridge {
  /** The device's data; absent in a browser. The app adds `token` once push registration answers. */
  readonly device: DeviceData | undefined;
  /** Settles once the device's plugins can be called. */
  whenReady(): Promise<void>;
  /** Answers the operation that stops listening. */
  on(event: BridgeEvent, handler: (event: Event) => void): () => void;

  readonly dialogs: Dialogs;
  readonly inAppBrowser: InAppBrowser;
  /** Hands an address to the system: a web page, a store page, another app's scheme. */
  openInSystem(address: string): void;
  readonly browserView: BrowserView;

  readonly secureHttp: {
    /** Refuses from then on every connection whose certificate is not the clinic's; rejects when that cannot be had. */
    trustPinnedCertificates(): Promise<void>;
  };
  readonly webView: { disableForcedDarkMode(): void };
  readonly cookies: { clear(): Promise<void> };
  readonly credentials: Credentials;
  readonly biometrics: Biometrics;
  readonly security: { isRooted(): Promise<boolean> };

  readonly push: { register(options: PushOptions, listeners: PushListeners): void };
  readonly calendar: DeviceCalendars;
  /** Absent where nothing is measured; likewise the rating prompt. */
  readonly analytics: Analytics | undefined;
  readonly rating: { ask(prompt: RatingPrompt): Promise<RatingAnswer> } | undefined;
  readonly apps: { isInstalled(schemeOrPackage: string): Promise<boolean> };
  readonly permissions: Permissions;
  readonly wallet: { addPass(address: string): Promise<void> };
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
  /** Settles when the person has closed the dialog. */
  alert(dialog: { message: string; title?: string; button: string }): Promise<void>;
  /** The pressed button, counted from 1; 0 when the dialog was dismissed without one. */
  confirm(dialog: { message: string; title?: string; buttons: string[] }): Promise<number>;
}

export interface InAppBrowser {
  /** Takes the arguments of the window's own `open`; the target "_system" leaves the app. */
  open(address: string, target?: string, options?: string): InAppWindow;
}

export interface InAppWindow {
  /** "loadstart" tells the address of each page that begins to load, "exit" that the window is closed. */
  addEventListener(event: "loadstart" | "exit", listener: (event: { url?: string }) => void): void;
  close(): void;
}

/** The system's browser drawn over the app, which shares the person's sign-ons and keeps its content from the app. */
export interface BrowserView {
  isAvailable(): Promise<boolean>;
  /** Rejects when the address cannot be shown. */
  open(address: string, options?: { barColor?: string; onClosed?: () => void }): Promise<void>;
  hide(): void;
}

/** Encrypted by the device, or kept in memory only: what is put here never reaches web storage. */
export interface Credentials {
  get(name: string): Promise<string | undefined>;
  set(name: string, secret: string): Promise<void>;
  remove(name: string): Promise<void>;
}

export interface Biometrics {
  /** The kind that the device offers, such as "face" or "finger"; undefined without one. */
  availableKind(): Promise<string | undefined>;
  /** True when the person was recognised, false on failure or cancel. */
  verify(prompt: { description: string }): Promise<boolean>;
}

/** By platform, as the push service of each names them. */
export type PushOptions = Record<"android" | "ios", Record<string, string>>;

export interface PushListeners {
  registration(answer: { registrationId: string }): void;
  notification(notification: PushNotification): void;
}

export interface PushNotification {
  message?: string;
  additionalData?: {
    /** True or 1 when it arrived while the app was in front. */
    foreground?: boolean | number | string;
    custom_kiv_reason?: unknown;
    custom_kiv_forcePage?: string;
    custom_kiv_forceRoute?: string;
    custom?: { kiv?: { forcePage?: string; forceRoute?: string } };
  };
}

export interface DeviceCalendar {
  id: string | number;
  name: string;
}

export interface CalendarEvent {
  title?: string;
  location?: string;
  notes?: string;
  startDate: Date | string;
  endDate: Date | string;
}

export interface DeviceCalendars {
  list(): Promise<DeviceCalendar[]>;
  findEvents(calendar: DeviceCalendar, from: Date | undefined, to: Date | undefined): Promise<CalendarEvent[]>;
  /** Opens the system's editor, where the person confirms the event. */
  createInteractively(event: CalendarEvent): Promise<void>;
}

export interface Analytics {
  start(tracker: string, dispatchSeconds: number): void;
  setAppVersion(version: string): void;
  trackView(name: string): void;
  trackEvent(category: string, action: string): void;
}

export interface RatingPrompt {
  title: string;
  message: string;
  rateButton: string;
  laterButton: string;
  neverButton: string;
  /** The store's page of the app, by platform. */
  stores: { ios: string; android: string };
}

export type RatingAnswer = "rate" | "later" | "never";

export type LocationPermission = "granted" | "granted-in-use" | "not-requested" | "denied";

export interface Permissions {
  isLocationOn(): Promise<boolean>;
  locationStatus(): Promise<LocationPermission>;
  requestLocation(): Promise<LocationPermission>;
  /** True when the camera may be used. */
  requestCamera(): Promise<boolean>;
  /** Opens the system settings at the app's own page. */
  openSettings(): void;
}

export function createBridge(): Bridge {
  const browser = browserBridge();
  const globals = window.KIV_globals;
  return globals?.fromMobileApp && !globals.isFakeMobileApp ? phoneBridge(browser) : browser;
}
