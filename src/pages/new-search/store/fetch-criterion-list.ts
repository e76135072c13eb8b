import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { isForAccountHolder } from "../../../scheduling/booking-draft.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import { isSearchWithPrescription } from "../../../scheduling/search-insurance.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { markSuggestedInsurance } from "../criteria/auto-selection.ts";
import { DOUBLE_CRITERION, WORKS_ELSEWHERE_FIELD } from "../criteria/constants.ts";
import { findCriterion, findLocationCriterion, idKeyLogic } from "../criteria/criterion-helpers.ts";
import {
  createGroupedListContent,
  createUngroupedItems,
  isDoctorWithoutGroupId,
  preselectedResourceItem,
} from "../criteria/criterion-items.ts";
import {
  type CatalogueEntity,
  type Criterion,
  type CriterionItem,
  isGroupedItem,
  type PlatformRecord,
} from "../criteria/criterion-types.ts";
import { groupInsurancesByTags } from "../criteria/insurance-groups.ts";
import { isLastBookedAreaAutoSelected } from "../criteria/wizard-state.ts";
import {
  fetchCatalogueList,
  fetchDistinctResources,
  fetchFirstFreeDay,
  fetchLastAppointment,
  LIST_ERROR_KEY,
  type ListResponse,
} from "../requests.ts";
import type { Search } from "./create-search.ts";
import { createGroupedListQuery, createListQuery } from "./list-queries.ts";
import { getSearchWithPendingSelections } from "./search-route.ts";

type QueryFields = Record<string, unknown>;

export interface CriterionList {
  response: PlatformRecord[];
  data: CriterionItem[];
  error: string | null;
  /** The insurances in groups. Null for other criteria, and if insurances are not grouped. */
  groups: CriterionItem[] | null;
  /**
   * The patient's last doctor, or the insurance for a prescription. It is selected unless the patient chooses another
   * item.
   */
  suggestedItem?: CriterionItem;
  /** The group that contains the doctor whom a link has selected. */
  selectedDoctorGroup?: CriterionItem;
}

const failedListResponse: ListResponse = { records: [], error: LIST_ERROR_KEY };

/** Returns an error instead of rejecting, so that the card shows it and the next list is still fetched. */
const catchListError = (response: Promise<ListResponse>): Promise<ListResponse> =>
  response.catch(() => failedListResponse);

async function fetchFirstDayList({ KIV, settings }: Search): Promise<ListResponse> {
  const day = settings.fetchesFirstDate ? await fetchFirstFreeDay(KIV).catch(() => undefined) : undefined;
  return { records: [{ start_date: day || formatTodayInstanceDate(KIV) }], error: null };
}

/**
 * Fetches the doctors. If the app has only suggested the location of the last appointment, doctors of other locations
 * are added at the end. This does not apply if the URL forces that location.
 */
async function fetchDoctors(
  search: Search,
  query: QueryFields,
  fetchList: (query: QueryFields) => Promise<ListResponse>,
): Promise<ListResponse> {
  const { KIV, settings, getState } = search;
  const { criteria, originalQuery } = getState();
  const location = findLocationCriterion(criteria);
  const isLocationForced = [KIV.querystring, originalQuery.forceQuerystring].some(({ areaid }) => !empty(areaid));
  if (!location || isLocationForced || !isLastBookedAreaAutoSelected(location, settings)) return fetchList(query);
  const [localDoctors, allDoctors] = await Promise.all([
    fetchList(query),
    fetchList(omitKeys(query, CRITERIA_GROUPS.location)),
  ]);
  const { selected, cart } = location;
  const { title } = (isGroupedItem(selected) ? selected.subItem : cart[0]) ?? {};
  const id = idKeyLogic("resources", findCriterion(criteria, "resources")?.keys ?? []);
  const isLocalDoctor = (doctor: PlatformRecord) =>
    localDoctors.records.some((localDoctor) => String(localDoctor[id]) === String(doctor[id]));
  const otherDoctors = allDoctors.records.filter((doctor) => !isLocalDoctor(doctor));
  return {
    ...localDoctors,
    records: [
      ...localDoctors.records,
      ...otherDoctors.map((doctor) => ({ ...doctor, [WORKS_ELSEWHERE_FIELD]: title })),
    ],
  };
}

function fetchListRecords(search: Search, criterion: Criterion, extraQuery: QueryFields = {}): Promise<ListResponse> {
  const { name, keys, overwriteAPI, staticData } = criterion;
  if (staticData) return Promise.resolve({ records: staticData, error: null });
  if (name === "dates") return fetchFirstDayList(search);
  const fetchList = (query: QueryFields) =>
    catchListError(
      overwriteAPI
        ? fetchDistinctResources(search.KIV, { ...query, group_by: idKeyLogic(name, keys) })
        : fetchCatalogueList(search.KIV, name as CatalogueEntity, query),
    );
  const query = { ...createListQuery(search, criterion), ...extraQuery };
  return name === "resources" ? fetchDoctors(search, query, fetchList) : fetchList(query);
}

/**
 * Fetches the patient's last appointment for the selected group of services. Returns its doctor if the list contains
 * that doctor.
 */
async function fetchLastDoctorItem(
  { KIV, settings, getState, searchObject }: Search,
  doctors: CriterionItem[],
): Promise<CriterionItem | undefined> {
  const { selected, data } = findCriterion(getState().criteria, "activities") ?? {};
  if (!settings.lastDoctorPatientId || !isGroupedItem(selected)) return undefined;
  const doctorServiceId = searchObject.get("bundle_nominal_search_for");
  const group = doctorServiceId
    ? data?.findLast(({ subData }) => subData?.some(({ id }) => id === String(doctorServiceId)))
    : selected.item;
  if (!group) return undefined;
  const byConsumerid = settings.resourcesGroupedBy === "resource_consumerid";
  const lastAppointment = await fetchLastAppointment(KIV, settings.lastDoctorPatientId, group.id, byConsumerid).catch(
    () => undefined,
  );
  const ids = (byConsumerid ? (lastAppointment?.resources_consumerids ?? []) : [lastAppointment?.resourceid]).map(
    String,
  );
  const doctor = doctors.find(({ id, raw }) => raw && !raw[WORKS_ELSEWHERE_FIELD] && ids.includes(id));
  return doctor && preselectedResourceItem(doctor, byConsumerid);
}

/**
 * Fetches the selected doctor's group if a link contains the doctor's own id instead of the group's id. Returns no
 * records for other selections.
 */
async function fetchGroupOfSelectedDoctor(search: Search, criterion: Criterion): Promise<ListResponse> {
  const previousSelection = criterion.prevSelection as Partial<CriterionItem> | null;
  if (!previousSelection || !isDoctorWithoutGroupId(previousSelection)) return { records: [], error: null };
  return fetchListRecords(search, criterion, { resourceid: previousSelection.resourceid });
}

async function fetchUngroupedList(search: Search, criterion: Criterion): Promise<CriterionList> {
  const { settings, searchObject } = search;
  const [{ records, error: listError }, doctorGroupResponse] = await Promise.all([
    fetchListRecords(search, criterion),
    fetchGroupOfSelectedDoctor(search, criterion),
  ]);
  // If the doctor's group could not be fetched, the whole list counts as failed. Otherwise the doctor would seem to be
  // unavailable.
  const error = listError ?? (doctorGroupResponse.error === LIST_ERROR_KEY ? LIST_ERROR_KEY : null);
  const isFirst = search.getState().criteria[0]?.name === criterion.name;
  const createItems = (listRecords: PlatformRecord[]) =>
    createUngroupedItems(criterion, listRecords, { settings, isFirst });
  const catalogueItems = createItems(records);
  const group = createItems(doctorGroupResponse.records).find(({ raw }) => raw);
  const isForPrescription =
    criterion.name === "insurances" &&
    isSearchWithPrescription(search.KIV, getSearchWithPendingSelections(search).attributes);
  const isForOwner = isForAccountHolder(search.KIV, searchObject.get("userid"));
  const items = isForPrescription
    ? markSuggestedInsurance(catalogueItems, isForOwner ? settings.lastInsurance : "")
    : catalogueItems;
  const groups = groupInsurancesByTags(criterion.name, items, settings);
  const lastDoctorItem = criterion.name === "resources" ? await fetchLastDoctorItem(search, items) : undefined;
  const suggested = lastDoctorItem ?? items.find(({ isSuggested }) => isSuggested);
  return {
    response: records,
    data: lastDoctorItem ? [lastDoctorItem, ...items] : items,
    error,
    groups,
    suggestedItem: suggested,
    ...(group && { selectedDoctorGroup: group }),
  };
}

async function fetchGroupedList(search: Search, criterion: Criterion): Promise<CriterionList> {
  const [groupEntity, memberEntity] = criterion.entities as [CatalogueEntity, CatalogueEntity];
  const fetchLevel = (entity: CatalogueEntity) =>
    catchListError(fetchCatalogueList(search.KIV, entity, createGroupedListQuery(search, criterion, entity)));
  const groups = await fetchLevel(groupEntity);
  const members = groups.error ? failedListResponse : await fetchLevel(memberEntity);
  const error = groups.error ?? members.error;
  const listContent = createGroupedListContent(
    criterion,
    error ? [] : groups.records,
    members.records,
    search.settings,
  );
  return { ...listContent, error, groups: null };
}

/**
 * Fetches the items of a criterion that fit the current selections. Never rejects, so that the next list is still
 * fetched.
 */
export async function fetchCriterionList(search: Search, criterion: Criterion): Promise<CriterionList> {
  try {
    return await (criterion.type === DOUBLE_CRITERION ? fetchGroupedList : fetchUngroupedList)(search, criterion);
  } catch (error) {
    search.KIV.log(error);
    return { response: [], data: [], error: LIST_ERROR_KEY, groups: null };
  }
}
