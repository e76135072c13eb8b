/*
 * Switches a clinic between three ready-made groups of search settings, one for each criterion
 * that a search can begin with. Each group sets the same four keys, so a later switch completely
 * replaces the earlier one.
 */
import type { Clinic } from "../kernel/clinic.ts";
import type { ClinicSettings } from "./settings.ts";

export type FirstSearchCriterion = "activity" | "area" | "resource";

/**
 * Clinic settings by the criterion that patients choose first in a search. They also determine which criteria are
 * required.
 */
const settingsByCriterion: Record<FirstSearchCriterion, ClinicSettings> = {
  activity: {
    kivConfigurationTemplate: "activity",
    kivSecondConfigurationTemplate: "resource",
    insurances: { visibility: 1, order: 1, default: 0 },
    areas: { visibility: 1, order: 2, default: 0 },
  },
  area: {
    kivConfigurationTemplate: "area",
    kivSecondConfigurationTemplate: "activity",
    insurances: { visibility: 1, order: 1, default: 1 },
    areas: { visibility: 1, order: 2, default: 1 },
  },
  resource: {
    kivConfigurationTemplate: "resource",
    kivSecondConfigurationTemplate: "",
    insurances: { visibility: "0", order: 1, default: 0 },
    areas: { visibility: 1, order: 2, default: 1 },
  },
};

export const setFirstSearchCriterion = (clinic: Clinic, criterion: FirstSearchCriterion): void => {
  const settings = settingsByCriterion[criterion];
  // The type is not checked at run time, so an unknown name stops here, before any setting
  // changes.
  if (!settings)
    throw new Error(`A search begins with ${Object.keys(settingsByCriterion).join(", ")}, not with "${criterion}".`);
  // Without the copy, later edits to the nested objects in `clinic.settings` would change these
  // shared presets.
  Object.assign(clinic.settings, structuredClone(settings));
};
