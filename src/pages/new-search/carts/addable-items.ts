import { empty } from "../../../utilities/emptiness.ts";
import { canChooseSlot } from "../criteria/criterion-helpers.ts";
import { isNoSelection, isPositionOrAddress } from "../criteria/criterion-items.ts";
import type { CartEntry, Criterion, CriterionItem } from "../criteria/criterion-types.ts";

const MAX_AREAS = 3;

/**
 * True if the service can be searched together with others. The patient must be able to choose a slot for it. Bundles
 * are excluded, and so are remote services, because they have no location in common with others.
 */
const canCombineService = ({ bundle_setid, bookability, isHiddenArea }: CriterionItem): boolean =>
  !bundle_setid && canChooseSlot(bookability) && empty(isHiddenArea);

/** Returns the services that can still be added to the cart, in their groups. */
export function getAddableServicesByGroup({ data }: Criterion, cart: Pick<CartEntry, "activityid">[]): CriterionItem[] {
  const cartIds = new Set(cart.map(({ activityid }) => activityid));
  return (data ?? []).flatMap((group) => {
    const subData = (group.subData ?? []).filter((item) => !cartIds.has(item.id) && canCombineService(item));
    return subData.length > 0 ? [{ ...group, subData }] : [];
  });
}

export function canAddAnotherService(criterion: Criterion, selectedService: CriterionItem): boolean {
  return (
    canCombineService(selectedService) &&
    getAddableServicesByGroup(criterion, [{ activityid: selectedService.id }]).length > 0
  );
}

/**
 * Returns the locations that can be added to the selected ones. Returns none if the maximum is reached, or if the user
 * searches near a position or an address.
 */
export function getAddableAreas({ data, cart }: Criterion): CriterionItem[] {
  if (cart.length >= MAX_AREAS || cart.some(isPositionOrAddress)) return [];
  const cartIds = new Set(cart.map(({ id }) => id));
  return (data ?? []).filter((item) => !cartIds.has(item.id) && !isNoSelection(item) && !isPositionOrAddress(item));
}
