import { normalizeForSearch, removeAccents } from "../../../utilities/search-text.ts";
import type { CriterionItem } from "./criterion-types.ts";

/** Caches the titles in lower case and without accents, because each typed letter searches thousands of them. */
const normalizedTexts = new Map<string, string>();
const MAX_CACHED_TEXTS = 50_000;

function getNormalizedText(text: string): string {
  const cachedText = normalizedTexts.get(text);
  if (cachedText !== undefined) return cachedText;
  if (normalizedTexts.size >= MAX_CACHED_TEXTS) normalizedTexts.clear();
  const searchText = normalizeForSearch(text);
  normalizedTexts.set(text, searchText);
  return searchText;
}

const containsAllWords = (words: string[], title: string) => words.every((word) => title.includes(word));

function filterSynonyms(synonyms: readonly string[], text: string): string[] {
  const searchText = text.toLowerCase();
  return synonyms.filter((synonym) => getNormalizedText(synonym).includes(searchText));
}

/** Creates functions that compare items with the typed text. The text is prepared only once for a whole list. */
function createTextFilter(text: string) {
  // Removes the space that phones add after each word.
  const plain = removeAccents(text).trim().replace(/\s+/g, " ") || removeAccents(text);
  const searchText = plain.toLowerCase();
  const words = searchText.split(" ");
  const isBlank = plain.trim() === "";
  return {
    contains: ({ title }: CriterionItem) => getNormalizedText(title).includes(searchText),
    hasAllWords: ({ title }: CriterionItem) => containsAllWords(words, getNormalizedText(title)),
    /**
     * Returns the items whose title or synonym matches. Matching synonyms are added to the item as `synonymsFiltered`.
     */
    filterItems(items: readonly CriterionItem[]): CriterionItem[] {
      const matchingItems: CriterionItem[] = [];
      for (const item of items) {
        const matchingSynonyms = item.synonyms?.length && !isBlank ? filterSynonyms(item.synonyms, plain) : [];
        if (matchingSynonyms.length > 0)
          matchingItems.push({ ...item, synonymsFiltered: matchingSynonyms, filteredValue: plain });
        else if (containsAllWords(words, getNormalizedText(item.title))) matchingItems.push(item);
      }
      return matchingItems;
    },
  };
}

export const filterOneLevelItems = (items: readonly CriterionItem[], text: string): CriterionItem[] =>
  createTextFilter(text).filterItems(items);

const filterItemsInGroups = (
  groups: readonly CriterionItem[],
  getMatchingItems: (group: CriterionItem) => CriterionItem[],
): CriterionItem[] =>
  groups.flatMap((group) => {
    const subData = getMatchingItems(group);
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });

/**
 * Finds items by several words from the group's title, the item's title and its synonyms, as in "Cardiology: ECG".
 * Returns no items for a single word.
 */
function filterByGroupAndItem(groups: readonly CriterionItem[], text: string): CriterionItem[] {
  const words = normalizeForSearch(text)
    .split(/[\s:]+/)
    .filter(Boolean);
  if (words.length < 2) return [];
  return filterItemsInGroups(groups, (group) =>
    (group.subData ?? []).flatMap((item) => {
      const fullTitle = `${getNormalizedText(group.title)} ${getNormalizedText(item.title)}`;
      const [missingWord, ...otherMissingWords] = words.filter((word) => !fullTitle.includes(word));
      if (missingWord === undefined) return [item];
      const matchingSynonyms = item.synonyms?.filter((name) => getNormalizedText(name).includes(missingWord)) ?? [];
      const isMatch =
        matchingSynonyms.length > 0 &&
        otherMissingWords.every((word) => item.synonyms?.some((name) => getNormalizedText(name).includes(word)));
      return isMatch ? [{ ...item, synonymsFiltered: matchingSynonyms, filteredValue: missingWord }] : [];
    }),
  );
}

/**
 * Returns a group with all its items if the group's title matches, otherwise only with the matching items. If nothing
 * matches, looks for each word in both titles.
 */
export function filterTwoLevelItems(groups: readonly CriterionItem[], text: string): CriterionItem[] {
  const textFilter = createTextFilter(text);
  const matchingGroups = groups.flatMap((group) =>
    textFilter.contains(group)
      ? [group]
      : filterItemsInGroups([group], ({ subData = [] }) => textFilter.filterItems(subData)),
  );
  return matchingGroups.length > 0 ? matchingGroups : filterByGroupAndItem(groups, text);
}

const isInsurancePlan = (entry: CriterionItem | undefined) => entry !== undefined && !entry.insurance_id;

/**
 * Finds insurances in groups that may contain plans. Each plan becomes a group with the title "Group: Plan", so that
 * every group contains insurances.
 */
export function filterThreeLevelItems(groups: readonly CriterionItem[], text: string): CriterionItem[] {
  const textFilter = createTextFilter(text);
  return groups.flatMap((group): CriterionItem[] => {
    const children = group.subData ?? [];
    const addGroupTitle = (plan: CriterionItem): CriterionItem => ({
      ...plan,
      title: `${removeAccents(group.title)}: ${plan.title}`,
    });
    if (textFilter.contains(group)) {
      return !group.insurance_id && isInsurancePlan(children[0]) ? children.map(addGroupTitle) : [{ ...group }];
    }
    const matchingGroups: CriterionItem[] = [];
    const matchingInsurances: CriterionItem[] = [];
    for (const child of children) {
      if (!isInsurancePlan(child)) {
        if (!textFilter.hasAllWords(child)) continue;
        if (matchingInsurances.length === 0) matchingGroups.push({ ...group, subData: matchingInsurances });
        matchingInsurances.push(child);
      } else if (textFilter.contains(child)) {
        matchingGroups.push(addGroupTitle(child));
      } else {
        const subData = (child.subData ?? []).filter(textFilter.hasAllWords);
        if (subData.length > 0) matchingGroups.push({ ...addGroupTitle(child), subData });
      }
    }
    return matchingGroups;
  });
}
