import { decodeFormValue } from "./query.ts";

export type NestedValue = string | NestedValue[] | { [name: string]: NestedValue };
type Tree = Map<string, Tree | string>;

const treeOf = (value: Tree | string | undefined): Tree =>
  value instanceof Map ? value : new Map(value === undefined ? [] : [["0", value]]);

/** Names that come again make a list, as `name[]` does. */
function put(tree: Tree, [name = "", ...path]: string[], value: string): void {
  const key = name === "" ? String(tree.size) : name;
  const before = tree.get(key);
  if (path.length === 0 && before === undefined) {
    tree.set(key, value);
    return;
  }
  const below = treeOf(before);
  tree.set(key, below);
  put(below, path.length > 0 ? path : [""], value);
}

function plain(tree: Tree): { [name: string]: NestedValue } {
  // A link must not be able to change what every object inherits.
  const own = [...tree].filter(([name]) => !(name in Object.prototype));
  return Object.fromEntries(own.map(([name, value]) => [name, nested(value)]));
}

function nested(value: Tree | string): NestedValue {
  if (typeof value === "string") return value;
  const names = [...value.keys()];
  if (!names.every((name) => /^\d+$/.test(name))) return plain(value);
  return names.sort((a, b) => Number(a) - Number(b)).map((name) => nested(value.get(name) ?? ""));
}

/** Reads a search as routes carry it: `areaid[0]=3&areaid[1]=5` is a list, `a[b]=1` a record. */
export function parseNestedQuery(query: string): { [name: string]: NestedValue } {
  const tree: Tree = new Map();
  for (const piece of query.split("&")) {
    const [, name = "", value = ""] = /^([^=]*)=?(.*)$/s.exec(piece) ?? [];
    const key = decodeFormValue(name);
    const [root = ""] = key.split("[", 1);
    const path = [...key.slice(root.length).matchAll(/\[([^\]]*)\]/g)].map(([, inner = ""]) => inner);
    if (root) put(tree, [root, ...path], decodeFormValue(value));
  }
  return plain(tree);
}

function pairs(name: string, value: unknown): string[] {
  if (value === undefined) return [];
  if (value === null || typeof value !== "object") {
    return [`${encodeURIComponent(name)}=${encodeURIComponent(String(value ?? ""))}`];
  }
  return Object.entries(value).flatMap(([key, member]) => pairs(`${name}[${key}]`, member));
}

/** Writes what `parseNestedQuery` reads. */
export const formatNestedQuery = (record: object): string =>
  Object.entries(record)
    .flatMap(([name, value]) => pairs(name, value))
    .join("&");
