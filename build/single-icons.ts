/*
 * Rewrites every matched import of Font Awesome icons into one import per icon, whose id starts
 * with "icon:". The resolver puts a null character before that id, which by convention keeps other
 * plugins away from it, and the loader answers it with a small module made from the installed
 * library.
 */
import { createRequire } from "node:module";
import type { Plugin } from "vite";

const IMPORT = /import\s*\{([^}]*)\}\s*from\s*"(@fortawesome\/free-\w+-svg-icons)";?/g;
const ICON = /^\0icon:(.+)\/(\w+)$/;

/** The library is one module, which would come as a whole with the first page. So each icon comes with those that draw it. */
export function singleIcons(): Plugin {
  const require = createRequire(import.meta.url);
  return {
    name: "single-icons",
    apply: "build",
    enforce: "pre",
    transform: {
      filter: { id: /\/src\/.*\.tsx?$/, code: /@fortawesome\// },
      handler(source) {
        // `faUser as user` keeps its alias in the new import, while the id ends in `faUser`, the
        // name that the loader looks up.
        const code = source.replace(IMPORT, (_, list: string, library: string) =>
          list
            .split(",")
            .map((name) => name.trim())
            .filter((name) => name && !name.startsWith("type "))
            .map((name) => `import { ${name} } from "icon:${library}/${name.split(" ")[0]}";`)
            .join(""),
        );
        return { code, map: null };
      },
    },
    resolveId: { filter: { id: /^icon:/ }, handler: (id) => `\0${id}` },
    load: {
      filter: { id: /^\0icon:/ },
      handler(id) {
        const [, library = "", name = ""] = ICON.exec(id) ?? [];
        const { iconName, icon } = require(library)[name];
        const [width, height, , , path] = icon;
        return `export const ${name} = ${JSON.stringify({ iconName, icon: [width, height, [], "", path] })};`;
      },
    },
  };
}
