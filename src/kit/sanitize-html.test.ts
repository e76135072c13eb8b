/*
 * Runs the sanitizers on hostile markup and checks what is left, parsing the result into a
 * detached element where frames matter.
 */
import { expect, test } from "vitest";
import { sanitizeClinicHtml, sanitizeHtml } from "./sanitize-html.ts";

// The address with the app's own host uses https, so only the host comparison can remove it.
test.each([
  ["keeps a film", "https://films.example/embed/1", "https://films.example/embed/1"],
  ["removes a frame with the app's own host", `https://${location.host}/kiv/index.php`, undefined],
  ["removes an unencrypted page", "http://films.example/embed/1", undefined],
  ["removes a script", "javascript:alert(1)", undefined],
])("in a clinic's text %s", (_, url, expectedUrl) => {
  const markup = `<p onclick="alert(1)">How to find us</p><iframe src="${url}" srcdoc="<script>alert(1)</script>" allow="camera"></iframe>`;
  const element = document.createElement("div");
  element.innerHTML = sanitizeClinicHtml(markup).__html;
  const frame = element.querySelector("iframe");
  expect(frame?.src).toBe(expectedUrl);
  // Holds for removed frames too, since the paragraph's click handler must go in each case.
  expect(element.innerHTML).not.toMatch(/alert|camera/);
  if (!frame) return;
  expect(frame.getAttribute("sandbox")).toContain("allow-scripts");
  expect(frame.getAttribute("sandbox")).not.toContain("allow-top-navigation");
  // The markup sets no title, so the host name takes its place.
  expect(frame.title).toBe("films.example");
});

test("removes all frames from texts that users may have written", () => {
  expect(sanitizeHtml('Anna <iframe src="https://films.example/"></iframe><b>Rossi</b>').__html).toBe(
    "Anna <b>Rossi</b>",
  );
});
