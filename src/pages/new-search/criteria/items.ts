import { t } from "../../../phrases/translator.ts";
import { groupedTitle } from "../../../utilities/comparable.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  CRITERION_ADDRESS_AREA,
  CRITERION_LOCALIZATION_AREA,
  CRITERION_NO_SELECTION,
  CRITERION_PRESELECTED_INSURANCE,
  CRITERION_PRESELECTED_RESOURCE,
  CRITERION_SUBDATA_NO_SELECTION,
} from "./constants.ts";
import { isDeferredBookability, isGroupedLocation } from "./keys.ts";
import type { SearchSettings } from "./settings.ts";
import {
  type AddressOfArea,
  type Criterion,
  type CriterionKey,
  type Entity,
  type Item,
  isWantedAreas,
  type PlatformRecord,
  type PreviousSelection,
} from "./types.ts";

export const noSelectionItem = (key: string): Item => ({ id: CRITERION_NO_SELECTION, title: t(key), subData: [] });

export const subdataNoSelectionItem = (key: string): Item => ({ id: CRITERION_SUBDATA_NO_SELECTION, title: t(key) });

export const localizationItem = (
  key: string,
  latitude: Item["latitude"] = null,
  longitude: Item["longitude"] = null,
): Item => ({ id: CRITERION_LOCALIZATION_AREA, title: t(key), subData: [], latitude, longitude });

export const addressItem = (key: string, address: AddressOfArea = {}): Item => ({
  id: CRITERION_ADDRESS_AREA,
  title: t(key),
  subData: [],
  address,
});

/** The patient's last insurance; for every rule it is that insurance. */
export const preselectedInsuranceItem = (insurance: Item): Item => ({
  ...insurance,
  id: CRITERION_PRESELECTED_INSURANCE,
  title: `${t("KIV Last Insurance Used")} ${insurance.title}`,
  subData: [],
  insurance_id: insurance.id,
  insurance_title: insurance.title,
});

/** The patient's last doctor; for every rule it is that doctor. */
export const preselectedResourceItem = (doctor: Item, byConsumerid: boolean): Item => ({
  ...doctor,
  id: CRITERION_PRESELECTED_RESOURCE,
  title: `${t("KIV Last Resource Selected")} ${doctor.title}`,
  subData: [],
  resourceid: byConsumerid ? null : doctor.id,
  resource_consumerid: byConsumerid ? doctor.id : null,
});

const placeless = [CRITERION_LOCALIZATION_AREA, CRITERION_ADDRESS_AREA];
/** A position or an address, around which places are looked for. */
export const isPositionOrAddress = (item: { id?: string } | null | undefined): boolean =>
  placeless.includes(item?.id ?? "");

export const isNoSelection = (item: object | null | undefined): boolean =>
  item !== null && item !== undefined && "id" in item && item.id === CRITERION_NO_SELECTION;

/** What the criterion says while nothing is chosen. */
export const placeholderTitle = ({ labels, compulsory }: Pick<Criterion, "labels" | "compulsory">): string =>
  t(compulsory ? labels.compulsoryPlaceholder : labels.notCompulsoryPlaceholder);

export const pairTitle = (group: { title: string }, child: { title: string }): string =>
  groupedTitle(group.title, child.title);

/** The wish names a doctor by an id of their own, and the list has groups of doctors. */
export const isOutsideGroups = ({ id, resourceid }: Partial<Item>): boolean => Boolean(resourceid) && id === resourceid;

/** The single services or places of a wish. */
function partsOf(wish: PreviousSelection): Pick<Partial<Item>, "id" | "title">[] {
  if (isWantedAreas(wish)) return wish.values;
  if (!("item" in wish)) return [wish];
  const { item, subItem, services } = wish;
  if (services) return services.map(({ activityid, activityTitle }) => ({ id: activityid, title: activityTitle }));
  // All places of a province are none without its name.
  const isWhole = subItem.id === CRITERION_SUBDATA_NO_SELECTION && item.title && subItem.title;
  return [isWhole ? { ...subItem, title: groupedTitle(item.title ?? "", subItem.title ?? "") } : subItem];
}

/** A wish in words, as far as they are known; without the places or services that it was given. */
export const wishTitle = (wish: PreviousSelection, given: readonly string[] = []): string =>
  partsOf(wish)
    .flatMap(({ id, title }) => (title && !given.includes(id ?? "") ? title : []))
    .join(", ");

/** The wish with the name of the answer that has this id. */
export function nameWish<Wish extends PreviousSelection | null>(wish: Wish, id: string, title: string): Wish {
  const name = (item: Partial<Item>) => (item.id === id ? { ...item, title } : item);
  if (!wish) return wish;
  if (isWantedAreas(wish)) return { ...wish, values: wish.values.map(name) };
  if (!("item" in wish)) return name(wish) as Wish;
  const services = wish.services?.map((one) => (one.activityid === id ? { ...one, activityTitle: title } : one));
  return { ...wish, subItem: name(wish.subItem), ...(services && { services }) };
}

/** Services, places and their groups are known by ids in lower case. */
function toItem(record: PlatformRecord, keys: CriterionKey[], isLowerCase = false): Item {
  const fields = Object.fromEntries(keys.map((key) => [key.key_ui, record[key.key_logic]]));
  const id = String(fields.id ?? fields.start_date ?? "");
  return { ...fields, id: isLowerCase ? id.toLowerCase() : id, title: String(fields.title ?? ""), raw: record };
}

/** The platform sends the groups of an insurance as one text. */
const tagList = (tags: unknown): string[] => (Array.isArray(tags) ? tags : empty(tags) ? [] : String(tags).split(","));

export interface OneLevelOptions {
  settings: SearchSettings;
  /** The criterion stands first in the list. */
  isFirst: boolean;
}

/** The list of a one-level criterion, headed by its special entries. */
export function criterionItems(criterion: Criterion, records: PlatformRecord[], options: OneLevelOptions): Item[] {
  const { name, keys, labels } = criterion;
  const { settings, isFirst } = options;
  let items = records.map((record) => toItem(record, keys));
  if (name === "times") items = items.map((item) => ({ ...item, title: t(item.title) }));
  if (name === "insurances") items = items.map((item) => ({ ...item, tags: tagList(item.tags) }));
  // The notice belongs to the request; an insurance that is asked for first leads to the services.
  if (name === "insurances" && isFirst) {
    items = items.map((item) => (isDeferredBookability(item.bookability) ? { ...item, description: null } : item));
  }
  if (items.length > 0 && !criterion.compulsory && name !== "dates" && !criterion.insideCombined) {
    items.unshift(noSelectionItem(labels.notCompulsoryPlaceholder));
  }
  return name === "areas" ? [...nearbyItems(settings), ...items] : items;
}

function nearbyItems(settings: SearchSettings): Item[] {
  if (settings.offersPosition) return [localizationItem("KIV Near Me")];
  return settings.offersAddress ? [addressItem("KIV Select Address")] : [];
}

/** Activities under the name that patients know, with their other names; those come as records of their own. */
function withSynonyms(records: PlatformRecord[]): PlatformRecord[] {
  const others = new Map<string, unknown[]>();
  for (const record of records) {
    const { activityTitle: title } = record;
    if (empty(record.isActivityWebTitle) || empty(title)) continue;
    const id = String(record.activityid);
    const titles = others.get(id);
    if (titles) titles.push(title);
    else others.set(id, [title]);
  }
  return records
    .filter((record) => empty(record.isActivityWebTitle))
    .map((record) => ({ ...record, synonyms: others.get(String(record.activityid)) ?? [] }));
}

const lower = (value: unknown) => String(value ?? "").toLowerCase();

/** The groups of a two-level criterion with their entries. */
export function groupedItems(
  criterion: Criterion,
  groups: PlatformRecord[],
  members: PlatformRecord[],
  settings: SearchSettings,
): { response: PlatformRecord[]; data: Item[] } {
  const { name, keys, labels, entities } = criterion;
  const [groupEntity, memberEntity] = entities as [Entity, Entity];
  const groupKeys = keys.filter((key) => key.key_entity === groupEntity);
  const memberKeys = keys.filter((key) => key.key_entity === memberEntity);
  const joinField = groupKeys.find((key) => key.key_ui === "id")?.key_logic ?? "";
  const byGroup = new Map<string, PlatformRecord[]>();
  for (const record of memberEntity === "activities" ? withSynonyms(members) : members) {
    const group = lower(record[joinField]);
    const list = byGroup.get(group);
    if (list) list.push(record);
    else byGroup.set(group, [record]);
  }
  const response = groups.map((record) => ({ ...record, [memberEntity]: byGroup.get(lower(record[joinField])) ?? [] }));
  const isPlaces = isGroupedLocation(name);
  const data = response.map((record) => ({
    ...toItem(record, groupKeys, true),
    subData: [
      ...(isPlaces ? [subdataNoSelectionItem(labels.notCompulsorySubdataPlaceholder)] : []),
      ...(record[memberEntity] as PlatformRecord[]).map((member) => toItem(member, memberKeys, true)),
    ],
  }));
  if (!criterion.compulsory && data.length > 0) {
    data.unshift({ ...noSelectionItem(labels.notCompulsoryPlaceholder), subData: [] });
  }
  return { response, data: isPlaces ? [...nearbyItems(settings), ...data] : data };
}
