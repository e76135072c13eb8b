import { fileURLToPath } from "node:url";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Platform, startPlatform } from "../platform/server.ts";
import { launchBrowser } from "./browser.ts";

let platform: Platform;
let browser: Browser;

beforeAll(async () => {
  platform = await startPlatform({ port: 0, dist: fileURLToPath(new URL("../dist", import.meta.url)) });
  browser = await launchBrowser();
});
afterAll(async () => {
  await browser?.close();
  await platform?.close();
});

test("maintenance takes the place of the whole app, at its start and in the middle, until it is over", async () => {
  const page = await browser.newPage({ viewport: { width: 360, height: 740 } });
  const notice = page.getByRole("heading", { name: "We will be back soon" });
  await page.goto(`${platform.url}/kiv/index.php#login`);
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill("anything");

  platform.control({ maintenance: true });
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await notice.waitFor();
  expect(await page.locator("#main-wrapper-content-region").isVisible()).toBe(false);
  await page.reload();
  await notice.waitFor();

  platform.control({ maintenance: false });
  await page.reload();
  await page.locator("#main-region h1, #main-region h2").first().waitFor();
  expect(await notice.count()).toBe(0);
  await page.close();
});
