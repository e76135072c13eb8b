import { expect, it } from "vitest";
import { getVisiblePageIndex } from "./visible-page.ts";

it.each([
  ["before the user scrolls", 0, false, 0],
  ["nearer to the first page's beginning", 490, false, 0],
  ["nearer to the second page's beginning", 530, false, 1],
  ["exactly between two beginnings", 510, false, 0],
  ["at the end, where a short last page never reaches the top", 1300, true, 2],
])("returns the visible page: %s", (_, scrollTop, isAtEnd, page) => {
  expect(getVisiblePageIndex([10, 1010, 2010], scrollTop, isAtEnd)).toBe(page);
});

it("returns the first page while no page is loaded", () => {
  expect(getVisiblePageIndex([], 0, true)).toBe(0);
});
