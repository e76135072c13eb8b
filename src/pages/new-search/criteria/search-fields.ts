import type { AnswerEvent, Question } from "../../../visit/answers.ts";
import {
  BUNDLE_CART,
  CRITERION_ADDRESS_AREA,
  CRITERION_LOCALIZATION_AREA,
  CRITERION_PRESELECTED_INSURANCE,
  CRITERION_PRESELECTED_RESOURCE,
  CRITERION_SUBDATA_NO_SELECTION,
  DOUBLE_CRITERION,
  SINGLE_CRITERION,
} from "./constants.ts";
import { isNoSelection, isOutsideGroups, isPositionOrAddress } from "./items.ts";
import { entityKeys, idKeyLogic, isAnswered, isGroupedLocation, searchObjectKeys } from "./keys.ts";
import {
  type Bundle,
  type Criterion,
  type CriterionKey,
  type CriterionName,
  type Entity,
  type Item,
  isPair,
  isWantedAreas,
  type MultipleCart,
  type PreviousSelection,
} from "./types.ts";

type Fields = Record<string, unknown>;

const blank = (names: string[]): Fields => Object.fromEntries(names.map((name) => [name, ""]));

/** Where places are looked for; nothing for any other item. */
function placeFields(item: Partial<Item> | undefined): Fields | undefined {
  if (item?.id === CRITERION_LOCALIZATION_AREA) {
    return { latitude: item.latitude, longitude: item.longitude, searchByAddress: "0" };
  }
  if (item?.id !== CRITERION_ADDRESS_AREA) return undefined;
  return { latitude: item.address?.latitude, longitude: item.address?.longitude, searchByAddress: "1" };
}

function itemFields(item: Partial<Item>, keys: CriterionKey[]): Fields {
  const fields: Fields = {};
  for (const [name, value] of Object.entries(item)) {
    const key = keys.find((one) => one.key_ui === name);
    if (key?.useInSearchObject) fields[key.key_logic] = value;
  }
  return fields;
}

const areaFields = (cart: Partial<Item>[]): Fields => ({
  ...(cart.length === 1 && placeFields(cart[0])),
  areaid: cart.filter((one) => !isPositionOrAddress(one)).map(({ id }) => id),
});

function emptyFields({ type, keys }: Criterion): Fields {
  if (type === SINGLE_CRITERION) return blank(searchObjectKeys(keys));
  return type === DOUBLE_CRITERION ? blank(keys.map((key) => key.key_logic)) : {};
}

/** What the criterion's answer adds to the search. */
export function criterionToSearchFields(criterion: Criterion): Fields {
  const { name, keys, entities, selected, cart } = criterion;
  if (!selected && cart.length === 0) return emptyFields(criterion);
  if (name === "areas") return areaFields(cart);
  if (!selected) return {};
  if (isPair(selected)) {
    const { item, subItem } = selected;
    const [groups, members] = entities as [Entity, Entity];
    const isWholeGroup = isGroupedLocation(name) && subItem.id === CRITERION_SUBDATA_NO_SELECTION;
    const ofLevel = (entity: Entity) => keys.filter((key) => key.key_entity === entity);
    return {
      ...itemFields(item, ofLevel(groups)),
      ...(isWholeGroup ? blank(entityKeys(keys, members)) : itemFields(subItem, ofLevel(members))),
    };
  }
  if (selected.id === CRITERION_PRESELECTED_INSURANCE) {
    return { insuranceid: selected.insurance_id, insurance_title: selected.insurance_title };
  }
  if (selected.id === CRITERION_PRESELECTED_RESOURCE) {
    const { resourceid, resource_consumerid } = selected;
    return { ...(resourceid && { resourceid }), ...(resource_consumerid && { resource_consumerid }) };
  }
  return placeFields(selected) ?? itemFields(selected, keys);
}

export interface Answers {
  criteria: readonly Criterion[];
  multipleCart: MultipleCart;
  bundle: Bundle | null;
}

/** Several services at once, which the platform wants besides the one chosen last. */
function cartFields({ multipleCart: { cart, mode }, bundle }: Answers): Fields {
  if (cart.length === 0) return {};
  return {
    all_typologyids: cart.map(({ typologyid }) => typologyid),
    all_activityids: cart.map(({ activityid }) => activityid),
    bundle_nominal_search_for: bundle?.bundle_nominal_search_for ?? "",
    bundle_activityid: mode === BUNDLE_CART ? (bundle?.activityid ?? "") : "",
  };
}

/** The search that the answers describe. What a hidden criterion holds is no part of it. */
export const answersToSearchFields = (answers: Answers): Fields =>
  Object.assign(
    {},
    ...answers.criteria.filter(({ isHidden }) => !isHidden).map(criterionToSearchFields),
    cartFields(answers),
  );

/** A wish goes by its id, but the page may have to name it before its list has come, or without. */
function nameField({ keys }: Criterion, { title }: Partial<Item>, entity?: Entity): Fields {
  const key = keys.find((one) => one.key_ui === "title" && one.key_entity === entity && one.useInSearchObject);
  return key && title ? { [key.key_logic]: title } : {};
}

const isName = (field: string) => /title$|name$/i.test(field);

/** The answer that waits for its criterion's list. */
export function waitingFields(criterion: Criterion): Fields {
  const { name, keys, entities, prevSelection: wanted, prevSelectionCart, prevSelectionBundleId } = criterion;
  const isAnswered = criterion.selected !== null || criterion.cart.length > 0;
  const services: Fields = {
    ...(prevSelectionCart?.length && {
      all_typologyids: prevSelectionCart.map(({ typologyid }) => typologyid),
      all_activityids: prevSelectionCart.map(({ activityid }) => activityid),
    }),
    ...(prevSelectionBundleId && { bundle_activityid: prevSelectionBundleId }),
  };
  if (isAnswered || !wanted || isNoSelection(wanted)) return services;
  if (isWantedAreas(wanted)) {
    const [area, ...others] = wanted.values;
    if (!area) return {};
    return { ...areaFields(wanted.values), ...(others.length === 0 && nameField(criterion, area)) };
  }
  if ("item" in wanted) {
    const [groups, members] = entities as [Entity, Entity];
    const isWholeGroup = wanted.subItem.id === CRITERION_SUBDATA_NO_SELECTION;
    return {
      [idKeyLogic(name, keys, groups)]: wanted.item.id,
      ...(!isWholeGroup && {
        [idKeyLogic(name, keys, members)]: wanted.subItem.id,
        ...nameField(criterion, wanted.subItem, members),
      }),
      ...services,
    };
  }
  const place = placeFields(wanted);
  if (place) return place;
  if (isOutsideGroups(wanted)) {
    return { resourceid: wanted.resourceid, ...(wanted.title && { resourceName: wanted.title }) };
  }
  const field = idKeyLogic(name, keys);
  if (name === "dates") return { [field]: wanted.start_date };
  if (name === "times") return { [field]: wanted.minTime };
  if (wanted.id === CRITERION_PRESELECTED_RESOURCE) {
    return { [field]: wanted.resourceid ?? wanted.resource_consumerid };
  }
  const isLast = wanted.id === CRITERION_PRESELECTED_INSURANCE;
  return {
    [field]: isLast ? wanted.insurance_id : wanted.id,
    ...nameField(criterion, isLast ? { title: wanted.insurance_title ?? "" } : wanted),
    ...(wanted.insurance_tags && { insurance_tags: wanted.insurance_tags }),
  };
}

const sameId = (one: unknown, other: unknown) =>
  [one].flat().map(String).sort().join().toLowerCase() === [other].flat().map(String).sort().join().toLowerCase();

function wishFields(criterion: Criterion, wish: PreviousSelection | null): Fields {
  if (!wish) return {};
  const prevSelectionCart = ("item" in wish && wish.services) || criterion.prevSelectionCart;
  return waitingFields({ ...criterion, selected: null, cart: [], prevSelection: wish, prevSelectionCart });
}

const questionOf: Partial<Record<CriterionName, Question>> = {
  activities: "service",
  insurances: "insurance",
  areas: "place",
  provinces_areas: "place",
  regions_areas: "place",
  resources: "doctor",
  dates: "day",
  times: "hours",
};

/** What the person wants of a question that has no answer, or one that does not count. */
function openWish({ missed, isFilledIn, selected, cart, prevSelection }: Criterion): PreviousSelection | null {
  if (missed || isFilledIn) return missed;
  return selected ?? (cart.length > 0 ? { type: "CART", values: cart } : prevSelection);
}

/** What the visit has to know of an answer: whose it is, and what the person had wanted. */
export function answerEvents(criterion: Criterion, answers: Answers): AnswerEvent[] {
  const question = questionOf[criterion.name];
  const fields = { ...criterionToSearchFields(criterion), ...(criterion.name === "activities" && cartFields(answers)) };
  if (!question) return [];
  if (criterion.isHidden || !isAnswered(criterion)) {
    const isWaiting = Object.keys(waitingFields(criterion)).length > 0;
    // A list that is still to come may hold the answer.
    if (isWaiting && !criterion.isHidden && !criterion.hasFetched && !criterion.missed) return [];
    const fields = wishFields(criterion, openWish(criterion));
    const isWanted = Object.keys(fields).length > 0;
    return [
      { type: "give", question, fields },
      ...(isWanted ? [{ type: "fillIn", question, fields: {} } as const] : []),
    ];
  }
  if (!criterion.isFilledIn) return [{ type: "give", question, fields }];
  const own = wishFields(criterion, criterion.missed);
  return [
    { type: "give", question, fields: own },
    { type: "fillIn", question, fields },
  ];
}

/** Whether the criterion's answer is the one that was wanted. */
export function answersWish(criterion: Criterion, wish: PreviousSelection): boolean {
  const fields = criterionToSearchFields(criterion);
  // A set of services is chosen like any other service.
  const given: Fields = { bundle_activityid: fields.activityid, ...fields };
  const wanted = wishFields(criterion, wish);
  return Object.entries(wanted).every(([name, value]) => !value || isName(name) || sameId(value, given[name]));
}

/** Answers that are still to be given again: the route names them as well, so that a reload loses none. */
export const waitingSearchFields = (criteria: readonly Criterion[]): Fields =>
  Object.assign({}, ...criteria.filter(({ isHidden }) => !isHidden).map(waitingFields));

/** Kept from one answer to the next although no criterion writes them. */
export const carriedFields = [
  "combinedEntity",
  "init_start_date",
  "priority",
  "prescription_code",
  "user_idnumber",
  "userid",
  "cache_group",
] as const;
