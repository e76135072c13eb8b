const isWholeNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key);

/** Groups by ascending number, then those with other names as they came: the list keeps its order from week to week. */
export function inKeyOrder<Group>(groups: Iterable<readonly [key: string, group: Group]>): Group[] {
  const entries = [...groups];
  const numbered = entries.filter(([key]) => isWholeNumber(key)).sort(([a], [b]) => Number(a) - Number(b));
  return [...numbered, ...entries.filter(([key]) => !isWholeNumber(key))].map(([, group]) => group);
}
