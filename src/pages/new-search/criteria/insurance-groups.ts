import { t } from "../../../phrases/translator.ts";
import { CRITERION_NO_SELECTION } from "./constants.ts";
import { preselectedInsuranceItem } from "./items.ts";
import type { SearchSettings } from "./settings.ts";
import type { Item } from "./types.ts";

const SEPARATOR = "::";

/** Group by group, and in the groups by plan: the clinic wants it so and names plans in its tags. */
export const hasPlans = (grouping: number, items: readonly Item[]): boolean =>
  grouping === 2 && items.some(({ tags }) => tags?.some((tag) => tag.includes(SEPARATOR)));

const tagsOf = ({ tags }: Item): string[] => tags ?? [];

function byTag(items: Item[]): Item[] {
  // A record puts keys that are whole numbers first, in rising order.
  const groups: Record<string, Item[]> = {};
  const put = (title: string, item: Item) => {
    if (!Object.hasOwn(groups, title)) groups[title] = [];
    groups[title]?.push(item);
  };
  for (const item of items) {
    const { insurance_tags: _, ...untagged } = item;
    if (tagsOf(item).length === 0) put(t("Untagged Insurances Group"), untagged);
    for (const tag of tagsOf(item)) put(tag, { ...item, insurance_tags: tag });
  }
  return Object.entries(groups).map(([title, subData]) => ({ id: title.replace(" ", "_"), title, subData }));
}

const byTitle = (one: Item, other: Item) => (one.title < other.title ? -1 : one.title > other.title ? 1 : 0);

function byPlan(items: Item[]): Item[] {
  const otherPlans = t("Kiv Triple Level Other Plans");
  let lastId = 0;
  const entry = (title: string, more: Partial<Item>): Item => {
    lastId += 1;
    return { id: String(lastId), title, ...more };
  };
  const leaf = (insurance: Item) => entry(insurance.title, { insurance_id: insurance.id });
  const groups = new Map<string, Map<string, Item[]>>();
  const untagged: Item[] = [];
  for (const item of items) {
    if (tagsOf(item).length === 0) untagged.push(leaf(item));
    for (const tag of tagsOf(item)) {
      const cut = tag.indexOf(SEPARATOR);
      const group = cut < 0 ? tag : tag.slice(0, cut);
      const plan = (cut < 0 ? "" : tag.slice(cut + SEPARATOR.length)) || otherPlans;
      const plans = groups.get(group) ?? new Map<string, Item[]>();
      groups.set(group, plans.set(plan, [...(plans.get(plan) ?? []), leaf(item)]));
    }
  }
  const grouped = [...groups].map(([title, plans]) => {
    const others = plans.get(otherPlans);
    if (others && plans.size === 1) return entry(title, { subData: others.sort(byTitle) });
    const subData = [...plans].map(([plan, leaves]) => entry(plan, { subData: leaves.sort(byTitle) })).sort(byTitle);
    const isOther = (one: Item) => one.title === otherPlans;
    return entry(title, { subData: [...subData.filter((one) => !isOther(one)), ...subData.filter(isOther)] });
  });
  return [...untagged, ...grouped].sort(byTitle);
}

/** The insurances by the groups that the clinic has given them; null when they stand in one list. */
export function groupInsurancesByTags(name: string, items: Item[], settings: SearchSettings): Item[] | null {
  const { insurancesGroupedByTags: grouping, lastInsurance, hasTagsInAddress } = settings;
  if (name !== "insurances" || hasTagsInAddress || grouping === 0) return null;
  const noChoice = items.find(({ id }) => id === CRITERION_NO_SELECTION);
  const insurances = items.filter((item) => item !== noChoice);
  const last = lastInsurance && insurances.find(({ id }) => id === lastInsurance);
  return [
    ...(last ? [preselectedInsuranceItem(last)] : []),
    ...(noChoice ? [{ ...noChoice, subData: [] }] : []),
    ...(hasPlans(grouping, insurances) ? byPlan(insurances) : byTag(insurances)),
  ];
}

/** The tag under which a person found an insurance. Insurances without a plan have their group's title alone. */
export const planTag = (group: string, plan?: string): string =>
  plan === undefined || plan === t("Kiv Triple Level Other Plans") ? group : `${group}${SEPARATOR}${plan}`;
