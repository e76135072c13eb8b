/*
 * Holds a clinic's settings in one model and answers questions about them. The fields start from
 * defaults, filtered URL parameters and the version in the customer file. Clinic settings are read
 * through `getInstanceConfig`, which asks the customer file before the `instance` field;
 * `isSettingOn` builds on it for flags. The short methods further down turn raw values into named
 * rules, so that callers needn't know the codes.
 */
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { type Flag, isFlagOn } from "../platform-data.ts";
import { BaseModel } from "../requests/base-records.ts";
import { getPageGlobals } from "../start/globals.ts";
import type { BooleanSettingName, InstanceSettings } from "./instance-settings.ts";
import { createResponseCacheRules, type ResponseCacheRules } from "./response-cache-rules.ts";

export interface ConfigFields {
  /** The version of the request format, "major.minor". */
  version: string;
  dbName: string;
  hostname: string;
  restapi: { subpath: string };
  ajax: ResponseCacheRules;
  lang: string;
  langs: Record<string, string>;
  langSpecificVersion: string;
  /**
   * `configs` is partial, so a reader has to cope with a setting that is missing.
   */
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
  /** Other URL parameters and fields of the start response. */
  [name: string]: unknown;
}

/** Fields that a URL must not set, because they decide where requests are sent and which markup is shown. */
const PROTECTED_FIELDS = new Set([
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
 * Names are compared exactly: "?lang=it&hostname=x" keeps only `lang`. A new field that steers
 * requests or markup has to be added to the set, because unknown names pass.
 */
const getAllowedUrlFields = (querystring: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(querystring).filter(([name]) => !PROTECTED_FIELDS.has(name)));

/** The clinic's settings. Those of the phone app's customer file have priority over those of the platform. */
export class ClinicSettingsModel extends BaseModel<ConfigFields> {
  override readonly fetch_fn = "start_new_kiv";
  readonly constants = constants;

  constructor(KIV: Kiv, querystring: Record<string, unknown> = {}) {
    super(getAllowedUrlFields(querystring), { KIV });
    const version = getPageGlobals().customerConfig?.version;
    // Set after `super`, so the customer file's version replaces both the default and one from the
    // URL. `silent` suppresses the change event.
    if (version) this.set({ version }, { silent: true });
  }

  /**
   * A method rather than a shared object: each model gets its own nested objects, and the page
   * globals are read when it is called.
   */
  override defaults(): Partial<ConfigFields> {
    const { dbName, hostname } = getPageGlobals();
    return {
      version: "1.1",
      dbName,
      hostname,
      restapi: { subpath: "api/v3" },
      ajax: createResponseCacheRules(),
      langs: {},
      instance: { configs: {}, schedule_info: "", members: {} },
    };
  }

  getInstanceConfig<Name extends Exclude<keyof InstanceSettings, BooleanSettingName>>(
    name: Name,
  ): InstanceSettings[Name] | undefined;
  /**
   * For a boolean setting the parameter's type becomes this sentence, so the compiler's error
   * tells the caller which method to use. Other names outside `InstanceSettings` are accepted and
   * give `unknown`.
   */
  getInstanceConfig<Name extends string>(
    name: Name extends BooleanSettingName ? "is read with isSettingOn" : Name,
  ): unknown;
  getInstanceConfig(name: string): unknown {
    // `??` passes over null and undefined only: a 0, false or empty text in the customer file
    // still overrides the platform's value.
    const value = getPageGlobals().customerConfig?.instanceConfig?.[name] ?? this.get("instance")?.configs?.[name];
    // The text "0" is truthy in JavaScript, so it becomes the number 0. Other texts stay as they
    // are: "1" remains a text, which is why numeric codes go through `toInteger`.
    return value === "0" ? 0 : value;
  }

  /** `defaultValue` is for the few settings that are on if the platform does not send them. */
  isSettingOn(name: BooleanSettingName, defaultValue = false): boolean {
    // The cast selects the overload for plain strings, since the typed ones reject boolean names.
    // The default replaces only a missing value: a 0 that was sent stays 0 even if `defaultValue`
    // is true.
    return isFlagOn(this.getInstanceConfig(name as string) ?? defaultValue);
  }

  getAccessPointConfig(name: string) {
    return this.get("accesspoint")?.[name];
  }

  /**
   * Arrow fields keep their `this` when passed on as callbacks. They don't exist until `super` has
   * returned, so the base constructor can't rely on them.
   */
  getInstanceShowDefaultArea = () => this.get("instance")?.show_default_area;
  getInstanceScheduleInfo = () => this.get("instance")?.schedule_info;
  getCurrencySymbol = () => this.getInstanceConfig("currencySymbol");

  isSearchByPrescriptionCodeEnabled = (_KIV?: Kiv) => !empty(this.get("instance")?.search_by_prescription_code_enabled);
  isDossierIntegrated = (_KIV?: Kiv) => !empty(this.get("dossier")?.integrated);
  isPortalInstance = () => this.isSettingOn("isPortal");
  allowFamilies = () => this.isSettingOn("allowFamilies");
  /**
   * Either source is enough: the clinic's setting, or the model's own `loginFirst` field, which a
   * URL parameter can fill.
   */
  isLoginFirst = () => this.isSettingOn("loginFirst") || isFlagOn(this.get("loginFirst"));
  isActivateLocalizationResearch = () => this.isSettingOn("activateLocalizationResearch");

  /**
   * One code drives three methods. 1 means required and 2 inhibited; 0 is neither, yet
   * `isPatientValidationConfigEnabled` is true for all three codes. A negative code makes every
   * one of them false.
   */
  isValidationRequired = () => toInteger(this.getInstanceConfig("validation_required")) === 1;
  isPatientValidationConfigEnabled = () => toInteger(this.getInstanceConfig("validation_required")) >= 0;
  isValidationInhibited = () => toInteger(this.getInstanceConfig("validation_required")) === 2;
  isAllowedGuestRegistration = () => this.isSettingOn("allowGuestRegistration");

  isParentsDossierEnabledWithManualUpdate = (_KIV?: Kiv) =>
    toInteger(this.getInstanceConfig("parentsDossierEnabled")) === 2;
  /**
   * With the value 1 only the dropdown is enabled; 2 enables the dropdown and the manual update
   * together.
   */
  isDossierDropdownEnabled = (_KIV?: Kiv) => !empty(this.getInstanceConfig("parentsDossierEnabled"));

  isPrescriptionPriorityConvenzionato = () => empty(this.getInstanceConfig("kivPriorityOptions"));
  getPrescriptionCode = () => this.getInstanceConfig("prescriptionPolicy")?.kivCode;
  getPrescriptionPriorityValue = () => this.getInstanceConfig("prescriptionPolicy")?.kivPriority;
  getPrescriptionDoctor = () => this.getInstanceConfig("prescriptionPolicy")?.kivDoctor;
  getPrescriptionSummaryValue = () => this.getInstanceConfig("prescriptionPolicy")?.kivSummary;

  /**
   * Whether patients whose identity was not checked may use this service. Always true if the clinic checks no
   * identities.
   */
  isExternalUserAllowed(_KIV: Kiv, service: string, action: string): boolean {
    const { enabled, services } = this.getInstanceConfig("externalUserCertification") ?? {};
    // With `enabled` on and only `services.booking.create` enabled, "booking" with "create" gives
    // true and "booking" with "cancel" gives false: an action that isn't listed is refused.
    return !isFlagOn(enabled) || isFlagOn(services?.[service]?.[action]?.enabled);
  }

  /**
   * Whether `reservationCustomButton` has its older form, a plain text "label#####url". Also true if the setting is
   * missing.
   */
  isOldCustomButton(_KIV?: Kiv): boolean {
    const button = this.getInstanceConfig("reservationCustomButton");
    // `typeof` gives "object" for null and arrays too, so both are tested separately. Only a plain
    // object such as `{ label: "Info" }` gives false.
    return typeof button !== "object" || button === null || Array.isArray(button);
  }
}
