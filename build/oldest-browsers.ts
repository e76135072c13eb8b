import type { Plugin } from "vite";

/**
 * Oldest browser versions that the app supports. Old phones cannot be updated further: an iPhone 7 stops at Safari 15.
 */
export const oldestBrowsers = { chrome: 100, safari: 15.4, firefox: 115 };

const LOOKBEHIND_CODE = "/(?<=[^-]-)(?=[^-])/";

/**
 * Splits a word after each single dash, like the original expression, but without a lookbehind. Safari before 16.4
 * rejects a whole file that contains a lookbehind.
 */
const LOOKBEHIND_REPLACEMENT = `{
  test: (word) => /[^-]-[^-]/.test(word),
  [Symbol.split]: (word) => word.replace(/([^-]-)(?=[^-])/g, "$1\\0").split("\\0"),
}`;

/** Replaces the lookbehind in the library that creates PDF receipts. */
export function replaceLookbehind(): Plugin {
  return {
    name: "replace-lookbehind",
    transform: {
      filter: { id: /@react-pdf\/textkit\/lib\/textkit\.js/ },
      handler(source) {
        if (!source.includes(LOOKBEHIND_CODE))
          this.error("The receipt library no longer contains LOOKBEHIND_CODE. Check how it splits words");
        return { code: source.replace(LOOKBEHIND_CODE, () => LOOKBEHIND_REPLACEMENT), map: null };
      },
    },
  };
}
