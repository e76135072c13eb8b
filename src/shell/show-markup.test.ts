/*
 * Checks that showMarkup puts the plain text into the element before its first await, and replaces
 * it with formatted markup that has lost its onerror attribute by the time the promise resolves.
 */
import { expect, test } from "vitest";
import { showMarkup } from "./show-markup.ts";

test("what a doctor has written is there at once, and runs nothing", async () => {
  const place = document.createElement("div");
  const shown = showMarkup(place, 'Back on <b>Monday</b><br>9 &amp; 10<img src="x" onerror="alert(1)">');
  expect(place.innerHTML).toBe("Back on Monday 9 &amp; 10");
  await shown;
  expect(place.innerHTML).toBe('Back on <b>Monday</b><br>9 &amp; 10<img src="x">');
});
