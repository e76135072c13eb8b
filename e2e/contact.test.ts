import { expect, test } from "vitest";
import { expectNoBarriers, journeys, phone } from "./journey.ts";

const run = journeys();

test("a contact link shows the clinic's places, and closing it gives the page back as it was", async () => {
  const page = await run.open("#login", phone);
  await page.getByLabel(/^Email or mobile/).fill("ana");
  // Clinics put such links into forms of their own.
  await page.locator("form").evaluate((form) => {
    form.insertAdjacentHTML("beforeend", '<a class="contactus-link" href="#">Call us</a>');
  });
  await page.getByText("Call us").click();
  await page.getByRole("heading", { name: "Our places" }).waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Close" }).click();
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("ana");
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Call us");
});
