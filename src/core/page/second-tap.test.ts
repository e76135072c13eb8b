import { expect, test, vi } from "vitest";
import { shieldFromSecondTap } from "./second-tap.ts";

test("a dialog is shielded where the finger comes down again, however late a slow phone opens it", () => {
  vi.useFakeTimers();
  window.dispatchEvent(new MouseEvent("pointerdown", { clientX: 100, clientY: 300 }));
  vi.advanceTimersByTime(3000);
  const dialog = document.createElement("dialog");
  shieldFromSecondTap(dialog);
  vi.advanceTimersByTime(400);
  expect((dialog.firstElementChild as HTMLElement).style).toMatchObject({
    position: "fixed",
    left: "60px",
    top: "260px",
  });
  vi.advanceTimersByTime(200);
  expect(dialog.childElementCount).toBe(0);
  vi.useRealTimers();
});
