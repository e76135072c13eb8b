import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { CRITERION_SUBDATA_NO_SELECTION, DOUBLE_CRITERION, WORKS_ELSEWHERE_FIELD } from "../criteria/constants.ts";
import { isGroupedLocationCriterion } from "../criteria/criterion-helpers.ts";
import { getGroupedTitle } from "../criteria/criterion-items.ts";
import {
  type Criterion,
  type CriterionItem,
  type CriterionSelection,
  isGroupedItem,
} from "../criteria/criterion-types.ts";
import { filterOneLevelItems, filterThreeLevelItems, filterTwoLevelItems } from "../criteria/filter-items.ts";
import { getPlanTag, isGroupedByPlan } from "../criteria/insurance-groups.ts";
import type { SearchSettings } from "../criteria/search-settings.ts";

export interface ListRow {
  key: string;
  /** "title" is a heading, "group" can be opened, and "answer" can be selected. */
  kind: "title" | "group" | "answer";
  title: string;
  item: CriterionItem;
  /** The clinic's description of a service or group, as HTML. */
  note?: string;
  /** What a click on an "answer" selects. */
  selection?: CriterionSelection;
  /** The criterion to which the row belongs. Set only in the search results of a combined criterion. */
  criterion?: Criterion;
  isSelected: boolean;
}

const getChildren = ({ subData = [] }: CriterionItem): CriterionItem[] => subData;
const isGroup = (item: CriterionItem) => getChildren(item).length > 0;

/** Returns the items as the list shows them, in groups if there are any. */
const getItemTree = ({ specialData, data }: Criterion): CriterionItem[] => specialData ?? data ?? [];

const hasPlanGroups = ({ specialData, data }: Criterion, { insurancesGroupedByTags: grouping }: SearchSettings) =>
  specialData !== null && isGroupedByPlan(grouping, data ?? []);

/** True if all groups are shown at once, one below the other. */
const showsAllGroups = ({ name, specialData }: Criterion, settings: SearchSettings): boolean =>
  (name === "activities" && settings.groupsServices) ||
  (specialData !== null && settings.insurancesGroupedByTags !== 2);

/**
 * Returns the item that a click on the group selects: the group's only item, or the item for the whole province or
 * region. Returns undefined if the click opens the group.
 */
function findItemSelectedByGroup(
  criterion: Criterion,
  group: CriterionItem,
  settings: SearchSettings,
): CriterionItem | undefined {
  const children = getChildren(group);
  const [first, second] = children;
  const hasWholeGroupItem = first?.id === CRITERION_SUBDATA_NO_SELECTION;
  if (settings.selectsOnlyChild && !hasPlanGroups(criterion, settings)) {
    if (children.length === 1) return first;
    if (hasWholeGroupItem && children.length === 2) return second;
  }
  return hasWholeGroupItem && settings.selectsWholeGroup && isGroupedLocationCriterion(criterion.name)
    ? first
    : undefined;
}

/** Yields each item with its groups. */
function* listItemsWithGroups(
  tree: CriterionItem[],
  groups: CriterionItem[] = [],
): Generator<[item: CriterionItem, groups: CriterionItem[]]> {
  for (const item of tree) {
    if (isGroup(item)) yield* listItemsWithGroups(getChildren(item), [...groups, item]);
    else yield [item, groups];
  }
}

function isSelectedItem({ selected, cart }: Criterion, selection: CriterionSelection): boolean {
  if (isGroupedItem(selection)) {
    return (
      isGroupedItem(selected) && selected.item.id === selection.item.id && selected.subItem.id === selection.subItem.id
    );
  }
  if (!selected || isGroupedItem(selected)) return cart.some(({ id }) => id === selection.id);
  // An insurance in several groups is marked only in the group in which it was selected.
  return (
    selected.id === selection.id && (!selected.insurance_tags || selected.insurance_tags === selection.insurance_tags)
  );
}

const hasText = (text: string) => text.trim() !== "";

/** Adds a heading above the doctors who don't work at the location of the patient's last appointment. */
function addElsewhereHeading(rows: ListRow[]): ListRow[] {
  const firstIndex = rows.findIndex(({ item }) => item.raw?.[WORKS_ELSEWHERE_FIELD]);
  const areaTitle = rows[firstIndex]?.item.raw?.[WORKS_ELSEWHERE_FIELD];
  if (!areaTitle) return rows;
  const title = t("Kiv Search Not At Place", [areaTitle]);
  const heading: ListRow = {
    key: "elsewhere",
    kind: "title",
    title,
    item: { id: "elsewhere", title },
    isSelected: false,
  };
  return [...rows.slice(0, firstIndex), heading, ...rows.slice(firstIndex)];
}

/** Creates functions that return the rows of a criterion's list, for a typed text and the open groups. */
export function createCriterionListModel(criterion: Criterion, settings: SearchSettings) {
  const tree = getItemTree(criterion);
  const hasPlanLevel = hasPlanGroups(criterion, settings);
  const isFlatList = showsAllGroups(criterion, settings);
  const insurances = new Map(hasPlanLevel ? criterion.data?.map((item) => [item.id, item]) : []);
  const groupsByItemId = new Map(
    hasPlanLevel ? [...listItemsWithGroups(tree)].map(([item, groups]) => [item.id, groups]) : [],
  );

  /** Returns the complete insurance for an item in a plan, with the tag of its group. */
  const createInsuranceSelection = (leaf: CriterionItem, [group, plan]: CriterionItem[]): CriterionItem => ({
    ...(insurances.get(leaf.insurance_id ?? "") ?? leaf),
    insurance_tags: group ? getPlanTag(group.title, plan?.title) : "",
  });

  const createSelection = (item: CriterionItem, groups: CriterionItem[]): CriterionSelection => {
    const [group] = groups;
    if (criterion.type === DOUBLE_CRITERION && group) return { item: group, subItem: item };
    // The suggestion of the last insurance has an `insurance_id` too, but is already complete.
    return hasPlanLevel && item.insurance_id && !item.raw ? createInsuranceSelection(item, groups) : item;
  };

  const getNote = ({ raw, description }: CriterionItem): string | undefined =>
    criterion.name === "activities" && !empty(raw?.typologyTitle) && !empty(description)
      ? String(description)
      : undefined;

  const createItemRow = (item: CriterionItem, groups: CriterionItem[], key = item.id): ListRow => {
    const selection = createSelection(item, groups);
    const isSelected = isSelectedItem(criterion, selection);
    return { key, kind: "answer", title: item.title, item, selection, isSelected, note: getNote(item) };
  };

  function filterTree(text: string): CriterionItem[] {
    if (!hasText(text)) return tree;
    if (hasPlanLevel) return filterThreeLevelItems(tree, text);
    const isGrouped = criterion.type === DOUBLE_CRITERION || criterion.specialData !== null;
    return (isGrouped ? filterTwoLevelItems : filterOneLevelItems)(tree, text);
  }

  const createFlatRows = (text: string): ListRow[] =>
    filterTree(text).flatMap((group) => {
      if (!isGroup(group)) return [createItemRow(group, groupsByItemId.get(group.id) ?? [])];
      const key = `${group.id}-${group.title}`;
      const title: ListRow = {
        key,
        kind: "title",
        title: group.title,
        item: group,
        isSelected: false,
        note: getNote(group),
      };
      // Looks up the item's groups in the unfiltered list, because the filtered list joins a group and its plan into
      // one group.
      const getParentGroups = (item: CriterionItem) => groupsByItemId.get(item.id) ?? [group];
      return [
        title,
        ...getChildren(group).map((item) => createItemRow(item, getParentGroups(item), `${key}-${item.id}`)),
      ];
    });

  const createTreeRow =
    (openGroups: CriterionItem[]) =>
    (item: CriterionItem): ListRow => {
      if (!isGroup(item)) return createItemRow(item, openGroups);
      const onlyItem = findItemSelectedByGroup(criterion, item, settings);
      if (!onlyItem)
        return { key: item.id, kind: "group", title: item.title, item, isSelected: false, note: getNote(item) };
      const row = createItemRow(onlyItem, [...openGroups, item], item.id);
      return { ...row, title: row.isSelected ? getGroupedTitle(item, onlyItem) : item.title };
    };

  return {
    /** Returns the groups that are open at first: those of the selected item, or the only group. */
    getInitialGroups(): CriterionItem[] {
      if (isFlatList) return [];
      const isSelected = criterion.selected !== null;
      const [firstItem] = tree;
      let groups = !isSelected && firstItem && tree.length === 1 && isGroup(firstItem) ? [firstItem] : [];
      for (const [item, parentGroups] of isSelected ? listItemsWithGroups(tree) : []) {
        if (parentGroups.length === 0 || !isSelectedItem(criterion, createSelection(item, parentGroups))) continue;
        groups = parentGroups;
        break;
      }
      return groups[0] && findItemSelectedByGroup(criterion, groups[0], settings) ? [] : groups;
    },

    /**
     * Returns the rows that match the typed text, from all groups. Without a text, returns the rows of the group that
     * was opened last.
     */
    getRows(text = "", openGroups: CriterionItem[] = []): ListRow[] {
      if (isFlatList || hasText(text)) return addElsewhereHeading(createFlatRows(text));
      const currentGroup = openGroups.at(-1);
      return addElsewhereHeading((currentGroup ? getChildren(currentGroup) : tree).map(createTreeRow(openGroups)));
    },
  };
}

const MAX_PREVIEW_ITEMS = 2;

/** Translation keys for the number of further items. */
const MORE_ITEMS_KEYS: Record<string, string | undefined> = declareTranslationKeys({
  activities: "Kiv Search Combined Total Activities",
  areas: "Kiv Search Combined Total Areas",
  provinces_areas: "Kiv Search Combined Total Provinces_areas",
  regions_areas: "Kiv Search Combined Total Regions_areas",
  resources: "Kiv Search Combined Total Resources",
});

/**
 * Returns the rows that match the text in two criteria. If both have matches, shows the first items of each and a row
 * that opens the rest. With `expandedCriterion`, returns all matches of that criterion without a heading.
 */
export function createCombinedRows(
  criteria: Criterion[],
  settings: SearchSettings,
  text: string,
  expandedCriterion?: Criterion,
): ListRow[] {
  const isItemRow = ({ kind }: ListRow) => kind === "answer";
  const results = criteria
    .filter((criterion) => !expandedCriterion || criterion.name === expandedCriterion.name)
    .map((criterion) => ({ criterion, rows: createCriterionListModel(criterion, settings).getRows(text) }))
    .filter(({ rows }) => rows.some(isItemRow));
  return results.flatMap(({ criterion, rows }) => {
    const { name, labels } = criterion;
    const createHeading = (kind: ListRow["kind"], title: string): ListRow => ({
      key: `${name}-${kind}`,
      kind,
      title,
      item: { id: `${name}-${kind}`, title },
      criterion,
      isSelected: false,
    });
    const count = rows.filter(isItemRow).length;
    const lastPreviewIndex = rows.findIndex(
      (row, index) => isItemRow(row) && rows.slice(0, index + 1).filter(isItemRow).length === MAX_PREVIEW_ITEMS,
    );
    const isShortened = results.length > 1 && count > MAX_PREVIEW_ITEMS;
    return [
      ...(expandedCriterion ? [] : [createHeading("title", t(labels.name))]),
      ...(isShortened ? rows.slice(0, lastPreviewIndex + 1) : rows).map((row) => ({
        ...row,
        key: `${name}-${row.key}`,
        criterion,
      })),
      ...(isShortened ? [createHeading("group", t(MORE_ITEMS_KEYS[name] ?? "", [count - MAX_PREVIEW_ITEMS]))] : []),
    ];
  });
}
