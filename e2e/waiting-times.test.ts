/*
 * Runs two checks for patients in a browser: the table of services in each viewport, and the
 * choice of a centre on a phone. Both wait for visible content before they read or count anything,
 * because Playwright's counts and text lists do not wait.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)(
  "on %s patients see when each service is available, and can sort the services by price",
  async (_, viewport) => {
    const page = await app.open("#first_availability/typologyid/20", viewport);
    const rows = page.locator("tbody tr");
    await rows.filter({ hasText: "Electrocardiogram" }).first().waitFor();
    await expectAccessibleWithoutOverflow(page);
    // Leaves out the two characters before the amount, so that `Number` gets only digits.
    const getPrices = async () =>
      (await rows.locator("td:nth-child(2)").allTextContents()).map((text) => Number(text.slice(2)));
    const priceButton = page.getByRole("button", { name: "Price" });
    await priceButton.click();
    const risingPrices = await getPrices();
    expect(risingPrices).toEqual([...risingPrices].sort((a, b) => a - b));
    await priceButton.click();
    expect(await getPrices()).toEqual([...risingPrices].reverse());
  },
);

test("the app opens the centre that was chosen last", async () => {
  const page = await app.open("#find_instances", phone);
  await page.getByRole("link", { name: "Tre Tigli Padova" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  expect(await getByTestId(page, "menu-bottom-bar").count()).toBe(0);
  await page.getByRole("link", { name: "Tre Tigli Padova" }).click();
  await page.waitForURL(/dbName=demo-padova.*#search/);
  // This address names no centre, so only a remembered choice can lead to the same `dbName`.
  await page.goto(`${app.platform.url}/kiv/index.php`);
  await page.waitForURL(/dbName=demo-padova/);
  await page.getByText("What do you need?").waitFor();
});
