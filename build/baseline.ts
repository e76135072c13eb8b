import type { Browser, Page } from "playwright-core";

export const BASELINE_BUTTON_COUNT = 5000;
const rounds = 10;

/**
 * Measures how long this machine takes now to create and lay out 5,000 plain buttons. Benchmarks compare their pages
 * with this baseline, so that a slow or busy machine does not fail them. On a page with a throttled processor, the
 * baseline is throttled too.
 */
export async function measureButtonBaseline(page: Page): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++)
    times.push(await page.evaluate(measureButtonCreation, BASELINE_BUTTON_COUNT));
  // Takes the fastest round, because other programs on this machine can only make a round slower.
  return Math.min(...times);
}

/** Time in which each simulated device creates the buttons, in milliseconds. */
const DEVICE_BASELINES_MS = { phone: 150, frontDeskComputer: 75 };

/**
 * Returns the factor by which the browser must slow down its processor to be as slow as the device. Measures this
 * machine first, because with a fixed factor the device would be slower on a slow machine. Throws if this machine is
 * slower than the device.
 */
export async function measureCpuThrottlingRate(
  browser: Browser,
  device: keyof typeof DEVICE_BASELINES_MS,
): Promise<number> {
  const page = await browser.newPage();
  const slowdown = DEVICE_BASELINES_MS[device] / (await measureButtonBaseline(page));
  await page.close();
  if (slowdown < 1) throw new Error(`This machine is too slow or too busy to simulate a ${device}.`);
  return slowdown;
}

/** Runs in the page. Creates the buttons, removes them again, and returns the time in milliseconds. */
export function measureButtonCreation(count: number): number {
  const container = document.createElement("div");
  document.body.append(container);
  document.body.getBoundingClientRect();
  const start = performance.now();
  for (let created = 0; created < count; created++) {
    const button = document.createElement("button");
    button.textContent = "09:00";
    container.append(button);
  }
  document.body.getBoundingClientRect();
  const time = performance.now() - start;
  container.remove();
  return time;
}
