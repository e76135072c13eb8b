import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { demoPassword } from "../platform/demo/people.ts";

/** Folder of the built app that the tests use. */
export const builtApp = process.env.DIST ?? fileURLToPath(new URL("../dist", import.meta.url));

/** The headless shell starts and renders faster, but it has no camera and cannot show documents. */
const headlessShellNames = ["chromium-headless-shell"];
const fullBrowserNames = ["chromium", "chromium-browser", "google-chrome"];

/** Returns the path in CHROMIUM, or the first browser that is found on the PATH. */
function findChromium(names: string[]): string {
  const places = (process.env.PATH ?? "").split(delimiter);
  const executable =
    process.env.CHROMIUM || names.flatMap((name) => places.map((folder) => join(folder, name))).find(existsSync);
  if (!executable) throw new Error(`Install ${names[0]}, or name a browser's program in CHROMIUM`);
  return executable;
}

export interface BrowserNeeds {
  /** Video file that the browser shows as the picture of its camera. */
  cameraVideo?: string;
  /** Starts the full browser, which can show documents. */
  needsFullBrowser?: boolean;
  /** Gives frames of other sites separate storage, as browsers do by default. */
  partitionsStores?: boolean;
}

/** Replaces the default list of disabled features, which disables partitioned storage. */
const partitionFlag = "--disable-features=HttpsUpgrades,HttpsFirstBalancedModeAutoEnable";

export const launchBrowser = ({
  cameraVideo,
  needsFullBrowser = Boolean(cameraVideo),
  partitionsStores,
}: BrowserNeeds = {}): Promise<Browser> =>
  chromium.launch({
    executablePath: findChromium(needsFullBrowser ? fullBrowserNames : [...headlessShellNames, ...fullBrowserNames]),
    // The sandbox does not work for root, and most containers run as root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      ...(cameraVideo
        ? ["--use-fake-device-for-media-stream", `--use-file-for-fake-video-capture=${cameraVideo}`]
        : []),
      ...(partitionsStores ? [partitionFlag] : []),
    ],
  });

export async function signIn(page: Page, userName = "patient"): Promise<void> {
  const form = page.getByRole("main");
  await form.getByLabel(/^Email or mobile/).fill(`${userName}@demo.example`);
  await form.locator("input[type=password]").fill(demoPassword);
  // Waits for the next page, because the form disappears before the response arrives. The wait starts before the click,
  // because an expired session leads back to the login page at once.
  const leftLoginPage = page.waitForURL(({ hash }) => !/^#login\/?$/.test(hash));
  await Promise.all([leftLoginPage, form.getByRole("button", { name: "Sign in", exact: true }).click()]);
}
