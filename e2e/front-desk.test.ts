/*
 * Drives the staff pages in a browser as an operator, a trainee or a doctor, against a platform
 * whose data and answers the tests control. A typical test signs in, finds a patient through the
 * search field, acts on the appointment list and waits for the page to show the result. `app` is
 * shared: through `app.platform` the tests change settings, make requests fail, edit stored
 * appointments behind the page's back and read the request log. Where the order of answers
 * matters, a request is held in a route until the test releases it. Helpers take the page as an
 * argument, because some tests work with two.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

const NEWER_PAGE_QUERY = "?enableNewPatientShow=1";
/**
 * The name serves the test title, and the query selects the page. Without a query the older page
 * opens.
 */
const patientPages: [name: string, query: string][] = [
  ["older", ""],
  ["newer", NEWER_PAGE_QUERY],
];

const getButton = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Hidden slots are left out, so that `first()`, `last()` and `nth()` count what staff can see.
 */
const getSlotButtons = (page: Page) => getByTestId(page, "availabilities-slot-btn").filter({ visible: true });
const getPatientBar = (page: Page) => getByTestId(page, "patient-bar");
/** Returns the texts that `aria-describedby` adds to an element for screen readers. */
const getDescription = (locator: Locator) =>
  locator.evaluate((element) => {
    // The attribute lists ids separated by spaces: "a b" gives the text of `a`, a space and the
    // text of `b`. Without the attribute the result is empty, and an id without an element adds an
    // empty text.
    const ids = element.getAttribute("aria-describedby")?.split(" ") ?? [];
    return ids.map((id) => document.getElementById(id)?.textContent ?? "").join(" ");
  });
const getAppointmentRows = (page: Page) => getByTestId(page, "patient-appointments").getByRole("listitem");

/**
 * The query goes in front of the hash, as in `?enableNewPatientShow=1#login`, so it stays in the
 * address while the routes change. Waiting for the search field shows that the sign-in is
 * complete, which callers rely on when they type or change the route next.
 */
async function openPatientSearch(query = "", userName = "operator", viewport = desktop): Promise<Page> {
  const page = await app.open(`${query}#login`, viewport);
  await app.signIn(page, userName);
  await page.getByLabel("Find a patient").waitFor();
  return page;
}

/** Finds and opens a patient with the keyboard only. */
async function findPatient(page: Page, typedText: string, name: RegExp): Promise<void> {
  const field = page.getByLabel("Find a patient");
  // `pressSequentially` adds to what the field holds, so the previous patient's name has to go
  // first.
  await field.fill("");
  await field.pressSequentially(typedText);
  const searchResults = page.locator(".ui-search__result");
  // `allInnerTexts` does not wait, so without this line it could read a list that is still empty
  // or belongs to an earlier search.
  await searchResults.filter({ hasText: name }).waitFor();
  // Presses the arrow key once per result, up to and including the first one that matches. If the
  // second of three results matches, the key is pressed twice and Enter then opens that result.
  for (const text of await searchResults.allInnerTexts()) {
    await page.keyboard.press("ArrowDown");
    if (name.test(text)) break;
  }
  await page.keyboard.press("Enter");
}

test("a link from the clinic's own system opens the right patient, even if another patient has the same number on the platform", async () => {
  const patients = [...people(app.platform.clinic).values()];
  // The link carries the `legacyid` of patient 1001. The same digits are the platform `id` of
  // another patient, who is the one that must not be opened.
  const patientNumber = String(patients.find(({ id }) => id === "1001")?.legacyid);
  const otherPatient = patients.find(({ id }) => id === patientNumber);
  // While the call that matches `_legacy_n_upsert` is dropped, the page cannot translate the
  // number. It has to report this rather than open the patient whose platform id happens to be
  // equal.
  app.platform.control({
    settings: { forceKivPatientSearchOnLegacy: 1 },
    fail: [{ match: "_legacy_n_upsert", drop: true, times: 0 }],
  });
  const page = await app.open(`?userid=${patientNumber}#login`);
  await app.signIn(page, "operator");
  await page.getByText("details could not be loaded").waitFor();
  // The reset lifts the failure. The setting is given again in the same call because the second
  // attempt depends on it too, and the operator signs in once more after the reload.
  app.platform.control({ reset: true, clock: "2026-02-04T09:00:10Z", settings: { forceKivPatientSearchOnLegacy: 1 } });
  await page.reload();
  await app.signIn(page, "operator");
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
  // `%3D` is an encoded `=`, so this route asks for `activityid=102` and names no patient. The
  // patient in the following steps can therefore come only from the link.
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await page.getByText("born 12/04/1984").waitFor();
  await getSlotButtons(page).first().click();
  await getByTestId(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Anna Rinaldi (12/04/1984): The appointment is booked.").waitFor();
  // A Map keeps the order of insertion, so the last value is the appointment just booked. It has
  // to carry the platform id 1001, not the number from the link.
  expect([...appointments(app.platform.clinic).values()].at(-1)?.userid).toBe("1001");
  expect(await page.getByText(String(otherPatient?.lname)).count()).toBe(0);
  await page.getByText("Back to the patient").click();
  await page.getByRole("heading", { name: "Past", exact: true }).waitFor();
});

test("the front desk books, reschedules and opens an appointment, and always sees the patient's name", async () => {
  const page = await openPatientSearch();
  // The pattern is a birth date, since the name would fit more than one result.
  await findPatient(page, "Sartori", /14\/02\/1983/);
  await getPatientBar(page).getByText("born 14/02/1983").waitFor();
  await page.getByText("This patient has no appointments to show.").waitFor();
  await expectAccessibleWithoutOverflow(page);

  await getButton(page, "New appointment").click();
  await getButton(page, /^Which service/).click();
  await page.getByRole("option", { name: "General medicine" }).click();
  await page.getByRole("option", { name: /Follow-up visit$/ }).click();
  await getButton(page, "See available times").click();
  await getSlotButtons(page).first().waitFor();
  // Screen readers announce the patient's name at the beginning of each step.
  expect(await getDescription(page.locator("h1:focus"))).toContain("Ugo Sartori");
  // Two patients have this name, so staff must not have to search again after an error.
  app.platform.control({ fail: [{ match: "GET users/" }] });
  // The summary that this click opens has to load the patient, and that request meets the failure
  // set above.
  await getSlotButtons(page).first().click();
  await getButton(page, "Try again").waitFor();
  await expectAccessibleWithoutOverflow(page);
  // Without the patient's data nothing can be booked. The disabled button nevertheless describes
  // doctor, service, day and place, so the chosen time is not lost from view.
  expect(await getByTestId(page, "summary-book-btn").isEnabled()).toBe(false);
  expect(await getDescription(getByTestId(page, "summary-book-btn"))).toMatch(
    /Dr\. .*Follow-up visit.*February.*Tre Tigli/,
  );
  // The failure was set without `times`, and the repeated request gets through without another
  // `control` call. A failure with `times: 0`, as in the test before, stays until it is lifted.
  await getButton(page, "Try again").click();
  await getByTestId(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await getButton(page, /^Note \(the patient can read it\)/).waitFor();
  // The patient is visible next to the button on a low screen and at every scroll position.
  await page.setViewportSize({ width: 1280, height: 600 });
  // `wheel` does not wait for the scrolling to finish, which is why the next check polls.
  await page.mouse.wheel(0, 2000);
  await expect.poll(() => isVisibleOnScreen(page.locator(".qv-summary__book").getByText("born 14/02/1983"))).toBe(true);
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("The appointment is booked.").waitFor();
  // Each step back shows another page.
  for (const expectedRoute of [/#patients/, /#availabilities/, /#search/]) {
    await page.goBack();
    await page.waitForURL(expectedRoute);
    await expect.poll(() => page.getByText("Ugo Sartori").first().isVisible()).toBe(true);
    // `source` is the text of the pattern. It equals "#patients" in the first round, which expects
    // the title of the patient pages; the other two rounds expect the title of the booking pages.
    await expect
      .poll(() => page.title())
      .toMatch(expectedRoute.source === "#patients" ? /^Patients/ : /^Book an appointment/);
  }
  // The fourth step back reaches the patient's page where the booking began. The list, empty at
  // the start, now holds the new appointment.
  await page.goBack();
  await getPatientBar(page).getByText("Ugo Sartori").waitFor();
  await expect.poll(() => getAppointmentRows(page).count()).toBe(1);
  // Kept for the comparison at the end: after the move there must still be one row, but with a
  // different text.
  const previousRowText = await getAppointmentRows(page).first().innerText();

  await getButton(page, /^Change date/).click();
  // Fits a group name such as "Thu 5 February, Dr. …, Tre Tigli". Within the matching groups the
  // buttons that begin with a digit are times, and `nth(1)` takes the second of them.
  const dayGroup = page.getByRole("group", { name: /^\w+ \d+ February, Dr\. .*, Tre Tigli/ });
  await dayGroup.getByRole("button", { name: /^\d/ }).nth(1).click();
  const dialog = page.getByRole("dialog");
  // The dialog has to describe whose appointment moves, and to which doctor and place, before
  // staff confirm it.
  expect(await getDescription(dialog)).toMatch(/Ugo Sartori.*Dr\. .*Tre Tigli/);
  await dialog.getByRole("button", { name: /^Move to/ }).click();
  await page.waitForURL(/print\/\d+/);
  // The message names the patient and does not say "your appointment".
  await page.getByText(/^Ugo Sartori.*: The appointment has been moved\./).waitFor();
  await page.getByText("Back to the patient").click();
  await expect.poll(() => getAppointmentRows(page).count()).toBe(1);
  expect(await getAppointmentRows(page).first().innerText()).not.toBe(previousRowText);
});

test.each(patientPages)("in the %s patient page a cancellation names the patient and the refund", async (_, query) => {
  const page = await openPatientSearch(query);
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  // A paid appointment more than three days ahead, so the refund is complete.
  const row = getAppointmentRows(page).filter({ hasText: "Cardiology visit" }).filter({ hasText: /Paid/ }).first();
  // The label of each button names its appointment, because the list has many such buttons.
  await row.getByRole("button", { name: /^Cancel appointment,? \w+ \d+ February/ }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Anna Rinaldi").waitFor();
  await dialog.getByText("born 12/04/1984").waitFor();
  await dialog.getByText(/gets €\s108 back \(100% of what was paid\)/).waitFor();
  await expectAccessibleWithoutOverflow(page);
  expect(await getDescription(dialog.getByRole("button", { name: "Cancel appointment" }))).toBe(
    "Choose a reason first.",
  );
  // `fetch` lets the platform carry out the cancellation, and `abort` then takes the answer away
  // from the page. The page sees a failed request although the appointment is cancelled, and must
  // still arrive at the right message. Other methods fall through untouched.
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (route.request().method() !== "DELETE") return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  // Measured while the dialog is open. The check for more than zero matters, because on an
  // unscrolled page the comparison at the end would hold without proving anything.
  const scrollPosition = await page.evaluate(() => window.scrollY);
  expect(scrollPosition).toBeGreaterThan(0);
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  const message = page.getByText(/^Anna Rinaldi \(12.04.1984\), Cardiology visit, .*: The appointment is cancelled\.$/);
  await message.waitFor();
  expect(await isVisibleOnScreen(getPatientBar(page))).toBe(true);
  await row.waitFor({ state: "detached" });
  expect(await page.evaluate(() => window.scrollY)).toBe(scrollPosition);

  // If the next patient's page is already open, the message is shown apart from the list, so that the rows do not move.
  const releaseCancellation = await cancelWithDelayedRequest(page, "Dermatology visit");
  // The next patient is opened while the request is still held, so the message arrives on a page
  // that is not the cancelled appointment's own.
  await findPatient(page, "Petra", /Petra Lenz/);
  await getPatientBar(page).getByText("Petra Lenz").waitFor();
  releaseCancellation();
  await getLateCancellationMessage(page, "Dermatology visit").waitFor();
});

/**
 * Cancels the patient's first appointment for this service. The request reaches the platform only when the returned
 * function is called.
 */
async function cancelWithDelayedRequest(page: Page, service: string): Promise<() => void> {
  // Does nothing until the DELETE request arrives, when the route below replaces it with the
  // function that lets the request go on.
  let releaseRequest = () => {};
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (route.request().method() !== "DELETE") return route.fallback();
    await new Promise<void>((resolve) => {
      releaseRequest = resolve;
    });
    // `continue` sends the request on without asking routes that were registered earlier, such as
    // the one in the test above that aborts DELETE requests. With `fallback` that route would
    // still get hold of it.
    await route.continue();
  });
  // Registered before the click, so that the request cannot slip past unnoticed.
  const sentRequest = page.waitForRequest((request) => request.method() === "DELETE");
  await getAppointmentRows(page)
    .filter({ hasText: service })
    .first()
    .getByRole("button", { name: /^Cancel appointment/ })
    .click();
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  // From here on the page has really sent the cancellation, so callers can move on to the next
  // patient while it is pending.
  await sentRequest;
  // The wrapper looks up `releaseRequest` when it is called, so it uses the function that the
  // route has stored by then and not the empty one from the start.
  return () => releaseRequest();
}

/**
 * The search is limited to the area for late messages, so the same text inside the appointment
 * list does not count. `\\.` in the template becomes `\.`, a literal full stop. The service goes
 * into the pattern as it is, so a name with special characters would have to be escaped.
 */
const getLateCancellationMessage = (page: Page, service: string) =>
  page.locator(".qv-late-alerts").getByText(new RegExp(`${service}.*: The appointment is cancelled\\.`));

test.each(viewports)(
  "on %s a message about the previous caller does not cover the next patient's name in the search",
  async (_, viewport) => {
    const page = await openPatientSearch("", "operator", viewport);
    await findPatient(page, "Anna Rin", /12\/04\/1984/);
    const releaseCancellation = await cancelWithDelayedRequest(page, "Dermatology visit");
    await findPatient(page, "Petra", /Petra Lenz/);
    await getPatientBar(page).getByText("Petra Lenz").waitFor();
    // Moves on to the booking search for Petra Lenz before the release, because this page has its
    // own layout in which the message could hide her name.
    await getButton(page, "New appointment").click();
    await getButton(page, /^Which service/).waitFor();
    releaseCancellation();
    await getLateCancellationMessage(page, "Dermatology visit").waitFor();
    expect(await isVisibleOnScreen(page.getByText("Petra Lenz"))).toBe(true);
  },
);

test.each(patientPages)(
  "in the %s patient page the list keeps its scroll position after a dialog, an appointment and a search for another slot",
  async (_, query) => {
    const page = await openPatientSearch(query);
    await findPatient(page, "Anna Rin", /12\/04\/1984/);
    // The ninth row lies far enough down that the page has to scroll. The check below fails if it
    // does not, since a position of zero would make the later comparisons worthless.
    const row = getAppointmentRows(page).nth(8);
    await row.scrollIntoViewIfNeeded();
    const previousScrollPosition = await page.evaluate(() => window.scrollY);
    expect(previousScrollPosition).toBeGreaterThan(0);
    const cancelButton = row.getByRole("button", { name: /^Cancel appointment/ });
    await cancelButton.click();
    await getButton(page, "Keep appointment").click();
    // After the dialog closes, the focus has to return to the button that opened it, or keyboard
    // users would lose their place in the list.
    await expect.poll(() => cancelButton.evaluate((element) => element === document.activeElement)).toBe(true);
    expect(await page.evaluate(() => window.scrollY)).toBe(previousScrollPosition);
    // With the buttons for changing and cancelling filtered out, the first one left in the row
    // opens the appointment itself.
    await row
      .getByRole("button")
      .filter({ hasNotText: /Change|Cancel/ })
      .first()
      .click();
    await page.getByText("Back to the patient").click();
    await getAppointmentRows(page).first().waitFor();
    // The rows are shown again first and the position may follow a moment later, so it is polled.
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(previousScrollPosition);

    // The last such button is the lowest on the page, which again forces a scroll position above
    // zero for the second half of the test.
    const rescheduleButton = getButton(page, /^Change date/).last();
    await rescheduleButton.scrollIntoViewIfNeeded();
    const scrollPosition = await page.evaluate(() => window.scrollY);
    expect(scrollPosition).toBeGreaterThan(0);
    await rescheduleButton.click();
    await getSlotButtons(page).first().waitFor();
    // The anchors keep longer labels such as "Back to the patient" from matching.
    await getButton(page, /^Back$/).click();
    await getAppointmentRows(page).first().waitFor();
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(scrollPosition);
  },
);

test.each(patientPages)(
  "in the %s patient page a late response is not shown for the next patient",
  async (_, query) => {
    const page = await openPatientSearch(query);
    let releaseResponse = () => {};
    // One promise serves all requests that match the route, so a single release lets every held
    // answer go. It is created before the route, which makes the release work whichever comes
    // first.
    const responseReleased = new Promise<void>((resolve) => {
      releaseResponse = resolve;
    });
    await page.route(/reservations\?.*userid=1001/, async (route) => {
      // The platform answers straight away, and only the delivery to the page waits. The late
      // answer thus holds the appointments of patient 1001, although another patient is open by
      // then.
      const response = await route.fetch();
      await responseReleased;
      await route.fulfill({ response });
    });
    await findPatient(page, "Anna Rin", /12\/04\/1984/);
    await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
    await findPatient(page, "Petra", /Petra Lenz/);
    await getPatientBar(page).getByText("Petra Lenz").waitFor();
    await getAppointmentRows(page).first().waitFor();
    // Taken once Petra Lenz's rows are there. If the late answer changed the list, the texts would
    // differ afterwards.
    const shownRowTexts = await getAppointmentRows(page).allInnerTexts();
    // Listening begins before the release, since the answer may arrive at once.
    const delayedResponse = page.waitForResponse(/reservations\?.*userid=1001/);
    releaseResponse();
    await delayedResponse;
    // Gives the page one animation frame after the answer. Compared any sooner, the old rows might
    // still be there simply because nothing had been drawn yet.
    await page.evaluate(() => new Promise(requestAnimationFrame));
    expect(await getAppointmentRows(page).allInnerTexts()).toEqual(shownRowTexts);
    expect(await getPatientBar(page).innerText()).toContain("Petra Lenz");
  },
);

test("the message that an appointment cannot be cancelled disappears when the next attempt succeeds", async () => {
  const page = await openPatientSearch();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  const row = getAppointmentRows(page).filter({ hasText: "Cardiology visit" }).filter({ hasText: /Paid/ }).first();
  const cancelButton = row.getByRole("button", { name: /^Cancel appointment/ });
  const refusalResponse = { result: "ERROR", msg: "Closed for a moment." };
  // A click on the button first asks the platform about this appointment by its `resid`, and that
  // request is refused here before any reason can be chosen. `times: 1` removes the route after
  // one use, so the second click reaches the platform.
  await page.route(/reservations\?.*resid=/, (route) => route.fulfill({ json: refusalResponse }), { times: 1 });
  await cancelButton.click();
  await page.getByText(refusalResponse.msg).waitFor();
  await cancelButton.click();
  await page.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  await row.waitFor({ state: "detached" });
  await page.getByText(refusalResponse.msg).waitFor({ state: "detached" });
});

test("the message about a payment disappears when the appointment is cancelled", async () => {
  const page = await openPatientSearch();
  // Encoding turns the query into `activityid%3D104%26userid%3D1010`, so that it forms a single
  // part of the route. As it names the patient, no search for one is needed before booking.
  const searchRoute = `#availabilities/query/${encodeURIComponent("activityid=104&userid=1010")}`;
  // The function runs in the browser and cannot see the variables of the test, so the route is
  // handed over as an argument.
  await page.evaluate((route) => window.location.assign(route), searchRoute);
  // Chooses a later day, because an appointment on the same day cannot be cancelled.
  await getSlotButtons(page).last().click();
  await getByTestId(page, "summary-book-btn").click();
  const paymentMessage = page.getByText(/^Hugo Bianchi.*has to pay for it online/);
  await paymentMessage.waitFor();
  await page.getByText("Back to the patient").click();
  const row = getAppointmentRows(page).filter({ hasText: "Video consultation" });
  await row.getByRole("button", { name: /^Cancel appointment/ }).click();
  // Opening the dialog must not remove the message yet, because the appointment still exists and
  // still has to be paid for until the cancellation succeeds.
  expect(await paymentMessage.count()).toBe(1);
  await page.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  await row.waitFor({ state: "detached" });
  await paymentMessage.waitFor({ state: "detached" });
});

test("before cancelling, an outdated list shows that an appointment was rescheduled or has already been cancelled", async () => {
  const page = await openPatientSearch();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  const row = getAppointmentRows(page).filter({ hasText: "Follow-up visit" }).first();
  // The row's `id` attribute is the key of the appointment in the platform's store. With the
  // stored object in hand, the test can change it while the page keeps showing the old state.
  const appointment = appointments(app.platform.clinic).get((await row.getAttribute("id")) ?? "");
  if (!appointment) throw new Error("The clinic does not know the appointment");
  // Times are counted in seconds: 2 * 3600 = 7200 moves the appointment by two hours, from 09:00
  // in the outdated list to the 11:00 that the dialog must show.
  appointment.start += 2 * 3600;
  const cancelButton = row.getByRole("button", { name: /^Cancel appointment/ });
  await cancelButton.click();
  await page.getByRole("dialog").getByText("Mon 9 February, 11:00").waitFor();
  await getButton(page, "Keep appointment").click();
  // Again the store changes and the page is not told. The next click has to discover the
  // cancellation and report it in place of the dialog.
  appointment.is_pending = appointmentStatus.cancelledByPatient;
  await cancelButton.click();
  await page
    .getByText(/^Anna Rinaldi .*, General medicine: Follow-up visit, .*: This appointment has already been cancelled/)
    .waitFor();
  // The row disappears as well, so staff cannot try to cancel the same appointment again.
  await row.filter({ hasText: "11:00" }).waitFor({ state: "detached" });
  expect(await page.getByRole("dialog").count()).toBe(0);
  // The message was for the previous caller and disappears when the next patient opens.
  const cancelledMessage = page.getByText("has already been cancelled");
  await cancelledMessage.waitFor();
  await findPatient(page, "Petra", /Petra Lenz/);
  await getPatientBar(page).getByText("Petra Lenz").waitFor();
  await cancelledMessage.waitFor({ state: "detached" });
});

test("the registration form is empty for the next caller, and an unfinished registration is offered", async () => {
  const page = await openPatientSearch();
  const firstNameField = page.getByLabel("First name");
  await getButton(page, "Register a new patient").click();
  // The form has the focus, so that staff can type at once.
  await expect.poll(() => firstNameField.evaluate((field) => field === document.activeElement)).toBe(true);
  // Types without clicking anything, so the text lands in the first name only if the field really
  // has the focus.
  await page.keyboard.type("Lucia");
  // The typed name has to survive a reload of the same form. Opening the form anew, as happens
  // further down, must start empty instead.
  await page.reload();
  await page.getByText("Not saved yet").waitFor();
  expect(await firstNameField.inputValue()).toBe("Lucia");
  await page.goBack();
  await getButton(page, "Register a new patient").click();
  await expect.poll(() => firstNameField.inputValue()).toBe("");
  // The form offers the unfinished registration but does not fill it in, because staff may only have checked whether
  // the clinic knows the patient.
  await page.getByText("Not saved yet: Lucia").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await getButton(page, "Continue").click();
  await expect.poll(() => firstNameField.inputValue()).toBe("Lucia");

  await page.goBack();
  // The last name comes first here and Enter is pressed without choosing a result, which has to
  // open the patient as well.
  await page.getByLabel("Find a patient").fill("Rinaldi Anna");
  await page.keyboard.press("Enter");
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
  // Clicking the field and typing replaces the previous name.
  await page.getByLabel("Find a patient").click();
  await page.keyboard.type("Petra");
  await page.locator(".ui-search__result").first().click();
  await getPatientBar(page).getByText("Petra Lenz").waitFor();
  // While the next patient loads, the buttons for the previous one are disabled.
  await page.getByLabel("Find a patient").fill("Karin Moser");
  // Set before Enter, to make the time in which the next patient loads long enough to look at the
  // buttons.
  app.platform.control({ delay: 1500 });
  await page.keyboard.press("Enter");
  // `and` asks for one element that is both this button and marked as disabled. A disabled element
  // elsewhere on the page does not satisfy it.
  await getButton(page, "New appointment").and(page.locator("[aria-disabled]")).waitFor();
  await getPatientBar(page).getByText("Karin Moser").waitFor();
  app.platform.control({ delay: 0 });
  await findPatient(page, "Petra", /Petra Lenz/);
  await getPatientBar(page).getByText("Petra Lenz").waitFor();
  await getButton(page, "Edit details").click();
  await page.getByLabel("Town").fill("Padova");
  // Makes the saving of Petra Lenz's data last longer than the change to the next patient's page.
  app.platform.control({ delay: 1500 });
  // Enter inside the field submits the form, and the route changes right after it, while the
  // request is on its way.
  await page.keyboard.press("Enter");
  await page.evaluate(() => window.location.assign("#patients/user/1001"));
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
  await page.getByText(/^Petra Lenz \(.*1.*\): The patient has been saved\.$/).waitFor();
  // Checked a second time, after the message: the late result of the save names Petra Lenz but
  // must not bring her page back.
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
});

test.each(patientPages)(
  "in the %s patient page the buttons for the previous caller are disabled during the search for the next one",
  async (_, query) => {
    const page = await openPatientSearch(query);
    const field = page.getByLabel("Find a patient");
    // Fills in the form without saving it. Going back afterwards therefore leaves an unfinished
    // registration behind, which the steps below rely on.
    const fillRegistration = async (fname: string, lname: string) => {
      await getButton(page, "Register a new patient").click();
      await page.getByLabel("First name").fill(fname);
      await page.getByLabel("Last name").fill(lname);
    };
    await fillRegistration("Karin", "Moser");
    await page.goBack();
    await field.fill("Karin Moser");
    await page.keyboard.press("Enter");
    await getPatientBar(page).getByText("Karin Moser").waitFor();
    await getAppointmentRows(page).first().waitFor();
    // The search has found this patient, so the unfinished registration is no longer offered.
    await fillRegistration("Marta", "Gallo");
    expect(await page.getByText("Not saved yet").count()).toBe(0);
    await page.goBack();
    await getPatientBar(page).getByText("Karin Moser").waitFor();

    // After choosing a patient by click, another click on the field selects its text for the next search.
    await field.click();
    // A click near the row's corner takes the focus out of the search field without hitting one of
    // the row's buttons.
    await getAppointmentRows(page)
      .first()
      .click({ position: { x: 5, y: 5 } });
    await field.click();
    // The typing has to replace the selected name. Had the click selected nothing, the field would
    // hold the old name together with "lenzz", and the next check would fail.
    await page.keyboard.type("lenzz");
    expect(await field.inputValue()).toBe("lenzz");
    await page.getByText(/^No patient /).waitFor();
    // Karin Moser's page is still on the screen while staff look for somebody else, so a click on
    // one of these buttons would act on the wrong patient. The second argument of `expect` names
    // the button in a failure.
    for (const name of [/^New appointment/, /^Edit details/, /^Cancel appointment/]) {
      const disabledButton = getButton(page, name).first();
      expect(await disabledButton.isDisabled(), String(name)).toBe(true);
    }
    // Emptying the field enables the buttons for the current patient again.
    await field.fill("");
    await expect.poll(() => getButton(page, /^New appointment/).isDisabled()).toBe(false);
    await page.getByRole("link", { name: "Patients", exact: true }).click();
    await getPatientBar(page).waitFor({ state: "detached" });
    await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);
    await page.keyboard.type("lenzz");
    await page.getByText(/^No patient /).waitFor();
    // The page is already open this time, yet the link has to act: it empties the field and puts
    // the focus back into it.
    await page.getByRole("link", { name: "Patients", exact: true }).click();
    await expect.poll(() => field.inputValue()).toBe("");
    await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);

    // The unfinished registration has another phone number than the patient who was found, so it is still offered.
    await fillRegistration("Karin", "Moser");
    // The number has to differ from the one stored for Karin Moser. With the name alone, as
    // earlier in this test, the registration would be dropped once she is found.
    await page.getByLabel("Mobile number").fill("333 111 2223");
    await page.goBack();
    await findPatient(page, "Karin", /Karin Moser/);
    await getPatientBar(page).getByText("Karin Moser").waitFor();
    await getButton(page, "Register a new patient").click();
    await page.getByText("Not saved yet: Karin Moser").waitFor();
  },
);

test("when staff replace the patient during a booking, the new patient stays selected after going back", async () => {
  // This setting affects only the newer search page. In the older one, staff must still be able to choose the patient
  // later.
  app.platform.control({ settings: { kivSelectPatientBeforeSearchCriteria: 1 } });
  const page = await openPatientSearch();
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await getSlotButtons(page).first().click();
  await page.getByLabel("Find a patient").waitFor();
  // The slot was chosen without a patient, so the summary contains the search field and the
  // patient is picked at this late step.
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  // The summary asks staff to check the payment, because the slot was chosen without an insurance.
  await page.getByText("Payment: “I pay myself”").waitFor();

  // This time the route holds both an insurance and a patient, so the summary starts with Anna
  // Rinaldi and the insurance 2.
  const searchRoute = `#availabilities/query/${encodeURIComponent("activityid=102&insuranceid=2&userid=1001")}`;
  await page.evaluate((route) => window.location.assign(route), searchRoute);
  await getSlotButtons(page).first().click();
  await getByTestId(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await getByTestId(page, "summary-change-user").click();
  // The patient field has the focus, so that the next name can be typed at once.
  await page.keyboard.type("Sartori");
  await page.locator(".ui-search__result").filter({ hasText: "14/02/1983" }).click();
  await getByTestId(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  // Replacing the patient keeps the insurance that the times were searched with.
  await page.getByText("Payment: “Salus Mutua”").waitFor();
  await page.goBack();
  // The route was opened with `userid=1001`, but the list must now name the patient chosen in the
  // summary. Otherwise the next slot would be booked for Anna Rinaldi again.
  await page.locator(".qv-staff-booked-for").getByText("born 14/02/1983").waitFor();
  // The 61st visible slot lies far down the list, which the check of the scroll position at the
  // end needs.
  await getSlotButtons(page).nth(60).click();
  await getByTestId(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  // A reload discards what the page holds in memory, so the replacement must have been kept
  // somewhere that outlasts it.
  await page.reload();
  await getByTestId(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await page.goBack();
  // The list keeps its scroll position although its code is loaded again after the reload.
  await expect.poll(() => isVisibleOnScreen(getSlotButtons(page).nth(60))).toBe(true);
});

test("when the session expires while saving, staff can save the changed patient data after the sign-in", async () => {
  const page = await openPatientSearch();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  await getButton(page, "Edit details").click();
  await page.getByLabel("Town").fill("Padova");
  // The answer that the page gets when its session is over. Sending it for chosen requests expires
  // the session at an exact step, without moving the clock.
  const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" };
  app.platform.control({ fail: [{ match: "PUT users", answer: expiredResponse }] });
  await getButton(page, "Save").click();
  await page.waitForURL(/#login/);
  // The session can expire again before the patient's data have loaded.
  app.platform.control({ fail: [{ match: "GET users/1001", answer: expiredResponse }] });
  // This sign-in leads back to the patient, whose data then meet the second expiry, and so the
  // sign-in page appears again. The sign-in after it gets through.
  await app.signIn(page, "operator");
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  // The town was typed before both interruptions and had not reached the platform, so it must come
  // from what the app has kept.
  await expect.poll(() => page.getByLabel("Town").inputValue()).toBe("Padova");
  await getButton(page, "Save").click();
  await page.getByText("The patient has been saved.").waitFor();
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
});

test("staff whose session has expired return to the free slots and the selected patient after the sign-in", async () => {
  // The session ends after 3000 seconds without activity. The 3600 seconds that pass below exceed
  // this, so the page has to change to the sign-in.
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await openPatientSearch();
  // `%26` is an encoded `&`: the route asks for `activityid=102&userid=1017`, and both parts must
  // still be in force after the sign-in.
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102%26userid%3D1017"));
  await getSlotButtons(page).first().waitFor();
  await app.advanceTime(3600);
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  await getSlotButtons(page).first().waitFor();
  await page.locator(".qv-staff-booked-for").getByText("Petra Lenz").waitFor();
});

test("an operator with few rights can view patients but not change them, and a patient cannot open the staff pages", async () => {
  // A patient's page that was opened without a session is shown after the sign-in.
  const page = await app.open("#patients/user/1001");
  await app.signIn(page, "trainee");
  await getPatientBar(page).getByText("Anna Rinaldi").waitFor();
  await getAppointmentRows(page).first().waitFor();
  // The rows have loaded by now, so a count of zero means that the buttons are left out and not
  // that they are still to come.
  for (const name of [/^Edit details/, /^Register/, /^Change date/, /^Cancel appointment/, /^Call now/]) {
    expect(await getButton(page, name).count(), String(name)).toBe(0);
  }
  expect(await page.getByText("Report of all appointments").count()).toBe(0);
  await page.getByLabel("Find a patient").fill("Nobody");
  await page.getByRole("status").getByText("A colleague at the front desk can register new patients.").waitFor();

  // The link opens a past appointment although the list shows only future ones.
  const allAppointments = [...appointments(app.platform.clinic).values()];
  // The status tells a past appointment of this patient from the upcoming ones. Its `resid` goes
  // into the route below.
  const pastAppointment = allAppointments.find(
    ({ userid, is_pending }) => userid === "1001" && is_pending === appointmentStatus.completed,
  );
  await page.evaluate(
    (targetRoute) => window.location.assign(`#${targetRoute}`),
    `patients/user/1001/print/${pastAppointment?.resid}`,
  );
  await getButton(page, "Print for the patient").waitFor();
  // The locator is evaluated at each use: it finds nothing on the completed appointment and then
  // the hint on appointment 7001.
  const colleagueHint = page.getByText("A colleague at the front desk can");
  expect(await colleagueHint.count()).toBe(0);
  await page.evaluate(() => window.location.assign("#patients/user/1001/print/7001"));
  await colleagueHint.waitFor();

  const patientPage = await app.open("#login", phone);
  await app.signIn(patientPage);
  for (const route of ["patients/user/1012", "agenda/query", "agenda/7001/summary"]) {
    await patientPage.evaluate((targetRoute) => window.location.assign(`#${targetRoute}`), route);
    // Each staff route has to send the patient elsewhere, so the wait ends when the hash names
    // neither section.
    await patientPage.waitForURL((url) => !/#(patients|agenda)/.test(url.hash));
  }
  // Leaving the page is not enough. The log proves that the other patient's data were not even
  // requested.
  const otherPatientRequests = app.platform.log().filter(({ call }) => call === "GET users/1012");
  expect(otherPatientRequests).toEqual([]);
});

test.each([
  ["a phone", phone],
  ["a desktop", desktop],
])("on %s a doctor sees the next patient, opens another day and finds a patient", async (_, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page, "doctor");
  const appointmentRows = getByTestId(page, "agenda-appointment");
  const nextPatient = appointmentRows.filter({ hasText: "Next" }).getByText("Ines Costa");
  await nextPatient.waitFor();
  // The next patient has to begin within the upper 80 percent of the screen. On a screen 800
  // pixels high, this means above 640.
  expect((await nextPatient.boundingBox())?.y).toBeLessThan(0.8 * viewport.height);
  await expectAccessibleWithoutOverflow(page);
  await getButton(page, /Choose another day/).click();
  // `\b` ends the number after the 6, and `^` keeps 16 and 26 from matching.
  await page.getByRole("button", { name: /^6\b/ }).click();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  // The search says that doctors find only patients with a future appointment.
  await page.getByLabel("Find a patient").fill("Sartori");
  await page.getByText("finds only patients with an upcoming appointment").waitFor();
  const allAppointments = appointments(app.platform.clinic);
  const patientAppointment = [...allAppointments.values()].find(({ userid }) => userid === "1013");
  // Adds copies of one appointment, 2 to 19 weeks earlier, which makes 18 past ones. If the
  // patient had no appointment, the loop would end at once and the count below would fail. More
  // than 18 rows therefore means that an original is listed too.
  for (let weeks = 2; patientAppointment && weeks < 20; weeks++) {
    allAppointments.set(`old-${weeks}`, {
      ...patientAppointment,
      resid: `old-${weeks}`,
      start: patientAppointment.start - weeks * 7 * 86_400,
    });
  }
  await findPatient(page, "Karin", /Karin Moser/);
  await expect.poll(() => appointmentRows.count()).toBeGreaterThan(18);
  // The first future appointment is visible, below the patient's past ones.
  const firstHeading = page.getByRole("heading", { level: 2 }).filter({ hasNotText: "Past" }).first();
  await expect.poll(() => isVisibleOnScreen(firstHeading)).toBe(true);
  for (const text of await appointmentRows.allInnerTexts()) expect(text).toContain("Karin Moser");
  await expectAccessibleWithoutOverflow(page);
  // The list of one patient remembers the day from which the search began, and this button leads
  // back to it.
  await getButton(page, "Back to Fri 6 February").click();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  await findPatient(page, "Karin", /Karin Moser/);
  await appointmentRows.filter({ hasText: "Karin Moser" }).first().click();
  await page.getByRole("heading", { name: "Karin Moser" }).waitFor();
  // The comparison is by identity, which works because the table passes the very object `phone`.
  // The steps below run on the desktop only.
  if (viewport === phone) return;
  await getButton(page, "Back to appointments").click();
  await appointmentRows.first().waitFor();
  for (const text of await appointmentRows.allInnerTexts()) expect(text).toContain("Karin Moser");
  await getButton(page, "Back to Fri 6 February").waitFor();

  // Read before the appointment is opened, to recognise the same place in the list after the
  // reload and the way back.
  const lastDayText = await page.getByRole("heading", { level: 2 }).last().innerText();
  await appointmentRows.last().click();
  await page.getByRole("heading", { name: "Karin Moser" }).waitFor();
  await page.reload();
  await getButton(page, "Back to appointments").click();
  // A heading's text may run over several lines, and the first of them is enough to find it again.
  await page.getByRole("heading", { name: lastDayText.split("\n")[0] }).waitFor();
});

test("after a booking from an appointment's page, the front desk gets no link back to this patient, because the next caller may already be on the phone", async () => {
  const page = await app.open("#agenda/7001/summary");
  await app.signIn(page, "operator");
  await getButton(page, "New appointment").click();
  await page.waitForURL(/#search/);
  await page.evaluate(() => {
    const query = "activityid=102&resourceid=301&userid=1012&start_date=02/03/2026";
    window.location.assign(`#availabilities/query/${encodeURIComponent(query)}`);
  });
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  // This button shows that the booking is done. Counted earlier, a missing link would prove
  // nothing.
  await getButton(page, "Print for the patient").waitFor();
  expect(await page.getByText("Back to the appointment of").count()).toBe(0);
});

test("an open agenda refreshes, so that a cancelled appointment is no longer marked as the next one", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "doctor");
  const appointmentRows = getByTestId(page, "agenda-appointment");
  const nextRow = appointmentRows.filter({ hasText: "Next" });
  await nextRow.getByText("Ines Costa").waitFor();
  // Writes to the store without telling the page, as if the patient had cancelled elsewhere. The
  // agenda can learn of it only by asking again.
  const cancelAppointments = (lname: string) => {
    const patient = [...people(app.platform.clinic).values()].find((person) => person.lname === lname);
    for (const appointment of appointments(app.platform.clinic).values()) {
      if (appointment.userid === patient?.id) appointment.is_pending = appointmentStatus.cancelledByPatient;
    }
  };
  cancelAppointments("Costa");
  // Stands for staff returning to the window, which has to make the agenda refresh.
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await nextRow.getByText("Jacopo Villa").waitFor();
  cancelAppointments("Villa");
  // The second refresh fails. The agenda must go on showing the last state it knows, even though
  // Jacopo Villa's appointment is cancelled by now.
  app.platform.control({ fail: [{ match: "GET reservations" }] });
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  // Waits until the failed request is the last one in the log, so that the row is read after the
  // refresh was tried.
  await expect.poll(() => app.platform.log().at(-1)?.status).toBe(500);
  expect(await nextRow.innerText()).toContain("Jacopo Villa");
  // No focus event is sent this time: 45 * 60 = 2700 seconds alone have to bring the refresh that
  // the failure prevented.
  await app.advanceTime(45 * 60);
  await nextRow.getByText("Karin Moser").waitFor();
});

test.each([
  ["a doctor", "doctor"],
  ["an operator", "operator"],
])(
  "%s who leaves today's or tomorrow's list open in the evening finds the new day's list in the morning",
  async (_, userName) => {
    const page = await app.open("#agenda");
    await app.signIn(page, userName);
    // The button's name joins the day to its purpose, as in "Wed 4 February. Choose another day",
    // so it tells which list is open.
    const waitForDay = (day: string) => getButton(page, new RegExp(`^${day}. Choose another day`)).waitFor();
    await waitForDay("Wed 4 February");
    await app.advanceTime(10 * 3600);
    await page.waitForURL(/#login/);
    // Removes both session limits. From here on whole nights pass, and apart from the sign-in
    // below the user must stay signed in.
    app.platform.control({ sessionLimits: { idle: 0, absolute: 0 } });
    // Together with the ten hours before, 23 hours have passed, so the new sign-in falls on
    // Thursday.
    await app.advanceTime(13 * 3600);
    await app.signIn(page, userName);
    await waitForDay("Thu 5 February");

    // On Thursday this opens Friday's list. One day later Friday is today and the list stays;
    // another day later it has to follow to Saturday.
    await getButton(page, "The day after").click();
    for (const day of ["Fri 6 February", "Sat 7 February"]) {
      await app.hideAndReturn(page, 24 * 3600);
      await waitForDay(day);
    }
    await page.reload();
    await waitForDay("Sat 7 February");
    // The list of a patient leads back to the new day, too.
    await findPatient(page, "Karin", /Karin Moser/);
    await getButton(page, "Back to Sat 7 February").waitFor();
    await app.hideAndReturn(page, 24 * 3600);
    // The label has moved on by a day while the patient's list stayed open, and the button must
    // lead to the day that it names.
    await getButton(page, "Back to Sun 8 February").click();
    await waitForDay("Sun 8 February");
    // A selected day stays the same.
    await getButton(page, "The day before").click();
    // Saturday was chosen on Sunday and so was neither today nor tomorrow. Another 24 hours and a
    // reload must leave it in place.
    await app.hideAndReturn(page, 24 * 3600);
    await page.reload();
    await waitForDay("Sat 7 February");
  },
);

test("a phone call can be repeated when the line is busy, continues on other pages, and ends before the next one", async () => {
  const page = await openPatientSearch(NEWER_PAGE_QUERY);
  await findPatient(page, "Jacopo", /Jacopo Villa/);
  await getButton(page, "Call now").click();
  await page.getByText("The line is busy").waitFor();
  await expectAccessibleWithoutOverflow(page);
  const callWidget = page.locator("#qv-voip-widget-region");
  // The first call ends with a busy line, and the repeated one goes through in the same widget.
  await callWidget.getByRole("button", { name: "Call again" }).click();
  await callWidget.getByText("On the phone with Jacopo Villa").waitFor();
  await callWidget.getByRole("button", { name: "Mute" }).click();
  await getButton(page, "New appointment").click();
  await page.waitForURL(/search/);
  // The widget has to outlive the change of page with its state, so the microphone that was muted
  // before is still muted.
  await expect.poll(() => callWidget.getByRole("button", { name: "Mute" }).getAttribute("aria-pressed")).toBe("true");
  await page.goBack();
  await getPatientBar(page).waitFor();
  // While the call goes on, the patient's page must not offer to start a second one.
  expect(await getByTestId(page, "call-patient").getAttribute("aria-disabled")).toBe("true");
  await callWidget.getByRole("button", { name: "Hang up" }).click();
  await callWidget.getByText("The call has ended").waitFor();
  await findPatient(page, "Petra", /Petra Lenz/);
  await getPatientBar(page).getByText("Petra Lenz").waitFor();
  await getButton(page, "Call now").click();
  await callWidget.getByText("Calling Petra Lenz").waitFor();
  // Hanging up before anybody has answered is reported differently from the end of a conversation.
  await callWidget.getByRole("button", { name: "Hang up" }).click();
  await callWidget.getByText("Petra Lenz: Nobody answered").waitFor();
  await callWidget.getByRole("button", { name: "Close" }).click();
  // `null` means that the attribute is gone, so the next call can be started once the widget is
  // closed.
  await expect.poll(() => getByTestId(page, "call-patient").getAttribute("aria-disabled")).toBe(null);

  // Blocks the script for calls. The reload is needed because the open page has loaded the script
  // already, and a new page has to fetch it again.
  await page.route(/voice-call\.js/, (route) => route.abort());
  await page.reload();
  await getButton(page, "Call now").click();
  await callWidget.getByText("The call has failed").waitFor();
  await callWidget.getByRole("button", { name: "Close" }).click();
  // A call that failed has to free the button just as one that ended normally.
  await expect.poll(() => getByTestId(page, "call-patient").getAttribute("aria-disabled")).toBe(null);
});

test("before a sign-out, the app warns of an unsaved registration and an unfinished booking, and can return to both", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  const openPatients = () => page.getByRole("link", { name: "Patients", exact: true }).click();
  const dialog = page.getByRole("dialog");
  const signOut = async () => {
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
  };
  await page.getByRole("button", { name: "Register a new patient" }).click();
  await page.getByLabel(/^First name/).fill("Zeno");
  // Leaves the form without saving or discarding. The warning must still know about it on another
  // page.
  await openPatients();
  await signOut();
  await dialog.getByText("What you typed in a form has not been saved yet").waitFor();
  await dialog.getByRole("button", { name: "Back to the form" }).click();
  const firstNameField = page.getByLabel(/^First name/);
  await expect.poll(() => firstNameField.inputValue()).toBe("Zeno");
  // Discarding ends the first matter, so the following warnings can concern the booking alone.
  await page.getByRole("button", { name: "Discard" }).click();

  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102%26userid%3D1017"));
  await getByTestId(page, "availabilities-slot-btn").filter({ visible: true }).first().click();
  await getByTestId(page, "summary-book-btn").waitFor();
  await signOut();
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  await dialog.getByRole("textbox").fill("Comes with her son");
  await dialog.getByRole("button", { name: "Save" }).click();
  // Leaves the summary as well, so that the way back has to restore the chosen time together with
  // its note.
  await openPatients();
  await signOut();
  await dialog.getByText("The time that you chose has not been booked yet").waitFor();
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  await getButton(page, /Comes with her son/).waitFor();
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);

  // Everything is saved now, so the app signs out without a question.
  await signOut();
  await page.waitForURL(/#login/);
});

test("the warning before a sign-out leads back to an earlier caller's unfinished booking, and closes when the session expires", async () => {
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  // The route names no patient, so the booking that stays unfinished consists of a time and a
  // note.
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await getByTestId(page, "availabilities-slot-btn").filter({ visible: true }).first().click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("textbox").fill("Comes with her son");
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });
  // Begins a new booking, as for the next caller. The earlier one, now off the screen, has to be
  // what the warning is about.
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await page.getByText("Which service?").waitFor();

  // Hides the function `signOut` of this module inside the test and adds the wait for the warning,
  // which has to appear each time here.
  const signOut = async () => {
    await getByTestId(page, "logged-user-menu").click();
    await getByTestId(page, "logout-button").click();
    await dialog.getByText("The time that you chose has not been booked yet").waitFor();
  };
  await signOut();
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  await page.getByRole("button", { name: /Comes with her son/ }).waitFor();

  await signOut();
  // 3200 seconds exceed the idle limit of 3000, so the session expires while the question is still
  // open. The dialog must not stay in front of the sign-in page.
  await app.advanceTime(3200);
  await page.waitForURL(/#login/);
  await dialog.waitFor({ state: "detached" });
  await app.signIn(page, "operator");
  // An expired session does not count as an answer to the question, so the same operator gets the
  // unfinished booking back.
  await page.getByRole("button", { name: /Comes with her son/ }).waitFor();
});

/**
 * Returns right after the click and does not wait for the sign-in page, because a question may
 * come first. What should follow is up to the caller.
 */
async function signOut(page: Page): Promise<void> {
  await getByTestId(page, "logged-user-menu").click();
  await getByTestId(page, "logout-button").click();
}

/**
 * Needs an open summary without a note, since the button is found by its invitation to write one.
 * The wait at the end keeps the closing dialog from getting in the way of the caller's next click.
 */
async function typeNote(page: Page, note: string): Promise<void> {
  await getButton(page, /Write a note/).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("textbox").fill(note);
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });
}

/** Starts a phone call on the patient's page, and types a note for the patient's appointment. */
async function startPhoneCallWithNote(page: Page, name: string, note: string, slotNumber = 0): Promise<void> {
  // Starts from the menu, so the function also works when another caller's booking is on the
  // screen.
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await findPatient(page, name, new RegExp(name));
  await getPatientBar(page).getByText(name).waitFor();
  await getButton(page, "New appointment").click();
  await getButton(page, /^Which service/).click();
  await page.getByRole("option", { name: "General medicine" }).click();
  await page.getByRole("option", { name: /Follow-up visit$/ }).click();
  await getButton(page, "See available times").click();
  // The count starts at 0. A second caller needs another number, such as 3 for the fourth slot, to
  // get a time that differs from the first caller's.
  await getSlotButtons(page).nth(slotNumber).click();
  await getByTestId(page, "summary-patient").getByText(name).waitFor();
  // Ends before booking, so the chosen time and the note are left as unfinished work.
  await typeNote(page, note);
}

test("a sign-out does not ask about earlier choices of the caller, or about a booking with an unknown result", async () => {
  const page = await openPatientSearch();
  await startPhoneCallWithNote(page, "Petra Lenz", "Comes with her son");
  // The caller is another patient, who does not get the note.
  await getByTestId(page, "summary-change-user").click();
  await page.keyboard.type("Hugo");
  await page.locator(".ui-search__result").filter({ hasText: "Hugo Bianchi" }).click();
  await getByTestId(page, "summary-patient").getByText("Hugo Bianchi").waitFor();
  // The note was written for Petra Lenz and must not reach the new patient, for whom another one
  // is typed next.
  expect(await page.getByText("Comes with her son").count()).toBe(0);
  await typeNote(page, "Needs a wheelchair");
  // The caller takes another service, which keeps the note. The note is shown above the button that books.
  const otherServiceRoute = `#availabilities/query/${encodeURIComponent("activityid=101&userid=1010")}`;
  await page.evaluate((route) => window.location.assign(route), otherServiceRoute);
  // Waits until the old summary has gone, so that the slot clicked next belongs to the new
  // service.
  await getByTestId(page, "summary-patient").waitFor({ state: "detached" });
  await getSlotButtons(page).first().click();
  await page.getByText("Note (the patient can read it): Needs a wheelchair").waitFor();
  // Makes two rules, one for the booking and one for the list of appointments. With both dropped,
  // the page cannot find out whether the booking was made and has to say so.
  app.platform.control({ fail: ["POST reserv", "GET reservations"].map((match) => ({ match, drop: true, times: 0 })) });
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("We do not know yet").first().waitFor();
  await signOut(page);
  // Reaching the sign-in page without touching a dialog shows that no question was asked.
  await page.waitForURL(/#login/);
});

test("the question before a sign-out names each caller, and leads back to a booking that was refused late", async () => {
  const page = await openPatientSearch();
  await startPhoneCallWithNote(page, "Petra Lenz", "Comes with her son");
  let refuseBooking = () => {};
  // The end of the pattern admits the plain address with or without a query, but not
  // `reservations/7001`. The booking is held until the test calls `refuseBooking`, and is then
  // refused without having reached the platform.
  await page.route(/reservations(\?|$)/, async (route) => {
    if (route.request().method() !== "POST") return route.fallback();
    await new Promise<void>((resolve) => {
      refuseBooking = resolve;
    });
    await route.fulfill({ json: { result: "ERROR", msg: "Closed for a moment." } });
  });
  const sentRequest = page.waitForRequest(
    (request) => request.method() === "POST" && /reservations/.test(request.url()),
  );
  await getByTestId(page, "summary-book-btn").click();
  await sentRequest;
  // The second caller's booking begins while the first one is still waiting for its answer.
  await startPhoneCallWithNote(page, "Hugo Bianchi", "Needs a wheelchair", 3);
  await signOut(page);
  const dialog = page.getByRole("dialog");
  await dialog.getByText(/Hugo Bianchi .*, General medicine: Follow-up visit, Wed 4 February/).waitFor();
  // Petra Lenz's booking is on its way and may yet succeed, so it does not count as unfinished at
  // this point.
  expect(await dialog.getByText("Petra Lenz").count()).toBe(0);
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  // The refusal arrives late, while Hugo Bianchi's booking is open. It turns Petra Lenz's booking
  // back into unfinished work, so the next question names both callers.
  refuseBooking();
  await page.getByText("Closed for a moment.").waitFor();
  await signOut(page);
  await dialog.getByText("Hugo Bianchi").waitFor();
  await dialog.getByText("Petra Lenz").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  // The note identifies the booking: the button leads to Petra Lenz, whose booking was refused,
  // not to the one that was just on the screen.
  await getButton(page, /Comes with her son/).waitFor();
});

test("after a sign-out in another window, staff find their note again, and the next user does not", async () => {
  const page = await openPatientSearch();
  const otherWindow = await app.openAnotherWindow(page, "#patients");
  await startPhoneCallWithNote(otherWindow, "Petra Lenz", "Comes with her son");
  await signOut(page);
  // Nothing is clicked in this window. It has to notice the sign-out in the other one by itself.
  await otherWindow.waitForURL(/#login/);
  await app.signIn(page, "operator");
  // The same operator signed in again, so this window returns to the booking and its note.
  await getButton(otherWindow, /Comes with her son/).waitFor();
  await signOut(page);
  await otherWindow.waitForURL(/#login/);
  await app.signIn(page, "head-doctor");
  // Waits until this window has taken over the new user's session, since its storage may still be
  // in use for the previous user before that.
  await getByTestId(otherWindow, "logged-user-menu").waitFor();
  // A window has its own `sessionStorage`, so it is read in the window where the note was typed.
  // Spreading copies the entries into a plain object, whose JSON holds all keys and values to
  // search.
  expect(await otherWindow.evaluate(() => JSON.stringify({ ...sessionStorage }))).not.toContain("Comes with her son");
});
