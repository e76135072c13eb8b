import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

const helpers = fileURLToPath(new URL("../src/screen/record-helpers.ts", import.meta.url));
const LIST = /(import|export)\s*\{([^}]*)\}\s*from\s*"underscore";?/g;

const FACTORY = "function(root, Backbone, _, $) {";

/**
 * The library is written for every kind of loader. As a module like the app's own it comes without what stands in for
 * the other kinds.
 */
function asModule(source: string): string {
  const start = source.indexOf(FACTORY);
  if (start < 0) throw new Error("The library of records is built in another way than before");
  const factory = source.slice(start, source.lastIndexOf(")"));
  return `import * as helpers from "underscore"; export default (${factory})(self, {}, helpers);`;
}

/** The library of records asks for the whole of its helper library, of which the app needs a third. */
export function leanRecords(): Plugin[] {
  const library: Plugin = {
    name: "lean-library",
    apply: "build",
    transform: {
      filter: { id: /\/backbone\/backbone\.js$/ },
      handler: (source) => ({ code: asModule(source), map: null }),
    },
  };
  const ownHelpers: Plugin = {
    name: "lean-records",
    apply: "build",
    enforce: "pre",
    resolveId: {
      filter: { id: /^underscore$/ },
      handler: (_, importer) => (importer?.includes("/backbone/") ? helpers : undefined),
    },
    transform: {
      filter: { id: /\/src\/.*\.tsx?$/, code: /"underscore"/ },
      handler(source) {
        const code = source.replace(LIST, (_, kind: string, list: string) =>
          list
            .split(",")
            .map((entry) => entry.trim().split(" as "))
            .filter(([name]) => name)
            .map(([name, alias = name]) => {
              const file = `"underscore/modules/${name}.js"`;
              return kind === "import"
                ? `import ${alias} from ${file};`
                : `export { default as ${alias} } from ${file};`;
            })
            .join(""),
        );
        return { code, map: null };
      },
    },
  };
  return [library, ownHelpers];
}
