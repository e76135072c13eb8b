import type { Plugin } from "vite";

/** What old phones are left with: an iPhone 7 stops at Safari 15. */
export const oldestBrowsers = { chrome: 100, safari: 15.4, firefox: 115 };

const LOOKBEHIND = "/(?<=[^-]-)(?=[^-])/";

/** The same places to part a word with dashes, for Safari before 16.4, where a lookbehind stops the whole file. */
const REPLACEMENT = `{
  test: (word) => /[^-]-[^-]/.test(word),
  [Symbol.split]: (word) => word.replace(/([^-]-)(?=[^-])/g, "$1\\0").split("\\0"),
}`;

/** For the library that writes receipts. */
export function withoutLookbehind(): Plugin {
  return {
    name: "without-lookbehind",
    transform: {
      filter: { id: /@react-pdf\/textkit\/lib\/textkit\.js/ },
      handler(source) {
        if (!source.includes(LOOKBEHIND)) this.error("The receipt library parts words in a new way; look at it again");
        return { code: source.replace(LOOKBEHIND, () => REPLACEMENT), map: null };
      },
    },
  };
}
