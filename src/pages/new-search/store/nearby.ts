import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/keys.ts";
import type { Criterion, Item } from "../criteria/types.ts";
import type { Search } from "./search.ts";

const PATIENCE = 20_000;

/** Where the device is, as texts; nothing when it cannot or may not tell. */
async function devicePosition({ KIV }: Search): Promise<Pick<Item, "latitude" | "longitude"> | undefined> {
  if (KIV.config.isMobileApp()) await KIV.bridge.whenReady();
  return new Promise((resolve) => {
    if (!navigator.geolocation) return resolve(undefined);
    const take = ({ coords: { latitude, longitude } }: GeolocationPosition) =>
      resolve(latitude && longitude ? { latitude: String(latitude), longitude: String(longitude) } : undefined);
    navigator.geolocation.getCurrentPosition(take, () => resolve(undefined), {
      enableHighAccuracy: true,
      timeout: PATIENCE,
    });
  });
}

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
  const position = await devicePosition(search);
  // An earlier answer has changed meanwhile, and this question is asked anew.
  if (search.isClosed || !findCriterion(getState().criteria, waiting)?.isFetching) return;
  dispatch({ type: "FETCH_FINISHED", name: waiting });
  if (position) choose({ ...item, ...position });
  else dispatch({ type: "UI_AREA_POSITION_DIALOG_VISIBILITY", state: true });
}
