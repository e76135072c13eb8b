import type { PortalInstance } from "../navigation/page-loader.ts";
import type { ResponseEnvelope } from "../platform-data.ts";

/** The settings in the customer file of a phone build. */
export interface CustomerConfig {
  android?: { pushNotification?: { senderID?: string } };
  iphone?: Record<string, unknown>;
  showSelectInstance?: boolean;
  googleAnalytics?: string | false;
  version?: string;
  schemaUrl?: string;
  instanceConfig?: Record<string, unknown>;
  appRating_iOS?: string;
  appRating_Android?: string;
  appVersion?: string;
  loginUrl?: string;
  registrationUrl?: string;
  forgotPasswordUrl?: string;
  forcePageAfterLogin?: string;
  firstAccessAppRedirect?: string;
}

/** Set by the page around the app or by the phone app before the scripts run. The app keeps `page` up to date. */
export interface KivGlobals {
  dbName?: string;
  hostname?: string;
  page?: string;
  fromMobileApp?: boolean;
  isFakeMobileApp?: boolean;
  bootstrapData?: ResponseEnvelope<Record<string, unknown>>;
  e2e?: boolean;
  dbNameTestE2E?: string;
  hostnameTestE2E?: string;
  customerConfig?: CustomerConfig;
  lang?: string;
  spec_lang?: Record<string, string>;
  /** Replaces the built-in list of centres. */
  portalInstances?: readonly PortalInstance[];
}

declare global {
  interface Window {
    KIV_globals?: KivGlobals;
    /** True if the next page must slide in from the left. */
    KIV_regionDirectionReverse?: boolean;
    /**
     * A handler for the browser's `beforeunload` event. The app never sets this handler, but scripts around the app
     * may.
     */
    beforeLeavingHandler?: (event: BeforeUnloadEvent) => void;
    /** Defined by the phone app. Stores a copy of the app's build on the device. */
    bundleUtilities2?: (globals: KivGlobals) => { downloadAndCacheMainBuild(): void };
    handleOpenURL?: (url: string) => void;
  }
}

export function getPageGlobals(): KivGlobals {
  window.KIV_globals ??= {};
  return window.KIV_globals;
}
