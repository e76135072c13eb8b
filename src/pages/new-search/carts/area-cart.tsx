import { useMemo } from "react";
import { t } from "../../../phrases/translator.ts";
import { useSearch } from "../store/context.ts";
import { deleteFromCriterionCart, selectCriterion } from "../store/selection.ts";
import type { CartProps } from "./activity-cart.tsx";
import { areasToAdd } from "./addable.ts";
import { AddEntry, CartList } from "./cart-list.tsx";

/** Several places where the patient is willing to go. */
export function MultipleAreaCart({ criterion, isAdding, setAdding }: CartProps) {
  const search = useSearch();
  const data = useMemo(() => areasToAdd(criterion), [criterion]);
  const rows = criterion.cart.map((area) => ({
    id: area.id,
    title: area.title,
    onDelete: () => deleteFromCriterionCart(search, area),
  }));
  return (
    <CartList criterion={criterion} title={t("Where to Reserve")} rows={rows}>
      <AddEntry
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
