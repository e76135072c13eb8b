/*
 * Drives the home page in a real browser and checks what it shows to a visitor and to a signed-in
 * patient, how its next appointments follow changes on the platform, and how the phone app's
 * first-start pictures and bottom bar behave. The tests share one `app`, which opens pages, signs
 * in and exposes the platform. Platform settings are made before the page that depends on them is
 * opened, while stored appointments and failures are changed under an open page, which then has to
 * notice by itself.
 */
import { expect, test } from "vitest";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)(
  "on %s the home page shows a patient's next appointments and new documents",
  async (_name, viewport) => {
    const page = await app.open("#home", viewport);
    await page.getByRole("heading", { name: "Hello, how can we help you?" }).waitFor();
    await page.getByRole("button", { name: /Skin check/ }).waitFor();
    // `count()` does not wait, so on a page that is still empty it would be 0 as well. The wait
    // for the button above makes sure that the page has its content first.
    expect(await page.getByText("Your next appointments").count()).toBe(0);

    await page.evaluate(() => location.assign("#login"));
    await app.signIn(page);
    await page.evaluate(() => location.assign("#home"));
    await page.getByRole("heading", { name: /Hello Anna,/ }).waitFor();
    await page.getByRole("button", { name: "You have new documents" }).waitFor();
    await page.getByRole("button", { name: /Skin check/ }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("button", { name: /Dr. Luca Moretti/ }).click();
    await page.waitForURL(/#reservations\/print\/7001\/fromPage\/home/);

    await page.getByRole("button", { name: "Change date" }).click();
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.getByText("Your appointment has been moved.").waitFor();
    await page.goBack();
    await page.getByRole("heading", { name: /Hello Anna,/ }).waitFor();
  },
);

test("the home page no longer shows a past or cancelled appointment as the next one", async () => {
  app.platform.control({ sessionLimits: { idle: 0 } });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#home"));
  const nextAppointmentButtons = page.getByRole("button", { name: /^Dr\. .*February/ });
  await page.getByRole("button", { name: /Dr. Luca Moretti.*10:35/ }).waitFor();
  // Changes the platform's own record, so that the open page can learn of the cancellation only by
  // asking again. Without an entry 7003 the change would land on a throwaway object and cancel
  // nothing.
  Object.assign(appointments(app.platform.clinic).get("7003") ?? {}, {
    is_pending: appointmentStatus.cancelledByClinic,
  });
  await app.hideAndReturn(page, 3600);
  await page.getByRole("button", { name: /Dr. Giulia Conti/ }).waitFor();
  expect(await nextAppointmentButtons.allInnerTexts()).not.toContainEqual(expect.stringMatching(/Moretti/));

  app.platform.control({ fail: [{ match: "GET reservations" }] });
  await app.hideAndReturn(page, 3600);
  // The 500 in the log proves that the page did ask again and was refused. Counted any earlier,
  // the two buttons could simply be the ones from before the request.
  await expect.poll(() => app.platform.log().some(({ status }) => status === 500)).toBe(true);
  expect([await nextAppointmentButtons.count(), await page.getByRole("alert").count()]).toEqual([2, 0]);
});

test("the phone app shows the clinic's pictures only at the first start, and the arrow keys switch between them", async () => {
  // The SVG has to be encoded because a bare `#` would start the fragment of the data URL and cut
  // the picture off: `#cde` becomes `%23cde`.
  const createPictureUrl = (colour: string) =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 16"><rect width="9" height="16" fill="${colour}"/></svg>`)}`;
  const firstTimeUserCarouselImages = [createPictureUrl("#cde"), createPictureUrl("#edc")];
  app.platform.control({ settings: { typeOfCarousel: 1, firstTimeUserCarouselImages } });
  const page = await app.open("?forceMobileApp=1#home", phone);
  const pictures = page.getByRole("list", { name: "Pictures, one after the other" });
  await pictures.focus();
  await expectAccessibleWithoutOverflow(page);
  await page.keyboard.press("ArrowRight");
  await page.locator(".qv-slider-app__dots [aria-current=true][aria-label='Picture 2 of 2']").waitFor();
  // On the last of the two pictures the same key leaves the pictures and opens the home page.
  await page.keyboard.press("ArrowRight");
  await page.getByRole("heading", { name: "Hello, how can we help you?" }).waitFor();
  await page
    .getByRole("link", { name: "Home" })
    .or(page.getByRole("button", { name: "Home" }))
    .waitFor();

  await page.reload();
  await page.getByRole("heading", { name: "Hello, how can we help you?" }).waitFor();
  expect(await pictures.count()).toBe(0);

  // The labels of the bottom bar are not cut off in large text.
  await page.setViewportSize({ width: 320, height: 640 });
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  const labels = page.locator(".qv-bottom-nav-list-icon__label");
  expect(await labels.count()).toBe(5);
  expect(await labels.evaluateAll((all) => all.filter((label) => label.scrollWidth > label.clientWidth).length)).toBe(
    0,
  );
  await expectAccessibleWithoutOverflow(page);
});

test("with the largest text size, the bottom bar still fits on a small phone", async () => {
  // The phone app's five labels need the most space in Italian.
  const page = await app.open("?lang=it&forceMobileApp=1#find_doctor", { width: 320, height: 640 });
  await page.addStyleTag({ content: "html { font-size: 200% }" });
  const menuButton = getByTestId(page, "menu-bottom-bar");
  // `boundingBox()` gives null for an invisible button. The defaults then make the sum NaN, which
  // is not at most 320, so the test fails instead of passing without a button.
  const { x = Number.NaN, width = Number.NaN } = (await menuButton.boundingBox()) ?? {};
  expect(x + width).toBeLessThanOrEqual(320);
});
