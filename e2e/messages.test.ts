import { expect, test } from "vitest";
import { expectNoBarriers, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

test.each(sizes)("on %s a patient takes the earlier time that a message offers", async (_name, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#notifications"));
  await page.getByText("Please confirm your appointment").waitFor();
  await expectNoBarriers(page);

  // The answer gets lost on its way: what has become of the appointments is looked up.
  await page.getByRole("button", { name: "See the earlier time" }).click();
  await page.getByRole("heading", { name: "Would you like to come earlier?" }).waitFor();
  await page
    .getByText(
      /^The earlier appointment is at .+\. Your later appointment will be cancelled: .+, \d\d:\d\d\. You still have to pay €\s\d+ for the earlier appointment\.$/,
    )
    .waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Keep my appointment" }).click();
  await page.getByRole("button", { name: "See the earlier time" }).click();
  await page.route(/fn=replace_reservation/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await page.getByRole("button", { name: "Take the earlier time" }).click();
  await page.waitForURL(/#reservations\/print\/7048/);
  await page.getByText("Your change has been made").waitFor();
  await page.getByText("Eye examination").first().waitFor();
  expect(app.platform.log().filter(({ call }) => call.includes("replace_reservation"))).toHaveLength(1);

  // Whoever comes back to the message is led to the same appointment.
  await page.unroute(/fn=replace_reservation/);
  await page.evaluate(() => location.assign("#notifications"));
  const offer = page.locator(".qv-card-notification").filter({ hasText: "An earlier time has become free" });
  await offer.getByRole("button", { name: "Appointment" }).click();
  await page.waitForURL(/#reservations\/print\/7048/);
});

test("an earlier time is offered until it has begun, and not again after a refusal", async () => {
  const answer = { result: "ERROR", msg: "This time is no longer available." };
  app.platform.control({
    sessionLimits: { idle: 0, absolute: 0 },
    fail: [{ match: "replace_reservation", status: 200, answer }],
  });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#notifications"));
  const offer = page.getByRole("button", { name: "See the earlier time" });
  await offer.click();
  await page.getByRole("button", { name: "Take the earlier time" }).click();
  await page.getByText("This time is no longer available.").waitFor();
  await offer.waitFor({ state: "detached" });

  await page.reload();
  await offer.waitFor();
  await app.lookAway(page, 7 * 86_400);
  await offer.waitFor({ state: "detached" });
  await page.getByText("An earlier time has become free").waitFor();
});
