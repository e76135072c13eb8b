import { isNoSelection, wishTitle } from "../criteria/items.ts";
import { idKeyLogic, isLocation } from "../criteria/keys.ts";
import { type Criterion, isWantedAreas } from "../criteria/types.ts";
import { fetchCatalogueList } from "../requests.ts";
import type { Search } from "./search.ts";

/** The id of a doctor or place whom a link names by nothing else. */
function namelessId({ name, entities, keys, prevSelection: wish }: Criterion, query: object): string | undefined {
  if (!wish || isNoSelection(wish) || wishTitle(wish) || (name !== "resources" && !isLocation(name))) return undefined;
  const wanted = isWantedAreas(wish) ? wish.values[0] : "item" in wish ? wish.subItem : wish;
  const field = idKeyLogic(name, keys, entities[1]);
  // Where the patient was last is no wish that the page has to speak of.
  const isAsked = (field === "resourceid" || field === "areaid") && Reflect.get(query, field);
  return isAsked ? wanted?.id : undefined;
}

/** Learns the names of the doctor and the place that a link asks for, so that the page can say whom and where it means. */
export async function nameWishes({ KIV, dispatch, getState }: Search): Promise<void> {
  const { criteria, originalQuery } = getState();
  await Promise.all(
    criteria.map(async (criterion) => {
      const id = namelessId(criterion, originalQuery.querystring);
      if (!id) return;
      const [entity, idField, title] =
        criterion.name === "resources"
          ? (["resources", "resourceid", "resourceName"] as const)
          : (["areas", "areaid", "areaTitle"] as const);
      const { records } = await fetchCatalogueList(KIV, entity, { [idField]: id, fields: `${idField},${title}` });
      const found = records.find((record) => String(record[idField]).toLowerCase() === id.toLowerCase());
      if (found?.[title]) dispatch({ type: "NAME_WISH", name: criterion.name, id, title: String(found[title]) });
    }),
  );
}
