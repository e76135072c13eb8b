/*
 * Works out which search page the clinic opens first or second and how its free slots are grouped.
 * A configuration template is mapped to a page name, and the search entity is that name without
 * its "search_" prefix. Search widgets are read through one private getter, so their settings may
 * be missing or null throughout. The grouping combines the clinic's setting, the enabled widgets
 * and what the patient can see, and the resulting type is then turned into a key of id fields.
 */
import { toInteger } from "../../utilities/numbers.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";
import { ClinicSettingsModel } from "./clinic-settings.ts";
import type { SearchWidgetSetting } from "./instance-settings.ts";

/**
 * Templates that are missing here end up on "search_activity" in the lookup below. "prescriptions"
 * has no "search_" prefix, so its entity name equals its page name.
 */
const SEARCH_PAGES_BY_CONFIGURATION_TEMPLATE: Record<string, string | undefined> = {
  [constants.KIV_PRESCRIPTION_CONFIGURATION]: "prescriptions",
  [constants.KIV_AREAS_CONFIGURATION]: "search_area",
  [constants.KIV_AREAS_LOCALIZATIONSEARCH]: "search_area",
  [constants.KIV_AREAS_REGIONS]: "search_area",
  [constants.KIV_AREAS_REGIONS_PROVINCES]: "search_area",
  [constants.KIV_RESOURCES_CONFIGURATION]: "search_resource",
  [constants.KIV_RESOURCES_LOCALIZATIONSEARCH]: "search_resource",
  [constants.KIV_RESOURCES_BEFORE_INSURANCES]: "search_resource",
};

/**
 * Returns how free slots are grouped: by location, by doctor, or by both if the patient can see both. Other groupings
 * that the clinic has set, such as by insurance, are returned unchanged.
 */
export function selectSlotGrouping(
  configuredType: string | undefined,
  enabled: { areas: boolean; resources: boolean },
  visible: { areas: boolean; resources: boolean },
): string {
  // An empty text counts as not configured, like undefined.
  const type = configuredType || constants.MERGER_TYPE_DEFAULT;
  if (!["A", "B", "BD", "D"].includes(type)) return type;
  // Enabled widgets are checked before visibility. With doctors disabled and nothing visible, the
  // result is still by location, and with both disabled it is by doctor.
  if (!enabled.areas) return constants.MERGER_TYPE_RESOURCES;
  if (!enabled.resources) return constants.MERGER_TYPE_AREAS;
  if (!visible.areas) return constants.MERGER_TYPE_RESOURCES;
  return visible.resources ? constants.MERGER_TYPE_RESOURCES_AREAS : constants.MERGER_TYPE_AREAS;
}

/** The search that the clinic offers, and how its slots are grouped. */
export class SearchSettingsModel extends ClinicSettingsModel {
  private getWidgetSetting = (name: string) => this.getInstanceConfig(name) as SearchWidgetSetting | null | undefined;

  isSearchWidgetEnabled(name: string): boolean {
    // A numeric 0 is falsy and becomes 1, so the widget stays enabled, while the text "0" is
    // truthy and disables it. A widget without any setting is disabled.
    const setting = this.getWidgetSetting(name);
    return Boolean(setting) && toInteger(setting?.visibility || 1) > 0;
  }

  getSearchWidgetOrder = (name: string) => toInteger(this.getWidgetSetting(name)?.order ?? 0);
  isSearchWidgetCompulsory = (name: string) => toInteger(this.getWidgetSetting(name)?.default) > 0;
  isCompulsory = (policy: unknown) => Number(policy) === constants.FIELD_COMPULSORY;
  isProvinceWidgetEnabled = () => this.get("template") === constants.KIV_ACTIVITIES_PROVINCES;

  configurationTemplateToSearchPage = (template: unknown) =>
    SEARCH_PAGES_BY_CONFIGURATION_TEMPLATE[String(template)] ?? "search_activity";

  getDefaultSearchPage = () =>
    this.configurationTemplateToSearchPage(
      this.get("forceTemplate") ?? this.getInstanceConfig("kivConfigurationTemplate"),
    );

  /**
   * An empty template means that there is no second page. A missing one is different: it is looked
   * up and gives "search_activity".
   */
  getSecondSearchPage(): string | undefined {
    const template = this.getInstanceConfig("kivSecondConfigurationTemplate");
    return template === "" ? undefined : this.configurationTemplateToSearchPage(template);
  }

  getDefaultSearchEntity = () => this.getDefaultSearchPage().replace("search_", "");
  getSecondSearchEntity = () => this.getSecondSearchPage()?.replace("search_", "");

  getAvailabilitiesMergerType(KIV: Kiv, showResources?: boolean | null): string {
    // Only a null or undefined `showResources` falls back to asking KIV; an explicit false hides
    // the doctors.
    return selectSlotGrouping(
      this.getInstanceConfig("availabilitiesMergerType"),
      { areas: this.isSearchWidgetEnabled("areas"), resources: this.isSearchWidgetEnabled("resources") },
      {
        areas: Boolean(KIV.isSearchEntitiesVisible("areas")),
        resources: Boolean(showResources ?? KIV.isSearchEntitiesVisible("resources")),
      },
    );
  }

  getAvailabilitiesGroupByKey(type: string): string {
    // Groupings other than these two, such as by insurance, also use the doctor's id alone.
    if (type === constants.MERGER_TYPE_AREAS) return "areaid";
    return type === constants.MERGER_TYPE_RESOURCES_AREAS ? "resourceid_areaid" : "resourceid";
  }

  instanceWantsFiveAvailabilities = (type: string) =>
    type === constants.MERGER_TYPE_DEFAULT || type === constants.MERGER_TYPE_INSURANCES;

  isAllowMultipleReservationsEnabled(): boolean {
    const name = "kivAllowMultipleReservations";
    // If the model has the attribute, it decides even when it is off; the clinic's switch counts
    // only without it.
    return this.has(name) ? isFlagOn(this.get(name)) : this.isSettingOn(name);
  }
}
