import { fileURLToPath } from "node:url";
import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { demoPassword } from "../platform/demo/people.ts";
import { type Platform, startPlatform } from "../platform/server.ts";
import { launchBrowser } from "./browser.ts";

let platform: Platform;
let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  platform = await startPlatform({ port: 0, dist: fileURLToPath(new URL("../dist", import.meta.url)) });
  browser = await launchBrowser();
});
beforeEach(async () => {
  platform.control({ reset: true });
  context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
});
afterEach(async () => {
  expect(platform.log().filter(({ mistake }) => mistake)).toEqual([]);
  await context.close();
});
afterAll(async () => {
  await browser?.close();
  await platform?.close();
});

const openWindow = async (): Promise<Page> => {
  const page = await context.newPage();
  await page.goto(`${platform.url}/kiv/index.php#login`);
  return page;
};

const signIn = async (page: Page): Promise<void> => {
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill(demoPassword);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
};

const warning = (page: Page) => page.getByRole("dialog").filter({ hasText: "Are you still there?" });
const signInForm = (page: Page) => page.locator("input[type=password]");

test("two windows share one session: both stay alive, both end, and the next session starts afresh", async () => {
  platform.control({ sessionLimits: { idle: 8 } });
  const first = await openWindow();
  await signIn(first);
  await warning(first).waitFor();
  const second = await openWindow();
  await warning(second).waitFor();

  platform.control({ sessionLimits: { idle: 45 } });
  await first.getByRole("button", { name: "Keep me signed in" }).click();
  await first.getByText("You stay signed in.").waitFor();
  await warning(second).waitFor({ state: "detached" });
  // Longer than the limit that both windows began with.
  await second.waitForTimeout(9000);
  for (const page of [first, second]) expect(await signInForm(page).count()).toBe(0);

  await first.locator("[data-e2eid=logged-user-menu]").click();
  await first.locator("[data-e2eid=logout-button]").click();
  await Promise.all([first, second].map((page) => signInForm(page).waitFor()));
  await second.getByText("You have signed out in another window.").waitFor();

  platform.control({ sessionLimits: { idle: 20 } });
  await signIn(second);
  await warning(second)
    .getByText(/^(20|1\d) seconds$/)
    .waitFor();
});

test("a session that nobody extends ends in both windows", async () => {
  platform.control({ sessionLimits: { idle: 6 } });
  const first = await openWindow();
  await signIn(first);
  await warning(first).waitFor();
  const second = await openWindow();
  await Promise.all([first, second].map((page) => signInForm(page).waitFor()));
  await first.getByText("You were signed out").waitFor();
  expect(await warning(first).count()).toBe(0);
});
