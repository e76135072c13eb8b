import * as helpers from "underscore";
import type { Plugin } from "vite";

const FACTORY_START = "function(root, Backbone, _, $) {";
/** Matches a call of a helper by its name, or as a method that Backbone adds to its lists. */
const HELPER_CALL_PATTERN = /(?:\b_\.|\bthis\.|[?:] ')(\w+)/g;

/**
 * Converts Backbone to a module that imports only the Underscore functions it calls. The original supports several
 * module systems and imports all of Underscore.
 */
function toModule(source: string): string {
  const start = source.indexOf(FACTORY_START);
  if (start < 0) throw new Error("The library of records is built in another way than before");
  const factory = source.slice(start, source.lastIndexOf(")"));
  const calledNames = new Set(Array.from(factory.matchAll(HELPER_CALL_PATTERN), ([, name = ""]) => name));
  const importList = [...calledNames].filter((name) => name in helpers).join();
  return `import { ${importList} } from "underscore"; export default (${factory})(self, {}, { ${importList} });`;
}

export function trimBackbone(): Plugin {
  return {
    name: "lean-records",
    apply: "build",
    transform: {
      filter: { id: /\/backbone\/backbone\.js$/ },
      handler: (source) => ({ code: toModule(source), map: null }),
    },
  };
}
