import { locateDevice } from "../../../services/device-position.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/keys.ts";
import type { Criterion, Item } from "../criteria/types.ts";
import type { Search } from "./search.ts";

/** Searches around the device. The card waits meanwhile; without a position a dialog says what can be done. */
export async function chooseNearby(
  search: Search,
  { name, insideCombined }: Criterion,
  item: Item,
  choose: (item: Item) => void,
): Promise<void> {
  const { dispatch, getState } = search;
  const waiting = insideCombined ? COMBINED_CRITERION : name;
  dispatch({ type: "FAKE_FETCH", name: waiting });
  const position = await locateDevice(search.KIV, { enableHighAccuracy: true, timeout: 20_000 });
  // An earlier answer has changed meanwhile, and this question is asked anew.
  if (search.isClosed || !findCriterion(getState().criteria, waiting)?.isFetching) return;
  dispatch({ type: "FETCH_FINISHED", name: waiting });
  // Exactly 0 is what some devices say instead of nothing.
  if (position?.latitude && position.longitude) {
    choose({ ...item, latitude: String(position.latitude), longitude: String(position.longitude) });
  } else dispatch({ type: "UI_AREA_POSITION_DIALOG_VISIBILITY", state: true });
}
