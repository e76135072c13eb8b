import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

test("a contact link opens a list of the clinic's locations, and closing the list restores the page with its values", async () => {
  const page = await app.open("#login", phone);
  await page.getByLabel(/^Email or mobile/).fill("ana");
  // Adds a contact link to the form, as clinics can do.
  await page.locator("form").evaluate((form) => {
    form.insertAdjacentHTML("beforeend", '<a class="contactus-link" href="#">Call us</a>');
  });
  await page.getByText("Call us").click();
  await page.getByRole("heading", { name: "Our places" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Close" }).click();
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("ana");
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Call us");
});
