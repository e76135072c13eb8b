import {
  isAndroidDevice,
  isAppleDevice,
  isChrome,
  isFirefox,
  isIE,
  isIpad,
  isMobileApp,
  isMobileNavigator,
} from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { UrlHelpers } from "../../utilities/url-helpers.ts";
import { appConstants } from "../app-constants.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { CONTENT_DELIVERY_URL, DEVELOPMENT_HOSTS } from "../start/build-settings.ts";
import { SearchSettingsModel } from "./config-search.ts";

/** The environment in which the app runs: the device, the URL, and the site or launcher around it. */
export class RuntimeEnvironmentModel extends SearchSettingsModel {
  /** Whether the app currently uses the layout for phones. */
  from_mobile = this.isMobile();
  /** Keeps the layout although the window has changed its width, because the page is in use. */
  isLayoutLocked = false;
  from_mobile_app = isMobileApp();
  cookieEnabled: boolean | undefined;

  isMobile(): boolean {
    if (this.isLayoutLocked) return this.from_mobile;
    return isMobileApp() || window.innerWidth < constants.WEB_MEDIA_MIN_WIDTH;
  }
  isDesktop = () => !this.isMobile() && !isMobileNavigator();

  isMobileApp = isMobileApp;
  isAndroidDevice = isAndroidDevice;
  isAppleDevice = isAppleDevice;
  isIpad = isIpad;
  isIE = isIE;
  isChrome = isChrome;
  isFirefox = isFirefox;

  areCookiesEnabled(): boolean {
    if (this.cookieEnabled === undefined) {
      // Tests a cookie like those of the platform, because Firefox blocks only these in a frame on another site.
      // biome-ignore lint/suspicious/noDocumentCookie: tests whether `document.cookie` itself works
      document.cookie = "testcookie; SameSite=Lax";
      this.cookieEnabled = document.cookie.includes("testcookie");
    }
    return this.cookieEnabled;
  }

  isLocalHost = () =>
    ["localhost", "127.0.0.1", ...DEVELOPMENT_HOSTS].some((host) => String(this.get("hostname")).includes(host));

  getProtocol = () => location.protocol;
  isHttpURL = (text: string) => text.includes("http");

  isSecureConnection(): boolean {
    // An insecure `parent_location` is ignored on a secure page, because anybody can change this parameter.
    return (
      location.protocol === "https:" || (this.isInIFrame() && String(this.get("parent_location")).includes("https:"))
    );
  }
  getRightProtocol = () => (this.isSecureConnection() ? constants.SECURE_PROTOCOL : constants.UNSECURE_PROTOCOL);

  getStaticPath(): string {
    if (isMobileApp()) return "";
    const isOwnHost = UrlHelpers.isMakerWebAppHost() || UrlHelpers.isMakerBackOfficeHost();
    return `${isOwnHost ? CONTENT_DELIVERY_URL : location.origin}/kiv/`;
  }

  getKivImageBaseUrl = () => UrlHelpers.getImageBaseUrl(isMobileApp());

  isInIFrame = () => this.has("parent_location");
  isNewLauncher = () => this.has("new_launcher");
  getKIVLauncherOrigin = (KIV: Kiv) => KIV.querystring.kivLauncher;
  isOldLauncher = (KIV: Kiv) => !empty(this.getKIVLauncherOrigin(KIV));
  isKIVLauncherFromWorkingList = (KIV: Kiv) => this.getKIVLauncherOrigin(KIV) === appConstants.LAUNCHER_WORKING_LIST;
  isKIVLauncherFromVideoConsultation = (KIV: Kiv) =>
    this.getKIVLauncherOrigin(KIV) === appConstants.LAUNCHER_VIDEO_CONSULTATION;

  getInclusionType(KIV: Kiv) {
    if (!this.isInIFrame() || this.isNewLauncher()) return constants.KIV_LOCATION_STANDALONE;
    return this.isOldLauncher(KIV) ? constants.KIV_LOCATION_LAUNCHER : constants.KIV_LOCATION_EMBEDDED;
  }

  /** Whether the back office has opened the app. Also true for "fromApp=0" in the URL. */
  isInternalKiv = () => Boolean(this.get("fromApp"));
  isLanzaderaKiv = () => Boolean(this.get("fromLanzadera"));
  isOtuFirst = (KIV: Kiv) => !empty(KIV.querystring.otufirst);
  isOtuPost = (KIV: Kiv) => !empty(KIV.querystring.otupost);
  canChangePatient = (KIV: Kiv) => empty(KIV.querystring.userid);
}
