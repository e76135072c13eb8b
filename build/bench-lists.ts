/** How long a patient waits for a list of 5,000 services to open and to follow the typing, on a processor of a phone. */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser } from "../e2e/browser.ts";
import { startPlatform } from "../platform/server.ts";
import { bareLoop } from "./bare-loop.ts";

const entries = 5000;
const rounds = 7;
/** A phone of the middle class is about so many times slower than this machine. */
const slowdown = 4;
/** Times a bare loop that makes as many buttons as the list has entries. */
const limit = 1;

/** From the event to the task after the frame that shows its effect. */
const timed = (page: Page, selector: string, typed?: string): Promise<number> =>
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
    [selector, typed] as const,
  );

/** Whatever else runs on this machine can only make a round slower. */
const quickest = (values: number[]) => Math.round(Math.min(...values));

const platform = await startPlatform({ port: 0, dist: builtApp });
const browser = await launchBrowser();
try {
  const settings = { kivSecondConfigurationTemplate: "", kivServicesGroupingType: 1 };
  platform.control({ newSearch: true, services: entries, settings });
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  await page.addInitScript("globalThis.__name = (named) => named");
  await page.goto(`${platform.url}/kiv/index.php#search`);
  const card = "[data-e2eid=criterion-activities]";
  await page.locator(card).waitFor();
  const device = await page.context().newCDPSession(page);
  await device.send("Emulation.setCPUThrottlingRate", { rate: slowdown });

  const opening: number[] = [];
  const letter: number[] = [];
  const accented: number[] = [];
  for (let round = 0; round < rounds; round++) {
    opening.push(await timed(page, card));
    letter.push(await timed(page, "[role=combobox]", "a"));
    accented.push(await timed(page, "[role=combobox]", "visìt"));
    await page.keyboard.press("Escape");
    await page.locator("[role=combobox]").waitFor({ state: "detached" });
  }
  const bare = await bareLoop(page);
  const results = {
    "list opens": quickest(opening),
    "one letter": quickest(letter),
    "a word with an accent": quickest(accented),
  };
  console.table({ ...results, "bare loop": Math.round(bare) });
  if (Object.values(results).some((time) => time > limit * bare)) {
    console.error(`Too slow: a list of ${entries} entries may take ${limit} times the bare loop.`);
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
