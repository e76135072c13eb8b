/*
 * Checks parseRichText with plain text, block markup, inline styles and link addresses. The
 * paragraph cases go through a shared formatter that turns each paragraph into one string, while
 * the style and link cases look at the first run directly.
 */
import { expect, test } from "vitest";
import { parseRichText } from "./rich-text.ts";

/**
 * Bold runs are wrapped in asterisks and the list marker is put straight before the text, so a
 * bold word and a bullet are both visible in the expected strings.
 */
const formatParagraphs = (markup: string) =>
  parseRichText(markup).map(
    ({ runs, listMarker = "" }) => listMarker + runs.map(({ text, isBold }) => (isBold ? `*${text}*` : text)).join(""),
  );

test.each([
  ["one line\r\nanother\rlast", ["one line", "another", "last"]],
  [
    "<p>Come <b>fasting</b>,\n  please.</p><p></p>Bring:<ul><li>your card</li><li>reports</li></ul>",
    ["Come *fasting*, please.", "Bring:", "•your card", "•reports"],
  ],
  ["<ol><li>First</li><li>Then</li></ol>after", ["1.First", "2.Then", "after"]],
  ["<table><tr><td>9:00</td><td>Blood</td></tr></table>", ["9:00 Blood "]],
  ["<script>alert(1)</script><a href='javascript:x'>here</a>", ["here"]],
])("splits %j into paragraphs", (markup, lines) => expect(formatParagraphs(markup)).toEqual(lines));

test("keeps the clinic's text formatting", () => {
  const [run] =
    parseRichText('<span style="color: red; font-weight: 700; position: fixed">Eat <u>nothing</u></span>')[0]?.runs ??
    [];
  // The run stops where the underlined element starts, and the position property is not carried
  // over.
  expect(run).toEqual({ text: "Eat ", isBold: true, color: "red" });
});

test("keeps only links with safe URLs", () => {
  const links = ["https://clinic.example", "javascript:alert(1)"].map(
    (href) => parseRichText(`<a href="${href}">x</a>`)[0]?.runs[0]?.href,
  );
  expect(links).toEqual(["https://clinic.example", undefined]);
});
