import type { Id } from "../../../core/envelope.ts";
import type { UiIconName } from "../../../kit/index.ts";
import type { BUNDLE_CART, COMBINED_CRITERION, DOUBLE_CRITERION, MANUAL_CART, SINGLE_CRITERION } from "./constants.ts";

export type LocationName = "areas" | "provinces_areas" | "regions_areas";
export type CriterionName =
  LocationName | "activities" | "resources" | "insurances" | "dates" | "times" | typeof COMBINED_CRITERION;
export type CriterionType = typeof SINGLE_CRITERION | typeof DOUBLE_CRITERION | typeof COMBINED_CRITERION;

/** Lists of the clinic's catalogue, by the platform's names. */
export type Entity =
  "insurances" | "typologies" | "activities" | "provinces" | "regions" | "areas" | "resources" | "dates" | "times";

/** A record as the platform sent it. */
export type PlatformRecord = Record<string, unknown>;

export interface CriterionKey {
  /** Field of the platform's record and of the search. */
  key_logic: string;
  /** Field of the list's item. */
  key_ui: string;
  useInSearchObject: boolean;
  /** Level of a two-level criterion. */
  key_entity?: Entity;
}

export interface AddressOfArea {
  latitude?: Id;
  longitude?: Id;
  /** The address as a line of text. */
  localization?: string;
}

/** An entry of a criterion's list. Ids are texts, whatever the platform sends. */
export interface Item {
  id: string;
  title: string;
  /** Markup of the clinic. */
  description?: string | null;
  bookability?: unknown;
  raw?: PlatformRecord;
  /** The entries below a group. */
  subData?: Item[];

  notes?: string;
  tags?: string[];
  insurance_tags?: string;
  isHiddenArea?: unknown;
  synonyms?: string[];
  bundle_setid?: Id | null;
  /** In the clinic's date format. */
  start_date?: string;
  minTime?: Id;
  maxTime?: Id;

  /** Of the entries for the last insurance and the last doctor. */
  insurance_id?: string;
  insurance_title?: string;
  /** Also of a wish for a doctor whom the list only knows as one of a group. */
  resourceid?: string | null;
  resource_consumerid?: string | null;
  /** The insurance that the page chooses unless the patient wants another one. */
  isSuggested?: boolean;
  /** Of the entry for the device's position. */
  latitude?: Id | null;
  longitude?: Id | null;
  /** Of the entry for an operator's address. */
  address?: AddressOfArea;

  /** Added by the text filters: the other names that hold the typed text, and that text without accents. */
  synonymsFiltered?: string[];
  filteredValue?: string;
}

/** An entry of a two-level list with the group that it was chosen in. */
export interface PairChoice {
  item: Item;
  subItem: Item;
}

/** What a person answers: an entry, or a pair; the entry `CRITERION_NO_SELECTION` takes the answer back. */
export type Selection = Item | PairChoice;

type Wanted = Partial<Item>;
export interface WantedAreas {
  type: "SIMPLE" | "CART";
  values: Wanted[];
}
/** An answer to give again once the list has arrived, as far as it is known before. */
export type PreviousSelection = Wanted | WantedPair | WantedAreas;

export interface WantedPair {
  item: Wanted;
  subItem: Wanted;
  /** Several services, of which the pair is the first. */
  services?: CartPair[];
}

export interface CartPair {
  typologyid: string;
  activityid: string;
  activityTitle?: string;
}

/** A service of several that are booked together. */
export interface CartEntry extends CartPair {
  typologyTitle: string;
  activityTitle: string;
  /** The rest only comes with a bundle. */
  price?: unknown;
  isHiddenPriceByInsurance?: unknown;
  /** Set: this service cannot be booked, and `bundle_msg` is the key of the reason. */
  bundle_error?: unknown;
  bundle_msg?: string;
}

export interface MultipleCart {
  cart: CartEntry[];
  mode: typeof MANUAL_CART | typeof BUNDLE_CART | null;
}

/** Services that the clinic books as one. */
export interface Bundle {
  activityid: string;
  activityTitle: string;
  typologyTitle: string;
  /** Markup of the clinic. */
  description: string;
  /** The one service for which a doctor may be chosen. */
  bundle_nominal_search_for: string;
  isHiddenResource: unknown;
  isHiddenResourceByInsurance: unknown;
  isHiddenArea: unknown;
}

/** Keys of texts. */
export interface CriterionLabels {
  title: string;
  compulsoryPlaceholder: string;
  notCompulsoryPlaceholder: string;
  notCompulsorySubdataPlaceholder: string;
  inputPlaceholder: string;
  name: string;
}

type QueryFields = Record<string, string | number>;

export interface CriterionDefinition {
  name: CriterionName;
  type: CriterionType;
  /** The two levels of a two-level criterion. */
  entities: Entity[];
  keys: CriterionKey[];
  labels: CriterionLabels;
  /** A combined criterion has those of its two criteria. */
  icon: UiIconName[];
  forcedCompulsory: boolean;
  /** Parameters of the list's request, by level. */
  additionalFetchParams: Partial<Record<Entity, QueryFields>>;
  /** Records of a list that needs no request. */
  staticData?: PlatformRecord[];
}

/** One question of the search, with its list and its answer. */
export interface Criterion extends CriterionDefinition {
  compulsory: boolean;
  isHidden: boolean;
  insideCombined: boolean;
  combinedCriteria: Criterion[];
  /** Replaces the path of the list's request. */
  overwriteAPI: string | null;

  selected: Selection | null;
  /** The answer in words, or what stands there without one. */
  selectedTitle: string;
  /** The answer of `areas`, which leaves `selected` alone. */
  cart: Item[];
  /** The page chose the answer by itself. */
  autoSelect: boolean;
  /** There was no other: the answer ends as soon as there is a choice again. */
  isFilledIn: boolean;
  /** What the person had answered, and the list does not offer at present. */
  missed: PreviousSelection | null;

  prevSelection: PreviousSelection | null;
  prevSelectionTitle: string | null;
  prevSelectionCart: CartPair[] | null;
  prevSelectionBundleId: string | null;

  response: PlatformRecord[] | null;
  data: Item[] | null;
  /** Key or text of what went wrong. */
  error: string | null;
  /** The insurances by groups. */
  specialData: Item[] | null;
  /** The list is here, or has failed to come; until then the card shows that it is on its way. */
  hasFetched: boolean;
  /** Something else than its list is waited for, such as the device's position. */
  isFetching: boolean;
}

export const isPair = (selection: object | null | undefined): selection is PairChoice =>
  selection !== null && selection !== undefined && "subItem" in selection;

export const isWantedAreas = (selection: PreviousSelection | null): selection is WantedAreas =>
  selection !== null && "values" in selection;
