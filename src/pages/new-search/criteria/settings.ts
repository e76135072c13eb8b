import type { Digits, Flag, Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { lastInsurance } from "../../../visit/payer.ts";
import type { LocationName } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Several places in one search. Spelt as the platform does. */
    kivAllowMutipleAreaSelection: Flag;
    /** A province or region is chosen as a whole. */
    kivHideLocationInSearchCriteriaIfGroupByProvinceOrRegionEnabled: Flag;
    includeBundles: Flag;
    /** Field by which doctors are grouped, such as `resource_consumerid`. */
    resourcesGroupedBy: string;
    preSelectLastBookedResourceByTypology: Flag;
    /** A group with one entry is chosen by one click. */
    kivCriteriaAutoSelectOnlyChild: Flag;
    /** 1: services in one grouped list. */
    kivServicesGroupingType: Digits;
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

/** What the search begins with. */
const templateToEntryEntity = (template: unknown): SearchEntity => entities[String(template)] ?? "activity";

export interface PartOfDay {
  start?: Id;
  end?: Id;
}

/** What the clinic and the signed-in person decide about the search; read once, when the page opens. */
export interface SearchSettings {
  entryEntity: SearchEntity;
  /** Set: one box searches both. */
  secondEntity: SearchEntity | undefined;
  locationName: LocationName;
  isEnabled(widget: string): boolean;
  isCompulsory(widget: string): boolean;
  insurancesOrder: number;
  dayDivision: Partial<Record<"morning" | "afternoon" | "evening", PartOfDay>>;
  resourcesGroupedBy: string;
  /** The page address names a group of insurances, or one of them. */
  hasTagsInAddress: boolean;
  hasInsuranceInAddress: boolean;
  /** 1: by tags; 2: group by group, with plans where the tags name them. */
  insurancesGroupedByTags: number;
  allowsSeveralAreas: boolean;
  allowsSeveralActivities: boolean;
  includesBundles: boolean;
  choosesWholeGroup: boolean;
  choosesOnlyChild: boolean;
  groupsServices: boolean;
  asksFirstDate: boolean;
  isOperator: boolean;
  /** An operator says for whom, before anything else. */
  selectsPatientFirst: boolean;
  /** Patients may begin with the code of a prescription. */
  searchesByPrescription: boolean;
  /** "Near me", for patients. */
  offersPosition: boolean;
  /** An address, for operators. */
  offersAddress: boolean;
  startsWithAddress: boolean;
  /** Only an operator of a portal narrows the other lists by the position. */
  narrowsByPosition: boolean;
  /** The signed-in patient, whose last doctor is offered first. */
  lastResourceOf: Id | undefined;
  lastInsurance: string;
  lastArea: { areaid?: Id; province?: string; region?: string } | undefined;
}

export function readSearchSettings(KIV: Kiv): SearchSettings {
  const { config } = KIV;
  const configured = templateToEntryEntity(
    config.get("forceTemplate") ?? config.getInstanceConfig("kivConfigurationTemplate"),
  );
  // A prescription is asked for on a page of its own, from which a service comes here.
  const entryEntity = configured === "prescriptions" ? "activity" : configured;
  const secondTemplate = config.getInstanceConfig("kivSecondConfigurationTemplate");
  const second = empty(secondTemplate) ? undefined : templateToEntryEntity(secondTemplate);
  const isOperator = KIV.isAdminLoggedIn();
  const searchesByPosition = isOperator && !empty(KIV.getLoggedUserDataField("is_operator_use_localization_research"));
  /** What the patient answered last time, as long as the clinic asks for it. */
  const asked = <Value>(widget: string, value: Value) =>
    KIV.isLoggedIn() && config.isSearchWidgetEnabled(widget) && !empty(value) ? value : undefined;
  return {
    entryEntity,
    secondEntity: second === entryEntity ? undefined : second,
    locationName: config.isSettingOn("activateProvincesResearch")
      ? "provinces_areas"
      : config.isSettingOn("activateRegionsResearch")
        ? "regions_areas"
        : "areas",
    isEnabled: (widget) => config.isSearchWidgetEnabled(widget),
    isCompulsory: (widget) => config.isSearchWidgetCompulsory(widget),
    insurancesOrder: wholeOrZero(config.getSearchWidgetOrder("insurances")),
    dayDivision: config.getInstanceConfig("dayDivision") ?? {},
    resourcesGroupedBy: config.getInstanceConfig("resourcesGroupedBy") || "",
    hasTagsInAddress: !empty(KIV.querystring.insurance_tags),
    hasInsuranceInAddress: !empty(KIV.querystring.insuranceid),
    insurancesGroupedByTags: wholeOrZero(config.getInstanceConfig("insurancesGroupedByTags")),
    allowsSeveralAreas: config.isSettingOn("kivAllowMutipleAreaSelection"),
    allowsSeveralActivities: config.isAllowMultipleReservationsEnabled(),
    includesBundles: config.isSettingOn("includeBundles"),
    choosesWholeGroup: config.isSettingOn("kivHideLocationInSearchCriteriaIfGroupByProvinceOrRegionEnabled"),
    choosesOnlyChild: config.isSettingOn("kivCriteriaAutoSelectOnlyChild"),
    groupsServices: wholeOrZero(config.getInstanceConfig("kivServicesGroupingType")) === 1,
    asksFirstDate: config.isSettingOn("enableDynamicStart_date"),
    isOperator,
    selectsPatientFirst: isOperator && config.isSettingOn("kivSelectPatientBeforeSearchCriteria"),
    searchesByPrescription: config.isSearchByPrescriptionCodeEnabled(),
    offersPosition: !isOperator && config.isSettingOn("activateLocalizationResearch"),
    offersAddress: searchesByPosition,
    startsWithAddress: searchesByPosition && config.isSettingOn("kivShowGeolocationFirstForOperators"),
    narrowsByPosition: searchesByPosition && config.isPortalInstance(),
    lastResourceOf:
      KIV.isLoggedIn() && !isOperator && config.isSettingOn("preSelectLastBookedResourceByTypology")
        ? KIV.getLoggedUserId()
        : undefined,
    lastInsurance: String(lastInsurance(KIV) ?? ""),
    lastArea: asked("areas", KIV.getLoggedUserDataField("preSelectLastBookedArea")),
  };
}
