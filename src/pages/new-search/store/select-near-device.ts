import { locateDevice } from "../../../services/device-position.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/criterion-helpers.ts";
import type { Criterion, CriterionItem } from "../criteria/criterion-types.ts";
import type { Search } from "./create-search.ts";

/**
 * Selects the item "near me" with the device's position. The card shows a spinner until the position is known. A dialog
 * explains what to do if the position is not available.
 */
export async function selectNearDevice(
  search: Search,
  { name, insideCombined }: Criterion,
  item: CriterionItem,
  selectItem: (item: CriterionItem) => void,
): Promise<void> {
  const { dispatch, getState } = search;
  const cardName = insideCombined ? COMBINED_CRITERION : name;
  dispatch({ type: "FAKE_FETCH", name: cardName });
  const position = await locateDevice(search.KIV, { enableHighAccuracy: true, timeout: 20_000 });
  // Ignores the position if an earlier criterion has changed, because this list is then fetched again.
  if (search.isClosed || !findCriterion(getState().criteria, cardName)?.isFetching) return;
  dispatch({ type: "FETCH_FINISHED", name: cardName });
  // Some devices return exactly 0 if they don't know the position.
  if (position?.latitude && position.longitude) {
    selectItem({ ...item, latitude: String(position.latitude), longitude: String(position.longitude) });
  } else dispatch({ type: "UI_AREA_POSITION_DIALOG_VISIBILITY", state: true });
}
