import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { SearchObject } from "../../../records/search-object.ts";
import { typedPrescription } from "../../../records/typed-prescription.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseNestedQuery } from "../../../utilities/nested-query.ts";
import { forgetLastSearch } from "../../../visit/last-search.ts";
import { isPrescribed, withOfferedInsurance } from "../../../visit/payer.ts";
import { takeProposal } from "../../../visit/proposed-days.ts";
import { changeVisit, followAsWish, isForAccountOwner } from "../../../visit/visit.ts";
import { arrangeCriteria } from "../criteria/build.ts";
import type { Wishes } from "../criteria/preselection.ts";
import { readSearchSettings, type SearchSettings } from "../criteria/settings.ts";
import type { AddressOfArea, Criterion } from "../criteria/types.ts";
import { derivePrescriptionFlow } from "../criteria/wizard.ts";
import { takeAsked, withoutAsked } from "../deferred/rest.ts";
import { type CriteriaSearchState, criteriaSearchReducer, type SearchAction } from "./state.ts";

/** What every step of one search works with; a new one is made whenever the page opens. */
export interface Search {
  readonly KIV: Kiv;
  readonly settings: SearchSettings;
  readonly store: PageStore<CriteriaSearchState>;
  /** The search that the answers describe: the filters of every list, and what the free times are asked for. */
  readonly searchObject: SearchObject;
  /** An address that the operator's patient brings along; the address field takes it, once. */
  selectedPatientAddress: string | null;
  /** An operator wants to type an address in place of the box for two questions; the address field takes it, once. */
  opensAddress: boolean;
  /** What the place of the address has is offered first, until that place has its question, where it can be changed. */
  beginsAtPlace: boolean;
  /** The questions before it offer nothing else: they are asked anew for another place. */
  isNarrowed: boolean;
  /** Called when the search has changed: what is asked for the old one is out of date. */
  readonly overtaken: Set<() => void>;
  /** The page has gone: no answer may change anything any more. */
  isClosed: boolean;
  /** An operator chooses the patient before anything else. */
  isWaitingForPatient(): boolean;
  dispatch(action: SearchAction): void;
  getState(): CriteriaSearchState;
}

const readQuery = (text: string): Wishes => parseNestedQuery(text);

const LAST_ADDRESS = "lastAddressSearched";

/** An operator's address has no other home than this: the route only carries its position. */
export const keepLastAddress = (KIV: Kiv, address: AddressOfArea): void =>
  void KIV.localStorage.set(LAST_ADDRESS, address);

const readLastAddress = (KIV: Kiv): AddressOfArea => KIV.localStorage.get(LAST_ADDRESS) ?? {};

const lowerCase = (fields: Wishes): Wishes => ({
  ...fields,
  ...(typeof fields.province === "string" && { province: fields.province.toLowerCase() }),
  ...(typeof fields.region === "string" && { region: fields.region.toLowerCase() }),
});

/** The patient's last place, unless the link already says something about it. */
function lastPlace({ lastArea, locationName }: SearchSettings, wishes: Wishes, prefilters: Wishes): Wishes {
  const isOpen = (...names: string[]) => names.every((name) => wishes[name] === undefined && empty(prefilters[name]));
  const lower = (text: string | undefined) => (text ?? "").toLowerCase();
  return {
    ...(lastArea &&
      isOpen("areaid", "searchByAddress", "latitude", "province", "region") && {
        areaid: lastArea.areaid ?? "",
        ...(locationName === "provinces_areas" && { province: lower(lastArea.province) }),
        ...(locationName === "regions_areas" && { region: lower(lastArea.region) }),
      }),
  };
}

/** Kept through every answer, although no criterion asks for them. */
const fixedByRoute = ["userid", "priority", "prescription_code", "user_idnumber", "cache_group"];

/** Half a code was typed, and nothing else has been gone on with since. */
function isTypingPrescription(KIV: Kiv, searchObject: SearchObject, criteria: Criterion[]): boolean {
  const search = searchObject.toJSON();
  const isAsked = KIV.config.isSearchByPrescriptionCodeEnabled() && !isPrescribed(KIV, search);
  const flow = derivePrescriptionFlow(criteria, String(search.prescription_code ?? ""), isAsked);
  if (!flow.prescriptionFormSelectorVisible) return false;
  const { code, idnumber, isPutAside } = typedPrescription(KIV, search.userid).read();
  return Boolean(code || idnumber) && !isPutAside;
}

/** A new search, as the route describes it. */
export function openSearch(KIV: Kiv, querystring = "", forceQuerystring = ""): Search {
  forgetLastSearch(KIV);
  changeVisit(KIV, { several: undefined });
  const read = readSearchSettings(KIV);
  const searched = withoutAsked(readQuery(querystring), takeAsked(KIV));
  const [query, forced] = [takeProposal(KIV, followAsWish(KIV, searched)), readQuery(forceQuerystring)];
  const fixed = Object.fromEntries(
    fixedByRoute.filter((name) => !empty(query[name])).map((name) => [name, query[name]]),
  );
  const prefilters = lowerCase({ ...KIV.querystring, ...forced, ...fixed });
  const own = lowerCase(query);
  const isOwn = isForAccountOwner(KIV, prefilters.userid);
  const settings: SearchSettings = { ...read, lastArea: isOwn ? read.lastArea : undefined };
  const wishes: Wishes = {
    ...withOfferedInsurance(KIV, own, prefilters),
    ...lastPlace(settings, own, prefilters),
  };
  if (Array.isArray(wishes.areaid) && !settings.allowsSeveralAreas) wishes.areaid = wishes.areaid.slice(0, 1);
  if (empty(wishes.latitude) || empty(wishes.longitude) || empty(wishes.searchByAddress)) keepLastAddress(KIV, {});

  const searchObject = new SearchObject();
  const { criteria, criteriaSkeleton, combinedEntity } = arrangeCriteria({
    settings,
    wishes,
    prefilters,
    reorderCriteria: KIV.querystring.reorderCriteria,
    lastAddress: readLastAddress(KIV),
  });
  searchObject.loadPrefilter(prefilters);
  if (combinedEntity) searchObject.set({ combinedEntity });

  const store = StoreFactory<CriteriaSearchState>(
    {
      originalQuery: { querystring: query, forceQuerystring: forced },
      criteria,
      criteriaSkeleton,
      ui: { areaPositionDialogOpen: false, prescriptionFormOpen: isTypingPrescription(KIV, searchObject, criteria) },
    },
    criteriaSearchReducer,
  );
  return {
    KIV,
    settings,
    store,
    searchObject,
    selectedPatientAddress: empty(query.selectedPatientAddress) ? null : String(query.selectedPatientAddress),
    opensAddress: false,
    // Staff's patients bring along where they mostly go.
    beginsAtPlace: !settings.isOperator || empty(prefilters.userid),
    isNarrowed: false,
    overtaken: new Set(),
    isClosed: false,
    isWaitingForPatient: () => settings.selectsPatientFirst && !store.getState().searchPatient.selectedUser,
    dispatch: store.dispatch,
    getState: store.getState,
  };
}
