/*
 * Checks both shields against a fake clock, which also drives the animation frame that their time
 * is counted from.
 */
import { expect, test, vi } from "vitest";
import { shieldFromMove, shieldFromSecondTap } from "./second-tap.ts";

test("a dialog is shielded where the finger comes down again, however late a slow phone opens it", () => {
  vi.useFakeTimers();
  window.dispatchEvent(new MouseEvent("pointerdown", { clientX: 100, clientY: 300 }));
  // The place of a tap does not expire: 100 and 300, less the reach of 40, still give 60 and 260.
  vi.advanceTimersByTime(3000);
  const dialog = document.createElement("dialog");
  shieldFromSecondTap(dialog);
  vi.advanceTimersByTime(400);
  expect((dialog.firstElementChild as HTMLElement).style).toMatchObject({
    position: "fixed",
    left: "60px",
    top: "260px",
  });
  // 600 ms in all cover one frame and the 500 ms after it.
  vi.advanceTimersByTime(200);
  expect(dialog.childElementCount).toBe(0);
  vi.useRealTimers();
});

test("a tap that was on its way when the page moved up meets nothing else", () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<main id="main-region"></main>';
  const page = document.querySelector("main") as HTMLElement;
  let top = 80;
  // Reads `top` at each call, so changing the variable moves the page.
  page.getBoundingClientRect = () => new DOMRect(0, top, 300, 500);
  shieldFromMove(() => {});
  expect(page.style.pointerEvents).toBe("");
  shieldFromMove(() => {
    top = 0;
  });
  expect(page.style.pointerEvents).toBe("none");
  vi.advanceTimersByTime(600);
  expect(page.style.pointerEvents).toBe("");
  vi.useRealTimers();
});
