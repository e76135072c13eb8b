import type { CriteriaGroupName, CriterionEvent } from "../../../scheduling/criteria.ts";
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
import {
  entityKeys,
  hasSelection,
  idKeyLogic,
  isGroupedLocationCriterion,
  searchObjectKeys,
} from "./criterion-helpers.ts";
import { isDoctorWithoutGroupId, isNoSelection, isPositionOrAddress } from "./criterion-items.ts";
import {
  type Bundle,
  type CatalogueEntity,
  type Criterion,
  type CriterionFieldMapping,
  type CriterionItem,
  type CriterionName,
  isGroupedItem,
  isPreviousAreas,
  type MultipleCart,
  type PreviousSelection,
} from "./criterion-types.ts";

type SearchFields = Record<string, unknown>;

const createEmptyFields = (names: string[]): SearchFields => Object.fromEntries(names.map((name) => [name, ""]));

/** Returns the search fields for a position or an address, and undefined for any other item. */
function getNearbyFields(item: Partial<CriterionItem> | undefined): SearchFields | undefined {
  if (item?.id === CRITERION_LOCALIZATION_AREA) {
    return { latitude: item.latitude, longitude: item.longitude, searchByAddress: "0" };
  }
  if (item?.id !== CRITERION_ADDRESS_AREA) return undefined;
  return { latitude: item.address?.latitude, longitude: item.address?.longitude, searchByAddress: "1" };
}

function getItemFields(item: Partial<CriterionItem>, keys: CriterionFieldMapping[]): SearchFields {
  const fields: SearchFields = {};
  for (const [name, value] of Object.entries(item)) {
    const key = keys.find((criterionKey) => criterionKey.key_ui === name);
    if (key?.useInSearchObject) fields[key.key_logic] = value;
  }
  return fields;
}

const getAreaFields = (cart: Partial<CriterionItem>[]): SearchFields => ({
  ...(cart.length === 1 && getNearbyFields(cart[0])),
  areaid: cart.filter((area) => !isPositionOrAddress(area)).map(({ id }) => id),
});

function createEmptyCriterionFields({ type, keys }: Criterion): SearchFields {
  if (type === SINGLE_CRITERION) return createEmptyFields(searchObjectKeys(keys));
  return type === DOUBLE_CRITERION ? createEmptyFields(keys.map((key) => key.key_logic)) : {};
}

/** Returns the search fields for the selected items of a criterion. The fields are empty if nothing is selected. */
export function criterionToSearchFields(criterion: Criterion): SearchFields {
  const { name, keys, entities, selected, cart } = criterion;
  if (!selected && cart.length === 0) return createEmptyCriterionFields(criterion);
  if (name === "areas") return getAreaFields(cart);
  if (!selected) return {};
  if (isGroupedItem(selected)) {
    const { item, subItem } = selected;
    const [groups, members] = entities as [CatalogueEntity, CatalogueEntity];
    const isWholeGroup = isGroupedLocationCriterion(name) && subItem.id === CRITERION_SUBDATA_NO_SELECTION;
    const getKeysOfEntity = (entity: CatalogueEntity) => keys.filter((key) => key.key_entity === entity);
    return {
      ...getItemFields(item, getKeysOfEntity(groups)),
      ...(isWholeGroup
        ? createEmptyFields(entityKeys(keys, members))
        : getItemFields(subItem, getKeysOfEntity(members))),
    };
  }
  if (selected.id === CRITERION_PRESELECTED_INSURANCE) {
    return { insuranceid: selected.insurance_id, insurance_title: selected.insurance_title };
  }
  if (selected.id === CRITERION_PRESELECTED_RESOURCE) {
    const { resourceid, resource_consumerid } = selected;
    return { ...(resourceid && { resourceid }), ...(resource_consumerid && { resource_consumerid }) };
  }
  return getNearbyFields(selected) ?? getItemFields(selected, keys);
}

export interface SearchSelections {
  criteria: readonly Criterion[];
  multipleCart: MultipleCart;
  bundle: Bundle | null;
}

/**
 * Returns the fields for several services, or no fields if the cart is empty. The platform needs them in addition to
 * the fields of the selected service.
 */
function getCartFields({ multipleCart: { cart, mode }, bundle }: SearchSelections): SearchFields {
  if (cart.length === 0) return {};
  return {
    all_typologyids: cart.map(({ typologyid }) => typologyid),
    all_activityids: cart.map(({ activityid }) => activityid),
    bundle_nominal_search_for: bundle?.bundle_nominal_search_for ?? "",
    bundle_activityid: mode === BUNDLE_CART ? (bundle?.activityid ?? "") : "",
  };
}

/** Returns the search fields for all selected items. Hidden criteria are left out. */
export const getSelectedSearchFields = (selections: SearchSelections): SearchFields =>
  Object.assign(
    {},
    ...selections.criteria.filter(({ isHidden }) => !isHidden).map(criterionToSearchFields),
    getCartFields(selections),
  );

/** Returns the search field for the item's title, because the page may show the title before the list has loaded. */
function createTitleFields(
  { keys }: Criterion,
  { title }: Partial<CriterionItem>,
  entity?: CatalogueEntity,
): SearchFields {
  const key = keys.find(
    (criterionKey) =>
      criterionKey.key_ui === "title" && criterionKey.key_entity === entity && criterionKey.useInSearchObject,
  );
  return key && title ? { [key.key_logic]: title } : {};
}

const isTitleField = (field: string) => /title$|name$/i.test(field);

/** Returns the search fields for the item that will be selected as soon as the criterion's list has loaded. */
export function getPendingCriterionFields(criterion: Criterion): SearchFields {
  const {
    name,
    keys,
    entities,
    prevSelection: previousSelection,
    prevSelectionCart,
    prevSelectionBundleId,
  } = criterion;
  const isSelected = criterion.selected !== null || criterion.cart.length > 0;
  const services: SearchFields = {
    ...(prevSelectionCart?.length && {
      all_typologyids: prevSelectionCart.map(({ typologyid }) => typologyid),
      all_activityids: prevSelectionCart.map(({ activityid }) => activityid),
    }),
    ...(prevSelectionBundleId && { bundle_activityid: prevSelectionBundleId }),
  };
  if (isSelected || !previousSelection || isNoSelection(previousSelection)) return services;
  if (isPreviousAreas(previousSelection)) {
    const [area, ...otherAreas] = previousSelection.values;
    if (!area) return {};
    return {
      ...getAreaFields(previousSelection.values),
      ...(otherAreas.length === 0 && createTitleFields(criterion, area)),
    };
  }
  if ("item" in previousSelection) {
    const [groups, members] = entities as [CatalogueEntity, CatalogueEntity];
    const isWholeGroup = previousSelection.subItem.id === CRITERION_SUBDATA_NO_SELECTION;
    return {
      [idKeyLogic(name, keys, groups)]: previousSelection.item.id,
      ...(!isWholeGroup && {
        [idKeyLogic(name, keys, members)]: previousSelection.subItem.id,
        ...createTitleFields(criterion, previousSelection.subItem, members),
      }),
      ...services,
    };
  }
  const nearbyFields = getNearbyFields(previousSelection);
  if (nearbyFields) return nearbyFields;
  if (isDoctorWithoutGroupId(previousSelection)) {
    return {
      resourceid: previousSelection.resourceid,
      ...(previousSelection.title && { resourceName: previousSelection.title }),
    };
  }
  const field = idKeyLogic(name, keys);
  if (name === "dates") return { [field]: previousSelection.start_date };
  if (name === "times") return { [field]: previousSelection.minTime };
  if (previousSelection.id === CRITERION_PRESELECTED_RESOURCE) {
    return { [field]: previousSelection.resourceid ?? previousSelection.resource_consumerid };
  }
  const isLastInsurance = previousSelection.id === CRITERION_PRESELECTED_INSURANCE;
  return {
    [field]: isLastInsurance ? previousSelection.insurance_id : previousSelection.id,
    ...createTitleFields(
      criterion,
      isLastInsurance ? { title: previousSelection.insurance_title ?? "" } : previousSelection,
    ),
    ...(previousSelection.insurance_tags && { insurance_tags: previousSelection.insurance_tags }),
  };
}

const hasSameIds = (id: unknown, otherId: unknown) =>
  [id].flat().map(String).sort().join().toLowerCase() === [otherId].flat().map(String).sort().join().toLowerCase();

function getPreviousSelectionFields(criterion: Criterion, selection: PreviousSelection | null): SearchFields {
  if (!selection) return {};
  const prevSelectionCart = ("item" in selection && selection.services) || criterion.prevSelectionCart;
  return getPendingCriterionFields({
    ...criterion,
    selected: null,
    cart: [],
    prevSelection: selection,
    prevSelectionCart,
  });
}

const CRITERIA_GROUP_NAMES: Partial<Record<CriterionName, CriteriaGroupName>> = {
  activities: "service",
  insurances: "insurance",
  areas: "location",
  provinces_areas: "location",
  regions_areas: "location",
  resources: "doctor",
  dates: "day",
  times: "hours",
};

/** Returns the item that the user wants, even if it is not available or not selected. */
function getWantedSelection({
  unavailableSelection,
  isPrefilled,
  selected,
  cart,
  prevSelection,
}: Criterion): PreviousSelection | null {
  if (unavailableSelection || isPrefilled) return unavailableSelection;
  return selected ?? (cart.length > 0 ? { type: "CART", values: cart } : prevSelection);
}

/** Creates the events that tell the booking draft what the user has chosen and what the app has prefilled. */
export function createDraftEvents(criterion: Criterion, selections: SearchSelections): CriterionEvent[] {
  const criterionName = CRITERIA_GROUP_NAMES[criterion.name];
  const fields = {
    ...criterionToSearchFields(criterion),
    ...(criterion.name === "activities" && getCartFields(selections)),
  };
  if (!criterionName) return [];
  if (criterion.isHidden || !hasSelection(criterion)) {
    const hasPendingFields = Object.keys(getPendingCriterionFields(criterion)).length > 0;
    // Leaves the booking draft unchanged while the list is loading, because the list may contain the item that the user
    // wants.
    if (hasPendingFields && !criterion.isHidden && !criterion.hasFetched && !criterion.unavailableSelection) return [];
    const fields = getPreviousSelectionFields(criterion, getWantedSelection(criterion));
    const hasUserSelection = Object.keys(fields).length > 0;
    return [
      { type: "choose", group: criterionName, fields },
      ...(hasUserSelection ? [{ type: "prefill", group: criterionName, fields: {} } as const] : []),
    ];
  }
  if (!criterion.isPrefilled) return [{ type: "choose", group: criterionName, fields }];
  const userFields = getPreviousSelectionFields(criterion, criterion.unavailableSelection);
  return [
    { type: "choose", group: criterionName, fields: userFields },
    { type: "prefill", group: criterionName, fields },
  ];
}

/** True if the criterion's selected item is the one that the user wanted. */
export function isWantedItemSelected(criterion: Criterion, previousSelection: PreviousSelection): boolean {
  const fields = criterionToSearchFields(criterion);
  // A bundle is selected like any other service, so its id is also the service's id.
  const selectedFields: SearchFields = { bundle_activityid: fields.activityid, ...fields };
  const previousFields = getPreviousSelectionFields(criterion, previousSelection);
  return Object.entries(previousFields).every(
    ([name, value]) => !value || isTitleField(name) || hasSameIds(value, selectedFields[name]),
  );
}

/**
 * Returns the fields of items that will be selected after their lists have loaded. The route contains them too, so that
 * a reload keeps them.
 */
export const getPendingSearchFields = (criteria: readonly Criterion[]): SearchFields =>
  Object.assign({}, ...criteria.filter(({ isHidden }) => !isHidden).map(getPendingCriterionFields));

/** Search fields that no criterion sets. They are kept when a selection changes. */
export const FIELDS_WITHOUT_CRITERION = [
  "combinedEntity",
  "init_start_date",
  "priority",
  "prescription_code",
  "user_idnumber",
  "userid",
  "cache_group",
] as const;
