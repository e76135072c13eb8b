import { expect, test } from "vitest";
import { registerTemplateHelpers } from "../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../core/testing.ts";
import "../../shell/common/way-back.hbs";
import "../../shell/dialogs/index.ts";
import formTemplate from "./downloads-execute.hbs";
import resultsTemplate from "./downloads-multiple-execute.hbs";

test("lists each result in the template for clinics' own results pages", () => {
  registerTemplateHelpers(fakeKiv());
  const container = document.createElement("div");
  container.innerHTML = resultsTemplate({
    downloads: [
      { downloadid: 7, description: "<b>Blood</b>", downloaded: "04/02/2026" },
      { downloadid: 8, description: "X-ray" },
    ],
  });
  const links = [...container.querySelectorAll<HTMLElement>(".execute-download-link")];
  expect(links.map(({ dataset }) => dataset.downloadid)).toEqual(["7", "8"]);
  const texts = links.map((link) => link.previousElementSibling?.textContent);
  expect(texts).toEqual([expect.stringMatching(/^<b>Blood<\/b> \(.+ 04\/02\/2026\)$/), "X-ray"]);
});

test("shows the link to a new search on a tablet, because its header has no back button", () => {
  const config = {
    isMobile: () => false,
    isDesktop: () => false,
    isChrome: () => true,
    isFirefox: () => false,
    isIE: () => false,
  };
  registerTemplateHelpers(fakeKiv({ config }));
  expect(formTemplate({ downloads: [] })).toContain("back-to-download-search");
});
