import { realEmpty } from "../../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import { upperCaseFirstLetterEveryWord } from "../../../utilities/text.ts";
import { DOUBLE_CRITERION, SINGLE_CRITERION } from "./constants.ts";
import { idKeyLogic, isGroupedLocationCriterion } from "./criterion-helpers.ts";
import { addressItem, localizationItem, noSelectionItem, subdataNoSelectionItem } from "./criterion-items.ts";
import type {
  CatalogueEntity,
  Criterion,
  CriterionItem,
  PreviousAreas,
  PreviousSelection,
  SearchAddress,
} from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";

/** The values that a new search preselects, by their search fields, such as `areaid`. */
export type PreselectionFields = Record<string, unknown>;

const hasValue = (value: unknown) => !realEmpty(value) && value !== 0 && value !== "0";

/**
 * Creates an item from its id. Adds the title if the link contains one, so that the page can show the item before its
 * list has loaded.
 */
function createPartialItem(
  id: string,
  { keys }: Criterion,
  preselection: PreselectionFields,
  entity?: CatalogueEntity,
): Partial<CriterionItem> & { id: string } {
  const title = preselection[keys.find((key) => key.key_ui === "title" && key.key_entity === entity)?.key_logic ?? ""];
  return { id, ...(typeof title === "string" && title && { title }) };
}

/** Returns the preselected day, time of day, insurance, doctor or locations, or null. */
export function readSinglePreselection(
  criterion: Criterion,
  preselection: PreselectionFields,
  settings: SearchSettings,
): PreviousSelection | null {
  const { name, keys } = criterion;
  const value = preselection[idKeyLogic(name, keys)];
  if (name === "times") return realEmpty(value) ? null : { minTime: value as string };
  // An empty value means that the user wants no item of this criterion.
  if (value === "" && name !== "areas" && name !== "dates")
    return noSelectionItem(criterion.labels.notCompulsoryPlaceholder);
  const { resourceid } = preselection;
  if (name === "resources" && !hasValue(value) && hasValue(resourceid)) {
    return { ...createPartialItem(String(resourceid), criterion, preselection), resourceid: String(resourceid) };
  }
  if (!hasValue(value)) return null;
  // Uses the first day of the previous search if the user returns from the list of slots.
  if (name === "dates")
    return { start_date: String(hasValue(preselection.init_start_date) ? preselection.init_start_date : value) };
  if (name === "areas") {
    const ids = [value].flat().map(String);
    const values = ids.map((id) => (ids.length > 1 ? { id } : createPartialItem(id, criterion, preselection)));
    return { type: values.length > 1 ? "CART" : "SIMPLE", values } satisfies PreviousAreas;
  }
  const hasTag = name === "insurances" && settings.insurancesGroupedByTags > 0 && hasValue(preselection.insurance_tags);
  return {
    ...createPartialItem(String(value), criterion, preselection),
    ...(hasTag && { insurance_tags: String(preselection.insurance_tags) }),
  };
}

/** Returns the preselected service, or the location with its province or region. Returns null if there is none. */
export function readDoublePreselection(
  criterion: Criterion,
  preselection: PreselectionFields,
): PreviousSelection | null {
  const { name, keys, entities, labels } = criterion;
  const [groups, members] = entities as [CatalogueEntity, CatalogueEntity];
  const group = preselection[idKeyLogic(name, keys, groups)];
  const member = [preselection[idKeyLogic(name, keys, members)]].flat()[0];
  // A link may contain a service or location without its group. The app then finds the group when the list has loaded.
  const isGroupMissing = !hasValue(group) && hasValue(member);
  if (!hasValue(group) && !isGroupMissing) return null;
  // Uses the id of a province or region as its title, because the id is its name.
  const hasGroupTitle = isGroupedLocationCriterion(name) && !isGroupMissing;
  const item = {
    id: isGroupMissing ? "" : String(group).toLowerCase(),
    ...(hasGroupTitle && { title: upperCaseFirstLetterEveryWord(group) }),
  };
  if (hasValue(member))
    return { item, subItem: createPartialItem(String(member).toLowerCase(), criterion, preselection, members) };
  return isGroupedLocationCriterion(name)
    ? { item, subItem: subdataNoSelectionItem(labels.notCompulsorySubdataPlaceholder) }
    : null;
}

/**
 * Returns the item for a search near the device's position or near an address. Returns undefined for other searches,
 * and if the address is not the last one that was searched.
 */
function findPreselectedNearbyItem(
  preselection: PreselectionFields,
  settings: SearchSettings,
  lastAddress: SearchAddress,
): CriterionItem | undefined {
  const { latitude, longitude, searchByAddress } = preselection as Record<string, string | undefined>;
  if (!hasValue(latitude) || !hasValue(longitude)) return undefined;
  if (toIntegerOrZero(searchByAddress) === 0) {
    return localizationItem(settings.isOperator ? "KIV Select Address" : "KIV Near Me", latitude, longitude);
  }
  const isLastAddress = String(lastAddress.latitude) === latitude && String(lastAddress.longitude) === longitude;
  if (!isLastAddress) return undefined;
  return addressItem("KIV Select Address", { latitude, longitude, localization: lastAddress.localization ?? "" });
}

function readCartPreselection(preselection: PreselectionFields): Partial<Criterion> {
  const { all_typologyids: typologies, all_activityids: activities, bundle_activityid: bundle } = preselection;
  if (hasValue(bundle)) return { prevSelectionBundleId: String(bundle).toLowerCase() };
  if (!Array.isArray(typologies) || !Array.isArray(activities)) return {};
  if (typologies.length === 0 || typologies.length !== activities.length) return {};
  const toLowerCaseText = (id: unknown) => String(id).toLowerCase();
  return {
    prevSelectionCart: typologies.map((id, index) => {
      const activityid = toLowerCaseText(activities[index]);
      const hasTitle = activityid === toLowerCaseText(preselection.activityid) && hasValue(preselection.activityTitle);
      return {
        typologyid: toLowerCaseText(id),
        activityid,
        ...(hasTitle && { activityTitle: String(preselection.activityTitle) }),
      };
    }),
  };
}

/** Adds the preselected items to the criteria. They are selected as soon as their lists have loaded. */
export function applyPreselection(
  criteria: Criterion[],
  preselection: PreselectionFields,
  settings: SearchSettings,
  lastAddress: SearchAddress,
): Criterion[] {
  const nearbyItem = findPreselectedNearbyItem(preselection, settings, lastAddress);
  return criteria.map((criterion) => {
    if (criterion.type === DOUBLE_CRITERION) {
      const selection = readDoublePreselection(criterion, preselection);
      if (criterion.name === "activities")
        return { ...criterion, prevSelection: selection, ...readCartPreselection(preselection) };
      return { ...criterion, prevSelection: nearbyItem ?? selection };
    }
    if (criterion.type !== SINGLE_CRITERION) return { ...criterion };
    const selection = readSinglePreselection(criterion, preselection, settings);
    if (criterion.name !== "areas") return { ...criterion, prevSelection: selection };
    const nearbySelection: PreviousAreas = { type: "SIMPLE", values: nearbyItem ? [nearbyItem] : [] };
    return { ...criterion, prevSelection: selection ?? nearbySelection };
  });
}
