import { wholeNumber } from "../../../utilities/numbers.ts";
import { insuranceForPrescription } from "../../../visit/payer.ts";
import {
  CRITERION_PRESELECTED_INSURANCE,
  CRITERION_PRESELECTED_RESOURCE,
  CRITERION_SUBDATA_NO_SELECTION,
  DOUBLE_CRITERION,
} from "./constants.ts";
import { hasPlans } from "./insurance-groups.ts";
import { isNoSelection, isOutsideGroups, isPositionOrAddress } from "./items.ts";
import { isAnswered, isGroupedLocation } from "./keys.ts";
import type { SearchSettings } from "./settings.ts";
import {
  type CartEntry,
  type CartPair,
  type Criterion,
  type Item,
  isPair,
  isWantedAreas,
  type PairChoice,
  type PreviousSelection,
  type WantedPair,
} from "./types.ts";

const isReal = (item: Item) => !isNoSelection(item) && !isPositionOrAddress(item);

const byId = (items: Item[], id: string | undefined) => items.find((item) => item.id === id);

/** The insurance again as it was found, under its tag. */
function wantedInsurance(wanted: Partial<Item>, data: Item[], groups: Item[] | null, grouping: number) {
  const id = wanted.insurance_id ?? wanted.id;
  const last = groups?.find((entry) => entry.id === CRITERION_PRESELECTED_INSURANCE);
  const { insurance_tags } = wanted;
  if (groups && insurance_tags) {
    if (!hasPlans(grouping, data)) return byId(groups.find(({ title }) => title === insurance_tags)?.subData ?? [], id);
    const insurance = byId(data, id);
    return insurance && { ...insurance, insurance_tags };
  }
  return last && last.insurance_id === id ? last : byId(data, id);
}

/** The entry that the wish stands for, when the list still has it. */
function restored(criterion: Criterion, data: Item[], groups: Item[] | null, settings: SearchSettings) {
  const { name } = criterion;
  const wanted = criterion.prevSelection as Partial<Item>;
  const { start_date, id } = wanted;
  if (name === "dates" && start_date) return { id: start_date, start_date, title: start_date, raw: { start_date } };
  if (name === "times") return data.find(({ minTime }) => wholeNumber(minTime) === wholeNumber(wanted.minTime));
  if (name === "insurances") return wantedInsurance(wanted, data, groups, settings.insurancesGroupedByTags);
  if (name === "resources") {
    if (isOutsideGroups(wanted)) return undefined;
    const last = byId(data, CRITERION_PRESELECTED_RESOURCE);
    const wantedId = id === CRITERION_PRESELECTED_RESOURCE ? (wanted.resourceid ?? wanted.resource_consumerid) : id;
    if (last && (last.resourceid === wantedId || last.resource_consumerid === wantedId)) return last;
    return byId(data, wantedId ?? undefined);
  }
  return byId(data, id);
}

/** Marks the insurance that takes a prescription, for whoever searches with one. */
export function suggestPrescribed(insurances: Item[], own: string): Item[] {
  const takesPrescriptions = ({ raw }: Item) => wholeNumber(raw?.prescription_code_enabled) === 1;
  const suggested = insuranceForPrescription(insurances, takesPrescriptions, ({ id }) => id === own);
  return insurances.map((one) => (one === suggested ? { ...one, isSuggested: true } : one));
}

/** The list leaves no choice: one entry, besides those that stand for none or for a position. */
function onlyEntry(data: Item[]): Item | undefined {
  const real = data.filter(isReal);
  return real.length === 1 ? real[0] : undefined;
}

/** The person has said no to the answer that the page would give by itself, and is not asked again. */
export function isDeclined({ name, data, selected, prevSelection }: Criterion): boolean {
  if (selected) return false;
  if (isNoSelection(prevSelection)) return true;
  if (!data?.some(isNoSelection)) return false;
  return name === "insurances"
    ? onlyEntry(data) !== undefined || data.some(({ isSuggested }) => isSuggested)
    : byId(data, CRITERION_PRESELECTED_RESOURCE) !== undefined;
}

/** The answer that a one-level criterion gets by itself when its list arrives. */
export function chooseEntry(
  criterion: Criterion,
  data: Item[],
  groups: Item[] | null,
  settings: SearchSettings,
): Item | undefined {
  const isRefused = isNoSelection(criterion.prevSelection) && data.some(isNoSelection);
  if (isRefused && criterion.name === "insurances") return undefined;
  const again = !isRefused && criterion.prevSelection && restored(criterion, data, groups, settings);
  if (again) return again;
  const only = onlyEntry(data);
  if (!only || !groups) return only;
  // Reported with its tag, as if the person had found it in its group.
  const tag = only.tags?.[0];
  return tag ? { ...only, insurance_tags: tag } : only;
}

/** The same for `areas`, whose answer may be several places. */
export function chooseAreas(criterion: Criterion, data: Item[]): Item[] {
  const wanted = isWantedAreas(criterion.prevSelection) ? criterion.prevSelection.values : [];
  const [first] = wanted;
  if (wanted.length === 1 && isPositionOrAddress(first)) return wanted as Item[];
  const ids = new Set(wanted.map(({ id }) => id));
  const again = data.filter(({ id }) => ids.has(id));
  if (again.length > 0) return again;
  const only = onlyEntry(data);
  return only ? [only] : [];
}

const isWholeGroup = ({ id }: Item) => id === CRITERION_SUBDATA_NO_SELECTION;

function onlyPair({ name }: Criterion, data: Item[], settings: SearchSettings): PairChoice | undefined {
  const groups = data.filter(isReal);
  const [item] = groups;
  const children = item?.subData ?? [];
  if (!item || groups.length > 1) return undefined;
  if (!isGroupedLocation(name)) {
    const [subItem] = children;
    return subItem && children.length === 1 ? { item, subItem } : undefined;
  }
  const [whole, ...places] = children;
  if (whole && isWholeGroup(whole) && settings.choosesWholeGroup) return { item, subItem: whole };
  return places[0] && places.length === 1 ? { item, subItem: places[0] } : undefined;
}

/** There is one possible answer, which the page has given: nothing to choose. */
export function isCriterionBlocked(criterion: Criterion, settings: SearchSettings): boolean {
  const { name, type, data, cart, selected } = criterion;
  if (!data || name === "dates" || !isAnswered(criterion)) return false;
  const answer = cart[0] ?? selected;
  if (!isPair(answer) && isPositionOrAddress(answer)) return false;
  if (type === DOUBLE_CRITERION) return onlyPair(criterion, data, settings) !== undefined;
  // The last doctor and the same one in the list are one answer.
  const last = byId(data, CRITERION_PRESELECTED_RESOURCE);
  const isLast = ({ id }: Item) => last !== undefined && (last.resourceid === id || last.resource_consumerid === id);
  const isOnly = onlyEntry(data.filter((item) => item !== last)) !== undefined;
  if (last) return isOnly && data.length === 2 && data.some(isLast);
  // Whoever has one insurance may still want to pay without it.
  return isOnly && !(name === "insurances" && data.some(isNoSelection));
}

const findPair = (data: Item[], groupId: unknown, childId: unknown): PairChoice | undefined => {
  const isChild = ({ id }: Item) => id === childId;
  const item = data.find(({ id, subData }) => (groupId ? id === groupId : subData?.some(isChild)));
  const subItem = item?.subData?.find(isChild);
  return item && subItem && { item, subItem };
};

const isWantedPair = (wanted: PreviousSelection): wanted is PairChoice => "item" in wanted;

/** The answer that a two-level criterion gets by itself: a pair, or the position or address as it was. */
export function choosePair(
  criterion: Criterion,
  data: Item[],
  settings: SearchSettings,
): PairChoice | Item | undefined {
  const { prevSelection: wanted, prevSelectionBundleId: bundleId } = criterion;
  if (wanted && !isWantedPair(wanted) && !isWantedAreas(wanted)) return { ...wanted } as Item;
  const only = onlyPair(criterion, data, settings);
  if (only) return only;
  const again = wanted && isWantedPair(wanted) && findPair(data, wanted.item.id, wanted.subItem.id);
  if (again) return again;
  const group = bundleId ? data.find(({ subData }) => subData?.some(({ id }) => id === bundleId)) : undefined;
  return group && findPair(data, group.id, bundleId);
}

export const toCartEntry = ({ item, subItem }: PairChoice): CartEntry => ({
  typologyid: item.id,
  typologyTitle: item.title,
  activityid: subItem.id,
  activityTitle: subItem.title,
});

/** Several services as one wish. */
export function wantedServices(services: CartPair[]): WantedPair | null {
  const [first] = services;
  if (!first) return null;
  const { typologyid, activityid, activityTitle: title } = first;
  return { item: { id: typologyid }, subItem: { id: activityid, ...(title && { title }) }, services };
}

/** The services of a cart that the list still has. */
export const findPairs = (data: Item[], pairs: CartPair[]): PairChoice[] =>
  pairs.flatMap(({ typologyid, activityid }) => findPair(data, typologyid, activityid) ?? []);
