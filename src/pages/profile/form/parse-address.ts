/*
 * Maps the components of a suggested place to the form's address fields by comparing each
 * component's first type with the `addressParts` of each field.
 */
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import { BRAZIL_PHONE_PREFIX } from "./person-fields.ts";
import type { FormField, FormValues } from "./types.ts";

const DISTRICT_TYPE = "sublocality_level_1";

/** Splits a suggested address into the form's fields. Several parts in one field are separated by commas. */
export function parseAddress(
  place: SuggestedPlace,
  fields: readonly FormField[],
  prefix: string | undefined,
): FormValues {
  const values: Record<string, string> = {};
  const components = place.address_components ?? [];
  // Starts with empty texts, so the result also covers address fields for which the place has no
  // component.
  for (const { addressParts, name } of fields) if (addressParts) values[name] = "";
  for (const { long_name, types } of components) {
    for (const { addressParts, name } of fields) {
      if (!addressParts?.includes(types[0] ?? "")) continue;
      // Later components go in front: "12" followed by "Via Roma" gives "Via Roma, 12". Equal
      // texts are not repeated.
      const previousText = values[name];
      values[name] = previousText && previousText !== long_name ? `${long_name}, ${previousText}` : long_name;
    }
  }
  const district = components.find(({ types }) => types[0] === DISTRICT_TYPE)?.long_name;
  // Fills in the district only if no component supplied a neighborhood.
  if (prefix === BRAZIL_PHONE_PREFIX && district && values.neighborhood === "") values.neighborhood = district;
  return values;
}
