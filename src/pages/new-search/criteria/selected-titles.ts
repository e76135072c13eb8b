import { getServiceName } from "../../../utilities/service-name.ts";
import type { Criterion, MultipleCart } from "./criterion-types.ts";

/**
 * Returns the titles of all selected items by criterion. Several services or locations get a number, as in "areas_0". A
 * criterion without a selection has its placeholder as title.
 */
export function getSelectedTitles(state: {
  criteria: Criterion[];
  multipleCart: MultipleCart;
}): Record<string, string> {
  const services = state.multipleCart.cart.map(getServiceName);
  const titles = state.criteria.map(({ name, cart, selectedTitle }): [string, string[]] => {
    if (name === "activities" && services.length > 1) return [name, services];
    return [name, name === "areas" && cart.length > 0 ? cart.map(({ title }) => title) : [selectedTitle]];
  });
  return Object.fromEntries(
    titles.flatMap(([name, texts]) => texts.map((text, index) => [texts.length > 1 ? `${name}_${index}` : name, text])),
  );
}
