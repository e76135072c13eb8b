/*
 * Builds a flat record from criterion name to title, in which a criterion with several titles gets
 * numbered keys instead of its plain name: two services become activities_0 and activities_1,
 * while one service keeps the key activities.
 */
import { serviceName } from "../../../utilities/service-name.ts";
import type { Criterion, MultipleCart } from "./types.ts";

/** The answers in words, several services or places one by one. */
export function chosenTitles(state: { criteria: Criterion[]; multipleCart: MultipleCart }): Record<string, string> {
  const services = state.multipleCart.cart.map(serviceName);
  const titles = state.criteria.map(({ name, cart, selectedTitle }): [string, string[]] => {
    // A single service falls through to selectedTitle, so the cart matters from two services on.
    if (name === "activities" && services.length > 1) return [name, services];
    return [name, name === "areas" && cart.length > 0 ? cart.map(({ title }) => title) : [selectedTitle]];
  });
  return Object.fromEntries(
    titles.flatMap(([name, texts]) =>
      texts.map((text, position) => [texts.length > 1 ? `${name}_${position}` : name, text]),
    ),
  );
}
