import { empty } from "../../../utilities/emptiness.ts";
import { hasBookableSlots } from "../criteria/criterion-helpers.ts";
import { isNoSelection, isPositionOrAddress } from "../criteria/criterion-items.ts";
import type { CartEntry, Criterion, Item } from "../criteria/criterion-types.ts";

const MAX_AREAS = 3;

/**
 * Services with free slots can be searched together. Bundles and remote services cannot, because remote services have
 * no location in common with others.
 */
const canCombineService = ({ bundle_setid, bookability, isHiddenArea }: Item): boolean =>
  !bundle_setid && hasBookableSlots(bookability) && empty(isHiddenArea);

/** Returns the groups with the services that can still be added to the cart. */
export function getAddableServices({ data }: Criterion, cart: Pick<CartEntry, "activityid">[]): Item[] {
  const cartIds = new Set(cart.map(({ activityid }) => activityid));
  return (data ?? []).flatMap((group) => {
    const subData = (group.subData ?? []).filter((item) => !cartIds.has(item.id) && canCombineService(item));
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });
}

/** True if another service can be searched together with the selected one. */
export function canAddService(criterion: Criterion, selectedService: Item): boolean {
  return (
    canCombineService(selectedService) && getAddableServices(criterion, [{ activityid: selectedService.id }]).length > 0
  );
}

/** Returns the locations that can be added to the selected ones. */
export function getAddableAreas({ data, cart }: Criterion): Item[] {
  if (cart.length >= MAX_AREAS || cart.some(isPositionOrAddress)) return [];
  const cartIds = new Set(cart.map(({ id }) => id));
  return (data ?? []).filter((item) => !cartIds.has(item.id) && !isNoSelection(item) && !isPositionOrAddress(item));
}
