import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { fetchMissingTitlesForCriteria } from "../deferred/catalogue-names.ts";
import type { StoreThunk } from "./hooks.ts";
import { setStoreQuery } from "./list-reducers.ts";

/**
 * Adds the names of the searched service, location and doctor. A link may contain only their ids, and without slots no
 * response contains their names.
 */
export const addMissingTitlesToCriteria =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { querystring: originalQuery } = getState();
    const missingNames = await fetchMissingTitlesForCriteria(KIV, originalQuery);
    const { querystring } = getState();
    const isSameSearch = (["activityid", "areaid", "resourceid"] as const).every(
      (name) => querystring[name] === originalQuery[name],
    );
    if (isSameSearch && !empty(missingNames)) dispatch(setStoreQuery({ ...querystring, ...missingNames }));
  };
