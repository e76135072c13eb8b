/*
 * Checks that pages which stay open catch up with data that changed on the platform in the
 * meantime. The tests change the stored records directly or through the platform's controls, then
 * hide and show the page or advance the clock, and expect the new values without a reload. Several
 * of them abort or hold back requests to see what happens when a refresh fails or an old response
 * arrives late. The order matters there: handlers are installed before the page returns, and the
 * changes are made after the old data has been shown.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { people } from "../platform/demo/people.ts";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Returns the appointment from the platform's store. The tests change this object in place, and
 * the platform then answers with the new values. An unknown id throws, so a wrong id fails here
 * and not later as a timeout.
 */
const getAppointment = (resid: string) => {
  const appointment = appointments(app.platform.clinic).get(resid);
  if (!appointment) throw new Error(`There is no appointment ${resid}`);
  return appointment;
};
/** Leaves the app for 20 seconds, as for reading a message, and returns. */
const leaveAndReturn = (page: Page) => app.hideAndReturn(page, 20);

const DAY_SECONDS = 86_400;

test.each(viewports)(
  "on %s a new relative appears in the booking form when the user returns, and the form keeps its values",
  async (_, viewport) => {
    const page = await app.open("#availabilities/query/activityid%3D102", viewport);
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await app.signIn(page);
    await page.getByRole("option", { name: "Leo Rinaldi" }).click();
    const storedPeople = people(app.platform.clinic);
    const leo = storedPeople.get("1002");
    // Stores a copy under a new id, so the existing relative stays as it is. If that record were
    // missing, nothing would be added and the wait for the new option would fail.
    if (leo) storedPeople.set("1999", { ...leo, id: "1999", fname: "Mia" });
    await leaveAndReturn(page);
    await page.getByRole("option", { name: "Mia Rinaldi" }).waitFor();
    // The list of people was replaced by the refresh, but the choice made before it has to
    // survive.
    expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Leo Rinaldi");
  },
);

test("on a phone the start time and the documents of an appointment refresh when the patient returns", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await button(page, "Change date").waitFor();
  const appointment = getAppointment("7003");
  appointment.documents.push({
    downloadid: "9901",
    filename: "prescription.pdf",
    type: "",
    content: "",
    custom_field: "",
  });
  await leaveAndReturn(page);
  await page.getByText("prescription.pdf").waitFor();

  await button(page, "Change date").click();
  // The locator `..` selects the parent element, whose text contains the date as well as the
  // label.
  const currentAppointment = page.getByText("Current appointment:").locator("..");
  const previousText = await currentAppointment.innerText();
  // Moves start and end by the same 86,400 seconds, so the appointment keeps its length and is one
  // day later.
  Object.assign(appointment, { start: appointment.start + DAY_SECONDS, end: appointment.end + DAY_SECONDS });
  await leaveAndReturn(page);
  await expect.poll(() => currentAppointment.innerText()).not.toBe(previousText);
});

test.each(viewports)(
  "on %s an appointment that was opened from an old list shows the clinic's current data",
  async (_, viewport) => {
    const page = await app.open("#reservations", viewport);
    await app.signIn(page);
    const card = page.getByRole("article").filter({ hasText: "Follow-up visit" }).filter({ hasText: "Anna Rinaldi" });
    await card.waitFor();
    const appointment = getAppointment("7003");
    // Times are in seconds: adding 7200 moves the appointment by two hours, from 09:00 to 11:00,
    // while the open list still shows 09:00.
    Object.assign(appointment, { start: appointment.start + 7200, end: appointment.end + 7200 });
    // Aborts one request, so the page has to begin with the list's outdated time and get the
    // current one by asking again.
    await page.route(/reservations\?/, (route) => route.abort(), { times: 1 });
    await card.click();
    // The page first shows the outdated data from the list.
    await page.getByRole("heading", { name: /, 09:00$/ }).waitFor();
    await page.getByRole("heading", { name: /, 11:00$/ }).waitFor();
    await button(page, /^Back to (my )?appointments$/).click();
    // The new time must also have reached the list, although the list was loaded before the
    // change.
    await card.getByText(/, 11:00$/).waitFor();
    Object.assign(appointment, { is_pending: appointmentStatus.cancelledByClinic });
    await card.click();
    await button(page, "Book again").waitFor();
  },
);

test.each([
  ["a patient's own page", "#reservations/print/7003", "patient", phone],
  ["the front desk's list", "#patients/user/1001", "operator", desktop],
])(
  "on %s a cancelled appointment stays cancelled when an old response arrives or a refresh fails",
  async (_, route, userName, viewport) => {
    const page = await app.open(route, viewport);
    await app.signIn(page, userName);
    const cancelButtons = button(page, /^Cancel appointment/);
    await cancelButtons.first().waitFor();
    const initialCount = await cancelButtons.count();
    // The empty function is replaced at once, because a promise runs its executor immediately.
    // Calling it later lets the held response go.
    let releaseResponse = () => {};
    const responseReleased = new Promise<void>((resolve) => {
      releaseResponse = resolve;
    });
    let requestCount = 0;
    // Matches the requests for the shown list, but not those that check a single appointment.
    const listPattern = /reservations\?.*orderWay/;
    await page.route(listPattern, async (request) => {
      requestCount += 1;
      if (requestCount > 1) return request.abort("connectionreset");
      // Fetches the answer before the cancellation, but delivers it afterwards. It therefore still
      // lists the appointment as booked. Later requests for the list are cut off, so no newer
      // answer can correct a mistake.
      const response = await request.fetch();
      await responseReleased;
      await request.fulfill({ response });
    });
    await leaveAndReturn(page);
    // The old answer has to be requested before the appointment is cancelled, or it would not be
    // outdated.
    await expect.poll(() => requestCount).toBe(1);
    await cancelButtons.first().click();
    const dialog = page.getByRole("dialog");
    if (userName === "operator")
      await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
    else {
      await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
      await page.getByRole("option").first().click();
    }
    await dialog.getByRole("button", { name: "Cancel appointment" }).click();
    await expect.poll(() => cancelButtons.count()).toBe(initialCount - 1);
    // Starts to listen before the response is released, as it could otherwise arrive unnoticed.
    const oldResponse = page.waitForResponse(listPattern);
    releaseResponse();
    await oldResponse;
    // Gives the page one animation frame to handle the old response, so the count below does not
    // look too early.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    expect(await cancelButtons.count()).toBe(initialCount - 1);
    expect(await page.getByText(/could not be loaded/).count()).toBe(0);
    // A failed refresh is repeated until it succeeds.
    const previousRequestCount = requestCount;
    // Three seconds are enough for the next attempt to start. The number of requests has to grow,
    // even though these attempts fail too.
    await app.advanceTime(3);
    await expect.poll(() => requestCount).toBeGreaterThan(previousRequestCount);
  },
);

test("a consent that was withdrawn elsewhere is updated when the user returns, even if the first refresh fails", async () => {
  app.platform.control({
    settings: { kivPrivacyPromotionOnUpdate: 1 },
    people: { "1001": { privacy_promotions: 1 } },
  });
  const page = await app.open("#profile/advanced_options", phone);
  const userRecordResponse = page.waitForResponse(/users\/1001\?/);
  await app.signIn(page);
  await userRecordResponse;
  const newsCheckbox = page.getByLabel(/offers and news/);
  await expect.poll(() => newsCheckbox.isChecked()).toBe(true);
  app.platform.control({ people: { "1001": { privacy_promotions: 0 } } });
  let requestCount = 0;
  // The counter is increased after its value is read: the first request sees 0 and is aborted, the
  // second sees 1 and passes.
  await page.route(/users\/1001\?/, (route) => (requestCount++ ? route.fallback() : route.abort("connectionreset")));
  await leaveAndReturn(page);
  await expect.poll(() => requestCount).toBe(1);
  await app.advanceTime(3);
  await expect.poll(() => newsCheckbox.isChecked()).toBe(false);
  // One failed and one successful request are expected. More would mean that the app goes on
  // asking after it has the data.
  expect(requestCount).toBe(2);
});

test("a printed appointment has the clinic's current data, and nothing is printed without a connection", async () => {
  app.platform.control({ settings: { kivShowReservationPrintButton: 1 } });
  const page = await app.open("#reservations/print/7003");
  await app.signIn(page);
  const downloads: unknown[] = [];
  page.on("download", (download) => downloads.push(download));
  // Reports that the browser has no PDF viewer. Printing can then be observed as a download.
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  await page.getByRole("heading", { name: /, 09:00$/ }).waitFor();
  const appointment = getAppointment("7003");
  Object.assign(appointment, { start: appointment.start + 7200, end: appointment.end + 7200 });
  await button(page, "Print or save").click();
  await page.getByText("This appointment has changed.").waitFor();
  await page.getByRole("heading", { name: /, 11:00$/ }).waitFor();
  await page.context().setOffline(true);
  await button(page, "Print or save").click();
  await page.getByRole("alert").filter({ hasText: "onnection" }).waitFor();
  // Neither the click with outdated data nor the one without a connection may have produced a
  // document.
  expect(downloads).toEqual([]);
  await page.context().setOffline(false);
  const download = page.waitForEvent("download");
  await button(page, "Print or save").click();
  await download;
});

test("the payment page shows a changed price when the patient returns", async () => {
  const page = await app.open("#payment/pay/7201/userid/1017", phone);
  await app.signIn(page, "petra.lenz");
  await button(page, "Pay € 35").waitFor();
  const service = catalogue(app.platform.clinic).activities.find(
    ({ activityid }) => activityid === getAppointment("7201").activityid,
  );
  // If no service matched, the price would go to an unused object and the wait for € 40 would
  // fail.
  Object.assign(service ?? {}, { price: 40 });
  await leaveAndReturn(page);
  await button(page, "Pay € 40").waitFor();
  await page.getByText("The price has changed").waitFor();
});

test.each([
  ["older", ""],
  ["newer", "?enableNewPatientShow=1"],
])("in the %s patient page the front desk sees a patient's changed phone number without a reload", async (_, query) => {
  const page = await app.open(`${query}#patients/user/1001`);
  await app.signIn(page, "operator");
  await page.getByText("Anna Rinaldi").first().waitFor();
  await page.getByText("Contact details").first().waitFor();
  app.platform.control({ people: { "1001": { phone: "+393471112233" } } });
  // The page stays visible this time, so after 31 seconds it has to show the new number without
  // the user leaving and returning.
  await app.advanceTime(31);
  await page
    .getByText(/347\s?111\s?2233/)
    .first()
    .waitFor();
});
