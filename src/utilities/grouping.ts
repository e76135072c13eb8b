import { groupBy } from "underscore";

type Key<Item> = string | ((item: Item) => unknown);
export type Groups<Item> = Item[] | { [key: string]: Groups<Item> };

/** Groups by the first key, each group by the next one, and so on. */
export function groupByMulti<Item>(list: Item[], [key, ...others]: readonly Key<Item>[]): Groups<Item> {
  if (key === undefined) return list;
  const groups = Object.entries(groupBy(list, key as string));
  return Object.fromEntries(groups.map(([name, group]) => [name, groupByMulti(group, others)]));
}

export const firstElem = <Value>(record: Record<string, Value>): Value | undefined => Object.values(record)[0];
