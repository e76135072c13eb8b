import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { demoPassword } from "../platform/demo/people.ts";

export const builtAppFolder = process.env.DIST ?? fileURLToPath(new URL("../dist", import.meta.url));

/**
 * Programs of the headless shell, a smaller Chromium. It starts and renders faster, but has no camera and cannot show
 * documents.
 */
const headlessShellPrograms = ["chromium-headless-shell"];
const fullBrowserPrograms = ["chromium", "chromium-browser", "google-chrome"];

/**
 * Returns the path in the environment variable CHROMIUM, or else the first of the given programs that is found on the
 * PATH.
 */
function getChromiumPath(programs: string[]): string {
  const pathFolders = (process.env.PATH ?? "").split(delimiter);
  const executable =
    process.env.CHROMIUM ||
    programs.flatMap((name) => pathFolders.map((folder) => join(folder, name))).find(existsSync);
  if (!executable) throw new Error(`Install ${programs[0]}, or name a browser's program in CHROMIUM`);
  return executable;
}

export interface BrowserOptions {
  /** Path of a video file that the browser uses as the picture of its camera. */
  cameraVideo?: string;
  /** Starts the full browser instead of the headless shell, which cannot show documents. */
  needsFullBrowser?: boolean;
  /** Gives frames of other sites separate storage, as in a normal browser. Playwright switches this off. */
  partitionsStorage?: boolean;
}

/**
 * Enables separate storage for frames of other sites. Playwright disables this feature in its own `--disable-features`
 * list, and this list replaces Playwright's.
 */
const partitionedStorageFlag = "--disable-features=HttpsUpgrades,HttpsFirstBalancedModeAutoEnable";

export const launchBrowser = ({
  cameraVideo,
  needsFullBrowser = Boolean(cameraVideo),
  partitionsStorage,
}: BrowserOptions = {}): Promise<Browser> =>
  chromium.launch({
    executablePath: getChromiumPath(
      needsFullBrowser ? fullBrowserPrograms : [...headlessShellPrograms, ...fullBrowserPrograms],
    ),
    // Disables the browser's sandbox if the tests run as root, because it does not work for root. Most containers run
    // as root.
    chromiumSandbox: process.getuid?.() !== 0,
    args: [
      ...(cameraVideo
        ? ["--use-fake-device-for-media-stream", `--use-file-for-fake-video-capture=${cameraVideo}`]
        : []),
      ...(partitionsStorage ? [partitionedStorageFlag] : []),
    ],
  });

export async function signIn(page: Page, userName = "patient"): Promise<void> {
  const form = page.getByRole("main");
  await form.getByLabel(/^Email or mobile/).fill(`${userName}@demo.example`);
  await form.locator("input[type=password]").fill(demoPassword);
  // Waits for the URL to change, because the form disappears before the response arrives. Starts to wait before the
  // click, because an expired session brings the browser back to the login page at once.
  const leftLoginPage = page.waitForURL(({ hash }) => !/^#login\/?$/.test(hash));
  await Promise.all([leftLoginPage, form.getByRole("button", { name: "Sign in", exact: true }).click()]);
}
