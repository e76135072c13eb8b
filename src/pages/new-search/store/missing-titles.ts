import { findCriterion, idKeyLogic, isLocationCriterion } from "../criteria/criterion-helpers.ts";
import { isDoctorWithoutGroupId, isNoSelection } from "../criteria/criterion-items.ts";
import { type Criterion, type CriterionName, isPreviousAreas } from "../criteria/criterion-types.ts";
import { fetchCatalogueList, fetchDistinctResources } from "../requests.ts";
import type { Search } from "./create-search.ts";

interface UntitledItem {
  name: CriterionName;
  /** The search field that contains the id. */
  field: string;
  id: string;
}

/** Returns the doctor or locations for which the link contains only an id. */
function getUntitledItems(
  { name, entities, keys, prevSelection: previousSelection }: Criterion,
  query: object,
): UntitledItem[] {
  if (!previousSelection || isNoSelection(previousSelection) || (name !== "resources" && !isLocationCriterion(name)))
    return [];
  const items = isPreviousAreas(previousSelection)
    ? previousSelection.values
    : ["item" in previousSelection ? previousSelection.subItem : previousSelection];
  const field = items.some(isDoctorWithoutGroupId) ? "resourceid" : idKeyLogic(name, keys, entities[1]);
  // Leaves out a suggested location, which is not in the link, because the page does not mention it.
  if (!Reflect.get(query, field)) return [];
  return items.flatMap(({ id, title }) => (id && !title ? { name, field, id } : []));
}

const entities = {
  resourceid: ["resources", "resourceName"],
  areaid: ["areas", "areaTitle"],
  activityid: ["activities", "activityTitle"],
} as const;

const isCatalogueField = (field: string): field is keyof typeof entities => Object.hasOwn(entities, field);

async function fetchTitle({ KIV, dispatch }: Search, { name, field, id }: UntitledItem) {
  const [entity, title] = entities[isCatalogueField(field) ? field : "resourceid"];
  const { records } = await (isCatalogueField(field)
    ? fetchCatalogueList(KIV, entity, { [field]: id, fields: `${field},${title}` })
    : fetchDistinctResources(KIV, { [field]: id, group_by: field }));
  const foundRecord = records.find((record) => String(record[field]).toLowerCase() === id.toLowerCase());
  if (foundRecord?.[title]) dispatch({ type: "ADD_SELECTION_TITLE", name, id, title: String(foundRecord[title]) });
}

/**
 * Fetches the titles of the doctor and the locations that a link contains only by id, because the page shows them
 * before their lists have loaded.
 */
export async function fetchMissingTitles(search: Search): Promise<void> {
  const { criteria, originalQuery } = search.getState();
  const untitledItems = criteria.flatMap((criterion) => getUntitledItems(criterion, originalQuery.querystring));
  await Promise.all(untitledItems.map((untitledItem) => fetchTitle(search, untitledItem)));
}

/**
 * Fetches the titles of services that are not available. A URL with several services contains only the title of the
 * selected one.
 */
export async function fetchUnavailableServiceTitles(search: Search): Promise<void> {
  const { criteria, multipleCart } = search.getState();
  const unavailableSelection = findCriterion(criteria, "activities")?.unavailableSelection;
  const services = (unavailableSelection && "item" in unavailableSelection && unavailableSelection.services) || [];
  const isInCart = (id: string) => multipleCart.cart.some(({ activityid }) => activityid === id);
  const untitledServices = services.filter(({ activityid, activityTitle }) => !activityTitle && !isInCart(activityid));
  await Promise.all(
    untitledServices.map(({ activityid }) =>
      fetchTitle(search, { name: "activities", field: "activityid", id: activityid }),
    ),
  );
}
