/*
 * Lists the chosen places, each with a button to remove it, above a selector that adds another.
 * The rows come from the criterion's own cart, and both changes go through the search store
 * instead of local state.
 */
import { useMemo } from "react";
import { t } from "../../../translations/translator.ts";
import { useSearch } from "../store/search-context.ts";
import { deleteFromCriterionCart, selectCriterion } from "../store/select-criterion.ts";
import type { CartProps } from "./activity-cart.tsx";
import { getAddableAreas } from "./addable-items.ts";
import { AddItemSelector, CartList } from "./cart-list.tsx";

/** Shows the locations where the patient accepts an appointment. */
export function MultipleAreaCart({ criterion, isAdding, setAdding }: CartProps) {
  const search = useSearch();
  // The result is empty once three places are chosen. AddItemSelector then renders nothing, so the
  // button and an open list disappear together after the third place.
  const data = useMemo(() => getAddableAreas(criterion), [criterion]);
  const rows = criterion.cart.map((area) => ({
    id: area.id,
    title: area.title,
    onDelete: () => deleteFromCriterionCart(search, area),
  }));
  return (
    <CartList criterion={criterion} title={t("Where to Reserve")} rows={rows}>
      <AddItemSelector
        criterion={criterion}
        data={data}
        label={t("KIV Multiple Area Add Button")}
        isOpen={isAdding}
        setOpen={setAdding}
        add={(area) => selectCriterion(search, "areas", area, undefined, { insideCriterionCart: true })}
      />
    </CartList>
  );
}
