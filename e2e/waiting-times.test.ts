import { expect, test } from "vitest";
import { expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

test.each(sizes)(
  "patients see on %s how soon each service has a free time, and order the services by it",
  async (_, size) => {
    const page = await app.open("#first_availability/typologyid/20", size);
    const rows = page.locator("tbody tr");
    await rows.filter({ hasText: "Electrocardiogram" }).first().waitFor();
    await expectNoBarriers(page);
    const prices = async () =>
      (await rows.locator("td:nth-child(2)").allTextContents()).map((text) => Number(text.slice(2)));
    const byPrice = page.getByRole("button", { name: "Price" });
    await byPrice.click();
    const rising = await prices();
    expect(rising).toEqual([...rising].sort((a, b) => a - b));
    await byPrice.click();
    expect(await prices()).toEqual([...rising].reverse());
  },
);

test("the chosen centre opens again at the next visit", async () => {
  const page = await app.open("#find_instances", phone);
  await page.getByRole("link", { name: "Tre Tigli Padova" }).waitFor();
  await expectNoBarriers(page);
  expect(await hook(page, "menu-bottom-bar").count()).toBe(0);
  await page.getByRole("link", { name: "Tre Tigli Padova" }).click();
  await page.waitForURL(/dbName=demo-padova.*#search/);
  await page.goto(`${app.platform.url}/kiv/index.php`);
  await page.waitForURL(/dbName=demo-padova/);
  await page.getByText("What do you need?").waitFor();
});
