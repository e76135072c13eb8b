/**
 * Measures how long patients wait for free slots: the time that the page adds to the platform's response, and the time
 * for rendering a week compared with a minimal loop that creates as many buttons.
 */
import type { Page } from "playwright-core";
import { builtAppFolder, launchBrowser, signIn } from "../e2e/browser.ts";
import { type Platform, startPlatform } from "../platform/start-platform.ts";
import { getMedian, measureButtonBaseline } from "./baseline.ts";
import { createRenderTimerScript } from "./render-timer.ts";

const rounds = 7;
/**
 * Maximum times, as multiples of the time for creating plain buttons. `rendering` is the time for showing a week of
 * slots, compared with as many buttons. `addedToResponse` is the time that the page needs in addition to the platform's
 * response, compared with 5,000 buttons.
 */
const maxTimeRatios = { rendering: 3, addedToResponse: 5 };

/**
 * Measures the time from the click on "Search" until slots are painted, and how much of it the platform's response
 * took.
 */
const measureSearch = (page: Page): Promise<{ total: number; platform: number }> =>
  page.evaluate(async () => {
    performance.clearResourceTimings();
    let responseTime = 0;
    const originalText = Response.prototype.text;
    Response.prototype.text = async function () {
      const text = await originalText.call(this);
      if (this.url.includes("/availabilities?")) responseTime = performance.now();
      return text;
    };
    const start = performance.now();
    document.getElementById("search_availabilities_button")?.click();
    const total = (await firstRenderTime) - start;

    const requests = performance.getEntriesByType("resource");
    const requestTime = requests.find(({ name }) => name.includes("/availabilities?"))?.startTime ?? start;
    return { total, platform: responseTime - requestTime };
  });

/**
 * Measures how long a week of slots takes to render without a request. For this, it opens a slot's summary and returns
 * to the list.
 */
const measureRendering = (page: Page): Promise<{ list: number; first: number; baseline: number; buttons: number }> =>
  page.evaluate(async () => {
    const slots = "[data-e2eid=availabilities-slot-btn]";
    const count = () => document.querySelectorAll(slots).length;
    const waitUntil = (isDone: () => boolean) =>
      new Promise<number>((resolve) => {
        const observer = new MutationObserver(() => {
          if (!isDone()) return;
          observer.disconnect();
          document.body.getBoundingClientRect();
          resolve(performance.now());
        });
        observer.observe(document.body, { childList: true, subtree: true });
      });
    const settle = () => new Promise((resolve) => setTimeout(resolve, 300));

    const buttons = count();
    const list = location.hash;
    const listRemoved = waitUntil(() => count() === 0);
    location.hash = `${list}/summary/${document.querySelector<HTMLButtonElement>(slots)?.value}`;
    await listRemoved;
    await settle();

    const container = document.createElement("div");
    document.getElementById("main-region")?.append(container);
    document.body.getBoundingClientRect();
    const baselineStart = performance.now();
    for (let created = 0; created < buttons; created++) {
      const button = document.createElement("button");
      button.textContent = "09:00";
      container.append(button);
    }
    document.body.getBoundingClientRect();
    const baseline = performance.now() - baselineStart;
    container.remove();
    await settle();

    const renderSteps = [waitUntil(() => count() > 0), waitUntil(() => count() === buttons)];
    const start = performance.now();
    location.hash = list;
    const [first = 0, all = 0] = await Promise.all(renderSteps);
    return { list: all - start, first: first - start, baseline, buttons };
  });

const getMedians = <Key extends string>(measurements: Record<Key, number>[]): Record<Key, number> =>
  Object.fromEntries(
    Object.keys(measurements[0] ?? {}).map((key) => [
      key,
      getMedian(measurements.map((measurement) => measurement[key as Key])),
    ]),
  ) as Record<Key, number>;

async function openSearchPage(page: Page, { url }: Platform): Promise<void> {
  await page.goto("about:blank");
  await page.goto(`${url}/kiv/index.php#search/query/activityid%3D201`);
  await page.locator("#search_availabilities_button").waitFor();
  // Waits like a patient, who does not click the button the moment it appears.
  await page.waitForTimeout(1500);
}

async function measureSearchAndRendering(page: Page, platform: Platform, slotLoad: number) {
  platform.control({ slotLoad });
  const searches = [];
  for (let round = 0; round < rounds; round++) {
    await openSearchPage(page, platform);
    searches.push(await measureSearch(page));
  }
  await page.waitForTimeout(1000);
  const renderings = [];
  for (let round = 0; round < rounds; round++) renderings.push(await measureRendering(page));
  const { total, platform: responseTime } = getMedians(searches);
  const { list, first, baseline, buttons } = getMedians(renderings);
  const addedTime = getMedian(searches.map((search) => search.total - search.platform));
  return {
    slotLoad,
    buttons,
    baseline,
    list,
    first,
    renderingToBaselineRatio: list / baseline,
    total,
    responseTime,
    addedTime,
  };
}

const platform = await startPlatform({ port: 0, dist: builtAppFolder });
const browser = await launchBrowser();
try {
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  // Defines the helper `__name`. The compiler of this script inserts calls to it into functions that run in the page.
  await page.addInitScript("globalThis.__name = (named) => named");
  await page.addInitScript(createRenderTimerScript("[data-e2eid=availabilities-slot-btn]"));
  await page.goto(`${platform.url}/kiv/index.php#login`);
  await signIn(page);

  const results = [
    await measureSearchAndRendering(page, platform, 2000),
    await measureSearchAndRendering(page, platform, 20_000),
  ];
  const formatMilliseconds = (value: number) => `${value.toFixed(1)} ms`;
  console.table(
    Object.fromEntries(
      results.map((result) => [
        `${result.slotLoad} free slots`,
        {
          "slot buttons": result.buttons,
          baseline: formatMilliseconds(result.baseline),
          "rendering a week": formatMilliseconds(result.list),
          "rendering the first rows": formatMilliseconds(result.first),
          "multiple of the baseline": result.renderingToBaselineRatio.toFixed(1),
          "search until slots are shown": formatMilliseconds(result.total),
          "platform's response": formatMilliseconds(result.responseTime),
          "added by the page": formatMilliseconds(result.addedTime),
        },
      ]),
    ),
  );
  const [normalWeekResult] = results;
  const maxAddedTime = maxTimeRatios.addedToResponse * (await measureButtonBaseline(page));
  if (
    !normalWeekResult ||
    normalWeekResult.renderingToBaselineRatio > maxTimeRatios.rendering ||
    normalWeekResult.addedTime > maxAddedTime
  ) {
    console.error(
      `Too slow: 2000 free slots may take ${maxTimeRatios.rendering} times the baseline, and add ${formatMilliseconds(maxAddedTime)}.`,
    );
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
