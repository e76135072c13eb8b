import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

/** Returns the page folder that a style sheet belongs to, or "shared". */
const getPageFolder = (file: string) => /^pages\/[^/]+/.exec(file)?.[0] ?? "shared";

// A style sheet stays active after its page was left, so it would change the next page that uses the same class name.
test("no class is styled in the style sheets of two pages", () => {
  const pageFoldersByClass = new Map<string, Set<string>>();
  for (const file of readdirSync("src", { recursive: true, encoding: "utf8" })) {
    if (!file.endsWith(".css")) continue;
    const css = readFileSync(`src/${file}`, "utf8").replace(/\/\*.*?\*\//gs, "");
    for (const [, selectors = ""] of css.matchAll(/([^{}]+)\{/g)) {
      // Removes the contents of brackets, because they only restrict a selector.
      for (const selector of selectors
        .replace(/\([^()]*\)/g, "()")
        .split(",")
        .map((selectorText) => selectorText.trim())) {
        if (!/^\.[\w-]+$/.test(selector)) continue;
        pageFoldersByClass.set(selector, (pageFoldersByClass.get(selector) ?? new Set()).add(getPageFolder(file)));
      }
    }
  }
  expect(pageFoldersByClass.size).toBeGreaterThan(500);
  expect(
    [...pageFoldersByClass].filter(([, { size }]) => size > 1).map(([name, pageFolders]) => [name, ...pageFolders]),
  ).toEqual([]);
});
