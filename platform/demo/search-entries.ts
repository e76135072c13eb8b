/*
 * Switches a clinic to one of three ways to begin a search by overwriting four of its settings and
 * leaving the others alone.
 */
import type { Clinic } from "../kernel/clinic.ts";
import type { Settings } from "./settings.ts";

export type SearchEntry = "activity" | "area" | "resource";

/** A clinic for each way to begin a search. They differ in what has to be chosen, too. */
const searchEntries: Record<SearchEntry, Settings> = {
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

export const beginSearchWith = (clinic: Clinic, entry: SearchEntry): void => {
  const settings = searchEntries[entry];
  // The type rules out other entries, but a string that arrives at run time may still be one.
  if (!settings) throw new Error(`A search begins with ${Object.keys(searchEntries).join(", ")}, not with "${entry}".`);
  // The clone keeps later changes to the clinic's nested objects out of the table. Both nested
  // objects are replaced whole, not merged.
  Object.assign(clinic.settings, structuredClone(settings));
};
