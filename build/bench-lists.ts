/**
 * Measures how long a list of 5,000 services takes to open and to react to typing, with the processor speed of a phone.
 */
import type { Page } from "playwright-core";
import { builtAppFolder, launchBrowser } from "../e2e/browser.ts";
import { startPlatform } from "../platform/start-platform.ts";
import { measureButtonBaseline, measureCpuThrottlingRate } from "./baseline.ts";

const serviceCount = 5000;
const rounds = 7;
/**
 * Maximum time in which a list must open or react to typing, as a multiple of the baseline. The baseline creates as
 * many buttons as the list has entries.
 */
const maxTimeRatio = 1;

/** Clicks the element or types a text, and returns the time until the change is painted. */
const measureListUpdate = (page: Page, selector: string, typedText?: string): Promise<number> =>
  page.evaluate(
    async ([target, text]) => {
      const element = document.querySelector<HTMLInputElement>(target ?? "");
      const changed = new Promise<void>((resolve) => {
        const observer = new MutationObserver(() => {
          if (!document.querySelector(".criterion-line")) return;
          observer.disconnect();
          resolve();
        });
        observer.observe(document.body, { childList: true, subtree: true, characterData: true });
      });
      const start = performance.now();
      if (text === undefined) {
        element?.click();
      } else {
        Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(element, text);
        element?.dispatchEvent(new InputEvent("input", { bubbles: true }));
      }
      await changed;
      await new Promise<void>((resolve) => {
        requestAnimationFrame(() => {
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve();
          port2.postMessage(null);
        });
      });
      return performance.now() - start;
    },
    [selector, typedText] as const,
  );

/** Takes the fastest round, because other programs on this machine can only make a round slower. */
const getFastestTime = (values: number[]) => Math.round(Math.min(...values));

const platform = await startPlatform({ port: 0, dist: builtAppFolder });
const browser = await launchBrowser();
try {
  const clinicSettings = { kivSecondConfigurationTemplate: "", kivServicesGroupingType: 1 };
  platform.control({ newSearch: true, services: serviceCount, settings: clinicSettings });
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  await page.addInitScript("globalThis.__name = (named) => named");
  await page.goto(`${platform.url}/kiv/index.php#search`);
  const card = "[data-e2eid=criterion-activities]";
  await page.locator(card).waitFor();
  const device = await page.context().newCDPSession(page);
  await device.send("Emulation.setCPUThrottlingRate", { rate: await measureCpuThrottlingRate(browser, "phone") });

  const openTimes: number[] = [];
  const singleLetterTimes: number[] = [];
  const accentedWordTimes: number[] = [];
  for (let round = 0; round < rounds; round++) {
    openTimes.push(await measureListUpdate(page, card));
    singleLetterTimes.push(await measureListUpdate(page, "[role=combobox]", "a"));
    accentedWordTimes.push(await measureListUpdate(page, "[role=combobox]", "visìt"));
    await page.keyboard.press("Escape");
    await page.locator("[role=combobox]").waitFor({ state: "detached" });
  }
  const baseline = await measureButtonBaseline(page);
  const results = {
    "list opens": getFastestTime(openTimes),
    "one letter": getFastestTime(singleLetterTimes),
    "a word with an accent": getFastestTime(accentedWordTimes),
  };
  console.table({ ...results, baseline: Math.round(baseline) });
  if (Object.values(results).some((time) => time > maxTimeRatio * baseline)) {
    console.error(`Too slow: a list of ${serviceCount} entries may take ${maxTimeRatio} times the baseline.`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
