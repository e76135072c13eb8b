/**
 * Measures how long a health record with 1,000 documents takes to reappear after the user goes back from a document,
 * and to scroll.
 */
import type { Page } from "playwright-core";
import { builtAppFolder, launchBrowser, signIn } from "../e2e/browser.ts";
import { demoVerificationCode } from "../platform/demo/people.ts";
import { startPlatform } from "../platform/start-platform.ts";
import { BASELINE_BUTTON_COUNT, getMedian, measureButtonCreation } from "./baseline.ts";

const documentCount = 1000;
const rounds = 7;
/**
 * Maximum processor time for the list and for each scrolling step, as multiples of the time for creating 5,000 plain
 * buttons. Users would notice a longer pause.
 */
const maxTimeRatios = { opens: 3, scrolls: 0.7 };

/** Number of rows in the list. Each row shows an episode with two documents. */
const rowCount = documentCount / 2;

/** Waits until the list has at least this number of rows and they are painted. */
const waitForRows = (page: Page, count: number): Promise<void> =>
  page.evaluate(async (minRows) => {
    const list = document.getElementById("main-region")?.getElementsByTagName("li");
    while ((list?.length ?? 0) < minRows) await new Promise(requestAnimationFrame);
    await new Promise<void>((resolve) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        port2.postMessage(null);
      });
    });
  }, count);

/** Goes back with the browser and waits for the first 20 rows, because the others are below the window. */
async function goBack(page: Page): Promise<void> {
  await page.evaluate(() => history.back());
  await waitForRows(page, 20);
}

const SCROLL_STEPS = 40;
const scroll = (page: Page): Promise<void> =>
  page.evaluate(async (times) => {
    for (let step = 0; step < times; step++) {
      window.scrollBy(0, 600);
      await new Promise(requestAnimationFrame);
    }
    window.scrollTo(0, 0);
  }, SCROLL_STEPS);

/**
 * Returns a function that measures the processor time of an action in the page. Other programs on this machine do not
 * affect it.
 */
async function createCpuTimer(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const getCpuTime = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  };
  return async (action: (page: Page) => Promise<void>) => {
    const previousTime = await getCpuTime();
    await action(page);
    return (await getCpuTime()) - previousTime;
  };
}

const getRoundedMedian = (values: number[]) => Math.round(getMedian(values));

const platform = await startPlatform({ port: 0, dist: builtAppFolder });
const browser = await launchBrowser();
const results: Record<string, { opens: number; scrolls: number; baseline: number }> = {};
try {
  platform.control({
    healthDocuments: documentCount,
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  for (const [name, query] of Object.entries({ classicPage: "", newerPage: "?enableNewDossier=1" })) {
    const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
    await page.addInitScript("globalThis.__name = (named) => named");
    await page.goto(`${platform.url}/kiv/index.php${query}#dossier`);
    await signIn(page);
    await page.getByLabel("Code", { exact: true }).fill(demoVerificationCode);
    await page.getByRole("button", { name: "Continue" }).click();
    await page.getByText("Cholesterol test").waitFor();
    const measureCpuTime = await createCpuTimer(page);
    const goBackTimes: number[] = [];
    const baselineTimes: number[] = [];
    const scrollTimes: number[] = [];
    for (let round = 0; round < rounds; round++) {
      await page.getByText("Cholesterol test").click();
      await page.getByText("Cholesterol test result").first().waitFor();
      goBackTimes.push(await measureCpuTime(goBack));
      await waitForRows(page, rowCount);
      scrollTimes.push((await measureCpuTime(scroll)) / SCROLL_STEPS);
      baselineTimes.push(
        await measureCpuTime(async () => void (await page.evaluate(measureButtonCreation, BASELINE_BUTTON_COUNT))),
      );
    }
    results[name] = {
      opens: getRoundedMedian(goBackTimes),
      scrolls: getRoundedMedian(scrollTimes),
      baseline: getRoundedMedian(baselineTimes),
    };
    await page.close();
  }
  console.table(results);
  const isTooSlow = ({ opens, scrolls, baseline }: (typeof results)[string]) =>
    opens > maxTimeRatios.opens * baseline || scrolls > maxTimeRatios.scrolls * baseline;
  if (Object.values(results).some(isTooSlow)) {
    console.error(
      `Too slow: the list may take ${maxTimeRatios.opens} times the baseline, a scrolling step ${maxTimeRatios.scrolls}.`,
    );
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
