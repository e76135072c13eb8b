import { createRequire } from "node:module";
import { fileURLToPath } from "node:url";
import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect } from "vitest";
import { demoPassword } from "../platform/demo/people.ts";
import { type Platform, startPlatform } from "../platform/server.ts";
import { launchBrowser } from "./browser.ts";

export const phone = { width: 360, height: 740 };
export const desktop = { width: 1280, height: 860 };

const axe = createRequire(import.meta.url).resolve("axe-core/axe.min.js");

/**
 * A fresh clinic and a fresh browser profile for each test of a file. Afterwards the app must have sent nothing that
 * the platform does not know, and no page may have raised an error.
 */
export function journeys() {
  let browser: Browser;
  let platform: Platform;
  const contexts: BrowserContext[] = [];
  let errors: string[] = [];

  beforeAll(async () => {
    const dist = process.env.DIST ?? fileURLToPath(new URL("../dist", import.meta.url));
    platform = await startPlatform({ port: 0, dist });
    browser = await launchBrowser();
  });
  beforeEach(() => {
    platform.control({ reset: true });
    errors = [];
  });
  afterEach(async () => {
    await Promise.all(contexts.splice(0).map((context) => context.close()));
    expect(errors).toEqual([]);
    expect(platform.log().filter(({ mistake }) => mistake)).toEqual([]);
  });
  afterAll(async () => {
    await browser?.close();
    await platform?.close();
  });

  return {
    get platform() {
      return platform;
    },

    /** Opens the app in a new profile; `address` is its query and route. */
    async open(address = "", viewport = desktop): Promise<Page> {
      const context = await browser.newContext({ viewport });
      contexts.push(context);
      const page = await context.newPage();
      page.on("pageerror", (error) => errors.push(String(error.stack ?? error)));
      await page.goto(`${platform.url}/kiv/index.php${address}`);
      return page;
    },

    async signIn(page: Page, who: "patient" | "operator" | "doctor" = "patient"): Promise<void> {
      const form = page.getByRole("main");
      await form.getByLabel(/^Email or mobile/).fill(`${who}@demo.example`);
      await form.locator("input[type=password]").fill(demoPassword);
      await form.getByRole("button", { name: "Sign in" }).click();
      await form.locator("input[type=password]").waitFor({ state: "detached" });
    },
  };
}

/** What a blind, motor-impaired or colour-blind person would stumble over. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.addScriptTag({ path: axe });
  return page.evaluate(async () => {
    const { axe } = window as unknown as { axe: typeof import("axe-core") };
    const { violations } = await axe.run();
    return violations
      .filter(({ impact }) => impact === "serious" || impact === "critical")
      .map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target.join(" ")).join(", ")}`);
  });
}
