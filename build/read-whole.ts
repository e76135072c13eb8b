import type { Plugin } from "vite";

const firstLine = "//# allFunctionsCalledOnLoad\n";

/** What every start, search and link to free times runs, by the names of its files. */
const calledAtOnce = /^(base|app|frame|kit|icons|early-search|search-parts|booking-parts|search|availabilities)$/;

/**
 * Nearly all functions of these files run before a page shows. Newer browsers then read a file whole and beside the page's
 * own work, where they would skip its functions first and read them again to run them; to others it is a comment.
 */
export function readWhole(): Plugin {
  return {
    name: "read-whole",
    apply: "build",
    enforce: "post",
    // It counts as the very first line only, so that it comes after whatever else is put there.
    generateBundle: {
      order: "post",
      handler(_, bundle) {
        for (const output of Object.values(bundle)) {
          if (output.type === "chunk" && calledAtOnce.test(output.name)) output.code = firstLine + output.code;
        }
      },
    },
  };
}
