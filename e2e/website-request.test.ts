/*
 * Follows a request that arrives in the address of the app, from the clinic's website or a phone
 * call, until staff or the patient book it. The helpers take the usual path: open a patient, start
 * a booking, take up the request, choose a slot and book. Between these steps the tests look at
 * three things: the notice that the request waits or is being answered, the parameters in the
 * address, and the request ids in the bookings that the platform has logged. The tests go back,
 * reload, open further windows and let calls fail, to show that a request is neither lost nor
 * booked for the wrong patient.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { delayRequests, getByTestId, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/**
 * Parameters of a link from the clinic's website. The service has booking questions that the request already answers.
 */
const REQUEST_PARAMETERS = "booking_requestid=demo-request&activityid=203&areaid=1";
const SERVICE_TITLE = "Cardiology visit with electrocardiogram";

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Leaves the last digit of the minute open, so a clock that moves on from 09:00 to 09:09 during a
 * test still matches.
 */
const getAnsweredNotice = (page: Page) =>
  page.getByText(/^This booking is for the website request that was opened in this window at 09:0/);
const getWaitingNotice = (page: Page) =>
  page.getByText(/^The website request that was opened in this window at 09:0\d is still waiting/);
/**
 * Reads only the part between `?` and `#`. Parameters that a route carries inside the hash do not
 * count.
 */
const getUrlParameters = (page: Page) => new URL(page.url()).searchParams;

/**
 * Goes to the list of patients first and waits until the bar of the previous patient is gone.
 * Otherwise the last wait could succeed with a bar that is about to disappear.
 */
async function openPatient(page: Page, name: string): Promise<void> {
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await getByTestId(page, "patient-bar").waitFor({ state: "detached" });
  await page.getByLabel("Find a patient").fill(name);
  await page.locator(".ui-search__result").filter({ hasText: name }).first().click();
  await getByTestId(page, "patient-bar").getByText(name).waitFor();
}

const getPatientStrip = (page: Page) => page.locator(".qv-staff-booked-for");

/**
 * Returns only when the strip names the patient. Callers rely on this when they count notices
 * directly afterwards, because `count` does not wait.
 */
async function startBookingFor(page: Page, name: string): Promise<void> {
  await openPatient(page, name);
  // The older patient page has only one of these buttons.
  await button(page, /^(Book again|New appointment)/)
    .last()
    .click();
  await getPatientStrip(page).getByText(name).waitFor();
}

/**
 * Needs a request that is still waiting, because the button to book it is offered only then. The
 * strip is checked again at the end, as taking up the request must not lose the patient.
 */
async function startRequestBooking(page: Page, name: string): Promise<void> {
  await startBookingFor(page, name);
  await button(page, "Book the request").click();
  await getWaitingNotice(page).waitFor({ state: "detached" });
  await getPatientStrip(page).getByText(name).waitFor();
}

/**
 * Hidden slots are removed before counting, so position 1 means the second slot that can be seen.
 */
const chooseSlot = (page: Page, position = 0) =>
  getByTestId(page, "availabilities-slot-btn").filter({ visible: true }).nth(position).click();

async function searchAndChooseSlot(page: Page): Promise<void> {
  await button(page, "See available times").click();
  await chooseSlot(page);
}

/** Returns the ids of the website requests that the bookings contain. */
const getBookedRequestIds = () =>
  app.platform
    .log()
    .filter(({ call }) => /^POST reserv(ations|ed)$/.test(call))
    .map(({ body }) => /(booking_requestid|lead_id)=[\w-]+/.exec(String(body))?.[0]);

/**
 * Needs the summary page. The id in the new address, as in `print/7003`, shows that the booking
 * was answered, so the log can be read afterwards.
 */
async function book(page: Page): Promise<void> {
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/(print|pay)\/\d+/);
}

// Each row gives the word for the title, the setting of the platform and an addition to the
// address. The same steps must work in both generations of pages.
test.each([
  ["older", false, ""],
  ["newer", true, "&enableNewPatientShow=1"],
])(
  "in the %s pages a request from the website waits until staff book for its sender",
  async (_, newSearch, pageParameter) => {
    app.platform.control({ newSearch });
    const page = await app.open(`?${REQUEST_PARAMETERS}${pageParameter}#login`);
    await app.signIn(page, "operator");

    // Staff first serve another patient who calls.
    await startBookingFor(page, "Anna Rinaldi");
    await getWaitingNotice(page).waitFor();
    // One parameter left in the address is enough to fail, since the booking for the other caller
    // would then carry part of the request.
    expect(getUrlParameters(page).has("booking_requestid") || getUrlParameters(page).has("areaid")).toBe(false);
    // Polls, because the service of the request may still be on the page for a moment after the
    // booking has started.
    await expect.poll(() => page.getByRole("main").getByText(SERVICE_TITLE).count()).toBe(0);
    await page.goBack();
    await getByTestId(page, "patient-bar").getByText("Anna Rinaldi").waitFor();
    // The step back returns to an entry that was made before the parameters were removed, so the
    // request can still be taken up from there.
    expect(getUrlParameters(page).get("activityid")).toBe("203");

    await startRequestBooking(page, "Petra Lenz");
    await page.getByRole("main").getByText(SERVICE_TITLE).first().waitFor();
    // After a reload nothing is left in the memory of the page, so the service must come from what
    // outlasts it.
    await page.reload();
    await page.getByRole("main").getByText(SERVICE_TITLE).first().waitFor();
    await searchAndChooseSlot(page);
    await getAnsweredNotice(page).waitFor();
    await page
      .getByText(/penicillin/)
      .first()
      .waitFor();
    await book(page);
    expect(getBookedRequestIds()).toEqual(["booking_requestid=demo-request"]);

    const hasNoRequestParameters = () =>
      ["booking_requestid", "activityid", "areaid"].every((name) => !getUrlParameters(page).has(name));
    expect(hasNoRequestParameters()).toBe(true);
    // Neither a reload nor going back offers the finished request again.
    await page.reload();
    await page.goBack();
    // Waits until the confirmation is left. Otherwise the parameters would be checked on the page
    // that was already checked above.
    await page.waitForURL(({ hash }) => !hash.includes("print"));
    expect(hasNoRequestParameters()).toBe(true);
    await startBookingFor(page, "Petra Lenz");
    expect([hasNoRequestParameters(), await getWaitingNotice(page).count()]).toEqual([true, 0]);
  },
);

test("after a sign-out, another member of staff can book the request and sees the patient's answers", async () => {
  app.platform.control({ newSearch: true });
  const page = await app.open(`?${REQUEST_PARAMETERS}#login`);
  await app.signIn(page, "operator");
  await getByTestId(page, "logged-user-menu").click();
  await getByTestId(page, "logout-button").click();
  await app.signIn(page, "head-doctor");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await getWaitingNotice(page).waitFor();
  await button(page, "Book the request").click();
  await page.getByRole("main").getByText(SERVICE_TITLE).first().waitFor();

  // Staff first serve the next caller. Going back then shows the request's search with its service.
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await getWaitingNotice(page).waitFor();
  // The history holds the request's search, the patients and then the new search. Two steps back
  // therefore pass the patients and reach the search that belongs to the request.
  for (const expectedPage of ["patients", "search"]) {
    await page.goBack();
    await page.waitForURL(({ hash }) => hash.startsWith(`#${expectedPage}`));
  }
  await page.getByRole("main").getByText(SERVICE_TITLE).first().waitFor();
  await searchAndChooseSlot(page);
  await getAnsweredNotice(page).waitFor();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  // The patient is chosen only on the summary, because this booking was started from the menu and
  // not from a patient's page.
  await page.getByLabel("Find a patient").fill("Petra Lenz");
  await page.locator(".ui-search__result").first().click();
  await book(page);
  expect(getBookedRequestIds()).toEqual(["booking_requestid=demo-request"]);
});

test("staff can change whether a booking is for the website request, even after opening another request", async () => {
  const page = await app.open(`?${REQUEST_PARAMETERS}#login`);
  await app.signIn(page, "operator");
  const getAnswerText = (pattern: RegExp) => page.getByRole("main").getByText(pattern);
  await startRequestBooking(page, "Jacopo Villa");
  await searchAndChooseSlot(page);
  await getAnswerText(/penicillin/).waitFor();
  await button(page, "It is for something else").click();
  await getWaitingNotice(page).waitFor();
  expect([await getAnswerText(/penicillin/).count(), getUrlParameters(page).size]).toEqual([0, 0]);
  // The request stays separate from the booking when staff choose another slot.
  await page.goBack();
  // Takes the second slot, so that this is a new choice and not the summary from before.
  await chooseSlot(page, 1);
  await getByTestId(page, "summary-book-btn").waitFor();
  await getWaitingNotice(page).waitFor();
  expect(await getAnswerText(/penicillin/).count()).toBe(0);
  await button(page, "This booking is for that request").click();
  await getAnswerText(/penicillin/).waitFor();
  const summaryUrl = page.url();
  // Choosing a slot after going back has cut off any later entries, so the summary is now the last
  // one and the length gives its position.
  const summaryHistoryLength = await page.evaluate(() => window.history.length);

  // Staff open the request of another patient in the meantime.
  await page.goto(page.url().replace(/\?.*|#.*/, "?booking_requestid=demo-request-2&activityid=203&areaid=1#patients"));
  await startRequestBooking(page, "Petra Lenz");
  await searchAndChooseSlot(page);
  await getAnswerText(/blood thinners/).waitFor();
  // The difference gives the number of steps. If the summary was entry 12 and the history now has
  // 17, this goes back by 5. It holds only while the current page is the last entry.
  await page.evaluate(
    (historyPosition) => window.history.go(historyPosition - window.history.length),
    summaryHistoryLength,
  );
  await page.waitForURL(summaryUrl);
  await getAnsweredNotice(page).waitFor();
  await getAnswerText(/penicillin/).waitFor();
  // Detaches the request and attaches it again. The answers must be those of the first request,
  // although the second was opened later in the same window.
  for (const buttonName of ["It is for something else", "This booking is for that request"])
    await button(page, buttonName).click();
  await getAnswerText(/penicillin/).waitFor();
  await page.reload();
  await getAnsweredNotice(page).waitFor();
  await book(page);
  await startRequestBooking(page, "Petra Lenz");
  await searchAndChooseSlot(page);
  await getAnswerText(/blood thinners/).waitFor();
  await book(page);
  // Both requests were booked, each once and in this order. The answers of one must not end up
  // with the id of the other.
  expect(getBookedRequestIds()).toEqual(["booking_requestid=demo-request", "booking_requestid=demo-request-2"]);
  // Going back shows the previous pages, and none of them offers the request again.
  for (const expectedPage of ["patients", "availabilities", "search"]) {
    // Waits for each page before the next step, so that quick steps cannot skip one unnoticed.
    await page.goBack();
    await page.waitForURL(({ hash }) => hash.startsWith(`#${expectedPage}`));
  }
  await button(page, "See available times").waitFor();
  expect(getUrlParameters(page).size).toBe(0);
});

test("each of two windows shows a notice about its own request until staff begin to book the request", async () => {
  app.platform.control({ newSearch: true });
  const firstWindow = await app.open(`?${REQUEST_PARAMETERS}#login`);
  await app.signIn(firstWindow, "operator");
  // Moves the clock on by 300 seconds, so the second request is opened at 09:05 and the two
  // notices can be told apart.
  await app.advanceTime(300);
  const secondWindow = await app.openAnotherWindow(firstWindow, "?booking_requestid=demo-request-2#patients");
  for (const [page, time] of [
    [secondWindow, "09:05"],
    [firstWindow, "09:00"],
  ] as const) {
    await startBookingFor(page, "Petra Lenz");
    // Without the filter, a notice about the other window's request would pass as well.
    await getWaitingNotice(page).filter({ hasText: time }).waitFor();
    await button(page, "Book the request").click();
    await getWaitingNotice(page).waitFor({ state: "detached" });
  }
});

test("a request is not offered for the next caller while the result of its booking is unknown, nor after the booking was found", async () => {
  const page = await app.open(`?${REQUEST_PARAMETERS}#login`);
  await app.signIn(page, "operator");
  await startRequestBooking(page, "Petra Lenz");
  await searchAndChooseSlot(page);
  await getAnsweredNotice(page).waitFor();
  // `route.fetch` sends the booking to the platform, but the page never gets the answer, since the
  // route is not fulfilled. The booking therefore exists while its result stays unknown to the
  // app. Other methods pass unchanged.
  await page.context().route("**/reservations?*", async (route) => {
    if (route.request().method() === "POST") await route.fetch();
    else await route.continue();
  });
  await getByTestId(page, "summary-book-btn").click();
  // Polls, because the click returns before the platform has logged the booking.
  await expect.poll(getBookedRequestIds).toEqual(["booking_requestid=demo-request"]);
  await startBookingFor(page, "Anna Rinaldi");
  expect(await getWaitingNotice(page).count()).toBe(0);
  await page.reload();
  await page.getByText("Petra Lenz (16/03/1982), Cardiology visit").waitFor();
  await startBookingFor(page, "Jacopo Villa");
  expect(await getWaitingNotice(page).count()).toBe(0);
});

test("the patient's answers in a website request can be loaded again after an error", async () => {
  // The first attempt to load the answers gets this error. The test relies on the second attempt
  // getting through.
  app.platform.control({ fail: [{ match: "booking_requests", status: 502, answer: "Bad gateway" }] });
  const page = await app.open(`?${REQUEST_PARAMETERS}#login`);
  await app.signIn(page, "operator");
  await startRequestBooking(page, "Petra Lenz");
  await searchAndChooseSlot(page);
  await page.getByText("The patient’s answers could not be loaded").waitFor();
  await button(page, "Try again").click();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  expect(await page.getByText("The patient’s answers could not be loaded").count()).toBe(0);
});

test("a request from a phone call selects the caller as the patient, but not for the next booking", async () => {
  const page = await app.open("?lead_id=77&lead_contact_id=1017&activityid=102&areaid=1#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await button(page, "Book the request").click();
  await searchAndChooseSlot(page);
  await getAnsweredNotice(page).waitFor();
  // Nobody has chosen a patient up to here. The name comes from `lead_contact_id` in the address.
  await getByTestId(page, "summary-patient").getByText("Petra Lenz").waitFor();

  await startBookingFor(page, "Petra Lenz");
  expect(getUrlParameters(page).get("lead_id")).toBe("77");
  // The menu starts a booking for the next caller, so neither the patient nor the parameters may
  // come along. The request itself goes on waiting, and going back finds it with its patient.
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await getWaitingNotice(page).waitFor();
  expect([await getPatientStrip(page).getByText("Petra Lenz").count(), getUrlParameters(page).size]).toEqual([0, 0]);
  await page.goBack();
  await getPatientStrip(page).getByText("Petra Lenz").waitFor();
  await searchAndChooseSlot(page);
  await book(page);
  expect(getBookedRequestIds()).toEqual(["lead_id=77"]);
});

test("a website request is no longer shown as waiting after staff have sent it to the clinic", async () => {
  app.platform.control({ newSearch: true });
  const page = await app.open("?booking_requestid=demo-request&activityid=704#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await button(page, "Book the request").click();
  await button(page, /^Ask the clinic/).click();
  await page.getByLabel("Find a patient").fill("Petra Lenz");
  await page.locator(".ui-search__result").first().click();
  // Holds back the answer until `releaseRequest` is called. This must be set up before the click,
  // or the answer could arrive before the next caller is served.
  const releaseRequest = await delayRequests(page, /_apprequest/);
  // Starts to listen before the click and is awaited after it, so that a quick request cannot be
  // missed.
  const sentRequest = page.waitForRequest(/_apprequest/);
  await button(page, "Send the request").click();
  await sentRequest;
  await startBookingFor(page, "Anna Rinaldi");
  // The request must not be offered while it is still being sent, because the next member of staff
  // could then book it as well.
  expect([getUrlParameters(page).size, await getWaitingNotice(page).count()]).toEqual([0, 0]);
  releaseRequest();
  await page.getByText("The request has been sent.").waitFor();
  await getWaitingNotice(page).waitFor({ state: "detached" });
});

test("the clinic's system can open the app for several patients in the same window", async () => {
  const page = await app.open("?userid=1001#login");
  await app.signIn(page, "operator");
  // Changes only the hash, so the document and `userid=1001` in the address stay.
  await page.evaluate(() => window.location.assign("#prescriptions"));
  await page.getByLabel("Prescription code").fill("050A00123456789");
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByText("Cardiology visit").first().waitFor();
  // The pattern reaches from the question mark to the end, including the hash. The new query makes
  // the browser load a new document for the other patient.
  await page.goto(page.url().replace(/\?.*/, "?userid=1017#prescriptions"));
  await page.getByLabel("Prescription code").waitFor();
  // What was found for the first patient must not appear for the second. Going back to the first
  // patient's address brings it up again.
  expect(await page.getByText("Cardiology visit").count()).toBe(0);
  await page.goBack();
  await page.getByText("Cardiology visit").first().waitFor();
});

test("a patient whose session expires on the summary can still book the request", async () => {
  const page = await app.open(`?${REQUEST_PARAMETERS}#search`);
  await searchAndChooseSlot(page);
  await app.signIn(page);
  // The platform reports the expired session in the body of an answer with status 200, so the app
  // cannot recognise it by the status.
  const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer: response }] });
  await getByTestId(page, "summary-book-btn").click();
  await app.signIn(page);
  // Signing in again does not repeat the booking by itself. The patient is told that nothing was
  // booked and has to confirm once more.
  await page.getByText("Nothing has been booked").waitFor();
  await book(page);
  // Looks only at the last booking, because the failed attempt may be in the log too.
  expect(getBookedRequestIds().at(-1)).toBe("booking_requestid=demo-request");
  expect(getUrlParameters(page).size).toBe(0);
});
