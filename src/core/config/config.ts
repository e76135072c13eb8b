/*
 * Adds to the inherited settings what is needed to send requests: the address, the default
 * parameters and the cache rule for each request name. It also picks the Google key for the
 * current device or host, answers some questions about the logged-in user's rights, and hands out
 * the shared geolocator. Parameters are put together from small objects that are empty when a
 * value does not apply, so spreading them adds no key. The cache getters all go through one rule
 * lookup, which reads the rules from the `ajax` attribute.
 */
import { isAndroidDevice, isAppleDevice, isIE, isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { existParamInQueryString } from "../../utilities/query.ts";
import { UrlHelpers } from "../../utilities/url-helpers.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import type { Id } from "../platform-data.ts";
import { GOOGLE_API_KEYS } from "../start/build-settings.ts";
import { RuntimeEnvironmentModel } from "./config-runtime-environment.ts";
import type { Geolocator } from "./geolocator.ts";
import { createLazyGeolocator } from "./lazy-geolocator.ts";
import { createResponseCacheRules, getRequestCacheRule } from "./response-cache-rules.ts";

type RequestParameters = Record<string, unknown>;
/**
 * These names form the middle part of the keys in `GOOGLE_API_KEYS`, so both must be changed
 * together.
 */
type GoogleService = "GOOGLE_STATIC_MAP" | "MAPS_SCRIPT" | "PLACES" | "AREA_CRITERION_ADDRESS";

/**
 * Kept outside of the model, because a repeated start creates a new model but must not ask for the device's position
 * again.
 */
let geolocator: Geolocator | undefined;

function getGoogleKey(service: GoogleService): string {
  // In the phone app the device decides, otherwise the host. "PLACES" on an Apple device reads
  // "IOS_KIV_PLACES_API_KEY"; an app on neither kind of device falls through to the host's key.
  const isPhoneApp = isMobileApp(true);
  if (isPhoneApp && isAppleDevice()) return GOOGLE_API_KEYS[`IOS_KIV_${service}_API_KEY`];
  if (isPhoneApp && isAndroidDevice()) return GOOGLE_API_KEYS[`ANDROID_KIV_${service}_API_KEY`];
  return GOOGLE_API_KEYS[`${UrlHelpers.isDotNetHost() ? "NET" : "COM"}_KIV_${service}_API_KEY`];
}

/** The configuration of this run: the URL parameters, the clinic's settings, and everything that follows from them. */
export class ConfigModel extends RuntimeEnvironmentModel {
  getAjaxUrl(): string {
    const explorer = isIE();
    // Internet Explorer 8 and 9 allow cross-origin requests only with the page's own scheme, so
    // they cannot simply be given https. A local host gets http in any browser.
    const scheme = explorer === 8 || explorer === 9 ? this.getProtocol() : "https:";
    const { destination } = this.getResponseCacheRules();
    return `${this.isLocalHost() ? "http:" : scheme}//${this.get("hostname")}/${destination}`;
  }

  /** Returns the parameters of every function request, in a fixed order. */
  getAjaxDefaultParams(KIV: Kiv, withoutSession = false): RequestParameters {
    // The keys are sent in the order in which they are written here, so moving a line changes the
    // request. Spreading `false` adds nothing, which is how the conditional entries disappear.
    return {
      dbName: this.get("dbName"),
      version: this.get("version"),
      lang: this.get("lang"),
      ...(!withoutSession && { sessionid: KIV.getSessionid() ?? "" }),
      ...this.getOptionalParameter("fromApp"),
      ...this.getNocacheParameter(),
      ...(KIV.isKioskKiv() && { kiosk: this.get("kiosk") }),
      ...this.getOptionalParameter("kivAllowMultipleReservations"),
      ...this.getClientParameters(KIV),
    };
  }

  /**
   * Unlike the parameters above, these contain neither `dbName` nor a session id. `application` is
   * sent only if `fromApp` does not already name the caller.
   */
  getAjaxDefaultParamsV3(KIV: Kiv): RequestParameters {
    return {
      version: this.get("version"),
      lang: this.get("lang"),
      ...(KIV.isKioskKiv() && { kiosk: this.get("kiosk") }),
      ...this.getNocacheParameter(),
      ...this.getOptionalParameter("fromApp"),
      ...(!this.has("fromApp") && { application: isMobileApp() ? "KIV_APP" : "KIV" }),
      ...this.getClientParameters(KIV),
    };
  }

  private getOptionalParameter = (name: string): RequestParameters =>
    this.has(name) ? { [name]: this.get(name) } : {};

  /**
   * Returns `nocache: 1` if the page's URL contains this parameter, even without a value. Also reads the URL itself,
   * because the model's attributes leave out parameters without a value.
   */
  private getNocacheParameter = (): RequestParameters =>
    this.has("nocache") || existParamInQueryString(location.search.slice(1), "nocache") ? { nocache: 1 } : {};

  private getClientParameters(KIV: Kiv): RequestParameters {
    const layout = this.isMobile() ? constants.CLIENT_BROWSER_MOBILE : constants.CLIENT_BROWSER_DESKTOP;
    // The phone app is reported as such whatever the window's width; the layout matters only in a
    // browser.
    return {
      client: isMobileApp() ? constants.CLIENT_APP_MOBILE : layout,
      ...(KIV.isAuthModeEnabled() && { auth_mode: KIV.getLoggedUserDataField("auth_mode") }),
    };
  }

  /**
   * The fallback builds new rules at each call, so changes made to them would not last.
   */
  private getResponseCacheRules = () => this.get("ajax") ?? createResponseCacheRules();
  private getRuleForRequest = (name: string) => getRequestCacheRule(this.getResponseCacheRules(), name);
  /**
   * A `nocache` attribute turns the server cache off whatever the rule says.
   */
  getAjaxServerCache = (name: string) => !this.has("nocache") && this.getRuleForRequest(name).serverCache;
  getAjaxCache = (name: string) => this.getRuleForRequest(name).cache;
  /**
   * The rule's expiry depends on the server cache: for "areas" it is false while `wantsRecache` is
   * on, and undefined while it is off.
   */
  getAjaxExpires = (name: string) => this.getRuleForRequest(name).expires(this.isServerCacheEnabled());
  getAjaxWithoutFilters = (name: string, isBackOfficeUser: boolean) =>
    this.getRuleForRequest(name).withoutFilters(isBackOfficeUser);
  getAjaxPolling = (name: string) => this.getRuleForRequest(name).polling;
  isServerCacheEnabled = () => this.isSettingOn("wantsRecache");
  isServerSearchReservationsCacheEnable = () => this.isSettingOn("searchReservationsCache");

  canOperatorUploadDocuments = (KIV: Kiv) =>
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_upload_documents_while_booking"));
  canResourceSeeDocument = (KIV: Kiv) =>
    KIV.isBaseResourceLoggedIn() ||
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_manager_dossier_and_privacy"));
  /**
   * The limit applies only to an advanced resource who looks at somebody else's id; that user
   * needs the extra right.
   */
  canAdvancedResourceSeeRelatedActions = (KIV: Kiv, resourceid: Id) =>
    KIV.getLoggedUserId() === resourceid ||
    !KIV.isAdvancedResourceLoggedIn() ||
    !empty(KIV.getLoggedUserDataField("is_advanded_resource_use_related_resource_actions"));

  geolocatorFactory(): Geolocator {
    // Created at the first call and bound to that model's app. Later models get the same object,
    // together with any position or refusal it already holds.
    geolocator ??= createLazyGeolocator(this.app);
    return geolocator;
  }

  getGoogleStaticMapAPIKey = (_KIV?: Kiv) => getGoogleKey("GOOGLE_STATIC_MAP");
  getGoogleMapsScriptAPIKey = (_KIV?: Kiv) => getGoogleKey("MAPS_SCRIPT");
  getGooglePlacesAPIKey = (_KIV?: Kiv) => getGoogleKey("PLACES");
  getGooglePlacesCriteriaAPIKey = (_KIV?: Kiv) => getGoogleKey("AREA_CRITERION_ADDRESS");

  /**
   * An undefined code is shown as "danger", like any other code than this one.
   */
  getAlertTypeForException = (code: string | undefined) =>
    code === "VELQUIN_SENDING_MESSAGE_ERROR" ? "warning" : "danger";
}
