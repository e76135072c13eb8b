import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";
import { findNames } from "../deferred/service.ts";
import { setStoreQuery } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";

/** A link may ask by numbers only, and no free time tells what they stand for. */
export const nameWanted =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { querystring: asked } = getState();
    const found = await findNames(KIV, asked);
    const { querystring } = getState();
    const isSame = (["activityid", "areaid", "resourceid"] as const).every((name) => querystring[name] === asked[name]);
    if (isSame && !empty(found)) dispatch(setStoreQuery({ ...querystring, ...found }));
  };
