import type { Page } from "playwright-core";

export const buttons = 5000;
const rounds = 5;

/**
 * How long this machine takes, in this very run, to make 5,000 plain buttons and lay them out: what a page needs is held
 * against it, so that a slower machine, or a busy one, calls nothing too slow. Pages with a slowed-down processor take
 * it slowed down.
 */
export async function bareLoop(page: Page): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await page.evaluate(makeButtons, buttons));
  // Whatever else runs on this machine can only make a round slower.
  return Math.min(...times);
}

/** Runs in the page. */
export function makeButtons(count: number): number {
  const box = document.createElement("div");
  document.body.append(box);
  document.body.getBoundingClientRect();
  const start = performance.now();
  for (let made = 0; made < count; made++) {
    const button = document.createElement("button");
    button.textContent = "09:00";
    box.append(button);
  }
  document.body.getBoundingClientRect();
  const time = performance.now() - start;
  box.remove();
  return time;
}
