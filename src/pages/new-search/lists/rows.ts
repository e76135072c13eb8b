import { phraseKeys, t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { CRITERION_SUBDATA_NO_SELECTION, DOUBLE_CRITERION, ELSEWHERE_THAN } from "../criteria/constants.ts";
import { filterOneLevelItems, filterThreeLevelItems, filterTwoLevelItems } from "../criteria/filters.ts";
import { hasPlans, planTag } from "../criteria/insurance-groups.ts";
import { pairTitle } from "../criteria/items.ts";
import { isGroupedLocation } from "../criteria/keys.ts";
import type { SearchSettings } from "../criteria/settings.ts";
import { type Criterion, type Item, isPair, type Selection } from "../criteria/types.ts";

/** A line of a list of answers. */
export interface Row {
  key: string;
  /** "title" heads the lines below it; "group" opens; "answer" is chosen. */
  kind: "title" | "group" | "answer";
  title: string;
  item: Item;
  /** What the clinic says of a service or a group of services; markup. */
  note?: string;
  /** Set on an answer: what choosing it means. */
  selection?: Selection;
  /** The question that the line belongs to, where one list answers two. */
  of?: Criterion;
  isChosen: boolean;
}

const childrenOf = ({ subData = [] }: Item): Item[] => subData;
const isGroup = (item: Item) => childrenOf(item).length > 0;

/** The answers as the list shows them: by groups where there are any. */
const treeOf = ({ specialData, data }: Criterion): Item[] => specialData ?? data ?? [];

const isByPlan = ({ specialData, data }: Criterion, { insurancesGroupedByTags: grouping }: SearchSettings) =>
  specialData !== null && hasPlans(grouping, data ?? []);

/** All groups stand open one below the other. */
const isFlat = ({ name, specialData }: Criterion, settings: SearchSettings): boolean =>
  (name === "activities" && settings.groupsServices) ||
  (specialData !== null && settings.insurancesGroupedByTags !== 2);

/** The entry that a group stands for, where it leaves no choice or none is wanted. */
function onlyChoiceIn(criterion: Criterion, group: Item, settings: SearchSettings): Item | undefined {
  const children = childrenOf(group);
  const [first, second] = children;
  const isWhole = first?.id === CRITERION_SUBDATA_NO_SELECTION;
  if (settings.choosesOnlyChild && !isByPlan(criterion, settings)) {
    if (children.length === 1) return first;
    if (isWhole && children.length === 2) return second;
  }
  return isWhole && settings.choosesWholeGroup && isGroupedLocation(criterion.name) ? first : undefined;
}

/** The way to each entry that is no group. */
function* answersIn(tree: Item[], groups: Item[] = []): Generator<[item: Item, groups: Item[]]> {
  for (const item of tree) {
    if (isGroup(item)) yield* answersIn(childrenOf(item), [...groups, item]);
    else yield [item, groups];
  }
}

function isSame({ selected, cart }: Criterion, selection: Selection): boolean {
  if (isPair(selection)) {
    return isPair(selected) && selected.item.id === selection.item.id && selected.subItem.id === selection.subItem.id;
  }
  if (!selected || isPair(selected)) return cart.some(({ id }) => id === selection.id);
  // An insurance in several groups is marked where it was found.
  return (
    selected.id === selection.id && (!selected.insurance_tags || selected.insurance_tags === selection.insurance_tags)
  );
}

const isSearching = (text: string) => text.trim() !== "";

/** Doctors who are not at the place of the last visit stand below a heading that says so. */
function headElsewhere(rows: Row[]): Row[] {
  const first = rows.findIndex(({ item }) => item.raw?.[ELSEWHERE_THAN]);
  const place = rows[first]?.item.raw?.[ELSEWHERE_THAN];
  if (!place) return rows;
  const title = t("Kiv Search Not At Place", [place]);
  const heading: Row = { key: "elsewhere", kind: "title", title, item: { id: "elsewhere", title }, isChosen: false };
  return [...rows.slice(0, first), heading, ...rows.slice(first)];
}

/** A question's list of answers, as it is searched and opened. */
export function answerList(criterion: Criterion, settings: SearchSettings) {
  const tree = treeOf(criterion);
  const hasPlanLevel = isByPlan(criterion, settings);
  const isOpenWide = isFlat(criterion, settings);
  const insurances = new Map(hasPlanLevel ? criterion.data?.map((item) => [item.id, item]) : []);
  const groupsOf = new Map(hasPlanLevel ? [...answersIn(tree)].map(([item, groups]) => [item.id, groups]) : []);

  /** An insurance of a plan, again as the record that every rule knows, with the tag that it was found under. */
  const insuranceOf = (leaf: Item, [group, plan]: Item[]): Item => ({
    ...(insurances.get(leaf.insurance_id ?? "") ?? leaf),
    insurance_tags: group ? planTag(group.title, plan?.title) : "",
  });

  const selectionOf = (item: Item, groups: Item[]): Selection => {
    const [group] = groups;
    if (criterion.type === DOUBLE_CRITERION && group) return { item: group, subItem: item };
    // The entry of the last insurance names an insurance as well, but has all of its fields.
    return hasPlanLevel && item.insurance_id && !item.raw ? insuranceOf(item, groups) : item;
  };

  const noteOn = ({ raw, description }: Item): string | undefined =>
    criterion.name === "activities" && !empty(raw?.typologyTitle) && !empty(description)
      ? String(description)
      : undefined;

  const answer = (item: Item, groups: Item[], key = item.id): Row => {
    const selection = selectionOf(item, groups);
    const isChosen = isSame(criterion, selection);
    return { key, kind: "answer", title: item.title, item, selection, isChosen, note: noteOn(item) };
  };

  function found(text: string): Item[] {
    if (!isSearching(text)) return tree;
    if (hasPlanLevel) return filterThreeLevelItems(tree, text);
    const isGrouped = criterion.type === DOUBLE_CRITERION || criterion.specialData !== null;
    return (isGrouped ? filterTwoLevelItems : filterOneLevelItems)(tree, text);
  }

  const openWide = (text: string): Row[] =>
    found(text).flatMap((group) => {
      if (!isGroup(group)) return [answer(group, groupsOf.get(group.id) ?? [])];
      const key = `${group.id}-${group.title}`;
      const title: Row = { key, kind: "title", title: group.title, item: group, isChosen: false, note: noteOn(group) };
      // The filter shows plans like groups: the entry itself knows where it stands.
      const above = (item: Item) => groupsOf.get(item.id) ?? [group];
      return [title, ...childrenOf(group).map((item) => answer(item, above(item), `${key}-${item.id}`))];
    });

  const entryRow =
    (open: Item[]) =>
    (item: Item): Row => {
      if (!isGroup(item)) return answer(item, open);
      const only = onlyChoiceIn(criterion, item, settings);
      if (!only) return { key: item.id, kind: "group", title: item.title, item, isChosen: false, note: noteOn(item) };
      const row = answer(only, [...open, item], item.id);
      return { ...row, title: row.isChosen ? pairTitle(item, only) : item.title };
    };

  return {
    /** The groups that are open at first: those above the answer, or the only one. */
    opened(): Item[] {
      if (isOpenWide) return [];
      const isAnswered = criterion.selected !== null;
      const [only] = tree;
      let groups = !isAnswered && only && tree.length === 1 && isGroup(only) ? [only] : [];
      for (const [item, above] of isAnswered ? answersIn(tree) : []) {
        if (above.length === 0 || !isSame(criterion, selectionOf(item, above))) continue;
        groups = above;
        break;
      }
      return groups[0] && onlyChoiceIn(criterion, groups[0], settings) ? [] : groups;
    },

    /** The lines for what has been typed and opened. */
    rows(text = "", open: Item[] = []): Row[] {
      if (isOpenWide || isSearching(text)) return headElsewhere(openWide(text));
      const level = open.at(-1);
      return headElsewhere((level ? childrenOf(level) : tree).map(entryRow(open)));
    },
  };
}

const PREVIEW = 2;

/** Says how many answers there are besides. */
const more: Record<string, string | undefined> = phraseKeys({
  activities: "Kiv Search Combined Total Activities",
  areas: "Kiv Search Combined Total Areas",
  provinces_areas: "Kiv Search Combined Total Provinces_areas",
  regions_areas: "Kiv Search Combined Total Regions_areas",
  resources: "Kiv Search Combined Total Resources",
});

/**
 * What the typed text finds among the answers to two questions: the first few of each with a line for the rest, or all
 * of `whole`, which is the only one that needs no heading.
 */
export function combinedRows(criteria: Criterion[], settings: SearchSettings, text: string, whole?: Criterion): Row[] {
  const isAnswer = ({ kind }: Row) => kind === "answer";
  const found = criteria
    .filter((criterion) => !whole || criterion.name === whole.name)
    .map((criterion) => ({ criterion, rows: answerList(criterion, settings).rows(text) }))
    .filter(({ rows }) => rows.some(isAnswer));
  return found.flatMap(({ criterion, rows }) => {
    const { name, labels } = criterion;
    const heading = (kind: Row["kind"], title: string): Row => ({
      key: `${name}-${kind}`,
      kind,
      title,
      item: { id: `${name}-${kind}`, title },
      of: criterion,
      isChosen: false,
    });
    const count = rows.filter(isAnswer).length;
    const last = rows.findIndex(
      (row, index) => isAnswer(row) && rows.slice(0, index + 1).filter(isAnswer).length === PREVIEW,
    );
    const isCut = found.length > 1 && count > PREVIEW;
    return [
      ...(whole ? [] : [heading("title", t(labels.name))]),
      ...(isCut ? rows.slice(0, last + 1) : rows).map((row) => ({ ...row, key: `${name}-${row.key}`, of: criterion })),
      ...(isCut ? [heading("group", t(more[name] ?? "", [count - PREVIEW]))] : []),
    ];
  });
}
