/*
 * Drives `keepFocusedFieldVisible` through one chain of window sizes, with `elementFromPoint` and
 * `scrollIntoView` replaced so that the test decides what covers the field. Each resize is
 * measured against the size before it, so the order of the expectations matters.
 */
import { expect, test, vi } from "vitest";
import { keepFocusedFieldVisible } from "./focused-field-scroll.ts";

test("scrolls to the focused field when a keyboard or a turned phone hides it, but not for small changes of the height", async () => {
  document.body.innerHTML = "<textarea></textarea><input type=radio>";
  const [field, radioButton] = document.querySelectorAll<HTMLElement>("textarea, input");
  const scrollIntoView = vi.fn();
  let topElement: Element | null = null;
  Object.assign(Element.prototype, { scrollIntoView });
  Object.assign(document, { elementFromPoint: () => topElement });
  Object.assign(window, { innerWidth: 360, innerHeight: 740 });
  keepFocusedFieldVisible();

  const scrollsAfterResize = async (innerWidth: number, innerHeight: number) => {
    scrollIntoView.mockClear();
    Object.assign(window, { innerWidth, innerHeight });
    window.dispatchEvent(new Event("resize"));
    // The scroll comes two animation frames after the resize, so three frames are enough to see it
    // or its absence.
    for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
    return scrollIntoView.mock.calls.length > 0;
  };
  field?.focus();
  // 740 to 684 loses 56 px, below the limit of 120; 684 to 400 then loses 284.
  expect(await scrollsAfterResize(360, 684)).toBe(false);
  expect(await scrollsAfterResize(360, 400)).toBe(true);
  expect(await scrollsAfterResize(740, 360)).toBe(true);
  topElement = field ?? null;
  expect(await scrollsAfterResize(360, 740)).toBe(false);
  topElement = null;
  radioButton?.focus();
  expect(await scrollsAfterResize(740, 360)).toBe(false);
});
