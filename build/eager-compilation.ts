import type { Plugin } from "vite";

const EAGER_COMPILATION_HINT = "//# allFunctionsCalledOnLoad\n";

/** Matches the names of the chunks that run at every start, in the search, or for a link to free slots. */
const EAGER_CHUNK_PATTERN =
  /^(base|app|frame|kit|icons|early-search|search-parts|booking-parts|search|availabilities)$/;

/**
 * Adds a comment that makes newer browsers compile a whole file in the background. This saves time because nearly all
 * functions of these files run before a page is shown. Other browsers ignore the comment.
 */
export function addEagerCompilationHint(): Plugin {
  return {
    name: "eager-compilation",
    apply: "build",
    enforce: "post",
    // Runs after the other plugins, because the comment must be the first line of the file.
    generateBundle: {
      order: "post",
      handler(_, bundle) {
        for (const output of Object.values(bundle)) {
          if (output.type === "chunk" && EAGER_CHUNK_PATTERN.test(output.name))
            output.code = EAGER_COMPILATION_HINT + output.code;
        }
      },
    },
  };
}
