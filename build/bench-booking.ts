/**
 * How long a signed-in patient on a slow phone waits after the two taps of a booking: for the summary of the chosen time,
 * and for the appointment. All code for it comes while they still read, so that only the platform's answers are waited for.
 */
import type { CDPSession, Page } from "playwright-core";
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

/** Milliseconds. A page that stays away for so long waits for code that it does not have. */
const patience = 15_000;

/**
 * From the tap until what it leads to has been painted, and the files of code that this has waited for. What comes in the
 * background just then, such as the warning before a session ends, is held up until the page stands: whatever stands
 * without a file has not waited for it.
 */
async function tap(
  page: Page,
  tools: CDPSession,
  button: string,
  awaited: string,
): Promise<{ time: number; files: string[] }> {
  await pause(reading);
  await page.evaluate(noteFirstDrawn(awaited));
  const held = new Map<string, string>();
  const hold = ({ requestId, request }: { requestId: string; request: { url: string } }) =>
    held.set(requestId, request.url);
  tools.on("Fetch.requestPaused", hold);
  await tools.send("Fetch.enable", { patterns: [{ urlPattern: "*.js" }, { urlPattern: "*.css" }] });
  const drawn = page.evaluate(async (selector) => {
    const begun = performance.now();
    document.querySelector<HTMLElement>(selector)?.click();
    return (await firstDrawn) - begun;
  }, button);
  const isThere = await Promise.race([drawn.then(() => true), pause(patience).then(() => false)]);
  const files = isThere ? [] : [...held.values()];
  tools.off("Fetch.requestPaused", hold);
  await tools.send("Fetch.disable");
  return { time: await drawn, files };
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
    const tools = await context.newCDPSession(page);
    await slowDown(tools);
    await page.goto(`${platform.url}/kiv/index.php#${followUp}`);
    await page.locator(slot).first().waitFor({ timeout: 60_000 });
    for (const [name, [button, awaited]] of Object.entries(taps)) {
      const { time, files } = await tap(page, tools, button, awaited);
      quickest[name] = Math.min(time, quickest[name] ?? time);
      for (const file of files) late.add(file);
    }
    await context.close();
  }
  for (const [name, time] of Object.entries(quickest)) {
    console.log(`On a slow phone ${name} is there ${(time / 1000).toFixed(1)} s after the tap.`);
  }
  console.log(`${late.size} files of code were waited for after a tap (at most 0).`);
  for (const file of late) console.log(`  ${file.split("/").at(-1)}`);
  if (late.size > 0) process.exitCode = 1;
} finally {
  await browser.close();
  await platform.close();
}
