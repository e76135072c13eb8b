import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { questions } from "../../../visit/answers.ts";
import { isPrescribed } from "../../../visit/payer.ts";
import { isForAccountOwner } from "../../../visit/visit.ts";
import { suggestPrescribed } from "../criteria/auto-choice.ts";
import { DOUBLE_CRITERION, ELSEWHERE_THAN } from "../criteria/constants.ts";
import { groupInsurancesByTags } from "../criteria/insurance-groups.ts";
import { criterionItems, groupedItems, isOutsideGroups, preselectedResourceItem } from "../criteria/items.ts";
import { findCriterion, idKeyLogic, locationIn } from "../criteria/keys.ts";
import { type Criterion, type Entity, type Item, isPair, type PlatformRecord } from "../criteria/types.ts";
import { isLastPlace } from "../criteria/wizard.ts";
import {
  fetchCatalogueList,
  fetchDistinctResources,
  fetchFirstDate,
  fetchLastVisit,
  type ListAnswer,
  NOT_LOADED,
} from "../requests.ts";
import { levelQuery, oneLevelQuery } from "./list-queries.ts";
import { remembered } from "./route.ts";
import type { Search } from "./search.ts";

type Query = Record<string, unknown>;

export interface CriterionList {
  response: PlatformRecord[];
  data: Item[];
  error: string | null;
  /** The insurances by groups. */
  groups: Item[] | null;
  /** The patient's last doctor, or the insurance for a prescription: chosen unless the patient wants another one. */
  suggested?: Item;
  /** The group of doctors that holds the one whom a link or the doctor's page names. */
  group?: Item;
}

const failed: ListAnswer = { records: [], error: NOT_LOADED };

/** A question whose list fails to come says so, and the next one is asked. */
const orFailed = (answer: Promise<ListAnswer>): Promise<ListAnswer> => answer.catch(() => failed);

async function firstDay({ KIV, settings }: Search): Promise<ListAnswer> {
  const day = settings.asksFirstDate ? await fetchFirstDate(KIV).catch(() => undefined) : undefined;
  return { records: [{ start_date: day || formatTodayInstanceDate(KIV) }], error: null };
}

/**
 * The place of the last visit, which nobody has chosen, hides no doctor: those of other places follow. The address that
 * opened the app may hold on to the same place, where there are no others.
 */
async function doctors(search: Search, query: Query, ask: (query: Query) => Promise<ListAnswer>): Promise<ListAnswer> {
  const { KIV, settings, getState } = search;
  const { criteria, originalQuery } = getState();
  const place = locationIn(criteria);
  const isFixed = [KIV.querystring, originalQuery.forceQuerystring].some(({ areaid }) => !empty(areaid));
  if (!place || isFixed || !isLastPlace(place, settings)) return ask(query);
  const [here, all] = await Promise.all([ask(query), ask(omitKeys(query, questions.place))]);
  const { selected, cart } = place;
  const { title } = (isPair(selected) ? selected.subItem : cart[0]) ?? {};
  const id = idKeyLogic("resources", findCriterion(criteria, "resources")?.keys ?? []);
  const isHere = (doctor: PlatformRecord) => here.records.some((one) => String(one[id]) === String(doctor[id]));
  const others = all.records.filter((doctor) => !isHere(doctor));
  return { ...here, records: [...here.records, ...others.map((one) => ({ ...one, [ELSEWHERE_THAN]: title }))] };
}

function oneLevelRecords(search: Search, criterion: Criterion, narrowing: Query = {}): Promise<ListAnswer> {
  const { name, keys, overwriteAPI, staticData } = criterion;
  if (staticData) return Promise.resolve({ records: staticData, error: null });
  if (name === "dates") return firstDay(search);
  const ask = (query: Query) =>
    orFailed(
      overwriteAPI
        ? fetchDistinctResources(search.KIV, { ...query, group_by: idKeyLogic(name, keys) })
        : fetchCatalogueList(search.KIV, name as Entity, query),
    );
  const query = { ...oneLevelQuery(search, criterion), ...narrowing };
  return name === "resources" ? doctors(search, query, ask) : ask(query);
}

/** The doctor of the patient's last appointment in the chosen group of services, when the list has him. */
async function lastDoctor(
  { KIV, settings, getState, searchObject }: Search,
  doctors: Item[],
): Promise<Item | undefined> {
  const { selected, data } = findCriterion(getState().criteria, "activities") ?? {};
  if (!settings.lastResourceOf || !isPair(selected)) return undefined;
  const nominal = searchObject.get("bundle_nominal_search_for");
  const group = nominal
    ? data?.findLast(({ subData }) => subData?.some(({ id }) => id === String(nominal)))
    : selected.item;
  if (!group) return undefined;
  const byConsumerid = settings.resourcesGroupedBy === "resource_consumerid";
  const visit = await fetchLastVisit(KIV, settings.lastResourceOf, group.id, byConsumerid).catch(() => undefined);
  const ids = (byConsumerid ? (visit?.resources_consumerids ?? []) : [visit?.resourceid]).map(String);
  const doctor = doctors.find(({ id, raw }) => raw && !raw[ELSEWHERE_THAN] && ids.includes(id));
  return doctor && preselectedResourceItem(doctor, byConsumerid);
}

/** The doctors' groups, narrowed to the doctor who is wanted. */
async function groupsOfWanted(search: Search, criterion: Criterion): Promise<ListAnswer> {
  const wanted = criterion.prevSelection as Partial<Item> | null;
  if (!wanted || !isOutsideGroups(wanted)) return { records: [], error: null };
  return oneLevelRecords(search, criterion, { resourceid: wanted.resourceid });
}

async function oneLevelList(search: Search, criterion: Criterion): Promise<CriterionList> {
  const { settings, searchObject } = search;
  const [{ records, error: problem }, own] = await Promise.all([
    oneLevelRecords(search, criterion),
    groupsOfWanted(search, criterion),
  ]);
  // Without an answer nobody can tell that the doctor is not to be had.
  const error = problem ?? (own.error === NOT_LOADED ? NOT_LOADED : null);
  const isFirst = search.getState().criteria[0]?.name === criterion.name;
  const itemsFor = (found: PlatformRecord[]) => criterionItems(criterion, found, { settings, isFirst });
  const entries = itemsFor(records);
  const group = itemsFor(own.records).find(({ raw }) => raw);
  const isForPrescription = criterion.name === "insurances" && isPrescribed(search.KIV, remembered(search).attributes);
  const isOwn = isForAccountOwner(search.KIV, searchObject.get("userid"));
  const items = isForPrescription ? suggestPrescribed(entries, isOwn ? settings.lastInsurance : "") : entries;
  const groups = groupInsurancesByTags(criterion.name, items, settings);
  const doctor = criterion.name === "resources" ? await lastDoctor(search, items) : undefined;
  const suggested = doctor ?? items.find(({ isSuggested }) => isSuggested);
  return {
    response: records,
    data: doctor ? [doctor, ...items] : items,
    error,
    groups,
    suggested,
    ...(group && { group }),
  };
}

async function twoLevelList(search: Search, criterion: Criterion): Promise<CriterionList> {
  const [first, second] = criterion.entities as [Entity, Entity];
  const ask = (entity: Entity) =>
    orFailed(fetchCatalogueList(search.KIV, entity, levelQuery(search, criterion, entity)));
  const groups = await ask(first);
  const members = groups.error ? failed : await ask(second);
  const error = groups.error ?? members.error;
  const content = groupedItems(criterion, error ? [] : groups.records, members.records, search.settings);
  return { ...content, error, groups: null };
}

/** The possible answers to a question, given the answers so far. Never rejects: the next question has to be asked. */
export async function fetchCriterionList(search: Search, criterion: Criterion): Promise<CriterionList> {
  try {
    return await (criterion.type === DOUBLE_CRITERION ? twoLevelList : oneLevelList)(search, criterion);
  } catch (failure) {
    search.KIV.log(failure);
    return { response: [], data: [], error: NOT_LOADED, groups: null };
  }
}
