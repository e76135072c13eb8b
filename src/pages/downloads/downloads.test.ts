import { expect, test } from "vitest";
import { registerTemplateHelpers } from "../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../core/testing.ts";
import "../../shell/common/way-back.hbs";
import "../../shell/dialogs/index.ts";
import drawForm from "./downloads-execute.hbs";
import draw from "./downloads-multiple-execute.hbs";

test("a clinic's own view can offer the found results one by one", () => {
  registerTemplateHelpers(fakeKiv());
  const place = document.createElement("div");
  place.innerHTML = draw({
    downloads: [
      { downloadid: 7, description: "<b>Blood</b>", downloaded: "04/02/2026" },
      { downloadid: 8, description: "X-ray" },
    ],
  });
  const links = [...place.querySelectorAll<HTMLElement>(".execute-download-link")];
  expect(links.map(({ dataset }) => dataset.downloadid)).toEqual(["7", "8"]);
  const texts = links.map((link) => link.previousElementSibling?.textContent);
  expect(texts).toEqual([expect.stringMatching(/^<b>Blood<\/b> \(.+ 04\/02\/2026\)$/), "X-ray"]);
});

test("a tablet, whose header has no way back, leads to another result like a desktop", () => {
  const config = {
    isMobile: () => false,
    isDesktop: () => false,
    isChrome: () => true,
    isFirefox: () => false,
    isIE: () => false,
  };
  registerTemplateHelpers(fakeKiv({ config }));
  expect(drawForm({ downloads: [] })).toContain("back-to-download-search");
});
