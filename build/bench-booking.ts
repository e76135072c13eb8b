/**
 * How long a signed-in patient on a slow phone waits after the two taps of a booking: for the summary of the chosen time,
 * and for the appointment. All code for it comes while they still read, so that only the platform's answers are waited for.
 */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser, signIn } from "../e2e/browser.ts";
import { startPlatform } from "../platform/server.ts";
import { pause } from "../src/utilities/pending.ts";
import { noteFirstDrawn } from "./first-drawn.ts";
import { slowDown } from "./phone-page.ts";

const rounds = 3;
/** Milliseconds that a patient takes at least to choose a time, or to read the summary. */
const reading = 4000;
const followUp = "availabilities/query/activityid%3D102";
const slot = "[data-e2eid=availabilities-slot-btn]";
const book = "[data-e2eid=summary-book-btn]:not([disabled])";
const appointment = "[data-e2eid=print-activity-title]";

/** From the tap until what it leads to has been painted, and how many files of code were fetched in between. */
async function tap(page: Page, button: string, awaited: string): Promise<{ time: number; files: string[] }> {
  await pause(reading);
  await page.evaluate(noteFirstDrawn(awaited));
  return page.evaluate(async (selector) => {
    const begun = performance.now();
    document.querySelector<HTMLElement>(selector)?.click();
    const time = (await firstDrawn) - begun;
    const loaded = performance.getEntriesByType("resource").filter(({ startTime }) => startTime >= begun);
    return { time, files: loaded.map(({ name }) => name).filter((name) => /\.(js|css)$/.test(name)) };
  }, button);
}

const platform = await startPlatform({ port: 0, dist: builtApp });
const browser = await launchBrowser();
try {
  const taps = { "the summary of a chosen time": [slot, book], "the booked appointment": [book, appointment] } as const;
  const quickest: Record<string, number> = {};
  const late = new Set<string>();
  for (let round = 0; round < rounds; round++) {
    platform.control({ reset: true });
    const context = await browser.newContext({ viewport: { width: 360, height: 740 } });
    const page = await context.newPage();
    await page.goto(`${platform.url}/kiv/index.php#login`);
    await signIn(page);
    await slowDown(await context.newCDPSession(page));
    await page.goto(`${platform.url}/kiv/index.php#${followUp}`);
    await page.locator(slot).first().waitFor({ timeout: 60_000 });
    for (const [name, [button, awaited]] of Object.entries(taps)) {
      const { time, files } = await tap(page, button, awaited);
      quickest[name] = Math.min(time, quickest[name] ?? time);
      for (const file of files) late.add(file);
    }
    await context.close();
  }
  for (const [name, time] of Object.entries(quickest)) {
    console.log(`On a slow phone ${name} is there ${(time / 1000).toFixed(1)} s after the tap.`);
  }
  console.log(`${late.size} files of code came only after a tap (at most 0).`);
  for (const file of late) console.log(`  ${file.split("/").at(-1)}`);
  if (late.size > 0) process.exitCode = 1;
} finally {
  await browser.close();
  await platform.close();
}
