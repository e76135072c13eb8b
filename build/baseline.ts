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

/** Time in which each simulated device runs `measureArithmetic`, in milliseconds. */
const DEVICE_BASELINES_MS = { phone: 184, frontDeskComputer: 92 };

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
  const times: number[] = [];
  for (let round = 0; round < 2 * rounds; round++) times.push(await page.evaluate(measureArithmetic));
  await page.close();
  const rate = DEVICE_BASELINES_MS[device] / Math.min(...times);
  if (rate < 1) throw new Error(`This machine is too slow or too busy to simulate a ${device}.`);
  return rate;
}

/**
 * Runs in the page. Calculates with numbers only, because the time for buttons also depends on the browser's memory, and
 * differs by half between two runs.
 */
function measureArithmetic(): number {
  const start = performance.now();
  let value = 1;
  for (let step = 0; step < 2_000_000; step++) value = (value * 1_103_515_245 + step) % 2_147_483_647;
  // Uses the result, because the browser could otherwise leave out the loop.
  return value < 0 ? 0 : performance.now() - start;
}

/** Sorts the values, and returns the one in the middle. */
export const getMedian = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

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
