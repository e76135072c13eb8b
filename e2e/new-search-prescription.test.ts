import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { filmOfBarcode } from "./barcode.ts";
import { expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const code = "050A00123456789";
const idnumber = "RNLNNA84D52L781X";
const run = journeys({ film: filmOfBarcode(code) });

async function openForm(viewport: typeof phone): Promise<Page> {
  const settings = { kivSecondConfigurationTemplate: "", search_by_prescription_code_enabled: 1 };
  run.platform.control({ newSearch: true, settings });
  const page = await run.open("#search", viewport);
  await page.getByRole("button", { name: "Yes", exact: true }).click();
  return page;
}

/** The search page offers only what the prescription covers. */
async function expectPrescribed(page: Page): Promise<void> {
  await page.getByText("Only what this prescription covers").waitFor();
  await hook(page, "criterion-activities").click();
  const group = page.getByRole("option", { name: "Cardiology", exact: true });
  await group
    .or(page.getByRole("option", { name: "Electrocardiogram" }))
    .first()
    .waitFor();
  if (await group.isVisible()) await group.click();
  await page.getByRole("option", { name: "Electrocardiogram" }).waitFor();
  expect(
    await page
      .getByRole("option")
      .filter({ hasNotText: /Cardiology visit|Electrocardiogram/ })
      .count(),
  ).toBe(0);
}

test.each(sizes)("on %s a typed prescription leads to its services", async (_, size) => {
  const page = await openForm(size);
  if (size === phone) await page.getByRole("button", { name: "Type the codes" }).click();
  await page.getByRole("textbox", { name: "Prescription code" }).fill("050A00000000000");
  await page.getByRole("textbox", { name: "ID number" }).fill(idnumber);
  await expectNoBarriers(page);
  await hook(page, "prescription-verify").click();
  await page.getByText("We found no services for this prescription").waitFor();
  await page.getByRole("textbox", { name: "Prescription code" }).fill(code);
  await page.reload();
  await hook(page, "prescription-verify").click();
  await expectPrescribed(page);
  await page.getByRole("option", { name: "Electrocardiogram" }).click();
  // The only one of the clinic's that takes prescriptions.
  await hook(page, "criterion-insurances").filter({ hasText: "Regional health service" }).waitFor();
});

test("a phone's camera reads the prescription", async () => {
  const page = await openForm(phone);
  await page.context().grantPermissions(["camera"]);
  await page.getByRole("button", { name: "Scan your prescription" }).click();
  await page.getByText("The code was scanned").waitFor();
  await expectNoBarriers(page);
  expect(await hook(page, "scan-code").inputValue()).toBe(code);
  await hook(page, "scan-confirm").click();
  await page.getByRole("textbox", { name: "ID number" }).fill(idnumber);
  await hook(page, "scan-confirm").click();
  await expectPrescribed(page);
});

test("without a camera the scanner says so and takes the code typed", async () => {
  const page = await openForm(phone);
  await page.getByRole("button", { name: "Scan your prescription" }).click();
  await page.getByText("The app is not allowed to use the camera").waitFor();
  await hook(page, "scan-code").fill(code);
  await hook(page, "scan-confirm").click();
  await page.getByRole("heading", { name: "ID number" }).waitFor();
});
