/*
 * Turns the flat list of insurances into a tree built from their tags. The last used insurance and
 * the "no selection" entry are placed first, followed by either groups of insurances or groups
 * with a level of plans between. An insurance with several tags appears once for each of them.
 * Titles of groups and plans can be joined again into the tag they came from, so both directions
 * must use the same separator and the same phrase for other plans.
 */
import { t } from "../../../translations/translator.ts";
import { CRITERION_NO_SELECTION } from "./constants.ts";
import { preselectedInsuranceItem } from "./criterion-items.ts";
import type { CriterionItem } from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";

const PLAN_SEPARATOR = "::";

/** True if the clinic groups insurances by plan and its tags contain plans, as in "Alfa::Gold". */
export const isGroupedByPlan = (grouping: number, items: readonly CriterionItem[]): boolean =>
  grouping === 2 && items.some(({ tags }) => tags?.some((tag) => tag.includes(PLAN_SEPARATOR)));

const getTags = ({ tags }: CriterionItem): string[] => tags ?? [];

function groupByTag(items: CriterionItem[]): CriterionItem[] {
  // Tags that are whole numbers come first, in ascending order, because objects sort such keys.
  const groups: Record<string, CriterionItem[]> = {};
  const addToGroup = (title: string, item: CriterionItem) => {
    // `hasOwn` ignores inherited names, so a tag like "constructor" gets its own list instead of
    // finding the built-in function.
    if (!Object.hasOwn(groups, title)) groups[title] = [];
    groups[title]?.push(item);
  };
  for (const item of items) {
    const { insurance_tags: _, ...untagged } = item;
    if (getTags(item).length === 0) addToGroup(t("Untagged Insurances Group"), untagged);
    // Each copy carries just the tag of its group, which tells apart copies of one insurance that
    // share an id.
    for (const tag of getTags(item)) addToGroup(tag, { ...item, insurance_tags: tag });
  }
  return Object.entries(groups).map(([title, subData]) => ({ id: title.replace(" ", "_"), title, subData }));
}

/**
 * Compares by character code, not by language rules, so "Z" comes before "a". Equal titles return
 * 0 and keep their order.
 */
const compareByTitle = (item: CriterionItem, otherItem: CriterionItem) =>
  item.title < otherItem.title ? -1 : item.title > otherItem.title ? 1 : 0;

function groupByPlan(items: CriterionItem[]): CriterionItem[] {
  const otherPlans = t("Kiv Triple Level Other Plans");
  // One counter numbers insurances, plans and groups alike, so ids are unique within the tree even
  // if an insurance appears twice. The insurance's real id is kept in `insurance_id`.
  let lastId = 0;
  const createItem = (title: string, fields: Partial<CriterionItem>): CriterionItem => {
    lastId += 1;
    return { id: String(lastId), title, ...fields };
  };
  const createInsuranceItem = (insurance: CriterionItem) => createItem(insurance.title, { insurance_id: insurance.id });
  const groups = new Map<string, Map<string, CriterionItem[]>>();
  const untagged: CriterionItem[] = [];
  for (const item of items) {
    if (getTags(item).length === 0) untagged.push(createInsuranceItem(item));
    for (const tag of getTags(item)) {
      // Only the first separator splits: "Alfa::Gold::Plus" gives the group "Alfa" and the plan
      // "Gold::Plus". Both "Alfa" and "Alfa::" leave an empty plan and go to the other plans.
      const separatorIndex = tag.indexOf(PLAN_SEPARATOR);
      const group = separatorIndex < 0 ? tag : tag.slice(0, separatorIndex);
      const plan = (separatorIndex < 0 ? "" : tag.slice(separatorIndex + PLAN_SEPARATOR.length)) || otherPlans;
      const plans = groups.get(group) ?? new Map<string, CriterionItem[]>();
      groups.set(group, plans.set(plan, [...(plans.get(plan) ?? []), createInsuranceItem(item)]));
    }
  }
  const grouped = [...groups].map(([title, plans]) => {
    const otherPlanItems = plans.get(otherPlans);
    // A group with nothing but other plans skips the plan level, so its insurances are its direct
    // children.
    if (otherPlanItems && plans.size === 1) return createItem(title, { subData: otherPlanItems.sort(compareByTitle) });
    const subData = [...plans]
      .map(([plan, planItems]) => createItem(plan, { subData: planItems.sort(compareByTitle) }))
      .sort(compareByTitle);
    // The other plans go last whatever their translated title, which sorting alone would place
    // among the named plans.
    const isOtherPlans = (item: CriterionItem) => item.title === otherPlans;
    return createItem(title, {
      subData: [...subData.filter((item) => !isOtherPlans(item)), ...subData.filter(isOtherPlans)],
    });
  });
  // Insurances without tags stand beside the groups at the top level, sorted together with them.
  return [...untagged, ...grouped].sort(compareByTitle);
}

/**
 * Groups the insurances by the clinic's tags. Returns null for other criteria, if the clinic does not group insurances,
 * or if the URL contains a tag.
 */
export function groupInsurancesByTags(
  name: string,
  items: CriterionItem[],
  settings: SearchSettings,
): CriterionItem[] | null {
  const { insurancesGroupedByTags: grouping, lastInsurance, hasTagsInUrl } = settings;
  if (name !== "insurances" || hasTagsInUrl || grouping === 0) return null;
  const noSelection = items.find(({ id }) => id === CRITERION_NO_SELECTION);
  // The "no selection" entry has to be taken out first, or it would be grouped like an untagged
  // insurance.
  const insurances = items.filter((item) => item !== noSelection);
  // An insurance that is no longer in the list gives no suggestion. One that is found also stays
  // in its groups.
  const lastInsuranceItem = lastInsurance && insurances.find(({ id }) => id === lastInsurance);
  return [
    ...(lastInsuranceItem ? [preselectedInsuranceItem(lastInsuranceItem)] : []),
    ...(noSelection ? [{ ...noSelection, subData: [] }] : []),
    ...(isGroupedByPlan(grouping, insurances) ? groupByPlan(insurances) : groupByTag(insurances)),
  ];
}

/** Returns the tag of a group and plan. Insurances without a plan have only the group's title as their tag. */
export const getPlanTag = (group: string, plan?: string): string =>
  plan === undefined || plan === t("Kiv Triple Level Other Plans") ? group : `${group}${PLAN_SEPARATOR}${plan}`;
