/*
 * Checks the choice of the current page against three page tops, 1000 pixels apart, and against an
 * empty list.
 */
import { expect, it } from "vitest";
import { getVisiblePageIndex } from "./visible-page.ts";

it.each([
  ["the first page before the user scrolls", 0, false, 0],
  ["the first page if its beginning is nearer", 490, false, 0],
  ["the second page if its beginning is nearer", 530, false, 1],
  ["the first page if both beginnings are equally near", 510, false, 0],
  ["the last page at the end, even if it is too short to reach the top", 1300, true, 2],
])("returns %s", (_, scrollTop, isAtEnd, page) => {
  // At 510 the first two tops are both 500 pixels away, and the earlier page wins.
  expect(getVisiblePageIndex([10, 1010, 2010], scrollTop, isAtEnd)).toBe(page);
});

it("returns the first page while no page is loaded", () => {
  expect(getVisiblePageIndex([], 0, true)).toBe(0);
});
