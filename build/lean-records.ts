import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

const helpers = fileURLToPath(new URL("../src/screen/record-helpers.ts", import.meta.url));
const LIST = /(import|export)\s*\{([^}]*)\}\s*from\s*"underscore";?/g;

/** The library of records asks for the whole of its helper library, of which the app needs a third. */
export function leanRecords(): Plugin {
  return {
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
}
