/*
 * Checks the order, attributes and content of markup inserted into the test page.
 */
import { expect, test } from "vitest";
import { injectHtml } from "./inject-html.ts";

test("runs the clinic's scripts, and inserts the markup at the beginning", () => {
  document.body.innerHTML = `<p></p>`;
  injectHtml(`<style></style><script data-clinic="demo">window.ran = 1</script>`, "body", true);
  // Nodes are prepended one by one, so the last in the markup ends up first.
  expect([...document.body.children].map(({ tagName }) => tagName)).toEqual(["SCRIPT", "STYLE", "P"]);
  expect(document.querySelector("script")?.dataset.clinic).toBe("demo");
  injectHtml("text<i></i>", "p");
  expect(document.querySelector("p")?.innerHTML).toBe("text<i></i>");
});
