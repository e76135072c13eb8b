import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

/** Whose sheet it is. */
const ownerOf = (file: string) => /^pages\/[^/]+/.exec(file)?.[0] ?? "shared";

// A sheet stays once its page has been open, and would change the next page that uses the same name.
test("no class is styled by two pages", () => {
  const owners = new Map<string, Set<string>>();
  for (const file of readdirSync("src", { recursive: true, encoding: "utf8" })) {
    if (!file.endsWith(".css")) continue;
    const sheet = readFileSync(`src/${file}`, "utf8").replace(/\/\*.*?\*\//gs, "");
    for (const [, selectors = ""] of sheet.matchAll(/([^{}]+)\{/g)) {
      // What stands in brackets is only a condition.
      for (const selector of selectors
        .replace(/\([^()]*\)/g, "()")
        .split(",")
        .map((one) => one.trim())) {
        if (!/^\.[\w-]+$/.test(selector)) continue;
        owners.set(selector, (owners.get(selector) ?? new Set()).add(ownerOf(file)));
      }
    }
  }
  expect(owners.size).toBeGreaterThan(500);
  expect([...owners].filter(([, { size }]) => size > 1).map(([name, who]) => [name, ...who])).toEqual([]);
});
