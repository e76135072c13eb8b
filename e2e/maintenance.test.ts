/*
 * Switches maintenance on and off through `app.platform.control` and checks what the browser
 * shows, once from the sign-in form and once from a signed-in session. Each test changes the
 * platform first and then makes the page notice it by a click, a reload or the passing of time.
 */
import { expect, test } from "vitest";
import { phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/** Removes style rules with `:has()`, because the oldest supported browsers ignore them. */
const removeHasRules = () => {
  for (const sheet of document.styleSheets) {
    // Goes backwards because `deleteRule` moves later rules down: after rule 3 is deleted, rule 4
    // becomes rule 3, and a forward loop would skip it.
    for (let position = sheet.cssRules.length - 1; position >= 0; position--) {
      if (sheet.cssRules[position]?.cssText.includes(":has(")) sheet.deleteRule(position);
    }
  }
};

test("the maintenance page replaces the whole app until the maintenance is over", async () => {
  app.platform.control({ settings: { wantsRecache: 0 } });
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
  // From here the app must stay hidden without help from `:has()`. The removal lasts only until
  // the next load, so it has to follow the reload.
  await page.evaluate(removeHasRules);
  expect(await page.locator("#main-wrapper-content-region").isVisible()).toBe(false);

  // The page must check again automatically, because a kiosk has no user who reloads the page.
  await app.advanceTime(61);
  // The first wait passes with maintenance still on, so the notice must survive a check that finds
  // no change.
  expect(await notice.count()).toBe(1);
  app.platform.control({ maintenance: false });
  await app.advanceTime(61);
  await page.locator("#main-region h1, #main-region h2").first().waitFor();
  expect(await notice.count()).toBe(0);
  // Going back must lead to the sign-in form, not to the notice again.
  await page.goBack();
  await page.getByLabel(/^Email or mobile/).waitFor();
  expect(await notice.count()).toBe(0);
});

test("users stay signed in during maintenance, and a reload opens the app afterwards", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#reservations"));
  const title = page.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  const notice = page.getByRole("heading", { name: "We will be back soon" });
  // The second `true` reloads a page that already shows the notice, and `false` then ends the
  // maintenance.
  for (const isMaintenance of [true, true, false]) {
    app.platform.control({ maintenance: isMaintenance });
    await page.reload();
    await (isMaintenance ? notice : page.getByRole("link", { name: "Appointments" })).waitFor();
    expect(await page.getByText("signed out").count()).toBe(0);
  }
  await page.getByRole("link", { name: "Appointments" }).click();
  await title.waitFor();
});
