import * as underscore from "underscore";
import type { Plugin } from "vite";

const FACTORY_START = "function(root, Backbone, _, $) {";
/**
 * Matches the names of functions that Backbone may take from Underscore, for example in `_.extend`, `this.map` and `?
 * 'find'`.
 */
const UNDERSCORE_CALL_PATTERN = /(?:\b_\.|\bthis\.|[?:] ')(\w+)/g;

/**
 * Converts Backbone to a module that imports only the Underscore functions it calls. The original supports several
 * module systems and imports all of Underscore.
 */
function convertBackboneToModule(source: string): string {
  const start = source.indexOf(FACTORY_START);
  if (start < 0) throw new Error("Backbone no longer contains the code before which its factory starts");
  const factory = source.slice(start, source.lastIndexOf(")"));
  const calledNames = new Set(Array.from(factory.matchAll(UNDERSCORE_CALL_PATTERN), ([, name = ""]) => name));
  const importList = [...calledNames].filter((name) => name in underscore).join();
  return `import { ${importList} } from "underscore"; export default (${factory})(self, {}, { ${importList} });`;
}

export function trimBackbone(): Plugin {
  return {
    name: "trim-backbone",
    apply: "build",
    transform: {
      filter: { id: /\/backbone\/backbone\.js$/ },
      handler: (source) => ({ code: convertBackboneToModule(source), map: null }),
    },
  };
}
