/*
 * Checks in a browser what the app shows when the result of a change is lost, late or a refusal.
 * The usual path is to prepare the change, arm disconnectAfter, click, wait for the notice that
 * the result is unknown, end the block, and wait for the app to report the result by itself. The
 * block must be armed before the click, because it acts on the next matching request. Several
 * tests then count requests in the platform's log, or records in its data, to prove that a change
 * was not made twice. The tests share one app object, which opens pages and controls the platform.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { delayRequests, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/**
 * Requests to addresses without one of these parts are not intercepted, so they still work during
 * a block.
 */
const PLATFORM_URL_PATTERN = /\/(json\.php|api\/v3\/|token\.php)/;
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });

/**
 * Lets the platform process the next matching request, and then blocks all requests. Returns a function that ends the
 * block.
 */
async function disconnectAfter(page: Page, method: string, path: RegExp): Promise<() => Promise<void>> {
  // Belongs to one call, so each block begins with its own first matching request.
  let isDisconnected = false;
  // The route applies to this page alone. Another window of the same browser can still reach the
  // platform during the block, which the test with two windows needs.
  await page.route(PLATFORM_URL_PATTERN, async (route) => {
    const request = route.request();
    // Comes before the check of the method, because after the change even reading requests must
    // fail. Otherwise the app could look up the result at once.
    if (isDisconnected) return route.abort("connectionreset");
    if (request.method() !== method || !path.test(request.url())) return route.fallback();
    // Set before the platform is asked, so that requests which start while it is still working are
    // blocked too. If this came after the fetch, a quick second attempt could also reach the
    // platform.
    isDisconnected = true;
    // Performs the request without giving the response to the page. Together with the abort below,
    // the platform has made the change while the page sees a broken connection.
    await route.fetch();
    await route.abort("connectionreset");
  });
  // Removes the page's routes for this pattern. Routes with other patterns stay, for example the
  // one for users/1001 in the address test.
  return () => page.unroute(PLATFORM_URL_PATTERN);
}

/**
 * Needs a page that shows one appointment. It takes the first reason offered, and returns after
 * the last click without waiting for a result, so callers can check a lost, refused or delayed
 * answer themselves.
 */
async function cancelShownAppointment(page: Page): Promise<void> {
  await button(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  await page.getByRole("option").first().click();
  // Searched within the dialog, because the button that opened it has the same name.
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
}

// Each row has the end of the test name, the query of the start page, and a step that returns the
// page on which the result must appear. That can be a different page from the one that sent the
// cancellation.
test.each<[string, string, (page: Page) => Page | Promise<Page>]>([
  ["the patient stays on the page", "", (page) => page],
  ["the patient reloads the page", "", (page) => page.reload().then(() => page)],
  [
    "the phone closes the app",
    "?forceMobileApp=1&dbName=demo",
    async (page) => {
      // Ends the app first, because otherwise the old page might get the result and show it.
      await page.close();
      return app.openAnotherWindow(page, "?forceMobileApp=1&dbName=demo#reservations");
    },
  ],
])(
  "if %s, a cancellation without a response is shown as unconfirmed, and reported when the platform is available again",
  async (_, url, continueTest) => {
    const page = await app.open(`${url}#reservations`, phone);
    await app.signIn(page);
    const card = page.getByRole("article").filter({ hasText: "Paid" }).filter({ hasText: "Cardiology visit" }).first();
    // Read before the card is opened, so that the same appointment can be found again in the list,
    // first as unconfirmed and later as gone.
    const id = await card.getAttribute("data-e2eid");
    await card.click();
    // Armed after the appointment was opened, so that loading it is not affected. The first DELETE
    // starts the block.
    const reconnect = await disconnectAfter(page, "DELETE", /reservations/);
    await cancelShownAppointment(page);
    await page.getByText("If we find out, we will tell you here").waitFor();
    await page.getByText("Cancellation not confirmed yet").waitFor();
    // While the result is unknown, the patient can neither cancel again nor change the date. The
    // count is read at once without waiting, so it has to follow the waits above.
    expect(await button(page, /^(Cancel appointment|Change date)$/).count()).toBe(0);
    await button(page, /^Back to (my )?appointments$/).click();
    await getByTestId(page, id ?? "")
      .getByText("Cancellation not confirmed yet")
      .waitFor();
    // Works on the old page, so it must run before the next step, which may close that page.
    await reconnect();
    // The app checks the change again although the browser was online all the time.
    const currentPage = await continueTest(page);
    await currentPage.getByText(/^Cardiology visit, .*: Your appointment is cancelled\.$/).waitFor();
    // The appointment is now in the list of cancelled ones.
    await getByTestId(currentPage, id ?? "").waitFor({ state: "detached" });
  },
);

// These texts are also compared in the test to choose the case. If the first one changes here but
// not there, both rows run the branch for the ended session.
test.each(["the device was offline", "the clinic had ended the session"])(
  "the message that a cancellation failed because %s is still shown after a minute",
  async (reason) => {
    const page = await app.open("#reservations/print/7003", phone);
    await app.signIn(page);
    await button(page, "Cancel appointment").waitFor();
    // A locator searches anew at each use, so it can be created before the message exists.
    const failureMessage = page.getByText("Your change was not made");
    if (reason === "the device was offline") {
      // Being offline is noticed at the first click, so this case does not go through the dialog
      // with the reasons.
      await page.context().setOffline(true);
      await button(page, "Cancel appointment").click();
      await page.getByText("You are offline").waitFor();
      await page.context().setOffline(false);
    } else {
      const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Over" };
      // Must be set before the cancellation, whose DELETE request gets this answer.
      app.platform.control({ fail: [{ match: "DELETE reservations", answer: response }] });
      await cancelShownAppointment(page);
      await failureMessage.waitFor();
      // The message has been seen once by now. Signing in again must not remove it, which the wait
      // after the branches checks.
      await page.context().clearCookies();
      await app.signIn(page);
      await button(page, "Cancel appointment").waitFor();
    }
    await failureMessage.waitFor();
    await app.advanceTime(60);
    // Read at once after the minute has passed. A count of 0 would mean that the message had timed
    // out, and 2 that it was shown twice.
    expect(await failureMessage.count()).toBe(1);
  },
);

test("the upload dialog closes when the document has arrived although its response was lost", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  const file = { name: "letter.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
  await page.locator("input[type=file]").setInputFiles(file);
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("checkbox").click();
  // Armed when the file is already chosen, so that the first POST for downloads is the one from
  // the Save button.
  const reconnect = await disconnectAfter(page, "POST", /downloads/);
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.getByText("If we find out, we will tell you here").waitFor();
  await reconnect();
  // Nothing is clicked after the connection returns, so the dialog can close only if the app finds
  // out by itself that the document has arrived.
  await dialog.waitFor({ state: "detached" });
  await page.getByText("letter.pdf").first().waitFor();
});

test("a message to a doctor is sent only once, and reported as sent when the platform is available again", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  // Changes only the part after the #, so the page is not loaded again.
  await page.evaluate(() => window.location.assign("#talk_doctor"));
  await button(page, /Dr. Elena Marchetti/).click();
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before dinner?");
  const reconnect = await disconnectAfter(page, "POST", /talkToDoctor/);
  // Without the exact option, the name would also match longer button names that contain "send".
  const sendButton = page.getByRole("button", { name: "Send", exact: true });
  const unknownResultMessage = page.getByText("If we find out, we will tell you here");
  await sendButton.click();
  await unknownResultMessage.waitFor();
  // The text of the message must not be left in the browser's storage while its result is unknown.
  // Spreading copies the stored entries into plain objects, which can be searched as one string.
  expect(await page.evaluate(() => JSON.stringify([{ ...sessionStorage }, { ...localStorage }]))).not.toMatch(/dinner/);
  await sendButton.click();
  // Waits until the first notice has gone. Otherwise the next wait could be satisfied by the old
  // notice, and would not prove that the second click led to a new attempt.
  await unknownResultMessage.waitFor({ state: "detached" });
  await unknownResultMessage.waitFor();
  await reconnect();
  await page.getByText("Dr. Elena Marchetti: Sent").waitFor();
  await page.getByText("The connection was lost").waitFor({ state: "detached" });
  await button(page, "Back to conversations").click();
  await page.getByText("Conversation open").waitFor();
  // The second click happened during the block, so its request could not reach the platform. A
  // second entry would mean that the app sent the message again after the connection returned.
  expect(app.platform.log().filter(({ call }) => call.startsWith("POST talkToDoctor"))).toHaveLength(1);
});

test("a question that has arrived is not offered again if a phone has closed the page before the response", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => window.location.assign("#talk_doctor"));
  await button(page, /Dr. Elena Marchetti/).click();
  const fields = [page.getByLabel("What is it about?"), page.getByLabel("Your message")];
  for (const field of fields) await field.fill("Before dinner?");
  // Resolves when the platform has answered. The route neither passes the answer on nor aborts, so
  // the page's request stays open until the page is closed.
  const isReceived = new Promise<void>((resolve) => {
    void page.route(/talkToDoctor/, (route) => route.fetch().then(() => resolve()), { times: 1 });
  });
  await page.getByRole("button", { name: "Send", exact: true }).click();
  // Without this wait, the page might be closed before the message has reached the platform.
  await isReceived;
  await app.closeHiddenPageAndReturn(page);
  await page.getByText("Dr. Elena Marchetti: Sent").waitFor();
  // Polls, because an input's value is read once without waiting, and the fields may be emptied
  // later than the report appears.
  for (const field of fields) await expect.poll(() => field.inputValue()).toBe("");
});

test.each([
  ["", false],
  [" and the page was reloaded", true],
])(
  "the result of a changed address is reported after the next sign-in if the session had expired before%s",
  async (_, reloadsPage) => {
    const page = await app.open("#profile/details", phone);
    await app.signIn(page);
    await page.getByLabel("Street").fill("Via Cappello");
    const reconnect = await disconnectAfter(page, "PUT", /users/);
    await page.getByRole("button", { name: "Save", exact: true }).click();
    await page.getByText("If we find out, we will tell you here").waitFor();
    const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Over" };
    // Lets the session seem expired at the next request for the appointments, which the change to
    // that page below causes.
    app.platform.control({ fail: [{ match: "GET reservations", answer: expiredResponse }] });
    // The app cannot check the new address while the user's record is unavailable.
    await page.route(/users\/1001/, (route) => route.abort());
    // Has to follow the route for the user's record. In the other order, the app could confirm the
    // address before the session ends, and nothing would be left to report after the sign-in.
    await reconnect();
    await page.evaluate(() => window.location.assign("#reservations"));
    await page.locator("#inputUserPassword").waitFor();
    // Deletes the session cookie, so that the platform does not recognise the user any more.
    await page.context().clearCookies();
    if (reloadsPage) await page.reload();
    // Makes the record available before the sign-in, so that the app can then compare the address.
    await page.unroute(/users\/1001/);
    await app.signIn(page);
    await page.getByText(/: The changes have been saved\.$/).waitFor();
    expect(app.platform.log().filter(({ call }) => call === "PUT users/1001")).toHaveLength(1);
  },
);

test("the front desk registers a patient only once although the platform was unavailable while saving", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await button(page, "Register a new patient").click();
  await page.getByLabel(/^First name/).fill("Lucia");
  await page.getByLabel(/^Last name/).fill("Zorzi");
  await page.getByLabel("Mobile number").fill("+39 320 5559911");
  const saveButton = page.getByRole("button", { name: "Save", exact: true });
  const reconnect = await disconnectAfter(page, "POST", /register_user/);
  await saveButton.click();
  await page.getByText("If we find out, we will tell you here").waitFor();
  // Saving again must not report the new patient as a duplicate of herself.
  await saveButton.click();
  await page.getByText("If we find out, we will tell you here").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
  await reconnect();
  await page.getByText("Lucia Zorzi: The patient has been saved").waitFor();
  await saveButton.click();
  await page.getByRole("main").getByText("Lucia Zorzi").first().waitFor();
  // Counts the records in the clinic's data instead of the requests, so a duplicate is found
  // whichever request created it.
  const registeredPeople = [...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Zorzi");
  expect(registeredPeople).toHaveLength(1);
});

test("a booking whose response was lost is reported after a reload, and another window opens it instead of booking again", async () => {
  const page = await app.open("#availabilities/query/activityid%3D102", phone);
  const chooseSlot = (targetPage: Page) => getByTestId(targetPage, "availabilities-slot-btn").first().click();
  await chooseSlot(page);
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  // The pattern includes the question mark, so it matches the address of the list of reservations
  // but not that of a single one, such as reservations/7003?.
  const reconnect = await disconnectAfter(page, "POST", /\/reservations\?/);
  await getByTestId(page, "summary-book-btn").click();
  await getByTestId(page, "summary-look-again").waitFor();
  await page.evaluate(() => window.location.assign("#profile/details"));
  const otherWindow = await app.openAnotherWindow(page, "#availabilities/query/activityid%3D102");
  await chooseSlot(otherWindow);
  // The address of an existing appointment shows that the second window did not stop at the
  // summary to book again.
  await otherWindow.waitForURL(/reservations\/userid\/1001\/print/);
  await reconnect();
  await page.reload();
  await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked\.$/).waitFor();
  expect(app.platform.log().filter(({ call }) => call === "POST reservations")).toHaveLength(1);
});

describe("the front desk can book for the next caller", () => {
  // Opens the slot list for one patient and returns when the summary shows the name. For 1001 the
  // decoded query is activityid=102&userid=1001. The position counts visible slots from 0.
  const chooseSlotForPatient = async (page: Page, userid: string, name: string, position = 0) => {
    const slotListRoute = `availabilities/query/activityid%3D102%26userid%3D${userid}`;
    await page.evaluate((route) => window.location.assign(`#${route}`), slotListRoute);
    await page.waitForURL((url) => url.hash.includes(userid));
    // Skips hidden slots, because the page may still contain those of a view shown before.
    await getByTestId(page, "availabilities-slot-btn").filter({ visible: true }).nth(position).click();
    await getByTestId(page, "summary-patient").getByText(name).waitFor();
  };
  const getFirstBookingMessage = (page: Page) =>
    page.getByText(/^Anna Rinaldi.*Follow-up visit.*: The appointment is booked\.$/);

  test("while the result of the previous booking is unknown", async () => {
    const page = await app.open("#login");
    await app.signIn(page, "operator");
    await chooseSlotForPatient(page, "1001", "Anna Rinaldi");
    // Blocks only requests for reservations, unlike disconnectAfter, because the slots for the
    // next patient must still load. A POST reaches the platform before it is aborted, so the
    // booking exists, while other methods are aborted at once and cannot reveal it.
    await page.route(/api\/v3\/.*\/reservations\?/, async (route) => {
      if (route.request().method() === "POST") await route.fetch();
      await route.abort("connectionreset");
    });
    await getByTestId(page, "summary-book-btn").click();
    await getByTestId(page, "summary-look-again").waitFor();
    await chooseSlotForPatient(page, "1017", "Petra Lenz");
    await page.unrouteAll();
    await getFirstBookingMessage(page).waitFor();
    // The report about the first patient must not replace the summary of the second.
    await getByTestId(page, "summary-patient").getByText("Petra Lenz").waitFor();
    await getByTestId(page, "summary-book-btn").click();
    await page.getByText(/^Petra Lenz.*: The appointment is booked\.$/).waitFor();
  });

  test("while the previous booking is still being sent", async () => {
    const page = await app.open("#login");
    await app.signIn(page, "operator");
    await chooseSlotForPatient(page, "1001", "Anna Rinaldi");
    const releaseBooking = await delayRequests(page, /\/reservations\?/, "POST");
    await getByTestId(page, "summary-book-btn").click();
    // Takes the second visible slot, because the first booking is still held back and its slot may
    // still be offered.
    await chooseSlotForPatient(page, "1017", "Petra Lenz", 1);
    await button(page, "Write a note (optional)").click();
    await page.getByRole("dialog").getByRole("textbox").fill("In a wheelchair");
    await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
    // Released only after the note is saved, so that the late result arrives while the next
    // booking is half finished. The note must survive this.
    releaseBooking();
    await getFirstBookingMessage(page).waitFor();
    await page.getByRole("button", { name: /In a wheelchair/ }).waitFor();
    await getByTestId(page, "summary-book-btn").click();
    await page.getByText(/^Petra Lenz.*: The appointment is booked\.$/).waitFor();
  });
});

test("the message that the clinic has refused a cancellation stays on the next page after a change of language", async () => {
  const page = await app.open("#reservations/print/7003");
  await app.signIn(page);
  const releaseCancellation = await delayRequests(page, /reservations\/7003\?/, "DELETE");
  const response = { result: "ERROR", exception: "", msg: "The clinic says no." };
  // The refusal has the HTTP status 200, so the app has to recognise it from the result in the
  // body.
  app.platform.control({ fail: [{ match: "DELETE reservations", status: 200, answer: response }] });
  await cancelShownAppointment(page);
  await getByTestId(page, "goto-search").first().click();
  // The answer is released only after this, so that it arrives when the appointment's page has
  // been left.
  await page.waitForURL(/#search/);
  releaseCancellation();
  const refusalMessage = page.getByText(/: The clinic says no\.$/);
  await refusalMessage.waitFor();
  await getByTestId(page, "language-menu").click();
  await getByTestId(page, "language-menu-it").click();
  // Without this wait, the last check could find the message before the language has changed.
  await page.locator("html[lang=it]").waitFor();
  await refusalMessage.waitFor();
});
