import { useMemo } from "react";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { type Criterion, isGroupedItem } from "../criteria/criterion-types.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { addToCart, deleteFromCart } from "../store/service-cart.ts";
import { getAddableServicesByGroup } from "./addable-items.ts";
import { AddItemSelector, CartList } from "./cart-list.tsx";

export interface CartProps {
  criterion: Criterion;
  /** True while the list of items to add is open. */
  isAdding: boolean;
  setAdding: (isAdding: boolean) => void;
}

/** Shows the services that the user searches together. */
export function MultipleActivityCart({ criterion, isAdding, setAdding }: CartProps) {
  const search = useSearch();
  const cart = useSearchState((state) => state.multipleCart.cart);
  // Reuses the list between renders, because a new list would close the group that the user has opened.
  const data = useMemo(() => getAddableServicesByGroup(criterion, cart), [criterion, cart]);
  const rows = cart.map((entry) => ({
    id: entry.activityid,
    title: getServiceName(entry),
    isNumbered: true,
    onDelete: () => deleteFromCart(search, entry.activityid),
  }));
  return (
    <CartList criterion={criterion} title={t("KIV Multiple Cart Title")} rows={rows}>
      <AddItemSelector
        criterion={criterion}
        data={data}
        label={t("KIV Multiple Add Button")}
        isOpen={isAdding}
        setOpen={setAdding}
        add={(selection) => isGroupedItem(selection) && addToCart(search, selection)}
      />
    </CartList>
  );
}
