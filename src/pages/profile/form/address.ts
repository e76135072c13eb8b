/*
 * Turns a suggested place into values for the form. Each field's `addressParts` say which
 * components it takes, so the form's layout decides how the address is divided.
 */
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import { BRAZIL } from "./person-fields.ts";
import type { FormField, FormValues } from "./types.ts";

const DISTRICT = "sublocality_level_1";

/** Spreads a suggested address over the form's fields; parts that share a field stand there one after the other. */
export function addressOf(place: SuggestedPlace, fields: readonly FormField[], prefix: string | undefined): FormValues {
  // Fields that take address parts start empty, so that nothing of a previous address remains
  // where the new one has no such part.
  const values: Record<string, string> = {};
  const parts = place.address_components ?? [];
  for (const { addressParts, name } of fields) if (addressParts) values[name] = "";
  for (const { long_name, types } of parts) {
    for (const { addressParts, name } of fields) {
      // A component is matched by its first type alone.
      if (!addressParts?.includes(types[0] ?? "")) continue;
      const before = values[name];
      // A later part goes in front: "12" followed by "Main Street" gives "Main Street, 12". A part
      // equal to the present value is not repeated.
      values[name] = before && before !== long_name ? `${long_name}, ${before}` : long_name;
    }
  }
  const district = parts.find(({ types }) => types[0] === DISTRICT)?.long_name;
  // Fills a gap only: the field must take address parts and still be empty.
  if (prefix === BRAZIL && district && values.neighborhood === "") values.neighborhood = district;
  return values;
}
