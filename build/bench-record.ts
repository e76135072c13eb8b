/** How long a health record with 1,000 documents takes to come back and to scroll, on a processor of a phone. */
import type { Page } from "playwright-core";
import { builtApp, launchBrowser, signIn } from "../e2e/browser.ts";
import { demoCode } from "../platform/demo/people.ts";
import { startPlatform } from "../platform/server.ts";
import { buttons, makeButtons } from "./bare-loop.ts";

const documents = 1000;
const rounds = 7;
/** A phone of the middle class is about so many times slower than this machine. */
const slowdown = 4;
/** Work on such a phone, as times a bare loop; more is felt as a pause. */
const limits = { opens: 3, scrolls: 0.7 };

/** One row for two documents. */
const rows = documents / 2;

/** Waits until the list has so many rows, and until they are drawn. */
const drawn = (page: Page, count: number): Promise<void> =>
  page.evaluate(async (wanted) => {
    const list = document.getElementById("main-region")?.getElementsByTagName("li");
    while ((list?.length ?? 0) < wanted) await new Promise(requestAnimationFrame);
    await new Promise<void>((resolve) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        port2.postMessage(null);
      });
    });
  }, count);

/** The browser's Back, until the person sees the list; what is below the window may follow. */
async function goBack(page: Page): Promise<void> {
  await page.evaluate(() => history.back());
  await drawn(page, 20);
}

const steps = 40;
const scroll = (page: Page): Promise<void> =>
  page.evaluate(async (times) => {
    for (let step = 0; step < times; step++) {
      window.scrollBy(0, 600);
      await new Promise(requestAnimationFrame);
    }
    window.scrollTo(0, 0);
  }, steps);

/** What the page itself works, however busy the machine is with other things. */
async function workMeter(page: Page) {
  const device = await page.context().newCDPSession(page);
  await device.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await device.send("Performance.getMetrics");
    return 1000 * slowdown * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  };
  return async (action: (page: Page) => Promise<void>) => {
    const before = await worked();
    await action(page);
    return (await worked()) - before;
  };
}

const usual = (values: number[]) => Math.round(values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0);

const platform = await startPlatform({ port: 0, dist: builtApp });
const browser = await launchBrowser();
const results: Record<string, { opens: number; scrolls: number; "bare loop": number }> = {};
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
    const work = await workMeter(page);
    const opens: number[] = [];
    const bare: number[] = [];
    const scrolls: number[] = [];
    for (let round = 0; round < rounds; round++) {
      await page.getByText("Cholesterol test").click();
      await page.getByText("Cholesterol test result").first().waitFor();
      opens.push(await work(goBack));
      await drawn(page, rows);
      scrolls.push((await work(scroll)) / steps);
      bare.push(await work(async () => void (await page.evaluate(makeButtons, buttons))));
    }
    results[name] = { opens: usual(opens), scrolls: usual(scrolls), "bare loop": usual(bare) };
    await page.close();
  }
  console.table(results);
  const isSlow = ({ opens, scrolls, "bare loop": loop }: (typeof results)[string]) =>
    opens > limits.opens * loop || scrolls > limits.scrolls * loop;
  if (Object.values(results).some(isSlow)) {
    console.error(
      `Too slow: the list may take ${limits.opens} times the loop, a frame in scrolling ${limits.scrolls}.`,
    );
    process.exitCode = 1;
  }
} finally {
  await browser.close();
  await platform.close();
}
