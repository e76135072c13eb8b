/**
 * How long patients wait for the free times, apart from the platform: prints what the page adds to its answer, and what
 * drawing a week costs compared with a bare loop that makes as many buttons.
 */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser, signIn } from "../e2e/browser.ts";
import { type Platform, startPlatform } from "../platform/server.ts";
import { bareLoop } from "./bare-loop.ts";
import { noteFirstDrawn } from "./first-drawn.ts";

const rounds = 7;
/** Times a bare loop: of as many buttons as the week has, and of 5,000. */
const limits = { drawing: 3, addedToAnswer: 5 };

/** From the press of "Search" to the frame that shows free times, and how much of it the platform's answer took. */
const measureSearch = (page: Page): Promise<{ total: number; platform: number }> =>
  page.evaluate(async () => {
    performance.clearResourceTimings();
    let arrived = 0;
    const read = Response.prototype.text;
    Response.prototype.text = async function () {
      const text = await read.call(this);
      if (this.url.includes("/availabilities?")) arrived = performance.now();
      return text;
    };
    const start = performance.now();
    document.getElementById("search_availabilities_button")?.click();
    const total = (await firstDrawn) - start;

    const requests = performance.getEntriesByType("resource");
    const asked = requests.find(({ name }) => name.includes("/availabilities?"))?.startTime ?? start;
    return { total, platform: arrived - asked };
  });

/** Leaves the list for a chosen time and comes back, which draws the same week without a request. */
const measureDrawing = (page: Page): Promise<{ list: number; first: number; bare: number; buttons: number }> =>
  page.evaluate(async () => {
    const slots = "[data-e2eid=availabilities-slot-btn]";
    const count = () => document.querySelectorAll(slots).length;
    const until = (isDone: () => boolean) =>
      new Promise<number>((resolve) => {
        const observer = new MutationObserver(() => {
          if (!isDone()) return;
          observer.disconnect();
          document.body.getBoundingClientRect();
          resolve(performance.now());
        });
        observer.observe(document.body, { childList: true, subtree: true });
      });
    const rest = () => new Promise((resolve) => setTimeout(resolve, 300));

    const buttons = count();
    const list = location.hash;
    const isLeft = until(() => count() === 0);
    location.hash = `${list}/summary/${document.querySelector<HTMLButtonElement>(slots)?.value}`;
    await isLeft;
    await rest();

    const box = document.createElement("div");
    document.getElementById("main-region")?.append(box);
    document.body.getBoundingClientRect();
    const bareStart = performance.now();
    for (let made = 0; made < buttons; made++) {
      const button = document.createElement("button");
      button.textContent = "09:00";
      box.append(button);
    }
    document.body.getBoundingClientRect();
    const bare = performance.now() - bareStart;
    box.remove();
    await rest();

    const shown = [until(() => count() > 0), until(() => count() === buttons)];
    const start = performance.now();
    location.hash = list;
    const [first = 0, all = 0] = await Promise.all(shown);
    return { list: all - start, first: first - start, bare, buttons };
  });

const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
const medians = <Key extends string>(all: Record<Key, number>[]): Record<Key, number> =>
  Object.fromEntries(
    Object.keys(all[0] ?? {}).map((key) => [key, median(all.map((one) => one[key as Key]))]),
  ) as Record<Key, number>;

async function openSearch(page: Page, { url }: Platform): Promise<void> {
  await page.goto("about:blank");
  await page.goto(`${url}/kiv/index.php#search/query/activityid%3D201`);
  await page.locator("#search_availabilities_button").waitFor();
  // Nobody presses the button the moment it appears.
  await page.waitForTimeout(1500);
}

async function measure(page: Page, platform: Platform, slotLoad: number) {
  platform.control({ slotLoad });
  const searches = [];
  for (let round = 0; round < rounds; round++) {
    await openSearch(page, platform);
    searches.push(await measureSearch(page));
  }
  await page.waitForTimeout(1000);
  const drawings = [];
  for (let round = 0; round < rounds; round++) drawings.push(await measureDrawing(page));
  const { total, platform: answer } = medians(searches);
  const { list, first, bare, buttons } = medians(drawings);
  const added = median(searches.map((one) => one.total - one.platform));
  return { slotLoad, buttons, bare, list, first, ratio: list / bare, total, answer, added };
}

const platform = await startPlatform({ port: 0, dist: builtApp });
const browser = await launchBrowser();
try {
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  // The functions that run in the page come with calls of this helper, which only the script's own loader knows.
  await page.addInitScript("globalThis.__name = (named) => named");
  await page.addInitScript(noteFirstDrawn("[data-e2eid=availabilities-slot-btn]"));
  await page.goto(`${platform.url}/kiv/index.php#login`);
  await signIn(page);

  const results = [await measure(page, platform, 2000), await measure(page, platform, 20_000)];
  const milliseconds = (value: number) => `${value.toFixed(1)} ms`;
  console.table(
    Object.fromEntries(
      results.map((one) => [
        `${one.slotLoad} free times`,
        {
          "buttons drawn": one.buttons,
          "bare loop": milliseconds(one.bare),
          "whole week": milliseconds(one.list),
          "first rows": milliseconds(one.first),
          "times the loop": one.ratio.toFixed(1),
          "search to visible": milliseconds(one.total),
          "platform's answer": milliseconds(one.answer),
          "added by the page": milliseconds(one.added),
        },
      ]),
    ),
  );
  const [ordinary] = results;
  const mostAdded = limits.addedToAnswer * (await bareLoop(page));
  if (!ordinary || ordinary.ratio > limits.drawing || ordinary.added > mostAdded) {
    console.error(
      `Too slow: 2000 free times may take ${limits.drawing} times the loop, and add ${milliseconds(mostAdded)}.`,
    );
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
