/** How long a health record with 1,000 documents takes to come back and to scroll, on a processor of a phone. */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser, signIn } from "../e2e/browser.ts";
import { demoCode } from "../platform/demo/people.ts";
import { startPlatform } from "../platform/server.ts";

const documents = 1000;
const rounds = 7;
/** A phone of the middle class is about so many times slower than this machine. */
const slowdown = 4;
/** Milliseconds; a longer wait is felt as a pause. */
const limits = { opens: 200, scrolls: 50 };

/** From the browser's Back to the task after the frame that shows the list. */
const timeOpening = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const start = performance.now();
    const shown = new Promise<void>((resolve) => {
      const look = () => {
        if (document.querySelector("#main-region")?.textContent?.includes("Check-up 500")) resolve();
        else requestAnimationFrame(look);
      };
      look();
    });
    history.back();
    await shown;
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  });

/** The wait for each frame while the list runs past. */
const timeScrolling = (page: Page): Promise<number[]> =>
  page.evaluate(async () => {
    const frames: number[] = [];
    let before = performance.now();
    for (let step = 0; step < 40; step++) {
      window.scrollBy(0, 600);
      await new Promise(requestAnimationFrame);
      frames.push(performance.now() - before);
      before = performance.now();
    }
    return frames;
  });

/** Whatever else runs on this machine can only make a round slower. */
const quickest = (values: number[]) => Math.round(Math.min(...values));

/** The frame that is the slowest one in every round. */
const slowestFrame = (scrolls: number[][]) =>
  Math.max(...(scrolls[0] ?? []).map((_, step) => quickest(scrolls.map((frames) => frames[step] ?? 0))));

const platform = await startPlatform({ port: 0, dist: builtApp });
const browser = await launchBrowser();
const results: Record<string, { opens: number; scrolls: number }> = {};
try {
  platform.control({
    healthDocuments: documents,
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  for (const [name, query] of Object.entries({ classic: "", newer: "?enableNewDossier=1" })) {
    const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
    await page.addInitScript("globalThis.__name = (named) => named");
    await page.goto(`${platform.url}/kiv/index.php${query}#dossier`);
    await signIn(page);
    await page.getByLabel("Code", { exact: true }).fill(demoCode);
    await page.getByRole("button", { name: "Continue" }).click();
    await page.getByText("Cholesterol test").waitFor();
    const device = await page.context().newCDPSession(page);
    await device.send("Emulation.setCPUThrottlingRate", { rate: slowdown });

    const opens: number[] = [];
    const scrolls: number[][] = [];
    for (let round = 0; round < rounds; round++) {
      await page.getByText("Cholesterol test").click();
      await page.getByText("Cholesterol test result").waitFor();
      opens.push(await timeOpening(page));
      scrolls.push(await timeScrolling(page));
      await page.evaluate(() => window.scrollTo(0, 0));
    }
    results[name] = { opens: quickest(opens), scrolls: slowestFrame(scrolls) };
    await page.close();
  }
  console.table(results);
  if (Object.values(results).some(({ opens, scrolls }) => opens > limits.opens || scrolls > limits.scrolls)) {
    console.error(`Too slow: the list may take ${limits.opens} ms, and a frame while scrolling ${limits.scrolls} ms.`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
