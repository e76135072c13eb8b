import * as helpers from "underscore";
import type { Plugin } from "vite";

const FACTORY = "function(root, Backbone, _, $) {";
/** Called by name, or as a method of a list that is made of the helper of the same name. */
const CALLED = /(?:\b_\.|\bthis\.|[?:] ')(\w+)/g;

/**
 * The library of records is written for every kind of loader, and asks for the whole of its helper library. As a module
 * like the app's own it comes without what stands in for the other kinds, and with those helpers that it calls itself.
 */
function asModule(source: string): string {
  const start = source.indexOf(FACTORY);
  if (start < 0) throw new Error("The library of records is built in another way than before");
  const factory = source.slice(start, source.lastIndexOf(")"));
  const called = new Set(Array.from(factory.matchAll(CALLED), ([, name = ""]) => name));
  const list = [...called].filter((name) => name in helpers).join();
  return `import { ${list} } from "underscore"; export default (${factory})(self, {}, { ${list} });`;
}

export function leanRecords(): Plugin {
  return {
    name: "lean-records",
    apply: "build",
    transform: {
      filter: { id: /\/backbone\/backbone\.js$/ },
      handler: (source) => ({ code: asModule(source), map: null }),
    },
  };
}
