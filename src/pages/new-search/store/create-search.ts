import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { createPrescriptionDraftStorage } from "../../../records/prescription-draft.ts";
import { SearchObject } from "../../../records/search-object.ts";
import {
  applyRouteCriteriaWithUserChoices,
  isForAccountHolder,
  updateBookingDraft,
} from "../../../scheduling/booking-draft.ts";
import { moveDayAndHoursFromLink } from "../../../scheduling/link-days.ts";
import { deletePreviousSearch } from "../../../scheduling/previous-search.ts";
import { addLastInsuranceUnlessPrescribed, isSearchWithPrescription } from "../../../scheduling/search-insurance.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseNestedQuery } from "../../../utilities/nested-query.ts";
import { buildSearchCriteria } from "../criteria/build-criteria.ts";
import type { Criterion, SearchAddress } from "../criteria/criterion-types.ts";
import type { PreselectionFields } from "../criteria/preselection.ts";
import { getSearchSettings, type SearchSettings } from "../criteria/search-settings.ts";
import { derivePrescriptionFlow } from "../criteria/wizard-state.ts";
import { omitRequestedServices, takeRequestedServiceIds } from "../deferred/requested-services.ts";
import { type CriteriaSearchState, criteriaSearchReducer, type SearchAction } from "./search-state.ts";

/** The state and settings of one search. Each visit of the page creates a new one. */
export interface Search {
  readonly KIV: Kiv;
  readonly settings: SearchSettings;
  readonly store: PageStore<CriteriaSearchState>;
  /** The search fields for all selections. Lists and free slots are fetched with them. */
  readonly searchObject: SearchObject;
  /** The address of the patient whom an operator has chosen. The address field uses it once. */
  selectedPatientAddress: string | null;
  /**
   * True if the location criterion must open with the address field, after an operator has chosen "address" in a
   * combined criterion.
   */
  shouldOpenAddressInput: boolean;
  /**
   * True while a location in the URL may limit the other lists. This ends when the list of locations has loaded,
   * because the user can then change the location. Always false if an operator's URL contains a patient.
   */
  startsAtLocation: boolean;
  /** True if earlier lists are limited to the location. They must be fetched again if the location changes. */
  hasListsForLocation: boolean;
  /** Called when the search has changed, so that nothing waits for outdated responses. */
  readonly searchChangeListeners: Set<() => void>;
  /** True after the user has left the page. Responses are then ignored. */
  isClosed: boolean;
  /** True until an operator has chosen a patient, if the clinic requires that first. */
  isWaitingForPatient(): boolean;
  dispatch(action: SearchAction): void;
  getState(): CriteriaSearchState;
}

const parseQuery = (text: string): PreselectionFields => parseNestedQuery(text);

const LAST_ADDRESS_STORAGE_KEY = "lastAddressSearched";

/** Saves the address that an operator has searched, because the route contains only its coordinates. */
export const saveLastAddress = (KIV: Kiv, address: SearchAddress): void =>
  void KIV.localStorage.set(LAST_ADDRESS_STORAGE_KEY, address);

const loadLastAddress = (KIV: Kiv): SearchAddress => KIV.localStorage.get(LAST_ADDRESS_STORAGE_KEY) ?? {};

const lowerCaseRegions = (fields: PreselectionFields): PreselectionFields => ({
  ...fields,
  ...(typeof fields.province === "string" && { province: fields.province.toLowerCase() }),
  ...(typeof fields.region === "string" && { region: fields.region.toLowerCase() }),
});

/** Returns the location of the patient's last appointment, unless the URL already contains a location. */
function getLastBookedAreaFields(
  { lastBookedArea, locationCriterionName }: SearchSettings,
  preselection: PreselectionFields,
  prefilters: PreselectionFields,
): PreselectionFields {
  const areFieldsMissing = (...names: string[]) =>
    names.every((name) => preselection[name] === undefined && empty(prefilters[name]));
  const toLowerCaseText = (text: string | undefined) => (text ?? "").toLowerCase();
  return {
    ...(lastBookedArea &&
      areFieldsMissing("areaid", "searchByAddress", "latitude", "province", "region") && {
        areaid: lastBookedArea.areaid ?? "",
        ...(locationCriterionName === "provinces_areas" && { province: toLowerCaseText(lastBookedArea.province) }),
        ...(locationCriterionName === "regions_areas" && { region: toLowerCaseText(lastBookedArea.region) }),
      }),
  };
}

/** Search fields from the route that stay when a selection changes, although no criterion sets them. */
const PERMANENT_ROUTE_FIELDS = ["userid", "priority", "prescription_code", "user_idnumber", "cache_group"];

/** True if the user has begun to enter a prescription and has not continued without one. */
function hasPrescriptionDraft(KIV: Kiv, searchObject: SearchObject, criteria: Criterion[]): boolean {
  const search = searchObject.toJSON();
  const canEnterPrescription = KIV.config.isSearchByPrescriptionCodeEnabled() && !isSearchWithPrescription(KIV, search);
  const flow = derivePrescriptionFlow(criteria, String(search.prescription_code ?? ""), canEnterPrescription);
  if (!flow.prescriptionFormSelectorVisible) return false;
  const { code, idnumber, isSkipped } = createPrescriptionDraftStorage(KIV, search.userid).load();
  return Boolean(code || idnumber) && !isSkipped;
}

/** Creates the search that the route describes, and deletes the stored values of the previous search. */
export function createSearchFromRoute(KIV: Kiv, querystring = "", forceQuerystring = ""): Search {
  deletePreviousSearch(KIV);
  updateBookingDraft(KIV, { appointmentCriteria: undefined });
  const configuredSettings = getSearchSettings(KIV);
  const remainingFields = omitRequestedServices(parseQuery(querystring), takeRequestedServiceIds(KIV));
  const [query, forcedFields] = [
    moveDayAndHoursFromLink(KIV, applyRouteCriteriaWithUserChoices(KIV, remainingFields)),
    parseQuery(forceQuerystring),
  ];
  const routeFields = Object.fromEntries(
    PERMANENT_ROUTE_FIELDS.filter((name) => !empty(query[name])).map((name) => [name, query[name]]),
  );
  const prefilters = lowerCaseRegions({ ...KIV.querystring, ...forcedFields, ...routeFields });
  const queryFields = lowerCaseRegions(query);
  const isForOwner = isForAccountHolder(KIV, prefilters.userid);
  const settings: SearchSettings = {
    ...configuredSettings,
    lastBookedArea: isForOwner ? configuredSettings.lastBookedArea : undefined,
  };
  const preselection: PreselectionFields = {
    ...addLastInsuranceUnlessPrescribed(KIV, queryFields, prefilters),
    ...getLastBookedAreaFields(settings, queryFields, prefilters),
  };
  if (Array.isArray(preselection.areaid) && !settings.allowsSeveralAreas)
    preselection.areaid = preselection.areaid.slice(0, 1);
  if (empty(preselection.latitude) || empty(preselection.longitude) || empty(preselection.searchByAddress))
    saveLastAddress(KIV, {});

  const searchObject = new SearchObject();
  const { criteria, criteriaSkeleton, combinedEntity } = buildSearchCriteria({
    settings,
    preselection,
    prefilters,
    reorderCriteria: KIV.querystring.reorderCriteria,
    lastAddress: loadLastAddress(KIV),
  });
  searchObject.loadPrefilter(prefilters);
  if (combinedEntity) searchObject.set({ combinedEntity });

  const store = StoreFactory<CriteriaSearchState>(
    {
      originalQuery: { querystring: query, forceQuerystring: forcedFields },
      criteria,
      criteriaSkeleton,
      ui: { areaPositionDialogOpen: false, prescriptionFormOpen: hasPrescriptionDraft(KIV, searchObject, criteria) },
    },
    criteriaSearchReducer,
  );
  return {
    KIV,
    settings,
    store,
    searchObject,
    selectedPatientAddress: empty(query.selectedPatientAddress) ? null : String(query.selectedPatientAddress),
    shouldOpenAddressInput: false,
    // For staff, the URL contains the location that their patient usually visits. It must not limit the other lists.
    startsAtLocation: !settings.isOperator || empty(prefilters.userid),
    hasListsForLocation: false,
    searchChangeListeners: new Set(),
    isClosed: false,
    isWaitingForPatient: () => settings.selectsPatientFirst && !store.getState().searchPatient.selectedUser,
    dispatch: store.dispatch,
    getState: store.getState,
  };
}
