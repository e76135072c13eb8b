import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { type Browser, chromium } from "playwright-core";

const names = ["chromium", "chromium-browser", "google-chrome"];

/** The browser named by CHROMIUM, otherwise the first one on the PATH. */
function findChromium(): string {
  const places = (process.env.PATH ?? "").split(delimiter);
  const found = process.env.CHROMIUM ?? places.flatMap((at) => names.map((name) => join(at, name))).find(existsSync);
  if (!found) throw new Error("No Chromium found: install it, or name its program in CHROMIUM");
  return found;
}

export const launchBrowser = (): Promise<Browser> =>
  // Root may not use the browser's sandbox, and containers mostly run as root.
  chromium.launch({ executablePath: findChromium(), chromiumSandbox: process.getuid?.() !== 0 });
