import { decodeFormValue } from "./query.ts";

export type NestedValue = string | NestedValue[] | { [name: string]: NestedValue };
type QueryTree = Map<string, QueryTree | string>;

const toTree = (value: QueryTree | string | undefined): QueryTree =>
  value instanceof Map ? value : new Map(value === undefined ? [] : [["0", value]]);

/** Adds a value to the tree. A repeated name creates a list, like `name[]`. */
function addToTree(tree: QueryTree, [name = "", ...path]: string[], value: string): void {
  const key = name === "" ? String(tree.size) : name;
  const previousValue = tree.get(key);
  if (path.length === 0 && previousValue === undefined) {
    tree.set(key, value);
    return;
  }
  const subtree = toTree(previousValue);
  tree.set(key, subtree);
  addToTree(subtree, path.length > 0 ? path : [""], value);
}

function toObject(tree: QueryTree): { [name: string]: NestedValue } {
  // Ignores names of `Object.prototype`, so that a link cannot change the prototype of all objects.
  const ownEntries = [...tree].filter(([name]) => !(name in Object.prototype));
  return Object.fromEntries(ownEntries.map(([name, value]) => [name, toNestedValue(value)]));
}

function toNestedValue(value: QueryTree | string): NestedValue {
  if (typeof value === "string") return value;
  const names = [...value.keys()];
  if (!names.every((name) => /^\d+$/.test(name))) return toObject(value);
  return names.sort((a, b) => Number(a) - Number(b)).map((name) => toNestedValue(value.get(name) ?? ""));
}

/** Parses the query in a route: `areaid[0]=3&areaid[1]=5` is a list, `a[b]=1` an object. */
export function parseNestedQuery(query: string): { [name: string]: NestedValue } {
  const tree: QueryTree = new Map();
  for (const piece of query.split("&")) {
    const [, name = "", value = ""] = /^([^=]*)=?(.*)$/s.exec(piece) ?? [];
    const key = decodeFormValue(name);
    const [root = ""] = key.split("[", 1);
    const path = [...key.slice(root.length).matchAll(/\[([^\]]*)\]/g)].map(([, inner = ""]) => inner);
    if (root) addToTree(tree, [root, ...path], decodeFormValue(value));
  }
  return toObject(tree);
}

function formatPairs(name: string, value: unknown): string[] {
  if (value === undefined) return [];
  if (value === null || typeof value !== "object") {
    return [`${encodeURIComponent(name)}=${encodeURIComponent(String(value ?? ""))}`];
  }
  return Object.entries(value).flatMap(([key, member]) => formatPairs(`${name}[${key}]`, member));
}

/** Formats an object as a query that `parseNestedQuery` can parse. */
export const formatNestedQuery = (record: object): string =>
  Object.entries(record)
    .flatMap(([name, value]) => formatPairs(name, value))
    .join("&");
