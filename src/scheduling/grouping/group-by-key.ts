export function getOrCreateGroup<Key, Group>(groups: Map<Key, Group>, key: Key, create: () => Group): Group {
  const existingGroup = groups.get(key);
  if (existingGroup) return existingGroup;
  const group = create();
  groups.set(key, group);
  return group;
}

const isWholeNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key);

/**
 * Sorts groups with numeric keys by number, followed by the others in their original order. So rows keep their order
 * from week to week.
 */
export function sortGroupsByKey<Group>(groups: Iterable<readonly [key: string, group: Group]>): Group[] {
  const entries = [...groups];
  const numericEntries = entries.filter(([key]) => isWholeNumber(key)).sort(([a], [b]) => Number(a) - Number(b));
  return [...numericEntries, ...entries.filter(([key]) => !isWholeNumber(key))].map(([, group]) => group);
}
