/** The group with a key, made when the first of its slots comes. */
export function groupOf<Key, Group>(groups: Map<Key, Group>, key: Key, create: () => Group): Group {
  const known = groups.get(key);
  if (known) return known;
  const group = create();
  groups.set(key, group);
  return group;
}

const isWholeNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key);

/** Groups by ascending number, then those with other names as they came: the list keeps its order from week to week. */
export function inKeyOrder<Group>(groups: Iterable<readonly [key: string, group: Group]>): Group[] {
  const entries = [...groups];
  const numbered = entries.filter(([key]) => isWholeNumber(key)).sort(([a], [b]) => Number(a) - Number(b));
  return [...numbered, ...entries.filter(([key]) => !isWholeNumber(key))].map(([, group]) => group);
}
