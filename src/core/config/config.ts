import { isAndroidDevice, isAppleDevice, isIE, isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { existParamInQueryString } from "../../utilities/query.ts";
import { UrlHelpers } from "../../utilities/url-helpers.ts";
import { constants } from "../constants.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { googleKeys } from "../start/build-settings.ts";
import { cacheRulesOf, responseCacheRules } from "./config-cache.ts";
import { EnvironmentSettings } from "./config-environment.ts";
import type { Geolocator } from "./geolocator.ts";
import { lateGeolocator } from "./late-geolocator.ts";

type Parameters = Record<string, unknown>;
type GoogleService = "GOOGLE_STATIC_MAP" | "MAPS_SCRIPT" | "PLACES" | "AREA_CRITERION_ADDRESS";

/** Outlives the model, which a retried start makes anew: the device is asked for its position once a page load. */
let geolocator: Geolocator | undefined;

function googleKey(service: GoogleService): string {
  const onDevice = isMobileApp(true);
  if (onDevice && isAppleDevice()) return googleKeys[`IOS_KIV_${service}_API_KEY`];
  if (onDevice && isAndroidDevice()) return googleKeys[`ANDROID_KIV_${service}_API_KEY`];
  return googleKeys[`${UrlHelpers.isDotNetHost() ? "NET" : "COM"}_KIV_${service}_API_KEY`];
}

/** How this start is set up: the page query, the clinic's settings, and the rules that follow from them. */
export class ConfigModel extends EnvironmentSettings {
  getAjaxUrl(): string {
    const explorer = isIE();
    const scheme = explorer === 8 || explorer === 9 ? this.getProtocol() : "https:";
    const { destination } = this.cacheRules();
    return `${this.isLocalHost() ? "http:" : scheme}//${this.get("hostname")}/${destination}`;
  }

  /** The parameters of every function request, in the order in which they are written. */
  getAjaxDefaultParams(KIV: Kiv, withoutSession = false): Parameters {
    return {
      dbName: this.get("dbName"),
      version: this.get("version"),
      lang: this.get("lang"),
      ...(!withoutSession && { sessionid: KIV.getSessionid() ?? "" }),
      ...this.valueWhenPresent("fromApp"),
      ...this.nocache(),
      ...(KIV.isKioskKiv() && { kiosk: this.get("kiosk") }),
      ...this.valueWhenPresent("kivAllowMultipleReservations"),
      ...this.callerParameters(KIV),
    };
  }

  getAjaxDefaultParamsV3(KIV: Kiv): Parameters {
    return {
      version: this.get("version"),
      lang: this.get("lang"),
      ...(KIV.isKioskKiv() && { kiosk: this.get("kiosk") }),
      ...this.nocache(),
      ...this.valueWhenPresent("fromApp"),
      ...(!this.has("fromApp") && { application: isMobileApp() ? "KIV_APP" : "KIV" }),
      ...this.callerParameters(KIV),
    };
  }

  private valueWhenPresent = (name: string): Parameters => (this.has(name) ? { [name]: this.get(name) } : {});

  /** The parameter may stand in the address without a value, and then it is no attribute. */
  private nocache = (): Parameters =>
    this.has("nocache") || existParamInQueryString(location.search.slice(1), "nocache") ? { nocache: 1 } : {};

  private callerParameters(KIV: Kiv): Parameters {
    const layout = this.isMobile() ? constants.CLIENT_BROWSER_MOBILE : constants.CLIENT_BROWSER_DESKTOP;
    return {
      client: isMobileApp() ? constants.CLIENT_APP_MOBILE : layout,
      ...(KIV.isAuthModeEnabled() && { auth_mode: KIV.getLoggedUserDataField("auth_mode") }),
    };
  }

  private cacheRules = () => this.get("ajax") ?? responseCacheRules();
  private cacheRule = (name: string) => cacheRulesOf(this.cacheRules(), name);
  getAjaxServerCache = (name: string) => !this.has("nocache") && this.cacheRule(name).serverCache;
  getAjaxCache = (name: string) => this.cacheRule(name).cache;
  getAjaxExpires = (name: string) => this.cacheRule(name).expires(this.isServerCacheEnabled());
  getAjaxWithoutFilters = (name: string, isBackOfficeUser: boolean) =>
    this.cacheRule(name).withoutFilters(isBackOfficeUser);
  getAjaxPolling = (name: string) => this.cacheRule(name).polling;
  isServerCacheEnabled = () => this.isSettingOn("wantsRecache");
  isServerSearchReservationsCacheEnable = () => this.isSettingOn("searchReservationsCache");

  canOperatorUploadDocuments = (KIV: Kiv) =>
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_upload_documents_while_booking"));
  canResourceSeeDocument = (KIV: Kiv) =>
    KIV.isBaseResourceLoggedIn() ||
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_manager_dossier_and_privacy"));
  canAdvancedResourceSeeRelatedActions = (KIV: Kiv, resourceid: Id) =>
    KIV.getLoggedUserId() === resourceid ||
    !KIV.isAdvancedResourceLoggedIn() ||
    !empty(KIV.getLoggedUserDataField("is_advanded_resource_use_related_resource_actions"));

  geolocatorFactory(): Geolocator {
    geolocator ??= lateGeolocator(this.app);
    return geolocator;
  }

  getGoogleStaticMapAPIKey = (_KIV?: Kiv) => googleKey("GOOGLE_STATIC_MAP");
  getGoogleMapsScriptAPIKey = (_KIV?: Kiv) => googleKey("MAPS_SCRIPT");
  getGooglePlacesAPIKey = (_KIV?: Kiv) => googleKey("PLACES");
  getGooglePlacesCriteriaAPIKey = (_KIV?: Kiv) => googleKey("AREA_CRITERION_ADDRESS");

  getAlertTypeForException = (code: string | undefined) =>
    code === "VELQUIN_SENDING_MESSAGE_ERROR" ? "warning" : "danger";
}
