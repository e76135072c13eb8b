/*
 * Uses fake timers to check that taps are blocked for a moment after a dialog opens or the page
 * moves, and that the block then ends by itself.
 */
import { expect, test, vi } from "vitest";
import { blockDoubleTap, changeLayoutAndBlockTaps } from "./double-tap-blocker.ts";

test("blocks a dialog's area under the finger, even if a slow phone opens it late", () => {
  vi.useFakeTimers();
  window.dispatchEvent(new MouseEvent("pointerdown", { clientX: 100, clientY: 300 }));
  vi.advanceTimersByTime(3000);
  const dialog = document.createElement("dialog");
  blockDoubleTap(dialog);
  vi.advanceTimersByTime(400);
  // The pointer was last down at 100, 300, and the blocker starts 40 px further left and up. It
  // still exists after 400 ms and is gone after 600 ms.
  expect((dialog.firstElementChild as HTMLElement).style).toMatchObject({
    position: "fixed",
    left: "60px",
    top: "260px",
  });
  vi.advanceTimersByTime(200);
  expect(dialog.childElementCount).toBe(0);
  vi.useRealTimers();
});

test("blocks taps for a moment after the page has moved up", () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<main id="main-region"></main>';
  const page = document.querySelector("main") as HTMLElement;
  let top = 80;
  page.getBoundingClientRect = () => new DOMRect(0, top, 300, 500);
  changeLayoutAndBlockTaps(() => {});
  expect(page.style.pointerEvents).toBe("");
  changeLayoutAndBlockTaps(() => {
    top = 0;
  });
  expect(page.style.pointerEvents).toBe("none");
  vi.advanceTimersByTime(600);
  expect(page.style.pointerEvents).toBe("");
  vi.useRealTimers();
});
