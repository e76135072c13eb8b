/*
 * Runs the app in a simulated Android shell, and checks the features that depend on the phone: its
 * calendar, its file chooser and the windows of its in-app browser. Each test first opens an
 * ordinary page, because simulatePhoneShell needs one to install its routes and scripts. It then
 * goes to the returned address, as the scripts take effect only in pages loaded afterwards.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { chooseFileOnAndroid, simulatePhoneShell } from "./phone-shell.ts";
import { getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

test("on an Android phone a patient sees which slots are busy, and attaches a photo to the booking", async () => {
  app.platform.control({ settings: { showDeviceConflictsCalendar: 1 } });
  const page = await app.open("#maintenance", phone);
  await page.goto(`${await simulatePhoneShell(page, app.platform)}#availabilities/query/activityid%3D701`);
  await page.getByRole("button", { name: "Yes" }).click();
  await page.getByText("at the times marked with a clock").waitFor();
  // The simulated calendar has an appointment from 09:00 to 10:00 and an all-day event. Exactly
  // one marked slot means that the all-day event marks none.
  expect(await page.locator(".qv-slot--conflict").allInnerTexts()).toEqual([expect.stringContaining("09:00")]);

  await getByTestId(page, "availabilities-slot-btn").last().click();
  await app.signIn(page);
  const file = { name: "photo", mimeType: "image/jpeg", buffer: Buffer.from("ffd8ffe0", "hex") };
  await chooseFileOnAndroid(page, page.getByRole("button", { name: "Add a document" }), file);
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("checkbox").click();
  await dialog.getByRole("button", { name: "Save" }).click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.getByRole("link", { name: "photo" }).waitFor();
});

test("the phone app offers another payment after a cancelled one, but not while the clinic confirms a payment", async () => {
  const page = await app.open("#maintenance", phone);
  await page.goto(`${await simulatePhoneShell(page, app.platform)}#payment/pay/7207/userid/1017`);
  await app.signIn(page, "petra.lenz");
  const getPayButton = (window: Page) => window.getByRole("button", { name: /^Pay €/ });
  const openProviderPage = async () => {
    // Starts to wait before the click, so that a window which opens at once is not missed.
    const newWindow = page.context().waitForEvent("page");
    await getPayButton(page).click();
    expect(await page.getByText("If you have already paid").count()).toBe(0);
    return newWindow;
  };
  const cancelledPage = await openProviderPage();
  // Keeps this very element, whereas a locator would also find the button that replaces it. The
  // second payment must not start with the used button.
  const usedButton = await getPayButton(page).elementHandle();
  await cancelledPage.getByRole("button", { name: "Cancel and go back" }).click();
  await usedButton?.waitForElementState("hidden");

  const providerPage = await openProviderPage();
  // The clinic learns of a payment with this card only after a minute.
  await providerPage.getByLabel("Card number").fill("4000 0000 0000 0008");
  await getPayButton(providerPage).click();
  await page.getByText("Your payment is being confirmed.").waitFor();
  await page.waitForURL(/#reservations\/.*print\/7207/);
  expect(await getPayButton(page).count()).toBe(0);
});
