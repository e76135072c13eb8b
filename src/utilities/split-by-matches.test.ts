/*
 * Checks how a text is split at the matches of a search, with each expected match in brackets.
 */
import { expect, test } from "vitest";
import { splitByMatches } from "./split-by-matches.ts";

test.each([
  ["10", "1", "[1]0"],
  ["card card", "card", "[card] [card]"],
  ["cardcard", "card", "[card][card]"],
  ["Pediatría", "pediatria", "[Pediatría]"],
  ["Pediatría due", "pediatria", "[Pediatría] due"],
  ["a+b", "+", "a[+]b"],
  ["A (B) c", "(b)", "A [(B)] c"],
  ["text", " ", "text"],
])("splits %j at the matches of %j: %s", (text, searchText, expected) => {
  const parts = splitByMatches(text, searchText);
  // Joining all parts also shows that no letter is lost, repeated or stripped of its accent.
  expect(parts.map((part) => (part.isMatch ? `[${part.text}]` : part.text)).join("")).toBe(expected);
});
