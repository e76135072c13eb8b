import { isNoSelection } from "../criteria/items.ts";
import { findCriterion, idKeyLogic, isLocation } from "../criteria/keys.ts";
import { type Criterion, type CriterionName, isWantedAreas } from "../criteria/types.ts";
import { fetchCatalogueList } from "../requests.ts";
import type { Search } from "./search.ts";

/** The ids of the doctor or the places whom a link names by nothing else. */
function namelessIds({ name, entities, keys, prevSelection: wish }: Criterion, query: object): string[] {
  if (!wish || isNoSelection(wish) || (name !== "resources" && !isLocation(name))) return [];
  const wanted = isWantedAreas(wish) ? wish.values : ["item" in wish ? wish.subItem : wish];
  const field = idKeyLogic(name, keys, entities[1]);
  // Where the patient was last is no wish that the page has to speak of.
  const isAsked = (field === "resourceid" || field === "areaid") && Reflect.get(query, field);
  return isAsked ? wanted.flatMap(({ id, title }) => (id && !title ? id : [])) : [];
}

const kinds = {
  doctor: ["resources", "resourceid", "resourceName"],
  place: ["areas", "areaid", "areaTitle"],
  service: ["activities", "activityid", "activityTitle"],
} as const;

async function learnName({ KIV, dispatch }: Search, name: CriterionName, kind: keyof typeof kinds, id: string) {
  const [entity, idField, title] = kinds[kind];
  const { records } = await fetchCatalogueList(KIV, entity, { [idField]: id, fields: `${idField},${title}` });
  const found = records.find((record) => String(record[idField]).toLowerCase() === id.toLowerCase());
  if (found?.[title]) dispatch({ type: "NAME_WISH", name, id, title: String(found[title]) });
}

/** Learns the names of the doctor and the places that a link asks for, so that the page can say whom and where it means. */
export async function nameWishes(search: Search): Promise<void> {
  const { criteria, originalQuery } = search.getState();
  const nameless = criteria.flatMap((criterion) =>
    namelessIds(criterion, originalQuery.querystring).map((id) => ({ name: criterion.name, id })),
  );
  await Promise.all(
    nameless.map(({ name, id }) => learnName(search, name, name === "resources" ? "doctor" : "place", id)),
  );
}

/** Of several services an address only names the one that was chosen last. */
export async function nameMissedServices(search: Search): Promise<void> {
  const { criteria, multipleCart } = search.getState();
  const missed = findCriterion(criteria, "activities")?.missed;
  const services = (missed && "item" in missed && missed.services) || [];
  const isFound = (id: string) => multipleCart.cart.some(({ activityid }) => activityid === id);
  const nameless = services.filter(({ activityid, activityTitle }) => !activityTitle && !isFound(activityid));
  await Promise.all(nameless.map(({ activityid }) => learnName(search, "activities", "service", activityid)));
}
