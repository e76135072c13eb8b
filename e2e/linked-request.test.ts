/*
 * Drives the booking pages in a browser to check how a request from the website, named in the
 * address by booking_requestid or lead_id, is offered to staff, tied to one booking and then done
 * with. Small helpers open a patient, start an appointment, take up the request, pick a time and
 * book. Each returns only after some text or address shows that its step has taken effect, apart
 * from the slot choice, which just clicks. The tests then compare the notices on the page, the
 * parameters left in the address and the ids in the bookings that the platform has logged.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { hook, journeys } from "./journey.ts";

/**
 * The tests share this one app, yet they compare whole lists of logged bookings, so they count on
 * each test starting with an empty log.
 */
const app = journeys();

/** It names a service that asks what the request has answered. */
const REQUEST = "booking_requestid=demo-request&activityid=203&areaid=1";
const SERVICE = "Cardiology visit with electrocardiogram";

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Stands for a request already tied to the booking, while `waits` stands for one not yet taken up.
 * The pattern stops after "09:0" and so takes 09:00 as well as 09:05.
 */
const answers = (page: Page) =>
  page.getByText(/^This booking is for the website request that was opened in this window at 09:0/);
const waits = (page: Page) =>
  page.getByText(/^The website request that was opened in this window at 09:0\d is still waiting/);
/**
 * Parses the address afresh on every call, so ask again after each navigation. Parameters written
 * after the hash would not be seen.
 */
const asked = (page: Page) => new URL(page.url()).searchParams;

/**
 * Goes through the patient list, and waits for the last patient's bar to disappear before the
 * search. Otherwise the final wait could be met by the old bar when the same name is opened twice.
 */
async function openFor(page: Page, name: string): Promise<void> {
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await hook(page, "patient-bar").waitFor({ state: "detached" });
  await page.getByLabel("Find a patient").fill(name);
  await page.locator(".ui-search__result").filter({ hasText: name }).first().click();
  await hook(page, "patient-bar").getByText(name).waitFor();
}

const strip = (page: Page) => page.locator(".qv-staff-booked-for");

/**
 * Starts an appointment without touching the request. Taking the last matching button works
 * whether the page has one or two of them, where a plain click on two would fail.
 */
async function newAppointment(page: Page, name: string): Promise<void> {
  await openFor(page, name);
  // The older console has but one of them.
  await button(page, /^(Book again|New appointment)/)
    .last()
    .click();
  await strip(page).getByText(name).waitFor();
}

/**
 * Needs a waiting request, because the button is pressed in its notice. The last wait shows that
 * taking up the request has not lost the patient.
 */
async function bookRequest(page: Page, name: string): Promise<void> {
  await newAppointment(page, name);
  await button(page, "Book the request").click();
  await waits(page).waitFor({ state: "detached" });
  await strip(page).getByText(name).waitFor();
}

/**
 * Hidden slots are dropped before counting, so place 0 is the first slot on view and 1 the second.
 */
const chooseSlot = (page: Page, place = 0) =>
  hook(page, "availabilities-slot-btn").filter({ visible: true }).nth(place).click();

async function chooseTime(page: Page): Promise<void> {
  await button(page, "See available times").click();
  await chooseSlot(page);
}

/** What the bookings have answered. */
const answered = () =>
  app.platform
    .log()
    .filter(({ call }) => /^POST reserv(ations|ed)$/.test(call))
    .map(({ body }) => /(booking_requestid|lead_id)=[\w-]+/.exec(String(body))?.[0]);

/**
 * Counts as done once the address holds "print/" or "pay/" followed by a number.
 */
async function book(page: Page): Promise<void> {
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/(print|pay)\/\d+/);
}

test.each([
  ["older", false, ""],
  ["newer", true, "&enableNewPatientShow=1"],
])("with the %s pages a request from the website waits for whoever has sent it", async (_, newSearch, skin) => {
  app.platform.control({ newSearch });
  const page = await app.open(`?${REQUEST}${skin}#login`);
  await app.signIn(page, "operator");

  // The telephone rings first.
  await newAppointment(page, "Anna Rinaldi");
  await waits(page).waitFor();
  // False only when both names are missing: the first caller's appointment must carry nothing of
  // the request.
  expect(asked(page).has("booking_requestid") || asked(page).has("areaid")).toBe(false);
  // Polled because the service may still be on the page while the new search is drawn; a single
  // count could come too early.
  await expect.poll(() => page.getByRole("main").getByText(SERVICE).count()).toBe(0);
  await page.goBack();
  await hook(page, "patient-bar").getByText("Anna Rinaldi").waitFor();
  // The earlier history entry still has the request's parameters, although the appointment opened
  // from it had none.
  expect(asked(page).get("activityid")).toBe("203");

  await bookRequest(page, "Petra Lenz");
  await page.getByRole("main").getByText(SERVICE).first().waitFor();
  // The narrowed search has to survive a fresh load, not just live in the memory of the page.
  await page.reload();
  await page.getByRole("main").getByText(SERVICE).first().waitFor();
  await chooseTime(page);
  await answers(page).waitFor();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  await book(page);
  // A booking sent without either id would appear here as undefined and make the list longer, so
  // this also proves that nothing else was booked.
  expect(answered()).toEqual(["booking_requestid=demo-request"]);

  const isOver = () => ["booking_requestid", "activityid", "areaid"].every((name) => !asked(page).has(name));
  expect(isOver()).toBe(true);
  // Neither a reload nor the way back brings it into force again.
  await page.reload();
  await page.goBack();
  // Going back may pass through the print page's address, so the check waits until that is left.
  await page.waitForURL(({ hash }) => !hash.includes("print"));
  expect(isOver()).toBe(true);
  await newAppointment(page, "Petra Lenz");
  // A count does not wait, but newAppointment has already waited for the new page to name its
  // patient.
  expect([isOver(), await waits(page).count()]).toEqual([true, 0]);
});

test("after a sign-out the next member of staff books the request with its answers", async () => {
  app.platform.control({ newSearch: true });
  const page = await app.open(`?${REQUEST}#login`);
  await app.signIn(page, "operator");
  await hook(page, "logged-user-menu").click();
  await hook(page, "logout-button").click();
  await app.signIn(page, "head-doctor");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await waits(page).waitFor();
  await button(page, "Book the request").click();
  await page.getByRole("main").getByText(SERVICE).first().waitFor();

  // The next caller comes first, and the request's search is still narrowed to its service afterwards.
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await waits(page).waitFor();
  // The request's search came first, then the patients, then the new search. Two steps back
  // therefore meet "patients" and then "search".
  for (const place of ["patients", "search"]) {
    await page.goBack();
    await page.waitForURL(({ hash }) => hash.startsWith(`#${place}`));
  }
  await page.getByRole("main").getByText(SERVICE).first().waitFor();
  await chooseTime(page);
  await answers(page).waitFor();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  // Here the patient is chosen last, on the summary, the reverse of bookRequest.
  await page.getByLabel("Find a patient").fill("Petra Lenz");
  await page.locator(".ui-search__result").first().click();
  await book(page);
  expect(answered()).toEqual(["booking_requestid=demo-request"]);
});

test("what staff have said of a request by mistake can be taken back, whichever was opened since", async () => {
  const page = await app.open(`?${REQUEST}#login`);
  await app.signIn(page, "operator");
  const told = (what: RegExp) => page.getByRole("main").getByText(what);
  await bookRequest(page, "Jacopo Villa");
  await chooseTime(page);
  await told(/penicillin/).waitFor();
  await button(page, "It is for something else").click();
  await waits(page).waitFor();
  // Taking it back must remove both the answers and every parameter in the address.
  expect([await told(/penicillin/).count(), asked(page).size]).toEqual([0, 0]);
  // So it stays for another time.
  await page.goBack();
  await chooseSlot(page, 1);
  await hook(page, "summary-book-btn").waitFor();
  await waits(page).waitFor();
  expect(await told(/penicillin/).count()).toBe(0);
  await button(page, "This booking is for that request").click();
  await told(/penicillin/).waitFor();
  const summary = page.url();
  // The summary is the newest entry at this point, so the length of the history is also its
  // position.
  const place = await page.evaluate(() => window.history.length);

  // Another patient's comes in between.
  await page.goto(page.url().replace(/\?.*|#.*/, "?booking_requestid=demo-request-2&activityid=203&areaid=1#patients"));
  await bookRequest(page, "Petra Lenz");
  await chooseTime(page);
  // The two requests are told apart by their answers: penicillin belongs to the first, blood
  // thinners to the second.
  await told(/blood thinners/).waitFor();
  // Steps back however many entries were added since. With a place of 8 and a length of 12 it goes
  // by -4.
  await page.evaluate((at) => window.history.go(at - window.history.length), place);
  await page.waitForURL(summary);
  await answers(page).waitFor();
  await told(/penicillin/).waitFor();
  for (const choice of ["It is for something else", "This booking is for that request"])
    await button(page, choice).click();
  // After being released and claimed again, the summary must get back its own request, not the one
  // opened last.
  await told(/penicillin/).waitFor();
  await page.reload();
  await answers(page).waitFor();
  await book(page);
  // Only works if the second request is waiting again although the first has just been booked.
  await bookRequest(page, "Petra Lenz");
  await chooseTime(page);
  await told(/blood thinners/).waitFor();
  await book(page);
  expect(answered()).toEqual(["booking_requestid=demo-request", "booking_requestid=demo-request-2"]);
  // Back leads through the pages of the visit, none of which asks for it again.
  for (const place of ["patients", "availabilities", "search"]) {
    await page.goBack();
    await page.waitForURL(({ hash }) => hash.startsWith(`#${place}`));
  }
  await button(page, "See available times").waitFor();
  expect(asked(page).size).toBe(0);
});

test("of two windows each says which request it has opened, until it is being booked", async () => {
  app.platform.control({ newSearch: true });
  const first = await app.open(`?${REQUEST}#login`);
  await app.signIn(first, "operator");
  // These 300 seconds make the difference between the 09:00 and 09:05 that the notices show.
  await app.pass(300);
  const second = await app.openBeside(first, "?booking_requestid=demo-request-2#patients");
  for (const [page, time] of [
    [second, "09:05"],
    [first, "09:00"],
  ] as const) {
    await newAppointment(page, "Petra Lenz");
    await waits(page).filter({ hasText: time }).waitFor();
    await button(page, "Book the request").click();
    await waits(page).waitFor({ state: "detached" });
  }
});

test("it is offered to no other caller while nobody knows what has become of its booking, nor once it is found", async () => {
  const page = await app.open(`?${REQUEST}#login`);
  await app.signIn(page, "operator");
  await bookRequest(page, "Petra Lenz");
  await chooseTime(page);
  await answers(page).waitFor();
  // The POST reaches the platform, but its reply is never handed to the page. The booking exists
  // while the page cannot know it.
  await page.context().route("**/reservations?*", async (route) => {
    if (route.request().method() === "POST") await route.fetch();
    else await route.continue();
  });
  await hook(page, "summary-book-btn").click();
  // The log must show the booking before the next caller is opened, or the test would not cover
  // the unknown outcome.
  await expect.poll(answered).toEqual(["booking_requestid=demo-request"]);
  await newAppointment(page, "Anna Rinaldi");
  expect(await waits(page).count()).toBe(0);
  await page.reload();
  await page.getByText("Petra Lenz (16/03/1982), Cardiology visit").waitFor();
  await newAppointment(page, "Jacopo Villa");
  expect(await waits(page).count()).toBe(0);
});

test("without what the website was told staff can ask for it again", async () => {
  // Nothing clears this failure later, so the test relies on it being used up before "Try again"
  // is pressed.
  app.platform.control({ fail: [{ match: "booking_requests", status: 502, answer: "Bad gateway" }] });
  const page = await app.open(`?${REQUEST}#login`);
  await app.signIn(page, "operator");
  await bookRequest(page, "Petra Lenz");
  await chooseTime(page);
  await page.getByText("The patient’s answers could not be loaded").waitFor();
  await button(page, "Try again").click();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  expect(await page.getByText("The patient’s answers could not be loaded").count()).toBe(0);
});

test("who called is booked for with the request, and the next caller has nothing of it", async () => {
  const page = await app.open("?lead_id=77&lead_contact_id=1017&activityid=102&areaid=1#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await button(page, "Book the request").click();
  await chooseTime(page);
  await answers(page).waitFor();
  // No step has picked a patient, so the name can only have come with the request.
  await hook(page, "summary-patient").getByText("Petra Lenz").waitFor();

  await newAppointment(page, "Petra Lenz");
  expect(asked(page).get("lead_id")).toBe("77");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await waits(page).waitFor();
  // Starting from the menu link leaves both the patient and the request behind, and the request is
  // offered afresh.
  expect([await strip(page).getByText("Petra Lenz").count(), asked(page).size]).toEqual([0, 0]);
  await page.goBack();
  await strip(page).getByText("Petra Lenz").waitFor();
  await chooseTime(page);
  await book(page);
  expect(answered()).toEqual(["lead_id=77"]);
});

test("it waits no more once the clinic has been asked to arrange it", async () => {
  app.platform.control({ newSearch: true });
  const page = await app.open("?booking_requestid=demo-request&activityid=704#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await button(page, "Book the request").click();
  await button(page, /^Ask the clinic/).click();
  await page.getByLabel("Find a patient").fill("Petra Lenz");
  await page.locator(".ui-search__result").first().click();
  // The empty function only satisfies the compiler. The promise's callback runs at once and puts
  // the real resolver in its place.
  let letGo = () => {};
  const isFree = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(/_apprequest/, async (route) => {
    await isFree;
    await route.continue();
  });
  // Listening has to begin before the click, or a quickly sent request would be missed.
  const isSent = page.waitForRequest(/_apprequest/);
  await button(page, "Send the request").click();
  await isSent;
  await newAppointment(page, "Anna Rinaldi");
  // Checked while the request is still held back: it must not be offered to another caller before
  // the reply is known.
  expect([asked(page).size, await waits(page).count()]).toEqual([0, 0]);
  letGo();
  await page.getByText("The request has been sent.").waitFor();
  await waits(page).waitFor({ state: "detached" });
});

test("the clinic's system opens the app for one patient after the other in the same window", async () => {
  const page = await app.open("?userid=1001#login");
  await app.signIn(page, "operator");
  await page.evaluate(() => window.location.assign("#prescriptions"));
  await page.getByLabel("Prescription code").fill("050A00123456789");
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByText("Cardiology visit").first().waitFor();
  // The pattern cuts from the question mark to the end, hash included, so the new text has to name
  // the page again.
  await page.goto(page.url().replace(/\?.*/, "?userid=1017#prescriptions"));
  await page.getByLabel("Prescription code").waitFor();
  // Waiting for the form first matters, since a count of zero would also be true of a page not yet
  // drawn.
  expect(await page.getByText("Cardiology visit").count()).toBe(0);
  await page.goBack();
  await page.getByText("Cardiology visit").first().waitFor();
});

test("a patient whose session ends on the summary books the request all the same", async () => {
  const page = await app.open(`?${REQUEST}#search`);
  await chooseTime(page);
  await app.signIn(page);
  // The refusal comes with status 200, so the page has to read the body to learn that the session
  // is over.
  const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer }] });
  await hook(page, "summary-book-btn").click();
  await app.signIn(page);
  await page.getByText("Nothing has been booked").waitFor();
  await book(page);
  // Only the last entry is compared, so it makes no difference whether the refused attempt was
  // logged too.
  expect(answered().at(-1)).toBe("booking_requestid=demo-request");
  expect(asked(page).size).toBe(0);
});
