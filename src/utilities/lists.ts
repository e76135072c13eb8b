import { empty } from "./emptiness.ts";

/**
 * Returns a function for `sort` that compares objects by a property. With "-" before the property's name, the highest
 * value comes first.
 */
export function orderArrayByProperty<Name extends string>(
  property: Name | `-${Name}`,
): (first: { [Key in Name]?: unknown }, second: { [Key in Name]?: unknown }) => number {
  const isDescending = property.startsWith("-");
  const name = (isDescending ? property.slice(1) : property) as Name;
  return (firstItem, secondItem) => {
    const [first, second] = [firstItem[name], secondItem[name]] as [number, number];
    const order = first < second ? -1 : first > second ? 1 : 0;
    return isDescending && order ? -order : order;
  };
}

/** Returns the smallest value of a property, or -1 if there is none. Ignores 0, which means an unknown price. */
export function getMinPropertyValueInObjArray(_KIV: unknown, list: readonly object[], property: string): number {
  const values = list
    .map((record): unknown => Reflect.get(record, property))
    .filter((value) => !empty(value))
    .map((value) => Number.parseFloat(String(value)))
    .filter((value) => !Number.isNaN(value));
  return values.length ? Math.min(...values) : -1;
}
