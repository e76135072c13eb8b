/**
 * Measures how long a signed-in patient on a slow phone waits after the two taps of a booking: for the summary of the
 * chosen slot, and for the booked appointment. The code for both should load while the patient is still reading, so
 * that only the platform's responses take time.
 */
import type { CDPSession, Page } from "playwright-core";
import { builtAppFolder, launchBrowser, signIn } from "../e2e/browser.ts";
import { startPlatform } from "../platform/start-platform.ts";
import { sleep } from "../src/utilities/promises.ts";
import { measureCpuThrottlingRate } from "./baseline.ts";
import { createRenderTimerScript } from "./render-timer.ts";
import { emulateSlowPhone } from "./slow-phone.ts";

const rounds = 3;
/** Minimum time in which a patient chooses a slot or reads the summary. */
const READING_TIME_MS = 4000;
const slotsRoute = "availabilities/query/activityid%3D102";
const slotButtonSelector = "[data-e2eid=availabilities-slot-btn]";
const bookButtonSelector = "[data-e2eid=summary-book-btn]:not([disabled])";
const appointmentTitleSelector = "[data-e2eid=print-activity-title]";

/**
 * If the expected element is not painted within this time, the page is waiting for code that the benchmark holds back.
 */
const RENDER_TIMEOUT_MS = 15_000;

/**
 * Taps a button and returns the time until the expected element is painted. Holds back requests for code, because the
 * page should have loaded this code before the tap. If the element does not appear within `RENDER_TIMEOUT_MS`, `files`
 * lists the URLs of these requests, and the browser then loads them. Otherwise `files` is empty.
 */
async function tapAndMeasureRender(
  page: Page,
  devtools: CDPSession,
  button: string,
  expectedSelector: string,
): Promise<{ time: number; files: string[] }> {
  await sleep(READING_TIME_MS);
  await page.evaluate(createRenderTimerScript(expectedSelector));
  const pausedRequests = new Map<string, string>();
  const pauseRequest = ({ requestId, request }: { requestId: string; request: { url: string } }) =>
    pausedRequests.set(requestId, request.url);
  devtools.on("Fetch.requestPaused", pauseRequest);
  await devtools.send("Fetch.enable", { patterns: [{ urlPattern: "*.js" }, { urlPattern: "*.css" }] });
  const renderTime = page.evaluate(async (selector) => {
    const start = performance.now();
    document.querySelector<HTMLElement>(selector)?.click();
    return (await firstRenderTime) - start;
  }, button);
  const isRendered = await Promise.race([renderTime.then(() => true), sleep(RENDER_TIMEOUT_MS).then(() => false)]);
  const files = isRendered ? [] : [...pausedRequests.values()];
  devtools.off("Fetch.requestPaused", pauseRequest);
  await devtools.send("Fetch.disable");
  return { time: await renderTime, files };
}

const platform = await startPlatform({ port: 0, dist: builtAppFolder });
const browser = await launchBrowser();
try {
  const stepSelectors = {
    "the summary of a chosen slot": [slotButtonSelector, bookButtonSelector],
    "the booked appointment": [bookButtonSelector, appointmentTitleSelector],
  } as const;
  const slowdown = await measureCpuThrottlingRate(browser, "phone");
  const fastestTimes: Record<string, number> = {};
  const filesMissingAfterTap = new Set<string>();
  for (let round = 0; round < rounds; round++) {
    platform.control({ reset: true });
    const context = await browser.newContext({ viewport: { width: 360, height: 740 } });
    const page = await context.newPage();
    await page.goto(`${platform.url}/kiv/index.php#login`);
    await signIn(page);
    const devtools = await context.newCDPSession(page);
    await emulateSlowPhone(devtools, slowdown);
    await page.goto(`${platform.url}/kiv/index.php#${slotsRoute}`);
    await page.locator(slotButtonSelector).first().waitFor({ timeout: 60_000 });
    for (const [name, [button, expectedSelector]] of Object.entries(stepSelectors)) {
      const { time, files } = await tapAndMeasureRender(page, devtools, button, expectedSelector);
      fastestTimes[name] = Math.min(time, fastestTimes[name] ?? time);
      for (const file of files) filesMissingAfterTap.add(file);
    }
    await context.close();
  }
  for (const [name, time] of Object.entries(fastestTimes)) {
    console.log(`On a slow phone ${name} is there ${(time / 1000).toFixed(1)} s after the tap.`);
  }
  console.log(`${filesMissingAfterTap.size} files of code were waited for after a tap (at most 0).`);
  for (const file of filesMissingAfterTap) console.log(`  ${file.split("/").at(-1)}`);
  if (filesMissingAfterTap.size > 0) process.exitCode = 1;
} finally {
  await browser.close();
  await platform.close();
}
