/*
 * Checks how a scroll position becomes a page index, for three page beginnings and for none.
 */
import { expect, it } from "vitest";
import { pageInView } from "./paging.ts";

// At 510 both distances are 500, and the strict comparison keeps the earlier page.
it.each([
  ["on arrival", 0, false, 0],
  ["nearer to the first page's beginning", 490, false, 0],
  ["nearer to the second page's beginning", 530, false, 1],
  ["exactly between two beginnings", 510, false, 0],
  ["at the end, where a short last page never reaches the top", 1300, true, 2],
])("tells the page that is read: %s", (_, scrolled, isAtEnd, page) => {
  expect(pageInView([10, 1010, 2010], scrolled, isAtEnd)).toBe(page);
});

it("stays on the first page of a document that has none yet", () => {
  expect(pageInView([], 0, true)).toBe(0);
});
