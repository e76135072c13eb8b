import { fileURLToPath } from "node:url";
import type { Rolldown } from "vite";

/** The modules that a file imports without waiting, itself included. No other chunk may take them along. */
function importedBy(file: string, name: string, priority: number): Rolldown.CodeSplittingGroup {
  const found = new Set<string>();
  const collect = (context: Rolldown.ChunkingContext) => {
    const waiting = [fileURLToPath(new URL(`../src/${file}`, import.meta.url))];
    for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
      if (found.has(next)) continue;
      found.add(next);
      waiting.push(...(context.getModuleInfo(next)?.importedIds ?? []));
    }
  };
  return {
    name: (id, context) => {
      if (found.size === 0) collect(context);
      return found.has(id) ? name : null;
    },
    debugName: name,
    priority,
  };
}

export const chunks: Rolldown.CodeSplittingOptions = {
  groups: [
    importedBy("main.ts", "app", 3),
    importedBy("shell/frame.ts", "frame", 2),
    // What most of the newer pages share comes in one file: on a slow line each file costs a wait of its own.
    { name: "kit", test: /\/src\/kit\/.+\.tsx$/, minShareCount: 8, priority: 1 },
    { name: "dialogs", test: /\/src\/shell\/dialogs\//, minShareCount: 2, priority: 1 },
    // Small, and wanted by many: one file for those that no single page has for itself.
    { name: "icons", test: /^\0icon:/, minShareCount: 2, priority: 1 },
  ],
};
