import { beforeAll, vi } from "vitest";
import { lazyComponentLoaders } from "./lazy-component.ts";

// Adds `CSS.escape`, which jsdom lacks and dialogs and lists call when they open.
globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") } as typeof CSS;

// Waits longer than Vitest's default of one second, because a busy machine needs more time to load code on demand.
const { waitFor } = vi;
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === "number" ? options : { timeout: 20_000, ...options });

// Loads all lazy components first, so that tests need not wait for them.
beforeAll(async () => {
  await Promise.all([...lazyComponentLoaders].map((loader) => loader.load()));
});
