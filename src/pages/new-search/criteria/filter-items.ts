import { normalizeForSearch, removeAccents } from "../../../utilities/search-text.ts";
import type { Item } from "./criterion-types.ts";

/** Caches the titles in lower case and without accents, because each typed letter searches thousands of them. */
const compared = new Map<string, string>();
const MAX_SEARCH_TEXTS = 50_000;

function getSearchText(text: string): string {
  const cachedText = compared.get(text);
  if (cachedText !== undefined) return cachedText;
  if (compared.size >= MAX_SEARCH_TEXTS) compared.clear();
  const searchText = normalizeForSearch(text);
  compared.set(text, searchText);
  return searchText;
}

const containsAll = (words: string[], title: string) => words.every((word) => title.includes(word));

function filterSynonyms(synonyms: readonly string[], text: string): string[] {
  const searchText = text.toLowerCase();
  return synonyms.filter((synonym) => getSearchText(synonym).includes(searchText));
}

/** Prepares the typed text once for a whole list. */
function createTextFilter(text: string) {
  // Removes the space that phones add after each word.
  const plain = removeAccents(text).trim().replace(/\s+/g, " ") || removeAccents(text);
  const searchText = plain.toLowerCase();
  const words = searchText.split(" ");
  const isBlank = plain.trim() === "";
  return {
    contains: ({ title }: Item) => getSearchText(title).includes(searchText),
    hasAllWords: ({ title }: Item) => containsAll(words, getSearchText(title)),
    /** Returns the items whose title or synonym matches. Items that match by a synonym contain it. */
    filterItems(items: readonly Item[]): Item[] {
      const matchingItems: Item[] = [];
      for (const item of items) {
        const matchingSynonyms = item.synonyms?.length && !isBlank ? filterSynonyms(item.synonyms, plain) : [];
        if (matchingSynonyms.length > 0)
          matchingItems.push({ ...item, synonymsFiltered: matchingSynonyms, filteredValue: plain });
        else if (containsAll(words, getSearchText(item.title))) matchingItems.push(item);
      }
      return matchingItems;
    },
  };
}

export const filterOneLevelItems = (items: readonly Item[], text: string): Item[] =>
  createTextFilter(text).filterItems(items);

const filterGroups = (groups: readonly Item[], getMatchingItems: (group: Item) => Item[]): Item[] =>
  groups.flatMap((group) => {
    const subData = getMatchingItems(group);
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });

/** Finds items by words from the group's title, the item's title and its synonyms, as in "Cardiology: ECG". */
function filterByGroupAndItem(groups: readonly Item[], text: string): Item[] {
  const words = normalizeForSearch(text)
    .split(/[\s:]+/)
    .filter(Boolean);
  if (words.length < 2) return [];
  return filterGroups(groups, (group) =>
    (group.subData ?? []).flatMap((item) => {
      const fullTitle = `${getSearchText(group.title)} ${getSearchText(item.title)}`;
      const [missingWord, ...otherMissingWords] = words.filter((word) => !fullTitle.includes(word));
      if (missingWord === undefined) return [item];
      const matchingSynonyms = item.synonyms?.filter((name) => getSearchText(name).includes(missingWord)) ?? [];
      const isMatch =
        matchingSynonyms.length > 0 &&
        otherMissingWords.every((word) => item.synonyms?.some((name) => getSearchText(name).includes(word)));
      return isMatch ? [{ ...item, synonymsFiltered: matchingSynonyms, filteredValue: missingWord }] : [];
    }),
  );
}

/** Returns a group with all its items if the group's title matches, otherwise only with the matching items. */
export function filterTwoLevelItems(groups: readonly Item[], text: string): Item[] {
  const textFilter = createTextFilter(text);
  const matchingGroups = groups.flatMap((group) =>
    textFilter.contains(group) ? [group] : filterGroups([group], ({ subData = [] }) => textFilter.filterItems(subData)),
  );
  return matchingGroups.length > 0 ? matchingGroups : filterByGroupAndItem(groups, text);
}

const isInsurancePlan = (entry: Item | undefined) => entry !== undefined && !entry.insurance_id;

/**
 * Finds insurances in groups that may contain plans. Each plan becomes a group with the title "Group: Plan", so that
 * every group contains insurances.
 */
export function filterThreeLevelItems(groups: readonly Item[], text: string): Item[] {
  const textFilter = createTextFilter(text);
  return groups.flatMap((group): Item[] => {
    const children = group.subData ?? [];
    const addGroupTitle = (plan: Item): Item => ({ ...plan, title: `${removeAccents(group.title)}: ${plan.title}` });
    if (textFilter.contains(group)) {
      return !group.insurance_id && isInsurancePlan(children[0]) ? children.map(addGroupTitle) : [{ ...group }];
    }
    const matchingGroups: Item[] = [];
    const matchingInsurances: Item[] = [];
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
