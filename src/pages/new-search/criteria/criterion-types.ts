import type { Id } from "../../../core/platform-data.ts";
import type { UiIconName } from "../../../kit/index.ts";
import type { BUNDLE_CART, COMBINED_CRITERION, DOUBLE_CRITERION, MANUAL_CART, SINGLE_CRITERION } from "./constants.ts";

export type LocationCriterionName = "areas" | "provinces_areas" | "regions_areas";
export type CriterionName =
  LocationCriterionName | "activities" | "resources" | "insurances" | "dates" | "times" | typeof COMBINED_CRITERION;
export type CriterionType = typeof SINGLE_CRITERION | typeof DOUBLE_CRITERION | typeof COMBINED_CRITERION;

/** Lists of the clinic's catalogue, with the platform's names, and the criteria `dates` and `times`. */
export type CatalogueEntity =
  "insurances" | "typologies" | "activities" | "provinces" | "regions" | "areas" | "resources" | "dates" | "times";

export type PlatformRecord = Record<string, unknown>;

export interface CriterionFieldMapping {
  /** The field's name in the platform's record and in the search. */
  key_logic: string;
  /** The field's name in the list's item. */
  key_ui: string;
  useInSearchObject: boolean;
  /**
   * In a list with groups: the entity that has this field, such as "typologies" for the groups or "activities" for
   * their items.
   */
  key_entity?: CatalogueEntity;
}

export interface SearchAddress {
  latitude?: Id;
  longitude?: Id;
  /** The address as one line of text. */
  localization?: string;
}

/** An item of a criterion's list. Its id is always a string, even if the platform sends a number. */
export interface CriterionItem {
  id: string;
  title: string;
  /** A text that the clinic has written, as HTML. */
  description?: string | null;
  bookability?: unknown;
  raw?: PlatformRecord;
  /** The items of a group. */
  subData?: CriterionItem[];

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

  /**
   * The insurance's own id, if `id` is another one: in the suggestion of the last insurance, and in lists with plans.
   */
  insurance_id?: string;
  insurance_title?: string;
  /**
   * The doctor's own id. Set only for the suggestion of the last doctor, and for a preselected doctor if the list
   * groups doctors by another field.
   */
  resourceid?: string | null;
  resource_consumerid?: string | null;
  /** The app selects this insurance unless the patient chooses another one. */
  isSuggested?: boolean;
  /** Only in the item that searches near a position, usually that of the device. */
  latitude?: Id | null;
  longitude?: Id | null;
  /** Only in the item for an operator's address. */
  address?: SearchAddress;

  /** Added by the text filter: the synonyms that match, and the typed text that they contain, without accents. */
  synonymsFiltered?: string[];
  filteredValue?: string;
}

/** A selected item together with its group. */
export interface GroupedItem {
  item: CriterionItem;
  subItem: CriterionItem;
}

/** What a user selects. The item `CRITERION_NO_SELECTION` clears the selection. */
export type CriterionSelection = CriterionItem | GroupedItem;

type PartialItem = Partial<CriterionItem>;
export interface PreviousAreas {
  type: "SIMPLE" | "CART";
  values: PartialItem[];
}
/**
 * A selection from the URL, the last booking or the previous list. The app selects it again if the new list contains
 * it. It may contain only an id.
 */
export type PreviousSelection = PartialItem | PreviousGroupedItem | PreviousAreas;

export interface PreviousGroupedItem {
  item: PartialItem;
  subItem: PartialItem;
  /**
   * Set if several services were selected. `item` and `subItem` are then the group and the service of the first one.
   */
  services?: ServiceReference[];
}

export interface ServiceReference {
  typologyid: string;
  activityid: string;
  activityTitle?: string;
}

/** One of several services that are booked together. */
export interface CartEntry extends ServiceReference {
  typologyTitle: string;
  activityTitle: string;
  /** Only services of a bundle have the following fields. */
  price?: unknown;
  isHiddenPriceByInsurance?: unknown;
  /** If set, this service cannot be booked. `bundle_msg` is the translation key of the reason. */
  bundle_error?: unknown;
  bundle_msg?: string;
}

export interface MultipleCart {
  cart: CartEntry[];
  mode: typeof MANUAL_CART | typeof BUNDLE_CART | null;
}

/** Several services that the clinic books as one. */
export interface Bundle {
  activityid: string;
  activityTitle: string;
  typologyTitle: string;
  /** A text that the clinic has written, as HTML. */
  description: string;
  /** The id of the service whose doctor the patient can choose. */
  bundle_nominal_search_for: string;
  isHiddenResource: unknown;
  isHiddenResourceByInsurance: unknown;
  isHiddenArea: unknown;
}

/** Translation keys. The labels of a combined criterion are partly translated already. */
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
  /** The two levels of a list with groups. Empty for other lists. */
  entities: CatalogueEntity[];
  keys: CriterionFieldMapping[];
  labels: CriterionLabels;
  /** A combined criterion has the icons of its two criteria. */
  icon: UiIconName[];
  forcedCompulsory: boolean;
  /** Parameters for fetching the list. A list with groups has separate parameters for each level. */
  additionalFetchParams: Partial<Record<CatalogueEntity, QueryFields>>;
  /** The records of a list that is not fetched. */
  staticData?: PlatformRecord[];
}

/** A criterion of the search, with its list and the selected items. */
export interface Criterion extends CriterionDefinition {
  compulsory: boolean;
  isHidden: boolean;
  insideCombined: boolean;
  combinedCriteria: Criterion[];
  /** The path for fetching the list, if it differs from the criterion's name. */
  overwriteAPI: string | null;

  selected: CriterionSelection | null;
  /** The title of the selected item, or a placeholder. */
  selectedTitle: string;
  /** The selected locations of `areas`, which does not use `selected`. */
  cart: CriterionItem[];
  /** True if the app has selected the item. */
  autoSelect: boolean;
  /**
   * True if the app has selected the only possible item or the patient's last doctor, and not an item that the user
   * wanted. This selection is not restored when the list is fetched again.
   */
  isPrefilled: boolean;
  /** What the user had selected and the current list does not contain. */
  unavailableSelection: PreviousSelection | null;

  prevSelection: PreviousSelection | null;
  prevSelectionTitle: string | null;
  prevSelectionCart: ServiceReference[] | null;
  prevSelectionBundleId: string | null;

  response: PlatformRecord[] | null;
  data: CriterionItem[] | null;
  /** Translation key or text of the error. */
  error: string | null;
  /** The insurances in groups. Null for other criteria, and if insurances are not grouped. */
  specialData: CriterionItem[] | null;
  /** True after the list has loaded or failed. Until then the card shows a spinner. */
  hasFetched: boolean;
  /** True while the criterion waits for something other than its list, such as the device's position. */
  isFetching: boolean;
}

export const isGroupedItem = (selection: object | null | undefined): selection is GroupedItem =>
  selection !== null && selection !== undefined && "subItem" in selection;

export const isPreviousAreas = (selection: PreviousSelection | null): selection is PreviousAreas =>
  selection !== null && "values" in selection;
