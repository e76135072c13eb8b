import { useMemo } from "react";
import { t } from "../../../phrases/translator.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { type Criterion, isPair } from "../criteria/types.ts";
import { addToCart, deleteFromCart } from "../store/carts.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import { servicesToAdd } from "./addable.ts";
import { AddEntry, CartList } from "./cart-list.tsx";

export interface CartProps {
  criterion: Criterion;
  /** The list of what can be added is open. */
  isAdding: boolean;
  setAdding: (isAdding: boolean) => void;
}

/** Several services for which one looks for times together. */
export function MultipleActivityCart({ criterion, isAdding, setAdding }: CartProps) {
  const search = useSearch();
  const cart = useSearchState((state) => state.multipleCart.cart);
  // As a new list it would close the group that somebody has opened, whenever the answer to another question comes.
  const data = useMemo(() => servicesToAdd(criterion, cart), [criterion, cart]);
  const rows = cart.map((entry) => ({
    id: entry.activityid,
    title: serviceName(entry),
    isNumbered: true,
    onDelete: () => deleteFromCart(search, entry.activityid),
  }));
  return (
    <CartList criterion={criterion} title={t("KIV Multiple Cart Title")} rows={rows}>
      <AddEntry
        criterion={criterion}
        data={data}
        label={t("KIV Multiple Add Button")}
        isOpen={isAdding}
        setOpen={setAdding}
        add={(selection) => isPair(selection) && addToCart(search, selection)}
      />
    </CartList>
  );
}
