import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { demoPassword } from "../platform/demo/people.ts";

/** The folder with the app to try. */
export const builtApp = process.env.DIST ?? fileURLToPath(new URL("../dist", import.meta.url));

const names = ["chromium", "chromium-browser", "google-chrome"];

/** The browser named by CHROMIUM, otherwise the first one on the PATH. */
function findChromium(): string {
  const places = (process.env.PATH ?? "").split(delimiter);
  const found = process.env.CHROMIUM ?? places.flatMap((at) => names.map((name) => join(at, name))).find(existsSync);
  if (!found) throw new Error("No Chromium found: install it, or name its program in CHROMIUM");
  return found;
}

/** `film`: what the browser's camera sees. */
export const launchBrowser = (film?: string): Promise<Browser> =>
  chromium.launch({
    executablePath: findChromium(),
    // Root may not use the browser's sandbox, and containers mostly run as root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: film ? ["--use-fake-device-for-media-stream", `--use-file-for-fake-video-capture=${film}`] : [],
  });

export async function signIn(page: Page, who = "patient"): Promise<void> {
  const form = page.getByRole("main");
  await form.getByLabel(/^Email or mobile/).fill(`${who}@demo.example`);
  await form.locator("input[type=password]").fill(demoPassword);
  await form.getByRole("button", { name: "Sign in" }).click();
  await form.locator("input[type=password]").waitFor({ state: "detached" });
}
