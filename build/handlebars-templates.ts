import { basename } from "node:path";
import Handlebars from "handlebars";
import type { Plugin } from "vite";

/** What the compiler writes for each tag, but a release never reads: places in the source, and a stand-in for old engines. */
const LEFT_OUT =
  /,"loc":\{"start":\{[^}]*\},"end":\{[^}]*\}\}|(?<=lookupProperty = container\.lookupProperty) \|\| function\([^}]*\}[^}]*\}/g;

/**
 * Compiles `*.hbs` files while building, so that the browser gets the small runtime only and needs no eval.
 * Importing a template also registers it under its file name, where views look it up.
 */
export function handlebarsTemplates(): Plugin {
  return {
    name: "handlebars-templates",
    enforce: "pre",
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source, id) {
        const name = basename(id, ".hbs");
        // How deep a line stands is for readers of the template.
        const lines = source.replace(/\n +/g, "\n");
        const compiled = Handlebars.precompile(lines, { knownHelpers: { translate: true } });
        return {
          code: [
            `import { defineTemplate } from "/src/screen/templates.ts";`,
            `export default defineTemplate(${JSON.stringify(name)}, ${String(compiled).replace(LEFT_OUT, "")});`,
          ].join("\n"),
          map: { mappings: "" },
        };
      },
    },
  };
}
