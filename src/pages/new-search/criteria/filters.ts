import { comparable, withoutAccents } from "../../../utilities/comparable.ts";
import type { Item } from "./types.ts";

/** Titles as they are compared; lists of thousands are searched at every letter. */
const compared = new Map<string, string>();
const COMPARABLE_LIMIT = 50_000;

function toCompare(text: string): string {
  const known = compared.get(text);
  if (known !== undefined) return known;
  if (compared.size >= COMPARABLE_LIMIT) compared.clear();
  const plain = comparable(text);
  compared.set(text, plain);
  return plain;
}

const containsAll = (words: string[], title: string) => words.every((word) => title.includes(word));

function filterSynonyms(synonyms: readonly string[], text: string): string[] {
  const typed = text.toLowerCase();
  return synonyms.filter((synonym) => toCompare(synonym).includes(typed));
}

/** What was typed, prepared once for a whole list. */
function typedText(text: string) {
  // Phones put a blank behind each word.
  const plain = withoutAccents(text).trim().replace(/\s+/g, " ") || withoutAccents(text);
  const whole = plain.toLowerCase();
  const words = whole.split(" ");
  const isBlank = plain.trim() === "";
  return {
    contains: ({ title }: Item) => toCompare(title).includes(whole),
    hasAllWords: ({ title }: Item) => containsAll(words, toCompare(title)),
    /** The entries that fit by their titles, or by other names, which they then show. */
    fitting(items: readonly Item[]): Item[] {
      const found: Item[] = [];
      for (const item of items) {
        const names = item.synonyms?.length && !isBlank ? filterSynonyms(item.synonyms, plain) : [];
        if (names.length > 0) found.push({ ...item, synonymsFiltered: names, filteredValue: plain });
        else if (containsAll(words, toCompare(item.title))) found.push(item);
      }
      return found;
    },
  };
}

export const filterOneLevelItems = (items: readonly Item[], text: string): Item[] => typedText(text).fitting(items);

const withEntries = (groups: readonly Item[], entriesOf: (group: Item) => Item[]): Item[] =>
  groups.flatMap((group) => {
    const subData = entriesOf(group);
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });

/** Entries of which each typed word stands in the group, the title or another name, as in "Cardiology: ECG". */
function filterByAnyName(groups: readonly Item[], text: string): Item[] {
  const words = comparable(text)
    .split(/[\s:]+/)
    .filter(Boolean);
  if (words.length < 2) return [];
  return withEntries(groups, (group) =>
    (group.subData ?? []).flatMap((entry) => {
      const shown = `${toCompare(group.title)} ${toCompare(entry.title)}`;
      const [missing, ...others] = words.filter((word) => !shown.includes(word));
      if (missing === undefined) return [entry];
      const names = entry.synonyms?.filter((name) => toCompare(name).includes(missing)) ?? [];
      const fits =
        names.length > 0 && others.every((word) => entry.synonyms?.some((name) => toCompare(name).includes(word)));
      return fits ? [{ ...entry, synonymsFiltered: names, filteredValue: missing }] : [];
    }),
  );
}

/** A group whose name fits comes with all its entries, any other with those that fit. */
export function filterTwoLevelItems(groups: readonly Item[], text: string): Item[] {
  const typed = typedText(text);
  const found = groups.flatMap((group) =>
    typed.contains(group) ? [group] : withEntries([group], ({ subData = [] }) => typed.fitting(subData)),
  );
  return found.length > 0 ? found : filterByAnyName(groups, text);
}

const isPlan = (entry: Item | undefined) => entry !== undefined && !entry.insurance_id;

/** Groups with plans become one entry for each plan, named after both, so that every entry holds insurances. */
export function filterThreeLevelItems(groups: readonly Item[], text: string): Item[] {
  const typed = typedText(text);
  return groups.flatMap((group): Item[] => {
    const children = group.subData ?? [];
    const named = (plan: Item): Item => ({ ...plan, title: `${withoutAccents(group.title)}: ${plan.title}` });
    if (typed.contains(group)) {
      return !group.insurance_id && isPlan(children[0]) ? children.map(named) : [{ ...group }];
    }
    const found: Item[] = [];
    const leaves: Item[] = [];
    for (const child of children) {
      if (!isPlan(child)) {
        if (!typed.hasAllWords(child)) continue;
        if (leaves.length === 0) found.push({ ...group, subData: leaves });
        leaves.push(child);
      } else if (typed.contains(child)) {
        found.push(named(child));
      } else {
        const subData = (child.subData ?? []).filter(typed.hasAllWords);
        if (subData.length > 0) found.push({ ...named(child), subData });
      }
    }
    return found;
  });
}
