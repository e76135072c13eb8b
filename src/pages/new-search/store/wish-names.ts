import { isNoSelection } from "../criteria/items.ts";
import { idKeyLogic, isLocation } from "../criteria/keys.ts";
import { type Criterion, isWantedAreas } from "../criteria/types.ts";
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

/** Learns the names of the doctor and the places that a link asks for, so that the page can say whom and where it means. */
export async function nameWishes({ KIV, dispatch, getState }: Search): Promise<void> {
  const { criteria, originalQuery } = getState();
  const nameless = criteria.flatMap((criterion) =>
    namelessIds(criterion, originalQuery.querystring).map((id) => ({ name: criterion.name, id })),
  );
  await Promise.all(
    nameless.map(async ({ name, id }) => {
      const [entity, idField, title] =
        name === "resources"
          ? (["resources", "resourceid", "resourceName"] as const)
          : (["areas", "areaid", "areaTitle"] as const);
      const { records } = await fetchCatalogueList(KIV, entity, { [idField]: id, fields: `${idField},${title}` });
      const found = records.find((record) => String(record[idField]).toLowerCase() === id.toLowerCase());
      if (found?.[title]) dispatch({ type: "NAME_WISH", name, id, title: String(found[title]) });
    }),
  );
}
