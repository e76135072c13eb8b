import { createRequire } from "node:module";
import type { Plugin } from "vite";

const ICON_IMPORT_PATTERN = /import\s*\{([^}]*)\}\s*from\s*"(@fortawesome\/free-\w+-svg-icons)";?/g;
const ICON_MODULE_PATTERN = /^\0icon:(.+)\/(\w+)$/;

/**
 * Turns each icon into a separate module, so that it is loaded with the code that uses it. The icon library is a single
 * module, which would be loaded completely with the first page.
 */
export function splitIcons(): Plugin {
  const require = createRequire(import.meta.url);
  return {
    name: "split-icons",
    apply: "build",
    enforce: "pre",
    transform: {
      filter: { id: /\/src\/.*\.tsx?$/, code: /@fortawesome\// },
      handler(source) {
        const code = source.replace(ICON_IMPORT_PATTERN, (_, list: string, library: string) =>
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
        const [, library = "", name = ""] = ICON_MODULE_PATTERN.exec(id) ?? [];
        const { iconName, icon } = require(library)[name];
        const [width, height, , , path] = icon;
        return `export const ${name} = ${JSON.stringify({ iconName, icon: [width, height, [], "", path] })};`;
      },
    },
  };
}
