import type { Kiv } from "../../../core/kiv.ts";
import type { Flag, Id, NumericValue } from "../../../core/platform-data.ts";
import { getLastInsurance } from "../../../scheduling/search-insurance.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import type { LocationCriterionName } from "./criterion-types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Allows several locations in one search. The platform spells the name like this. */
    kivAllowMutipleAreaSelection: Flag;
    /** Lets the patient choose a province or region only as a whole. */
    kivHideLocationInSearchCriteriaIfGroupByProvinceOrRegionEnabled: Flag;
    includeBundles: Flag;
    /** The field that groups doctors, such as `resource_consumerid`. */
    resourcesGroupedBy: string;
    preSelectLastBookedResourceByTypology: Flag;
    /** Selects the only item of a group when the group is clicked. */
    kivCriteriaAutoSelectOnlyChild: Flag;
    /** 1: shows all services in one list, under the titles of their groups. */
    kivServicesGroupingType: NumericValue;
    kivShowGeolocationFirstForOperators: Flag;
    kivSelectPatientBeforeSearchCriteria: Flag;
  }
}

export type SearchEntity = "activity" | "area" | "resource" | "prescriptions";

const entities: Record<string, SearchEntity | undefined> = {
  area: "area",
  area_1: "area",
  area_2: "area",
  area_2_1: "area",
  resource: "resource",
  resource_1: "resource",
  resource_2: "resource",
  prescription: "prescriptions",
};

/** Returns the entity of the first criterion in a template of the platform. Unknown templates begin with services. */
const templateToEntryEntity = (template: unknown): SearchEntity => entities[String(template)] ?? "activity";

export interface PartOfDayLimits {
  start?: Id;
  end?: Id;
}

/** The settings of the clinic and the user for the search. They are read once, when the page opens. */
export interface SearchSettings {
  entryEntity: SearchEntity;
  /** If set, one text field finds items of both entities, such as services and doctors. */
  secondEntity: SearchEntity | undefined;
  locationCriterionName: LocationCriterionName;
  isEnabled(widget: string): boolean;
  isCompulsory(widget: string): boolean;
  insurancesOrder: number;
  dayDivision: Partial<Record<"morning" | "afternoon" | "evening", PartOfDayLimits>>;
  resourcesGroupedBy: string;
  /** True if the URL contains a tag of insurances. */
  hasTagsInUrl: boolean;
  hasInsuranceInUrl: boolean;
  /** 1: grouped by tags. 2: also grouped by plan, if the tags contain plans. */
  insurancesGroupedByTags: number;
  allowsSeveralAreas: boolean;
  allowsSeveralActivities: boolean;
  includesBundles: boolean;
  selectsWholeGroup: boolean;
  selectsOnlyChild: boolean;
  groupsServices: boolean;
  fetchesFirstDate: boolean;
  isOperator: boolean;
  /** An operator must choose the patient before any other criterion. */
  selectsPatientFirst: boolean;
  /** The search can start with the code of a prescription. */
  searchesByPrescription: boolean;
  /** Offers patients a search near their position. */
  offersPosition: boolean;
  /** Offers operators a search near an address. */
  offersAddress: boolean;
  startsWithAddress: boolean;
  /**
   * True for operators of a portal who can search near an address. Except for the locations, their lists then contain
   * only items near the address.
   */
  filtersByPosition: boolean;
  /**
   * The id of the signed-in patient, if the clinic suggests the patient's last doctor. Undefined for staff and
   * visitors.
   */
  lastDoctorPatientId: Id | undefined;
  lastInsurance: string;
  lastBookedArea: { areaid?: Id; province?: string; region?: string } | undefined;
}

export function getSearchSettings(KIV: Kiv): SearchSettings {
  const { config } = KIV;
  const configuredEntity = templateToEntryEntity(
    config.get("forceTemplate") ?? config.getInstanceConfig("kivConfigurationTemplate"),
  );
  // Starts with services if the clinic's template starts with prescriptions, because prescriptions have their own page.
  // That page opens this one with a service.
  const entryEntity = configuredEntity === "prescriptions" ? "activity" : configuredEntity;
  const secondTemplate = config.getInstanceConfig("kivSecondConfigurationTemplate");
  const configuredSecondEntity = empty(secondTemplate) ? undefined : templateToEntryEntity(secondTemplate);
  const isOperator = KIV.isAdminLoggedIn();
  const searchesByPosition = isOperator && !empty(KIV.getLoggedUserDataField("is_operator_use_localization_research"));
  /**
   * Returns a value of the signed-in user's last booking. Returns undefined if there is none, or if the clinic has
   * turned that criterion off.
   */
  const getIfWidgetEnabled = <Value>(widget: string, value: Value) =>
    KIV.isLoggedIn() && config.isSearchWidgetEnabled(widget) && !empty(value) ? value : undefined;
  return {
    entryEntity,
    secondEntity: configuredSecondEntity === entryEntity ? undefined : configuredSecondEntity,
    locationCriterionName: config.isSettingOn("activateProvincesResearch")
      ? "provinces_areas"
      : config.isSettingOn("activateRegionsResearch")
        ? "regions_areas"
        : "areas",
    isEnabled: (widget) => config.isSearchWidgetEnabled(widget),
    isCompulsory: (widget) => config.isSearchWidgetCompulsory(widget),
    insurancesOrder: toIntegerOrZero(config.getSearchWidgetOrder("insurances")),
    dayDivision: config.getInstanceConfig("dayDivision") ?? {},
    resourcesGroupedBy: config.getInstanceConfig("resourcesGroupedBy") || "",
    hasTagsInUrl: !empty(KIV.querystring.insurance_tags),
    hasInsuranceInUrl: !empty(KIV.querystring.insuranceid),
    insurancesGroupedByTags: toIntegerOrZero(config.getInstanceConfig("insurancesGroupedByTags")),
    allowsSeveralAreas: config.isSettingOn("kivAllowMutipleAreaSelection"),
    allowsSeveralActivities: config.isAllowMultipleReservationsEnabled(),
    includesBundles: config.isSettingOn("includeBundles"),
    selectsWholeGroup: config.isSettingOn("kivHideLocationInSearchCriteriaIfGroupByProvinceOrRegionEnabled"),
    selectsOnlyChild: config.isSettingOn("kivCriteriaAutoSelectOnlyChild"),
    groupsServices: toIntegerOrZero(config.getInstanceConfig("kivServicesGroupingType")) === 1,
    fetchesFirstDate: config.isSettingOn("enableDynamicStart_date"),
    isOperator,
    selectsPatientFirst: isOperator && config.isSettingOn("kivSelectPatientBeforeSearchCriteria"),
    searchesByPrescription: config.isSearchByPrescriptionCodeEnabled(),
    offersPosition: !isOperator && config.isSettingOn("activateLocalizationResearch"),
    offersAddress: searchesByPosition,
    startsWithAddress: searchesByPosition && config.isSettingOn("kivShowGeolocationFirstForOperators"),
    filtersByPosition: searchesByPosition && config.isPortalInstance(),
    lastDoctorPatientId:
      KIV.isLoggedIn() && !isOperator && config.isSettingOn("preSelectLastBookedResourceByTypology")
        ? KIV.getLoggedUserId()
        : undefined,
    lastInsurance: String(getLastInsurance(KIV) ?? ""),
    lastBookedArea: getIfWidgetEnabled("areas", KIV.getLoggedUserDataField("preSelectLastBookedArea")),
  };
}
