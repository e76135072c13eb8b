/*
 * Follows the offer of an earlier appointment from the message list to its outcome: accepted,
 * refused by the platform, or expired. The tests sign in, move to `#notifications` by changing
 * only the hash, and open the offer from its message. Platform failures are produced in two ways:
 * by intercepting the request in the browser, or by telling the platform which answer to give.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)("on %s a patient accepts an earlier slot that a message offers", async (_name, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#notifications"));
  await page.getByText("Please confirm your appointment").waitFor();
  await expectAccessibleWithoutOverflow(page);

  await page.getByRole("button", { name: "See the earlier time" }).click();
  await page.getByRole("heading", { name: "Would you like an earlier appointment?" }).waitFor();
  await page
    .getByText(
      /^The earlier appointment is at .+\. If you take the earlier time, your later appointment will be cancelled: .+, \d\d:\d\d\. You still have to pay €\s\d+ for the earlier appointment\.$/,
    )
    .waitFor();
  await expectAccessibleWithoutOverflow(page);
  // Declining must leave the offer open, so the same button is used again on the next line.
  await page.getByRole("button", { name: "Keep my appointment" }).click();
  await page.getByRole("button", { name: "See the earlier time" }).click();
  // The platform's response is lost, so the app checks the appointments.
  await page.route(/fn=replace_reservation/, async (route) => {
    // `fetch` lets the platform carry out the replacement, and `abort` then hides the answer from
    // the page. With `abort` alone nothing would have been changed, and there would be no new
    // appointment to find.
    await route.fetch();
    await route.abort();
  });
  await page.getByRole("button", { name: "Take the earlier time" }).click();
  await page.waitForURL(/#reservations\/print\/7048/);
  await page.getByText("Your change has been made").waitFor();
  await page.getByText("Eye examination").first().waitFor();
  // One logged call proves that the app found the result by looking it up and did not send the
  // replacement twice.
  expect(app.platform.log().filter(({ call }) => call.includes("replace_reservation"))).toHaveLength(1);

  // The button in the message then opens the same appointment.
  await page.unroute(/fn=replace_reservation/);
  await page.evaluate(() => location.assign("#notifications"));
  const offerMessage = page.locator(".qv-card-notification").filter({ hasText: "An earlier time has become free" });
  await offerMessage.getByRole("button", { name: "Appointment" }).click();
  await page.waitForURL(/#reservations\/print\/7048/);
});

test("a message no longer offers an earlier slot when the platform has refused it, or when the slot has begun", async () => {
  // The refusal is sent with status 200, so the app can recognise it only from the body.
  const response = { result: "ERROR", msg: "This time is no longer available." };
  app.platform.control({
    sessionLimits: { idle: 0, absolute: 0 },
    fail: [{ match: "replace_reservation", status: 200, answer: response }],
  });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#notifications"));
  const offerButton = page.getByRole("button", { name: "See the earlier time" });
  await offerButton.click();
  await page.getByRole("button", { name: "Take the earlier time" }).click();
  await page.getByText("This time is no longer available.").waitFor();
  await offerButton.waitFor({ state: "detached" });

  await page.reload();
  // The button is back after the reload, which gives the second case, the slot that has begun, a
  // fresh start.
  await offerButton.waitFor();
  // 7 * 86,400 seconds are seven days, enough for the offered slot to have begun.
  await app.hideAndReturn(page, 7 * 86_400);
  await offerButton.waitFor({ state: "detached" });
  // Only the button goes; the message itself must remain readable.
  await page.getByText("An earlier time has become free").waitFor();
});
