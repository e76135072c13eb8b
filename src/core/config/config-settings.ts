/*
 * Holds the settings record on which the configuration model is built, and answers questions about
 * single settings. Page query parameters are filtered first, then laid over the defaults, and the
 * customer file's version is set last. Clinic settings are read through `getInstanceConfig`, which
 * prefers the customer file in the page globals to the platform's answer, and on/off settings go
 * through `isSettingOn` on top of it. The page globals are read again at each call, so a later
 * change to the customer file takes effect without a new model.
 */
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { constants } from "../constants.ts";
import { type Flag, isOn } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { BaseModel } from "../requests/base-records.ts";
import { pageGlobals } from "../start/globals.ts";
import { type ResponseCacheRules, responseCacheRules } from "./config-cache.ts";
import type { InstanceSettings, SwitchName } from "./instance-settings.ts";

/**
 * The index signature lets any other name be read, but as unknown, so callers have to convert such
 * values themselves.
 */
export interface ConfigFields {
  /** Request version, "major.minor". */
  version: string;
  dbName: string;
  hostname: string;
  restapi: { subpath: string };
  ajax: ResponseCacheRules;
  lang: string;
  langs: Record<string, string>;
  langSpecificVersion: string;
  instance: {
    configs?: Partial<InstanceSettings> & Record<string, unknown>;
    schedule_info?: string;
    members?: Record<string, unknown>;
    show_default_area?: Flag;
    search_by_prescription_code_enabled?: Flag;
    spec_lang?: Record<string, string>;
    regions?: unknown[];
    useWorldCities?: Flag;
  };
  dossier: { integrated?: Flag };
  accesspoint: Record<string, Record<string, string> | undefined>;
  css: { href: string; media?: string }[] | Record<string, { href: string; media?: string }>;
  members: Record<string, { title?: string; province?: string }>;
  /** The page query's other parameters, and whatever else the start answer brings. */
  [name: string]: unknown;
}

/** What decides where requests go and what is drawn as markup. The page's address must never be able to set it. */
const NOT_FROM_THE_ADDRESS = new Set([
  "hostname",
  "ajax",
  "restapi",
  "instance",
  "accesspoint",
  "css",
  "dossier",
  "langs",
  "langSpecificVersion",
]);

/**
 * Names are dropped before they reach the model, so the defaults for them stay in place. A query
 * with `lang` and `restapi` keeps `lang`, while `restapi` remains { subpath: "api/v3" }.
 */
const fromAddress = (querystring: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(querystring).filter(([name]) => !NOT_FROM_THE_ADDRESS.has(name)));

/** The clinic's settings over the page's own: what the customer file says wins over the platform. */
export class SettingsRecord extends BaseModel<ConfigFields> {
  override readonly fetch_fn = "start_new_kiv";
  readonly constants = constants;

  constructor(KIV: Kiv, querystring: Record<string, unknown> = {}) {
    super(fromAddress(querystring), { KIV });
    // This has to follow super(), which has already stored the query's version. With "2.0" in the
    // query and "3.4" in the customer file, the result is "3.4"; without a customer version, "2.0"
    // stays.
    const version = pageGlobals().customerConfig?.version;
    if (version) this.set({ version }, { silent: true });
  }

  override defaults(): Partial<ConfigFields> {
    // Read when the defaults are built, so the page globals must be filled before a model is
    // created.
    const { dbName, hostname } = pageGlobals();
    return {
      version: "1.1",
      dbName,
      hostname,
      restapi: { subpath: "api/v3" },
      ajax: responseCacheRules(),
      langs: {},
      instance: { configs: {}, schedule_info: "", members: {} },
    };
  }

  getInstanceConfig<Name extends Exclude<keyof InstanceSettings, SwitchName>>(
    name: Name,
  ): InstanceSettings[Name] | undefined;
  /**
   * For a switch name the parameter's type becomes this sentence, so the compiler rejects the call
   * and its message points to the right method.
   */
  getInstanceConfig<Name extends string>(name: Name extends SwitchName ? "is read with isSettingOn" : Name): unknown;
  getInstanceConfig(name: string): unknown {
    // Because of `??`, a 0, false or empty text in the customer file still overrides the platform;
    // only null or undefined falls through to it.
    const value = pageGlobals().customerConfig?.instanceConfig?.[name] ?? this.get("instance")?.configs?.[name];
    // The text "0" is truthy in JavaScript, so it is turned into a number for callers that test
    // the value directly. Values nested inside an object setting are not converted.
    return value === "0" ? 0 : value;
  }

  /** A few settings count as on when the platform leaves them out. */
  isSettingOn(name: SwitchName, whenMissing = false): boolean {
    // The default replaces only null and undefined; an empty text or 0 stays off even if
    // `whenMissing` is true. The cast to string gets past the overload that refuses switch names.
    return isOn(this.getInstanceConfig(name as string) ?? whenMissing);
  }

  getAccessPointConfig(name: string) {
    return this.get("accesspoint")?.[name];
  }

  getInstanceShowDefaultArea = () => this.get("instance")?.show_default_area;
  getInstanceScheduleInfo = () => this.get("instance")?.schedule_info;
  getCurrencySymbol = () => this.getInstanceConfig("currencySymbol");

  isSearchByPrescriptionCodeEnabled = (_KIV?: Kiv) => !empty(this.get("instance")?.search_by_prescription_code_enabled);
  isDossierIntegrated = (_KIV?: Kiv) => !empty(this.get("dossier")?.integrated);
  isPortalInstance = () => this.isSettingOn("isPortal");
  allowFamilies = () => this.isSettingOn("allowFamilies");
  /**
   * Either source is enough: the clinic's switch, or an attribute of the same name, which the page
   * query can supply.
   */
  isLoginFirst = () => this.isSettingOn("loginFirst") || isOn(this.get("loginFirst"));
  isActivateLocalizationResearch = () => this.isSettingOn("activateLocalizationResearch");

  /**
   * The same setting answers three questions: 1 means required, 2 means inhibited, and any number
   * from 0 upwards counts as configured, so 1 and 2 do as well.
   */
  isValidationRequired = () => wholeNumber(this.getInstanceConfig("validation_required")) === 1;
  isPatientValidationConfigEnabled = () => wholeNumber(this.getInstanceConfig("validation_required")) >= 0;
  isValidationInhibited = () => wholeNumber(this.getInstanceConfig("validation_required")) === 2;
  isAllowedGuestRegistration = () => this.isSettingOn("allowGuestRegistration");

  /**
   * Only the value 2 means manual update, whereas the dropdown below just needs a setting that is
   * not empty.
   */
  isParentsDossierEnabledWithManualUpdate = (_KIV?: Kiv) =>
    wholeNumber(this.getInstanceConfig("parentsDossierEnabled")) === 2;
  isDossierDropdownEnabled = (_KIV?: Kiv) => !empty(this.getInstanceConfig("parentsDossierEnabled"));

  isPrescriptionPriorityConvenzionato = () => empty(this.getInstanceConfig("kivPriorityOptions"));
  getPrescriptionCode = () => this.getInstanceConfig("prescriptionPolicy")?.kivCode;
  getPrescriptionPriorityValue = () => this.getInstanceConfig("prescriptionPolicy")?.kivPriority;
  getPrescriptionDoctor = () => this.getInstanceConfig("prescriptionPolicy")?.kivDoctor;
  getPrescriptionSummaryValue = () => this.getInstanceConfig("prescriptionPolicy")?.kivSummary;

  /** Whether patients whose identity was not checked may do this; a clinic that checks nobody allows everything. */
  isExternalUserAllowed(_KIV: Kiv, service: string, action: string): boolean {
    // A clinic without this setting gets an empty object, so `enabled` is undefined and everything
    // is allowed.
    const { enabled, services } = this.getInstanceConfig("externalUserCertification") ?? {};
    // Once the check is on, an action must be switched on explicitly. One that is not listed is
    // refused, just like one with `enabled: 0`.
    return !isOn(enabled) || isOn(services?.[service]?.[action]?.enabled);
  }

  /** The first appointment button was once a plain "label#####url" text. */
  isOldCustomButton(_KIV?: Kiv): boolean {
    const button = this.getInstanceConfig("reservationCustomButton");
    // A missing button counts as the old form too. Null and arrays need their own tests because
    // `typeof` reports "object" for both.
    return typeof button !== "object" || button === null || Array.isArray(button);
  }
}
