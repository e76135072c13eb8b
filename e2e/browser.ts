import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { demoPassword } from "../platform/demo/people.ts";

/** The folder with the app to try. */
export const builtApp = process.env.DIST ?? fileURLToPath(new URL("../dist", import.meta.url));

/** The shell has no window and starts and draws faster. It has no camera either and shows no documents. */
const shells = ["chromium-headless-shell"];
const windowed = ["chromium", "chromium-browser", "google-chrome"];

/** The browser named by CHROMIUM, otherwise the first one on the PATH. */
function findChromium(names: string[]): string {
  const places = (process.env.PATH ?? "").split(delimiter);
  const found = process.env.CHROMIUM || names.flatMap((name) => places.map((at) => join(at, name))).find(existsSync);
  if (!found) throw new Error(`Install ${names[0]}, or name a browser's program in CHROMIUM`);
  return found;
}

export interface BrowserNeeds {
  /** What the browser's camera sees: a file. */
  film?: string;
  /** Shows documents of its own. */
  isWindowed?: boolean;
  /** Gives a frame of another site stores of its own, as people's browsers do. */
  partitionsStores?: boolean;
}

/** The last list of such features counts, and the usual one names the stores' parting. */
const partition = "--disable-features=HttpsUpgrades,HttpsFirstBalancedModeAutoEnable";

export const launchBrowser = ({
  film,
  isWindowed = Boolean(film),
  partitionsStores,
}: BrowserNeeds = {}): Promise<Browser> =>
  chromium.launch({
    executablePath: findChromium(isWindowed ? windowed : [...shells, ...windowed]),
    // Root may not use the browser's sandbox, and containers mostly run as root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      ...(film ? ["--use-fake-device-for-media-stream", `--use-file-for-fake-video-capture=${film}`] : []),
      ...(partitionsStores ? [partition] : []),
    ],
  });

export async function signIn(page: Page, who = "patient"): Promise<void> {
  const form = page.getByRole("main");
  await form.getByLabel(/^Email or mobile/).fill(`${who}@demo.example`);
  await form.locator("input[type=password]").fill(demoPassword);
  // The form hides already while the answer is on its way; only a signed-in person is led on. Watched from before the
  // click, since a session that ends at once leads back here.
  const isLedOn = page.waitForURL(({ hash }) => !/^#login\/?$/.test(hash));
  await Promise.all([isLedOn, form.getByRole("button", { name: "Sign in", exact: true }).click()]);
}
