/*
 * Joins the stretches from `markMatches` into one string with brackets round the matches, so that
 * each row shows where the text is cut and that its letters are kept.
 */
import { expect, test } from "vitest";
import { markMatches } from "./mark-matches.ts";

test.each([
  ["10", "1", "[1]0"],
  ["card card", "card", "[card] [card]"],
  ["cardcard", "card", "[card][card]"],
  ["Pediatría", "pediatria", "[Pediatría]"],
  ["Pediatría due", "pediatria", "[Pediatría] due"],
  ["a+b", "+", "a[+]b"],
  ["A (B) c", "(b)", "A [(B)] c"],
  ["text", " ", "text"],
])("marks in %j what was typed", (text, highlight, marked) => {
  const stretches = markMatches(text, highlight);
  expect(stretches.map((one) => (one.isMatch ? `[${one.text}]` : one.text)).join("")).toBe(marked);
});
