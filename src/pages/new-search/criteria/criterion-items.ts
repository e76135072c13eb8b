import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { addGroupToTitle } from "../../../utilities/search-text.ts";
import {
  CRITERION_ADDRESS_AREA,
  CRITERION_LOCALIZATION_AREA,
  CRITERION_NO_SELECTION,
  CRITERION_PRESELECTED_INSURANCE,
  CRITERION_PRESELECTED_RESOURCE,
  CRITERION_SUBDATA_NO_SELECTION,
} from "./constants.ts";
import { isDeferredBookability, isGroupedLocationCriterion } from "./criterion-helpers.ts";
import {
  type CatalogueEntity,
  type Criterion,
  type CriterionFieldMapping,
  type CriterionItem,
  isPreviousAreas,
  type PlatformRecord,
  type PreviousSelection,
  type SearchAddress,
} from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";

export const noSelectionItem = (key: string): CriterionItem => ({
  id: CRITERION_NO_SELECTION,
  title: t(key),
  subData: [],
});

export const subdataNoSelectionItem = (key: string): CriterionItem => ({
  id: CRITERION_SUBDATA_NO_SELECTION,
  title: t(key),
});

export const localizationItem = (
  key: string,
  latitude: CriterionItem["latitude"] = null,
  longitude: CriterionItem["longitude"] = null,
): CriterionItem => ({ id: CRITERION_LOCALIZATION_AREA, title: t(key), subData: [], latitude, longitude });

export const addressItem = (key: string, address: SearchAddress = {}): CriterionItem => ({
  id: CRITERION_ADDRESS_AREA,
  title: t(key),
  subData: [],
  address,
});

/** Creates the item that suggests the patient's last insurance. It contains that insurance's record. */
export const preselectedInsuranceItem = (insurance: CriterionItem): CriterionItem => ({
  ...insurance,
  id: CRITERION_PRESELECTED_INSURANCE,
  title: `${t("KIV Last Insurance Used")} ${insurance.title}`,
  subData: [],
  insurance_id: insurance.id,
  insurance_title: insurance.title,
});

/** Creates the item that suggests the doctor of the patient's last appointment. It contains that doctor's record. */
export const preselectedResourceItem = (doctor: CriterionItem, byConsumerid: boolean): CriterionItem => ({
  ...doctor,
  id: CRITERION_PRESELECTED_RESOURCE,
  title: `${t("KIV Last Resource Selected")} ${doctor.title}`,
  subData: [],
  resourceid: byConsumerid ? null : doctor.id,
  resource_consumerid: byConsumerid ? doctor.id : null,
});

const NEARBY_ITEM_IDS = [CRITERION_LOCALIZATION_AREA, CRITERION_ADDRESS_AREA];
/** True for the items "near me" and "address", which search for locations nearby. */
export const isPositionOrAddress = (item: { id?: string } | null | undefined): boolean =>
  NEARBY_ITEM_IDS.includes(item?.id ?? "");

export const isNoSelection = (item: object | null | undefined): boolean =>
  item !== null && item !== undefined && "id" in item && item.id === CRITERION_NO_SELECTION;

export const placeholderTitle = ({ labels, compulsory }: Pick<Criterion, "labels" | "compulsory">): string =>
  t(compulsory ? labels.compulsoryPlaceholder : labels.notCompulsoryPlaceholder);

export const getGroupedTitle = (group: { title: string }, child: { title: string }): string =>
  addGroupToTitle(group.title, child.title);

/**
 * True if the URL has selected the doctor by the doctor's own id, although the list groups doctors by another field.
 */
export const isDoctorWithoutGroupId = ({ id, resourceid }: Partial<CriterionItem>): boolean =>
  Boolean(resourceid) && id === resourceid;

/** Returns the items that a selection contains. Only services and locations can be several. */
function getSelectedItems(selection: PreviousSelection): Pick<Partial<CriterionItem>, "id" | "title">[] {
  if (isPreviousAreas(selection)) return selection.values;
  if (!("item" in selection)) return [selection];
  const { item, subItem, services } = selection;
  if (services) return services.map(({ activityid, activityTitle }) => ({ id: activityid, title: activityTitle }));
  // Adds the name of the province or region to "all locations".
  const isWholeGroup = subItem.id === CRITERION_SUBDATA_NO_SELECTION && item.title && subItem.title;
  return [isWholeGroup ? { ...subItem, title: addGroupToTitle(item.title ?? "", subItem.title ?? "") } : subItem];
}

/** Joins the known titles of the selected items with commas. Leaves out the items with the given ids. */
export const joinSelectionTitles = (selection: PreviousSelection, excludedIds: readonly string[] = []): string =>
  getSelectedItems(selection)
    .flatMap(({ id, title }) => (title && !excludedIds.includes(id ?? "") ? title : []))
    .join(", ");

/** Adds a title to the selected item that has this id. Returns the changed selection. */
export function addTitleToSelectedItem<Value extends PreviousSelection | null>(
  selection: Value,
  id: string,
  title: string,
): Value {
  const addTitle = (item: Partial<CriterionItem>) => (item.id === id ? { ...item, title } : item);
  if (!selection) return selection;
  if (isPreviousAreas(selection)) return { ...selection, values: selection.values.map(addTitle) };
  if (!("item" in selection)) return addTitle(selection) as Value;
  const services = selection.services?.map((service) =>
    service.activityid === id ? { ...service, activityTitle: title } : service,
  );
  return { ...selection, subItem: addTitle(selection.subItem), ...(services && { services }) };
}

/** Creates an item from the platform's record. In lists with groups, all ids are in lower case. */
function createCriterionItem(
  record: PlatformRecord,
  keys: CriterionFieldMapping[],
  isLowerCase = false,
): CriterionItem {
  const fields = Object.fromEntries(keys.map((key) => [key.key_ui, record[key.key_logic]]));
  const id = String(fields.id ?? fields.start_date ?? "");
  return { ...fields, id: isLowerCase ? id.toLowerCase() : id, title: String(fields.title ?? ""), raw: record };
}

/** The platform sends the tags of an insurance as one text, separated by commas. */
const parseTags = (tags: unknown): string[] =>
  Array.isArray(tags) ? tags : empty(tags) ? [] : String(tags).split(",");

export interface UngroupedItemOptions {
  settings: SearchSettings;
  /** True if the criterion is the first of the search. */
  isFirst: boolean;
}

/** Creates the items of a list without groups, with special items such as "no selection" at the top. */
export function createUngroupedItems(
  criterion: Criterion,
  records: PlatformRecord[],
  options: UngroupedItemOptions,
): CriterionItem[] {
  const { name, keys, labels } = criterion;
  const { settings, isFirst } = options;
  let items = records.map((record) => createCriterionItem(record, keys));
  if (name === "times") items = items.map((item) => ({ ...item, title: t(item.title) }));
  if (name === "insurances") items = items.map((item) => ({ ...item, tags: parseTags(item.tags) }));
  // Removes the notice about requests if the insurance is the first criterion, because the user must still choose a
  // service.
  if (name === "insurances" && isFirst) {
    items = items.map((item) => (isDeferredBookability(item.bookability) ? { ...item, description: null } : item));
  }
  if (items.length > 0 && !criterion.compulsory && name !== "dates" && !criterion.insideCombined) {
    items.unshift(noSelectionItem(labels.notCompulsoryPlaceholder));
  }
  return name === "areas" ? [...createNearbyItems(settings), ...items] : items;
}

function createNearbyItems(settings: SearchSettings): CriterionItem[] {
  if (settings.offersPosition) return [localizationItem("KIV Near Me")];
  return settings.offersAddress ? [addressItem("KIV Select Address")] : [];
}

/** Adds the synonyms of each service to its record. The platform sends them as separate records. */
function addSynonymsToServices(records: PlatformRecord[]): PlatformRecord[] {
  const synonyms = new Map<string, unknown[]>();
  for (const record of records) {
    const { activityTitle: title } = record;
    if (empty(record.isActivityWebTitle) || empty(title)) continue;
    const id = String(record.activityid);
    const titles = synonyms.get(id);
    if (titles) titles.push(title);
    else synonyms.set(id, [title]);
  }
  return records
    .filter((record) => empty(record.isActivityWebTitle))
    .map((record) => ({ ...record, synonyms: synonyms.get(String(record.activityid)) ?? [] }));
}

const toLowerCaseText = (value: unknown) => String(value ?? "").toLowerCase();

/** Creates the content of a list with groups: the platform's records, and the groups with their items. */
export function createGroupedListContent(
  criterion: Criterion,
  groups: PlatformRecord[],
  members: PlatformRecord[],
  settings: SearchSettings,
): { response: PlatformRecord[]; data: CriterionItem[] } {
  const { name, keys, labels, entities } = criterion;
  const [groupEntity, memberEntity] = entities as [CatalogueEntity, CatalogueEntity];
  const groupKeys = keys.filter((key) => key.key_entity === groupEntity);
  const memberKeys = keys.filter((key) => key.key_entity === memberEntity);
  const joinField = groupKeys.find((key) => key.key_ui === "id")?.key_logic ?? "";
  const recordsByGroup = new Map<string, PlatformRecord[]>();
  for (const record of memberEntity === "activities" ? addSynonymsToServices(members) : members) {
    const group = toLowerCaseText(record[joinField]);
    const groupRecords = recordsByGroup.get(group);
    if (groupRecords) groupRecords.push(record);
    else recordsByGroup.set(group, [record]);
  }
  const response = groups.map((record) => ({
    ...record,
    [memberEntity]: recordsByGroup.get(toLowerCaseText(record[joinField])) ?? [],
  }));
  const isLocationCriterion = isGroupedLocationCriterion(name);
  const data = response.map((record) => ({
    ...createCriterionItem(record, groupKeys, true),
    subData: [
      ...(isLocationCriterion ? [subdataNoSelectionItem(labels.notCompulsorySubdataPlaceholder)] : []),
      ...(record[memberEntity] as PlatformRecord[]).map((member) => createCriterionItem(member, memberKeys, true)),
    ],
  }));
  if (!criterion.compulsory && data.length > 0) {
    data.unshift({ ...noSelectionItem(labels.notCompulsoryPlaceholder), subData: [] });
  }
  return { response, data: isLocationCriterion ? [...createNearbyItems(settings), ...data] : data };
}
