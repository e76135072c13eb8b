import { beforeAll } from "vitest";
import { lazyComponentLoaders } from "./lazy-component.ts";

// Adds `CSS.escape`, which jsdom lacks and dialogs and lists call when they open.
globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") } as typeof CSS;

// Loads all lazy components first, so that tests need not wait for them.
beforeAll(async () => {
  await Promise.all([...lazyComponentLoaders].map((loader) => loader.load()));
});
