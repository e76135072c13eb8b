import { basename } from "node:path";
import Handlebars from "handlebars";
import type { Plugin } from "vite";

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
        const compiled = Handlebars.precompile(source, { srcName: undefined });
        return {
          code: [
            `import { defineTemplate } from "/src/screen/templates.ts";`,
            `export default defineTemplate(${JSON.stringify(name)}, ${compiled});`,
          ].join("\n"),
          map: { mappings: "" },
        };
      },
    },
  };
}
