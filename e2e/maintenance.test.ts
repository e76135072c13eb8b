import { expect, test } from "vitest";
import { journeys, phone } from "./journey.ts";

const app = journeys();

/** The oldest browsers know no `:has()` and leave out every rule that asks by it. */
const forgetNewerRules = () => {
  for (const sheet of document.styleSheets) {
    for (let at = sheet.cssRules.length - 1; at >= 0; at--) {
      if (sheet.cssRules[at]?.cssText.includes(":has(")) sheet.deleteRule(at);
    }
  }
};

test("maintenance takes the place of the whole app, at its start and in the middle, until it is over", async () => {
  const page = await app.open("#login", phone);
  const notice = page.getByRole("heading", { name: "We will be back soon" });
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill("anything");

  app.platform.control({ maintenance: true });
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await notice.waitFor();
  expect(await page.title()).toMatch(/^Maintenance/);
  expect(await page.locator("#main-wrapper-content-region").isVisible()).toBe(false);
  await page.reload();
  await notice.waitFor();
  await page.evaluate(forgetNewerRules);
  expect(await page.locator("#main-wrapper-content-region").isVisible()).toBe(false);

  // Nobody reloads a kiosk.
  await app.pass(61);
  expect(await notice.count()).toBe(1);
  app.platform.control({ maintenance: false });
  await app.pass(61);
  await page.locator("#main-region h1, #main-region h2").first().waitFor();
  expect(await notice.count()).toBe(0);
  await page.goBack();
  await page.getByLabel(/^Email or mobile/).waitFor();
  expect(await notice.count()).toBe(0);
});

test("maintenance signs nobody out, and one reload leads back afterwards", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#reservations"));
  const title = page.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  const notice = page.getByRole("heading", { name: "We will be back soon" });
  for (const isClosed of [true, true, false]) {
    app.platform.control({ maintenance: isClosed });
    await page.reload();
    await (isClosed ? notice : page.getByRole("link", { name: "Appointments" })).waitFor();
    expect(await page.getByText("signed out").count()).toBe(0);
  }
  await page.getByRole("link", { name: "Appointments" }).click();
  await title.waitFor();
});
