/*
 * Checks that showSanitizedMarkup writes the plain text synchronously, so it can be read before
 * the promise is awaited, and that the later markup keeps its tags but loses the onerror
 * attribute.
 */
import { expect, test } from "vitest";
import { showSanitizedMarkup } from "./show-sanitized-markup.ts";

test("shows the text at once, and then its formatting without scripts", async () => {
  const element = document.createElement("div");
  const completion = showSanitizedMarkup(
    element,
    'Back on <b>Monday</b><br>9 &amp; 10<img src="x" onerror="alert(1)">',
  );
  expect(element.innerHTML).toBe("Back on Monday 9 &amp; 10");
  await completion;
  expect(element.innerHTML).toBe('Back on <b>Monday</b><br>9 &amp; 10<img src="x">');
});
