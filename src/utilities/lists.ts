import { empty } from "./emptiness.ts";

/** Compares records by a member; a name that begins with "-" puts the highest first. */
export function orderArrayByProperty<Name extends string>(
  property: Name | `-${Name}`,
): (one: { [Key in Name]?: unknown }, other: { [Key in Name]?: unknown }) => number {
  const descending = property.startsWith("-");
  const name = (descending ? property.slice(1) : property) as Name;
  return (one, other) => {
    const [first, second] = [one[name], other[name]] as [number, number];
    const order = first < second ? -1 : first > second ? 1 : 0;
    return descending && order ? -order : order;
  };
}

/** The smallest set value, or -1: prices of 0 stand for "not known". */
export function getMinPropertyValueInObjArray(_KIV: unknown, list: readonly object[], property: string): number {
  const values = list
    .map((record): unknown => Reflect.get(record, property))
    .filter((value) => !empty(value))
    .map((value) => Number.parseFloat(String(value)))
    .filter((value) => !Number.isNaN(value));
  return values.length ? Math.min(...values) : -1;
}
