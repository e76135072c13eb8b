/*
 * Resizes a stubbed window in a fixed order and looks whether the field was scrolled into view.
 * The order matters, because the listener compares each size with the one before it.
 */
import { expect, test, vi } from "vitest";
import { keepFieldInView } from "./field-in-view.ts";

test("a keyboard or a turn does not hide the field in use, and scrolling moves nothing", async () => {
  document.body.innerHTML = "<textarea></textarea><input type=radio>";
  const [field, choice] = document.querySelectorAll<HTMLElement>("textarea, input");
  const reveal = vi.fn();
  let covers: Element | null = null;
  Object.assign(Element.prototype, { scrollIntoView: reveal });
  Object.assign(document, { elementFromPoint: () => covers });
  Object.assign(window, { innerWidth: 360, innerHeight: 740 });
  keepFieldInView();

  const movesAt = async (innerWidth: number, innerHeight: number) => {
    reveal.mockClear();
    Object.assign(window, { innerWidth, innerHeight });
    window.dispatchEvent(new Event("resize"));
    for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
    return reveal.mock.calls.length > 0;
  };
  field?.focus();
  expect(await movesAt(360, 684)).toBe(false);
  // The height falls by 684 - 400 = 284 pixels, more than the 120 that count as a keyboard; the
  // step before lost only 740 - 684 = 56.
  expect(await movesAt(360, 400)).toBe(true);
  expect(await movesAt(740, 360)).toBe(true);
  covers = field ?? null;
  expect(await movesAt(360, 740)).toBe(false);
  covers = null;
  choice?.focus();
  expect(await movesAt(740, 360)).toBe(false);
});
