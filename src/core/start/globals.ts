import type { ResponseEnvelope } from "../envelope.ts";
import type { PortalInstance } from "../navigation/page-loader.ts";

/** What a phone build's customer file says of its clinic. */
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

/** Set by the hosting page or the phone shell before the app's scripts run; the app keeps `page` up to date. */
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
  /** Centres that the hosting page knows, in place of the built-in ones. */
  portalInstances?: readonly PortalInstance[];
}

declare global {
  interface Window {
    KIV_globals?: KivGlobals;
    /** Set while the next page has to slide in from the left. */
    KIV_regionDirectionReverse?: boolean;
    /** Offered by a hosting page that wants to be asked before the page is left. */
    beforeLeavingHandler?: (event: BeforeUnloadEvent) => void;
    /** Offered by the phone shell: keeps a copy of the main build on the device. */
    bundleUtilities2?: (globals: KivGlobals) => { downloadAndCacheMainBuild(): void };
    handleOpenURL?: (url: string) => void;
  }
}

export function pageGlobals(): KivGlobals {
  window.KIV_globals ??= {};
  return window.KIV_globals;
}
