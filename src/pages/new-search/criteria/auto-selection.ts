import { findInsuranceForPrescription } from "../../../scheduling/search-insurance.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import {
  CRITERION_PRESELECTED_INSURANCE,
  CRITERION_PRESELECTED_RESOURCE,
  CRITERION_SUBDATA_NO_SELECTION,
  DOUBLE_CRITERION,
} from "./constants.ts";
import { hasSelection, isGroupedLocationCriterion } from "./criterion-helpers.ts";
import { isDoctorWithoutGroupId, isNoSelection, isPositionOrAddress } from "./criterion-items.ts";
import {
  type CartEntry,
  type Criterion,
  type CriterionItem,
  type GroupedItem,
  isGroupedItem,
  isPreviousAreas,
  type PreviousGroupedItem,
  type PreviousSelection,
  type ServiceReference,
} from "./criterion-types.ts";
import { isGroupedByPlan } from "./insurance-groups.ts";
import type { SearchSettings } from "./search-settings.ts";

const isCatalogueItem = (item: CriterionItem) => !isNoSelection(item) && !isPositionOrAddress(item);

const findById = (items: CriterionItem[], id: string | undefined) => items.find((item) => item.id === id);

/** Finds the previously selected insurance, in the same group if the insurances are grouped by tags. */
function findPreviousInsurance(
  previousItem: Partial<CriterionItem>,
  data: CriterionItem[],
  groups: CriterionItem[] | null,
  grouping: number,
) {
  const id = previousItem.insurance_id ?? previousItem.id;
  const lastInsuranceItem = groups?.find((entry) => entry.id === CRITERION_PRESELECTED_INSURANCE);
  const { insurance_tags } = previousItem;
  if (groups && insurance_tags) {
    if (!isGroupedByPlan(grouping, data))
      return findById(groups.find(({ title }) => title === insurance_tags)?.subData ?? [], id);
    const insurance = findById(data, id);
    return insurance && { ...insurance, insurance_tags };
  }
  return lastInsuranceItem && lastInsuranceItem.insurance_id === id ? lastInsuranceItem : findById(data, id);
}

/**
 * Finds the previously selected item in a new list. Returns undefined if the list does not contain the item. A previous
 * day is returned even if it is not in the list.
 */
function findPreviousItem(
  criterion: Criterion,
  data: CriterionItem[],
  groups: CriterionItem[] | null,
  settings: SearchSettings,
) {
  const { name } = criterion;
  const previousItem = criterion.prevSelection as Partial<CriterionItem>;
  const { start_date, id } = previousItem;
  if (name === "dates" && start_date) return { id: start_date, start_date, title: start_date, raw: { start_date } };
  if (name === "times") return data.find(({ minTime }) => toInteger(minTime) === toInteger(previousItem.minTime));
  if (name === "insurances") return findPreviousInsurance(previousItem, data, groups, settings.insurancesGroupedByTags);
  if (name === "resources") {
    if (isDoctorWithoutGroupId(previousItem)) return undefined;
    const lastDoctorItem = findById(data, CRITERION_PRESELECTED_RESOURCE);
    const previousId =
      id === CRITERION_PRESELECTED_RESOURCE ? (previousItem.resourceid ?? previousItem.resource_consumerid) : id;
    if (
      lastDoctorItem &&
      (lastDoctorItem.resourceid === previousId || lastDoctorItem.resource_consumerid === previousId)
    )
      return lastDoctorItem;
    return findById(data, previousId ?? undefined);
  }
  return findById(data, id);
}

/**
 * Marks the insurance that the app suggests for a search with a prescription: one that covers prescriptions, preferably
 * the patient's own. If none covers prescriptions, marks the patient's own. Marks none if the patient has to choose.
 */
export function markSuggestedInsurance(insurances: CriterionItem[], ownInsuranceid: string): CriterionItem[] {
  const takesPrescriptions = ({ raw }: CriterionItem) => toInteger(raw?.prescription_code_enabled) === 1;
  const suggested = findInsuranceForPrescription(insurances, takesPrescriptions, ({ id }) => id === ownInsuranceid);
  return insurances.map((insurance) => (insurance === suggested ? { ...insurance, isSuggested: true } : insurance));
}

/** Returns the item if the list has exactly one. Special items, such as "no selection" or "near me", don't count. */
function findOnlyItem(data: CriterionItem[]): CriterionItem | undefined {
  const catalogueItems = data.filter(isCatalogueItem);
  return catalogueItems.length === 1 ? catalogueItems[0] : undefined;
}

/**
 * True if the user has removed the automatically selected item. The app then does not select it again.
 */
export function hasDeclinedSuggestion({ name, data, selected, prevSelection }: Criterion): boolean {
  if (selected) return false;
  if (isNoSelection(prevSelection)) return true;
  if (!data?.some(isNoSelection)) return false;
  return name === "insurances"
    ? findOnlyItem(data) !== undefined || data.some(({ isSuggested }) => isSuggested)
    : findById(data, CRITERION_PRESELECTED_RESOURCE) !== undefined;
}

/**
 * Returns the item that the app selects when a list of insurances, doctors, days or times has loaded: the previous one,
 * or the only one. Returns undefined if the user has to choose, or wants no insurance.
 */
export function findItemToAutoSelect(
  criterion: Criterion,
  data: CriterionItem[],
  groups: CriterionItem[] | null,
  settings: SearchSettings,
): CriterionItem | undefined {
  const wasDeclined = isNoSelection(criterion.prevSelection) && data.some(isNoSelection);
  if (wasDeclined && criterion.name === "insurances") return undefined;
  const previousItem = !wasDeclined && criterion.prevSelection && findPreviousItem(criterion, data, groups, settings);
  if (previousItem) return previousItem;
  const onlyItem = findOnlyItem(data);
  if (!onlyItem || !groups) return onlyItem;
  // Adds the item's tag, as if the user had chosen the item in its group.
  const tag = onlyItem.tags?.[0];
  return tag ? { ...onlyItem, insurance_tags: tag } : onlyItem;
}

/** Returns the locations that the app selects in the list `areas`. A previous selection may contain several. */
export function findAreasToAutoSelect(criterion: Criterion, data: CriterionItem[]): CriterionItem[] {
  const previousAreas = isPreviousAreas(criterion.prevSelection) ? criterion.prevSelection.values : [];
  const [firstArea] = previousAreas;
  if (previousAreas.length === 1 && isPositionOrAddress(firstArea)) return previousAreas as CriterionItem[];
  const ids = new Set(previousAreas.map(({ id }) => id));
  const availableAreas = data.filter(({ id }) => ids.has(id));
  if (availableAreas.length > 0) return availableAreas;
  const onlyArea = findOnlyItem(data);
  return onlyArea ? [onlyArea] : [];
}

const isWholeGroupItem = ({ id }: CriterionItem) => id === CRITERION_SUBDATA_NO_SELECTION;

function findOnlyGroupedItem(
  { name }: Criterion,
  data: CriterionItem[],
  settings: SearchSettings,
): GroupedItem | undefined {
  const groups = data.filter(isCatalogueItem);
  const [item] = groups;
  const children = item?.subData ?? [];
  if (!item || groups.length > 1) return undefined;
  if (!isGroupedLocationCriterion(name)) {
    const [subItem] = children;
    return subItem && children.length === 1 ? { item, subItem } : undefined;
  }
  const [firstChild, ...areas] = children;
  if (firstChild && isWholeGroupItem(firstChild) && settings.selectsWholeGroup) return { item, subItem: firstChild };
  return areas[0] && areas.length === 1 ? { item, subItem: areas[0] } : undefined;
}

/** True if the app has selected the only possible item, so that the user has no choice. */
export function isCriterionBlocked(criterion: Criterion, settings: SearchSettings): boolean {
  const { name, type, data, cart, selected } = criterion;
  if (!data || name === "dates" || !hasSelection(criterion)) return false;
  const selectedItem = cart[0] ?? selected;
  if (!isGroupedItem(selectedItem) && isPositionOrAddress(selectedItem)) return false;
  if (type === DOUBLE_CRITERION) return findOnlyGroupedItem(criterion, data, settings) !== undefined;
  // The doctor of the last appointment is listed twice: as a suggestion and as an ordinary item.
  const lastDoctorItem = findById(data, CRITERION_PRESELECTED_RESOURCE);
  const isLastDoctor = ({ id }: CriterionItem) =>
    lastDoctorItem !== undefined && (lastDoctorItem.resourceid === id || lastDoctorItem.resource_consumerid === id);
  const hasOnlyOneItem = findOnlyItem(data.filter((item) => item !== lastDoctorItem)) !== undefined;
  if (lastDoctorItem) return hasOnlyOneItem && data.length === 2 && data.some(isLastDoctor);
  // Lets the patient change the only insurance if the list also contains "no selection", because the patient may want
  // to pay without insurance.
  return hasOnlyOneItem && !(name === "insurances" && data.some(isNoSelection));
}

const findGroupedItem = (data: CriterionItem[], groupId: unknown, childId: unknown): GroupedItem | undefined => {
  const isChild = ({ id }: CriterionItem) => id === childId;
  const item = data.find(({ id, subData }) => (groupId ? id === groupId : subData?.some(isChild)));
  const subItem = item?.subData?.find(isChild);
  return item && subItem && { item, subItem };
};

const isPreviousGroupedItem = (previousSelection: PreviousSelection): previousSelection is GroupedItem =>
  "item" in previousSelection;

/**
 * Returns what the app selects when a list with groups has loaded: an item with its group, or the previous position or
 * address.
 */
export function findGroupedItemToAutoSelect(
  criterion: Criterion,
  data: CriterionItem[],
  settings: SearchSettings,
): GroupedItem | CriterionItem | undefined {
  const { prevSelection: previousSelection, prevSelectionBundleId: bundleId } = criterion;
  if (previousSelection && !isPreviousGroupedItem(previousSelection) && !isPreviousAreas(previousSelection))
    return { ...previousSelection } as CriterionItem;
  const onlyItem = findOnlyGroupedItem(criterion, data, settings);
  if (onlyItem) return onlyItem;
  const previousItem =
    previousSelection &&
    isPreviousGroupedItem(previousSelection) &&
    findGroupedItem(data, previousSelection.item.id, previousSelection.subItem.id);
  if (previousItem) return previousItem;
  const group = bundleId ? data.find(({ subData }) => subData?.some(({ id }) => id === bundleId)) : undefined;
  return group && findGroupedItem(data, group.id, bundleId);
}

export const createServiceCartEntry = ({ item, subItem }: GroupedItem): CartEntry => ({
  typologyid: item.id,
  typologyTitle: item.title,
  activityid: subItem.id,
  activityTitle: subItem.title,
});

/** Returns one selection that contains several services, or null if there are none. */
export function createServicesSelection(services: ServiceReference[]): PreviousGroupedItem | null {
  const [firstService] = services;
  if (!firstService) return null;
  const { typologyid, activityid, activityTitle: title } = firstService;
  return { item: { id: typologyid }, subItem: { id: activityid, ...(title && { title }) }, services };
}

/** Finds the services of a cart that the list still contains. */
export const findGroupedItems = (data: CriterionItem[], services: ServiceReference[]): GroupedItem[] =>
  services.flatMap(({ typologyid, activityid }) => findGroupedItem(data, typologyid, activityid) ?? []);
