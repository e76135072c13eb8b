import { isNoSelection, isOutsideGroups } from "../criteria/items.ts";
import { findCriterion, idKeyLogic, isLocation } from "../criteria/keys.ts";
import { type Criterion, type CriterionName, isWantedAreas } from "../criteria/types.ts";
import { fetchCatalogueList, fetchDistinctResources } from "../requests.ts";
import type { Search } from "./search.ts";

interface Nameless {
  name: CriterionName;
  /** By which the address knows it. */
  field: string;
  id: string;
}

/** The doctor or the places whom a link names by nothing else than an id. */
function namelessWishes({ name, entities, keys, prevSelection: wish }: Criterion, query: object): Nameless[] {
  if (!wish || isNoSelection(wish) || (name !== "resources" && !isLocation(name))) return [];
  const wanted = isWantedAreas(wish) ? wish.values : ["item" in wish ? wish.subItem : wish];
  const field = wanted.some(isOutsideGroups) ? "resourceid" : idKeyLogic(name, keys, entities[1]);
  // Where the patient was last is no wish that the page has to speak of.
  if (!Reflect.get(query, field)) return [];
  return wanted.flatMap(({ id, title }) => (id && !title ? { name, field, id } : []));
}

const entities = {
  resourceid: ["resources", "resourceName"],
  areaid: ["areas", "areaTitle"],
  activityid: ["activities", "activityTitle"],
} as const;

const isEntity = (field: string): field is keyof typeof entities => Object.hasOwn(entities, field);

async function learnName({ KIV, dispatch }: Search, { name, field, id }: Nameless) {
  const [entity, title] = entities[isEntity(field) ? field : "resourceid"];
  const { records } = await (isEntity(field)
    ? fetchCatalogueList(KIV, entity, { [field]: id, fields: `${field},${title}` })
    : fetchDistinctResources(KIV, { [field]: id, group_by: field }));
  const found = records.find((record) => String(record[field]).toLowerCase() === id.toLowerCase());
  if (found?.[title]) dispatch({ type: "NAME_WISH", name, id, title: String(found[title]) });
}

/** Learns the names of the doctor and the places that a link asks for, so that the page can say whom and where it means. */
export async function nameWishes(search: Search): Promise<void> {
  const { criteria, originalQuery } = search.getState();
  const nameless = criteria.flatMap((criterion) => namelessWishes(criterion, originalQuery.querystring));
  await Promise.all(nameless.map((wish) => learnName(search, wish)));
}

/** Of several services an address only names the one that was chosen last. */
export async function nameMissedServices(search: Search): Promise<void> {
  const { criteria, multipleCart } = search.getState();
  const missed = findCriterion(criteria, "activities")?.missed;
  const services = (missed && "item" in missed && missed.services) || [];
  const isFound = (id: string) => multipleCart.cart.some(({ activityid }) => activityid === id);
  const nameless = services.filter(({ activityid, activityTitle }) => !activityTitle && !isFound(activityid));
  await Promise.all(
    nameless.map(({ activityid }) => learnName(search, { name: "activities", field: "activityid", id: activityid })),
  );
}
