import { empty } from "../../../utilities/emptiness.ts";
import { isNoSelection, isPositionOrAddress } from "../criteria/items.ts";
import { hasFreeTimes } from "../criteria/keys.ts";
import type { CartEntry, Criterion, Item } from "../criteria/types.ts";

const MOST_AREAS = 3;

/** Free times can be found for it together with others; a remote one has no place that they could share. */
const canBeCombined = ({ bundle_setid, bookability, isHiddenArea }: Item): boolean =>
  !bundle_setid && hasFreeTimes(bookability) && empty(isHiddenArea);

/** The services that can still be added to a cart, by their groups. */
export function servicesToAdd({ data }: Criterion, cart: Pick<CartEntry, "activityid">[]): Item[] {
  const taken = new Set(cart.map(({ activityid }) => activityid));
  return (data ?? []).flatMap((group) => {
    const subData = (group.subData ?? []).filter((item) => !taken.has(item.id) && canBeCombined(item));
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });
}

/** Another service can be looked for together with the chosen one. */
export function canAddService(criterion: Criterion, chosen: Item): boolean {
  return canBeCombined(chosen) && servicesToAdd(criterion, [{ activityid: chosen.id }]).length > 0;
}

/** The places that can still be added to those chosen. */
export function areasToAdd({ data, cart }: Criterion): Item[] {
  if (cart.length >= MOST_AREAS || cart.some(isPositionOrAddress)) return [];
  const taken = new Set(cart.map(({ id }) => id));
  return (data ?? []).filter((item) => !taken.has(item.id) && !isNoSelection(item) && !isPositionOrAddress(item));
}
