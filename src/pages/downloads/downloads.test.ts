/*
 * Checks the two result templates with plain data, and the email drafts of ExecuteDownloads with a
 * fake KIV. The draft test captures each dialog that the view hands to execute, fills it in and
 * submits it like a user.
 */
import { expect, test, vi } from "vitest";
import { registerTemplateHelpers } from "../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../core/testing.ts";
import "../../shell/common/back-button.hbs";
import type { Download } from "../../records/downloads.ts";
import "../../shell/dialogs/index.ts";
import formTemplate from "./downloads-execute.hbs";
import resultsTemplate from "./downloads-multiple-execute.hbs";
import { ExecuteDownloads } from "./execute-view.ts";
import type { ShareDialog } from "./share-dialog.ts";

test("the template for clinics' own results pages contains a link for each result", () => {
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
  // The markup in the description must come out as visible text, so it has to be escaped. Only the
  // first result has a downloaded date, so only its text gets the part in brackets.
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
  // A device that is neither mobile nor desktop counts as a tablet here.
  registerTemplateHelpers(fakeKiv({ config }));
  expect(formTemplate({ downloads: [] })).toContain("back-to-download-search");
});

test("keeps the draft of a failed email after an email with another result was sent", async () => {
  let dialog: ShareDialog | undefined;
  const execute = (_: string, shownDialog?: ShareDialog) => {
    // Commands that come without a dialog leave the last rendered one in place.
    dialog = shownDialog?.render() ?? dialog;
  };
  const TM = { checkFormRequiredFields: async () => ({}), clearFormErrors: () => {} };
  const KIV = fakeKiv({ execute, TM, getLoggedUserData: () => undefined, config: { isMobile: () => false } });
  registerTemplateHelpers(KIV);
  // Empty objects suffice for layout and results, because opening and sending an email uses
  // neither.
  const view = new ExecuteDownloads(KIV, {} as never, {} as never);
  const openEmailField = (downloadid: string) => {
    view.showShareDialog({ get: (name: string) => (name === "downloadid" ? downloadid : "") } as Download, "");
    return dialog?.find<HTMLInputElement>("#share-contact") as HTMLInputElement;
  };
  const sentIds: string[] = [];
  view.on("share:click", (_: unknown, resultId: string) => void sentIds.push(resultId));
  for (const id of ["7", "8"]) {
    openEmailField(id).value = "doctor@clinic.example";
    dialog?.find("form")?.dispatchEvent(new Event("submit", { bubbles: true }));
    // The form check is asynchronous, so the loop waits for this result before the next dialog
    // replaces the current one.
    await vi.waitFor(() => expect(sentIds).toContain(id));
  }
  // Only the draft of 8 is dropped, so reopening 7 still shows its address.
  view.deleteMailDraft("8");
  expect(["7", "8"].map((id) => openEmailField(id).value)).toEqual(["doctor@clinic.example", ""]);
});
