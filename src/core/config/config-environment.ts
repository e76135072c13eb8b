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
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { secondaryConstants } from "../secondary-constants.ts";
import { contentDeliveryBase, developmentHosts } from "../start/build-settings.ts";
import { SearchSettings } from "./config-search.ts";

/** Where the app runs: device, page address, and the site or launcher around it. */
export class EnvironmentSettings extends SearchSettings {
  /** The layout last announced. */
  from_mobile = this.isMobile();
  /** The layout last announced stays, whatever the window's width: the page is in use. */
  keepsLayout = false;
  from_mobile_app = isMobileApp();
  cookieEnabled: boolean | undefined;

  isMobile(): boolean {
    if (this.keepsLayout) return this.from_mobile;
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
      // As the platform's own cookies: in a frame on another site, Firefox refuses those only.
      // biome-ignore lint/suspicious/noDocumentCookie: the plain way is what has to be tried
      document.cookie = "testcookie; SameSite=Lax";
      this.cookieEnabled = document.cookie.includes("testcookie");
    }
    return this.cookieEnabled;
  }

  isLocalHost = () =>
    ["localhost", "127.0.0.1", ...developmentHosts].some((host) => String(this.get("hostname")).includes(host));

  getProtocol = () => location.protocol;
  isHttpURL = (text: string) => text.includes("http");

  isSecureConnection(): boolean {
    // The parent's address is a parameter of our own: it must not lead a secure page on to an open connection.
    return (
      location.protocol === "https:" || (this.isInIFrame() && String(this.get("parent_location")).includes("https:"))
    );
  }
  getRightProtocol = () => (this.isSecureConnection() ? constants.SECURE_PROTOCOL : constants.UNSECURE_PROTOCOL);

  getStaticPath(): string {
    if (isMobileApp()) return "";
    const onOwnHosts = UrlHelpers.isMakerWebAppHost() || UrlHelpers.isMakerBackOfficeHost();
    return `${onOwnHosts ? contentDeliveryBase : location.origin}/kiv/`;
  }

  getKivImageBaseUrl = () => UrlHelpers.getImageBaseUrl(isMobileApp());

  isInIFrame = () => this.has("parent_location");
  isNewLauncher = () => this.has("new_launcher");
  getKIVLauncherOrigin = (KIV: Kiv) => KIV.querystring.kivLauncher;
  isOldLauncher = (KIV: Kiv) => !empty(this.getKIVLauncherOrigin(KIV));
  isKIVLauncherFromWorkingList = (KIV: Kiv) =>
    this.getKIVLauncherOrigin(KIV) === secondaryConstants.LAUNCHER_WORKING_LIST;
  isKIVLauncherFromVideoConsultation = (KIV: Kiv) =>
    this.getKIVLauncherOrigin(KIV) === secondaryConstants.LAUNCHER_VIDEO_CONSULTATION;

  getInclusionType(KIV: Kiv) {
    if (!this.isInIFrame() || this.isNewLauncher()) return constants.KIV_LOCATION_STANDALONE;
    return this.isOldLauncher(KIV) ? constants.KIV_LOCATION_LAUNCHER : constants.KIV_LOCATION_EMBEDDED;
  }

  /** Opened from the back office; "0" counts too, since the parameter's presence says it. */
  isInternalKiv = () => Boolean(this.get("fromApp"));
  isLanzaderaKiv = () => Boolean(this.get("fromLanzadera"));
  isOtuFirst = (KIV: Kiv) => !empty(KIV.querystring.otufirst);
  isOtuPost = (KIV: Kiv) => !empty(KIV.querystring.otupost);
  canChangePatient = (KIV: Kiv) => empty(KIV.querystring.userid);
}
