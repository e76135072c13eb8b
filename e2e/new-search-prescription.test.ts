/*
 * Checks that a prescription limits the search to the services it covers, whether its code is
 * typed or read by the camera. `openPrescriptionForm` brings each test to the form, and
 * `expectPrescribedServices` makes the common check at the end of the successful ways. The
 * camera's picture is a video made from the same code that the tests type.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { writeBarcodeVideo } from "./barcode.ts";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const prescriptionCode = "050A00123456789";
const idnumber = "RNLNNA84D52L781X";
/**
 * The video is built from `prescriptionCode`, so the scan test can compare the scanned value with
 * the same constant.
 */
const app = setUpBrowserTests({ cameraVideo: writeBarcodeVideo(prescriptionCode) });

async function openPrescriptionForm(viewport: typeof phone): Promise<Page> {
  const settings = { kivSecondConfigurationTemplate: "", search_by_prescription_code_enabled: 1 };
  app.platform.control({ newSearch: true, settings });
  const page = await app.open("#search", viewport);
  await page.getByRole("button", { name: "Yes", exact: true }).click();
  return page;
}

/** Expects that the search offers only the prescribed services. */
async function expectPrescribedServices(page: Page): Promise<void> {
  await page.getByText("Only what this prescription covers").waitFor();
  await getByTestId(page, "criterion-activities").click();
  const serviceGroup = page.getByRole("option", { name: "Cardiology", exact: true });
  // The list may start with the groups or directly with the services, so either may appear first.
  // `first()` is needed because `waitFor` fails when a locator matches several elements.
  await serviceGroup
    .or(page.getByRole("option", { name: "Electrocardiogram" }))
    .first()
    .waitFor();
  // `isVisible` answers at once without waiting, so it is reliable only after the wait above.
  if (await serviceGroup.isVisible()) await serviceGroup.click();
  await page.getByRole("option", { name: "Electrocardiogram" }).waitFor();
  // Counts the options that are neither of the two cardiology services. The list is left open, and
  // a caller can click an option next.
  expect(
    await page
      .getByRole("option")
      .filter({ hasNotText: /Cardiology visit|Electrocardiogram/ })
      .count(),
  ).toBe(0);
}

test.each(viewports)(
  "on %s a typed prescription code limits the search to the prescribed services",
  async (_, viewport) => {
    const page = await openPrescriptionForm(viewport);
    // Compares object identity, so this works only while `viewports` contains the `phone` object
    // itself. The phone needs this extra step before the text fields can be filled.
    if (viewport === phone) await page.getByRole("button", { name: "Type the codes" }).click();
    await page.getByRole("textbox", { name: "Prescription code" }).fill("050A00000000000");
    await page.getByRole("textbox", { name: "Tax code (codice fiscale)" }).fill(idnumber);
    await expectAccessibleWithoutOverflow(page);
    await getByTestId(page, "prescription-verify").click();
    await page.getByText("nothing on this prescription can be booked here").waitFor();
    // After the failed check only the code is replaced. The reload that follows must keep both
    // fields, because neither is filled again before the next check.
    await page.getByRole("textbox", { name: "Prescription code" }).fill(prescriptionCode);
    await page.reload();
    await getByTestId(page, "prescription-verify").click();
    await expectPrescribedServices(page);
    await page.getByRole("option", { name: "Electrocardiogram" }).click();
    // The clinic's only insurance that accepts prescriptions is selected automatically.
    await getByTestId(page, "criterion-insurances").filter({ hasText: "Regional health service" }).waitFor();
  },
);

test("a phone's camera reads the prescription code", async () => {
  const page = await openPrescriptionForm(phone);
  // The permission must be there before the scanner opens.
  await page.context().grantPermissions(["camera"]);
  await page.getByRole("button", { name: "Scan your prescription" }).click();
  await page.getByText("The code was scanned").waitFor();
  await expectAccessibleWithoutOverflow(page);
  expect(await getByTestId(page, "scan-code").inputValue()).toBe(prescriptionCode);
  // The first confirmation accepts the scanned code and leads to the tax code, and the second one
  // submits both.
  await getByTestId(page, "scan-confirm").click();
  await page.getByRole("textbox", { name: "Tax code (codice fiscale)" }).fill(idnumber);
  await getByTestId(page, "scan-confirm").click();
  await expectPrescribedServices(page);
});

test("without a camera the scanner shows a message and accepts a typed code", async () => {
  const page = await openPrescriptionForm(phone);
  // No camera permission is granted in this test, so the scanner has to fall back to the typed
  // code.
  await page.getByRole("button", { name: "Scan your prescription" }).click();
  await page.getByText("The app is not allowed to use the camera").waitFor();
  await getByTestId(page, "scan-code").fill(prescriptionCode);
  await getByTestId(page, "scan-confirm").click();
  await page.getByRole("heading", { name: "Tax code (codice fiscale)" }).waitFor();
});
