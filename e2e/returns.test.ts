/*
 * Checks that an open page catches up with changes made elsewhere. The tests alter the demo
 * platform's data directly, behind the browser's back, then look away and return, or let time
 * pass, and wait for the page to show the new state. Several also lose or delay an answer, to see
 * that the page asks again and that an older answer does not undo a newer one. The order matters:
 * the page must have shown the old state before the data is changed.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { people } from "../platform/demo/people.ts";
import { pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Returns the stored object itself, so changing its fields changes what the clinic answers from
 * then on. An unknown id stops the test here with a clear message.
 */
const visit = (resid: string) => {
  const found = appointments(app.platform.clinic).get(resid);
  if (!found) throw new Error(`There is no appointment ${resid}`);
  return found;
};
/** Long enough to read a message. */
const readMessage = (page: Page) => app.lookAway(page, 20);

/**
 * The times of a visit are in seconds, so this moves one to the same hour of the next day.
 */
const DAY = 86_400;

test.each(sizes)(
  "on %s whoever was added to the family elsewhere can be booked for, beside what was typed",
  async (_, size) => {
    const page = await app.open("#availabilities/query/activityid%3D102", size);
    await hook(page, "availabilities-slot-btn").first().click();
    await app.signIn(page);
    await page.getByRole("option", { name: "Leo Rinaldi" }).click();
    const clinic = people(app.platform.clinic);
    const leo = clinic.get("1002");
    // Copies Leo's record under a new id with another first name. The surname stays, so the new
    // relative appears as Mia Rinaldi.
    if (leo) clinic.set("1999", { ...leo, id: "1999", fname: "Mia" });
    await readMessage(page);
    await page.getByRole("option", { name: "Mia Rinaldi" }).waitFor();
    // The list has grown, but the choice made before must still be Leo.
    expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Leo Rinaldi");
  },
);

test("on a phone the visit that is to be moved says when it is now, and its files come by themselves", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await button(page, "Change date").waitFor();
  const one = visit("7003");
  one.documents.push({ downloadid: "9901", filename: "prescription.pdf", type: "", content: "", custom_field: "" });
  await readMessage(page);
  await page.getByText("prescription.pdf").waitFor();

  await button(page, "Change date").click();
  // The label and the time are in one box, so the step up to the parent is needed to read the
  // time.
  const current = page.getByText("Current appointment:").locator("..");
  const before = await current.innerText();
  // Start and end move together, which keeps the length of the visit.
  Object.assign(one, { start: one.start + DAY, end: one.end + DAY });
  await readMessage(page);
  await expect.poll(() => current.innerText()).not.toBe(before);
});

test.each(sizes)(
  "on %s a visit that is opened from a list of earlier is what the clinic has now, as soon as it can be asked",
  async (_, size) => {
    const page = await app.open("#reservations", size);
    await app.signIn(page);
    const card = page.getByRole("article").filter({ hasText: "Follow-up visit" }).filter({ hasText: "Anna Rinaldi" });
    await card.waitFor();
    const one = visit("7003");
    // 7200 seconds are two hours, so the visit at 09:00 is now at 11:00.
    Object.assign(one, { start: one.start + 7200, end: one.end + 7200 });
    // The first request is lost and later ones pass. The page must therefore show the kept 09:00,
    // ask again by itself and then change to 11:00.
    await page.route(/reservations\?/, (route) => route.abort(), { times: 1 });
    await card.click();
    // What is kept stands there at once.
    await page.getByRole("heading", { name: /, 09:00$/ }).waitFor();
    await page.getByRole("heading", { name: /, 11:00$/ }).waitFor();
    await button(page, /^Back to (my )?appointments$/).click();
    // The list must have taken over the new time as well, not just the page of the visit.
    await card.getByText(/, 11:00$/).waitFor();
    Object.assign(one, { is_pending: pending.cancelledByClinic });
    await card.click();
    await button(page, "Book again").waitFor();
  },
);

test.each([
  ["a patient's own page", "#reservations/print/7003", "patient", phone],
  ["the front desk's list", "#patients/user/1001", "operator", desktop],
])(
  "on %s a cancelled visit stays so, whatever older answer arrives and however bad the line",
  async (_, route, who, size) => {
    const page = await app.open(route, size);
    await app.signIn(page, who);
    const cancel = button(page, /^Cancel appointment/);
    await cancel.first().waitFor();
    // The front desk sees several visits that can be cancelled, so the test expects one button
    // fewer and not none.
    const open = await cancel.count();
    // Replaced at once by the promise's resolve, since the function given to a promise runs
    // immediately. Calling it later releases the answer that is held back.
    let letGo = () => {};
    const isFree = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    let asked = 0;
    await page.route(/reservations\?/, async (request) => {
      // The first request is fetched from the platform but handed over after letGo, so it carries
      // the state from before the cancelling. Each later one is cut off, so no fresh answer can
      // hide a mistake made with the old one.
      asked += 1;
      if (asked > 1) return request.abort("connectionreset");
      const response = await request.fetch();
      await isFree;
      await request.fulfill({ response });
    });
    await readMessage(page);
    // The older request must be under way before the visit is cancelled, or there would be nothing
    // to arrive late.
    await expect.poll(() => asked).toBe(1);
    await cancel.first().click();
    const dialog = page.getByRole("dialog");
    // The two pages ask for the reason differently: staff have a plain select, the patient a list
    // that opens from a button.
    if (who === "operator") await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
    else {
      await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
      await page.getByRole("option").first().click();
    }
    await dialog.getByRole("button", { name: "Cancel appointment" }).click();
    await expect.poll(() => cancel.count()).toBe(open - 1);
    // The wait is set up before the answer is released, so that it cannot be missed.
    const older = page.waitForResponse(/reservations\?/);
    letGo();
    await older;
    // One frame gives the page the chance to draw the old answer before the buttons are counted
    // again.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    expect(await cancel.count()).toBe(open - 1);
    // The lost requests happen in the background, so they must not put an error in front of the
    // user.
    expect(await page.getByText(/could not be loaded/).count()).toBe(0);
    // It is asked again, until somebody answers.
    const before = asked;
    await app.pass(3);
    await expect.poll(() => asked).toBeGreaterThan(before);
  },
);

test("a consent that was taken back elsewhere is no longer ticked, once the clinic can be asked", async () => {
  app.platform.control({
    settings: { kivPrivacyPromotionOnUpdate: 1 },
    people: { "1001": { privacy_promotions: 1 } },
  });
  const page = await app.open("#profile/advanced_options", phone);
  // Set up before signing in, which sets off the first reading. That reading has to be over before
  // the requests are counted, or it would be the one that is lost.
  const isRead = page.waitForResponse(/users\/1001\?/);
  await app.signIn(page);
  await isRead;
  const news = page.getByLabel(/offers and news/);
  await expect.poll(() => news.isChecked()).toBe(true);
  app.platform.control({ people: { "1001": { privacy_promotions: 0 } } });
  let lost = 0;
  // The counter is still 0 at the first request, which is cut off. From the second on it is above
  // 0, and the request goes on to the platform.
  await page.route(/users\/1001\?/, (route) => (lost++ ? route.fallback() : route.abort("connectionreset")));
  await readMessage(page);
  await expect.poll(() => lost).toBe(1);
  await app.pass(3);
  await expect.poll(() => news.isChecked()).toBe(false);
  // One lost request and one repeated: once answered, the page has stopped asking.
  expect(lost).toBe(2);
});

test("what a patient prints is what the clinic has now, and nothing where it cannot be asked", async () => {
  app.platform.control({ settings: { kivShowReservationPrintButton: 1 } });
  const page = await app.open("#reservations/print/7003");
  await app.signIn(page);
  const papers: unknown[] = [];
  // Collects from the start of the test, so that a paper which should not have come is noticed.
  page.on("download", (paper) => papers.push(paper));
  // Tells the app that the browser cannot show a PDF, so that the paper comes as a download, which
  // the test can wait for.
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  await page.getByRole("heading", { name: /, 09:00$/ }).waitFor();
  const one = visit("7003");
  Object.assign(one, { start: one.start + 7200, end: one.end + 7200 });
  // The page still shows 09:00 while the clinic has 11:00. This press must give the message and
  // the new time, not a paper.
  await button(page, "Print or save").click();
  await page.getByText("This appointment has changed.").waitFor();
  await page.getByRole("heading", { name: /, 11:00$/ }).waitFor();
  await page.context().setOffline(true);
  await button(page, "Print or save").click();
  await page.getByRole("alert").filter({ hasText: "onnection" }).waitFor();
  // Neither the press on the outdated visit nor the one without a connection has produced a paper.
  expect(papers).toEqual([]);
  await page.context().setOffline(false);
  const paper = page.waitForEvent("download");
  await button(page, "Print or save").click();
  await paper;
});

test("what is to be paid is the clinic's present price, and the clinic's word on it", async () => {
  const page = await app.open("#payment/pay/7201/userid/1017", phone);
  await app.signIn(page, "petra.lenz");
  await button(page, "Pay € 35").waitFor();
  const service = catalogue(app.platform.clinic).activities.find(
    ({ activityid }) => activityid === visit("7201").activityid,
  );
  // Raises the price from 35 to 40 while the payment page is open. If the service were not found,
  // the change would go into a throwaway object and the wait for € 40 would fail.
  Object.assign(service ?? {}, { price: 40 });
  await readMessage(page);
  await button(page, "Pay € 40").waitFor();
  await page.getByText("The price has changed").waitFor();
});

test.each(["", "?enableNewPatientShow=1"])(
  "the front desk reads a patient's new number on a page that nobody touches %s",
  async (query) => {
    const page = await app.open(`${query}#patients/user/1001`);
    await app.signIn(page, "operator");
    await page.getByText("Anna Rinaldi").first().waitFor();
    await page.getByText("Contacts").first().waitFor();
    app.platform.control({ people: { "1001": { phone: "+393471112233" } } });
    // Nobody looks away or clicks here. The passing of time alone has to make the page read the
    // patient again.
    await app.pass(31);
    // Accepts the number in groups or in one piece, such as 347 111 2233 or 3471112233.
    await page
      .getByText(/347\s?111\s?2233/)
      .first()
      .waitFor();
  },
);
