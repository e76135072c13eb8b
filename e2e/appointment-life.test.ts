/*
 * These tests follow an appointment from the choice of a free time through booking, moving,
 * confirming and cancelling, and check that the page agrees with the clinic when answers are late,
 * lost or refused. Small helpers do the common steps: openTimes shows the free times, nextWeek
 * turns to later ones, and book and cancel finish a visit. Times are passed between steps as the
 * ids of their buttons, from which timeOf reads the hour that the page should show. Many tests
 * also change the clinic's store or clock directly while a page stands open, so the order of those
 * changes and the clicks matters.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const FOLLOW_UP = 102;

/**
 * Elements that are in the page but hidden are left out, so that first() and count() speak of what
 * the patient can see.
 */
const visible = (page: Page, name: string) => hook(page, name).filter({ visible: true });
const times = (page: Page) => visible(page, "availabilities-slot-btn");
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * An empty string stands for a button without a value. The call waits for a first button, so on an
 * empty list it would time out rather than return.
 */
const idOf = async (page: Page) => (await times(page).first().getAttribute("value")) ?? "";
/** The same time, with whatever insurance: each has a number of its own for it. */
const buttonOf = (page: Page, id: string) => page.locator(`button[value$="${id.replace(/^\d+-\d+/, "")}"]`);
/**
 * The last part of an id is the start in seconds. An id that ends in -1771930800 becomes
 * 2026-02-24T11:00:00.000Z, and characters 11 to 15 give "11:00". No time zone is applied, so the
 * result can be compared with the page as it stands.
 */
const timeOf = (id: string) => new Date(Number(id.split("-").at(-1)) * 1000).toISOString().slice(11, 16);

/**
 * Opens the list without signing in, and returns once a first time is visible, which idOf and
 * nextWeek rely on.
 */
async function openTimes(viewport = desktop): Promise<Page> {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP}`, viewport);
  await times(page).first().waitFor();
  return page;
}

/** The first time of the week after the one that is shown. */
async function nextWeek(page: Page): Promise<string> {
  // The id shown before the click is the only sign that the list has really changed, so it must be
  // read first.
  const before = await idOf(page);
  await button(page, "Next week").first().click();
  // The old times may still stand there, or none at all, while the next week loads. The count is
  // checked first, because idOf would wait for a button on an empty list instead of letting the
  // poll go on.
  await expect.poll(async () => (await times(page).count()) > 0 && (await idOf(page)) !== before).toBe(true);
  return idOf(page);
}

/**
 * Expects a time to be chosen and the patient to be signed in. It ends on the page of the new
 * appointment, so callers can read the number from the address.
 */
async function book(page: Page): Promise<void> {
  await visible(page, "summary-book-btn").click();
  await page.waitForURL(/reservations\/userid\/\d+\/print\/\d+/);
  await page.getByText("Your appointment is booked.").waitFor();
}

/**
 * Returns right after the last click without waiting for an outcome, since some callers expect the
 * cancellation to fail. The final button is sought inside the dialog because the page has one of
 * the same name.
 */
async function cancel(page: Page): Promise<void> {
  await button(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  await page.getByRole("option").first().click();
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
}

test("a move and a cancellation whose answers are lost are found out about", async () => {
  const page = await openTimes();
  await times(page).first().click();
  await app.signIn(page);
  await book(page);
  // Set only after the booking. Changes and cancellations reach the clinic through route.fetch(),
  // but the page sees a broken connection. Other requests pass, so the page can still ask what
  // became of the appointment.
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (!["PUT", "DELETE"].includes(route.request().method())) return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await button(page, "Change date").click();
  await times(page).first().waitFor();
  const second = await nextWeek(page);
  await times(page).first().click();
  await page.getByRole("dialog").getByRole("listitem").first().waitFor();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  // The new time must show although the answer to the move never arrived. The pattern is tied to
  // the end of the text, so that it fits the line that closes with this hour.
  await page.getByText(new RegExp(`, ${timeOf(second)}$`)).waitFor();

  await cancel(page);
  await page.getByText("Your appointment is cancelled.").waitFor();
  await button(page, "Book again").waitFor();
  expect(await page.getByText("Add a document").count()).toBe(0);
});

test("an earlier time that is only offered is no second appointment until it is taken", async () => {
  // The day before, when the clinic asks whether its patients are coming.
  appointments(app.platform.clinic);
  app.platform.control({ clock: "2026-02-09T10:00:10Z" });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#reservations"));
  // 7048 is the offered earlier time, and 7011 the later visit that it would replace.
  const card = hook(page, "res-7048");
  await card.getByText("Offered, not booked").waitFor();
  await card.getByText("Instead of Tue 24 February, 11:00").waitFor();
  await card.getByRole("button").click();
  const terms = page.getByText(
    /Your later appointment will be cancelled: .+, Tue 24 February, 11:00\. You still have to pay €\s100 for the earlier appointment\./,
  );
  // Too late to refuse it, and no need to.
  await terms.filter({ hasText: /If you do not take this time, your appointment stays as it is\.$/ }).waitFor();
  for (const name of ["I am coming", "Change date", "Add to my calendar", "Refuse this time"])
    expect(await button(page, name).count()).toBe(0);
  expect(await page.getByText("Check-in").count()).toBe(0);
  await expectNoBarriers(page);
  // The list cannot be fetched any more, and yet holds one visit only.
  await page.route(/reservations\?/, (request) => request.abort());
  // The offer is taken while requests for the list are being cut off, so the list opened
  // afterwards cannot owe its right state to a fresh answer.
  await button(page, "Take the earlier time").click();
  await page.getByText("The new time is yours.").waitFor();
  await button(page, "I am coming").waitFor();
  await page.getByText("Confirmed", { exact: true }).waitFor();
  await button(page, "Back to appointments").click();
  await card.getByText("Confirmed", { exact: true }).waitFor();
  expect(await hook(page, "res-7011").count()).toBe(0);
});

test("whoever refuses an earlier time keeps the visit, and hears of no cancellation", async () => {
  // This is the clinic's own record, not a picture of it: what the test writes here shows in later
  // answers, and what the patient does can be read from it at the end.
  const offered = appointments(app.platform.clinic).get("7048");
  if (!offered) throw new Error("The clinic offers no earlier time");
  // Kept so that the offer can be restored after the test has emptied this field.
  const { replaceable_resid } = offered;
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#reservations"));
  await hook(page, "res-7048").getByRole("button").click();
  const refuse = button(page, "Refuse this time");
  await refuse.waitFor();

  // Taken in another window, it is the visit that the patient has now.
  offered.replaceable_resid = "";
  // The open page still shows the offer, while the clinic already counts it as the patient's
  // visit. The click must find that out rather than refuse a visit that stands.
  await refuse.click();
  await page.getByText("This time is no longer available.").waitFor();
  await page.getByText("Confirmed", { exact: true }).waitFor();
  offered.replaceable_resid = replaceable_resid;
  await page.reload();
  const beside = await app.openBeside(page, "#reservations/userid/1001/print/7048");
  const take = button(beside, "Take the earlier time");
  // The second window has to show the offer before the first one refuses it. Otherwise it would
  // load the refused state, and the last check would test nothing.
  await take.waitFor();

  await refuse.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Your appointment on Tue 24 February, 11:00 stays as it is.").waitFor();
  await expectNoBarriers(page);
  await dialog.getByRole("button", { name: "Refuse this time" }).click();
  await page.getByText("You refused the earlier time. Your appointment on Tue 24 February, 11:00 stays").waitFor();
  // After the refusal the patient lands on the later visit, 7011, which is the one that was kept.
  await page.waitForURL(/print\/7011$/);
  await page.getByText("Confirmed by you").waitFor();
  // The page's words are not enough here: the clinic's record must say that the patient turned the
  // offer down.
  expect(offered.is_pending).toBe(pending.cancelledByPatient);
  // What was refused is no place to come back to.
  await page.goBack();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  // A window that still offers it must not call it taken.
  await take.click();
  await beside.getByText("This time is no longer available.").waitFor();
});

// Each round holds back the answer to a move, goes back to the appointment and opens something
// else, and only then lets the answer through. The title's placeholder takes the name of what is
// open, and the same string picks the steps below.
test.each(["the appointment", "the question before a cancellation", "other free times"])(
  "a move that is answered late, with %s open, is told, and shows the new time there",
  async (open) => {
    const page = await openTimes();
    // Nobody cancels a visit of today.
    await nextWeek(page);
    await times(page).first().click();
    await app.signIn(page);
    await book(page);
    const appointment = page.url();
    // answer gets the promise's resolve function, so that calling it later releases the request
    // that waits on isDue. The empty function is just a first value to satisfy the compiler.
    let answer = () => {};
    const isDue = new Promise<void>((resolve) => {
      answer = resolve;
    });
    await page.route(/reservations\/\d+\?/, async (route) => {
      // Only the move waits. Other requests go on at once, or the appointment could not load again
      // in the meantime.
      if (route.request().method() === "PUT") await isDue;
      await route.continue();
    });
    await button(page, "Change date").click();
    await times(page).first().waitFor();
    const second = await nextWeek(page);
    await times(page).first().click();
    // The wait begins before the click and is awaited after it, so that a request sent at once is
    // not missed.
    const isSent = page.waitForRequest((request) => request.method() === "PUT");
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    // The page may go back only when the move is really on its way. Leaving sooner could mean that
    // no move was ever sent.
    await isSent;
    await page.goBack();
    await page.waitForURL(appointment);
    await button(page, "Change date").waitFor();
    const question = page.getByRole("dialog").getByText("Do you want to cancel this appointment?");
    // With "the appointment" neither branch runs, and the answer arrives on the plain page.
    if (open === "other free times") {
      await button(page, "Change date").click();
      await times(page).first().waitFor();
    } else if (open !== "the appointment") {
      await button(page, "Cancel appointment").click();
      await question.waitFor();
    }
    // From here the clinic gets the move and replies, while the patient is already looking at
    // something else.
    answer();
    await page
      .getByText(new RegExp(`^General medicine: Follow-up visit: .* New time: .*, ${timeOf(second)}\\.$`))
      .waitFor();
    await page.getByText(new RegExp(`, ${timeOf(second)}$`)).waitFor();
    // It asked about the old time.
    await expect.poll(() => question.count()).toBe(0);
  },
);

test.each(sizes)(
  "on %s a patient books a visit, moves it, cancels it, and its times are free again",
  async (_, viewport) => {
    const page = await openTimes(viewport);
    // The address of the first list is kept to return to it at the end, with no appointment being
    // moved.
    const list = page.url();
    const first = await nextWeek(page);
    await times(page).first().click();
    await app.signIn(page);
    await book(page);
    // The number is the last part of the address: one that ends in /print/7100 gives "7100". It
    // names the card in the list below.
    const resid = page.url().split("/").at(-1);

    await button(page, /^Back to (my )?appointments$/).click();
    // The whole card opens it, the strip on top too.
    await visible(page, `res-${resid}`).click({ position: { x: 20, y: 8 } });
    await button(page, "Change date").click();
    await times(page).first().waitFor();
    // The time that the appointment already has must not be offered as its new one, under any
    // insurance.
    expect(await buttonOf(page, first).count()).toBe(0);
    await expectNoBarriers(page);
    const second = await nextWeek(page);
    await times(page).first().click();
    await page
      .getByRole("dialog")
      .getByText(`at ${timeOf(second)}?`)
      .waitFor();
    await expectNoBarriers(page);
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.getByText("Your appointment has been moved.").waitFor();
    await page.getByText(new RegExp(`, ${timeOf(second)}$`)).waitFor();

    await cancel(page);
    await page.getByText("Your appointment is cancelled.").waitFor();
    await expectNoBarriers(page);
    await button(page, "Book again").click();
    await button(page, "See available times").click();
    await times(page).first().waitFor();

    await page.goto(list);
    await times(page).first().waitFor();
    // The list starts at the first week again. One step leads to the week of the first time and
    // another to that of the second, so the ids must be tried in this order.
    for (const id of [first, second]) {
      await nextWeek(page);
      // buttonOf drops the first two numbers and compares the end: 102-5-301-1771930800 is sought
      // as -301-1771930800. Being attached is enough, since the button that fits may be one that
      // is not shown.
      await buttonOf(page, id).first().waitFor({ state: "attached" });
    }
  },
);

test("whoever has come by a link to a service moves another appointment with that one's own service", async () => {
  // The link asks for service 301 with resource 309, but appointment 7003 belongs to service 102
  // with resource 301, and the ids below must begin with these.
  const page = await app.open("?activityid=301&resourceid=309#reservations/print/7003");
  await app.signIn(page);
  await button(page, "Change date").click();
  await times(page).first().waitFor();
  expect(await idOf(page)).toMatch(new RegExp(`^${FOLLOW_UP}-\\d+-301-`));
  await page.goBack();
  await button(page, "Change date").click();
  await times(page).first().waitFor();
  // The service must also survive a reload, when the page has nothing but its address and stored
  // state to go by.
  await page.reload();
  await times(page).first().waitFor();
  expect(await idOf(page)).toMatch(new RegExp(`^${FOLLOW_UP}-`));
});

test("the browser's way forward from a moved appointment moves it again, and books no other", async () => {
  const page = await openTimes();
  await nextWeek(page);
  await times(page).first().click();
  await app.signIn(page);
  await book(page);
  // Needs the list of times to be open for a move. It waits for the confirmation on the
  // appointment's page, so that the next step of the history starts from there.
  const move = async () => {
    await times(page).first().click();
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.waitForURL(/reservations\/.*print\/\d+/);
    await page.getByText("Your appointment has been moved.").waitFor();
  };
  await button(page, "Change date").click();
  await move();
  await page.goForward();
  // The list reached by going forward must still know which appointment it moves: this step looks
  // for a button that begins with "Move to", which a plain booking would not satisfy.
  await move();
  // The numbers at the end are cut off, so "PUT reservations/7100" becomes "PUT reservations/".
  // The order counts too: one booking, then two moves.
  const calls = app.platform.log().map(({ call }) => call.replace(/\d+$/, ""));
  expect(calls.filter((call) => /^(POST|PUT) reservations/.test(call))).toEqual([
    "POST reservations",
    "PUT reservations/",
    "PUT reservations/",
  ]);
});

test("a session that ends during a move leads back to the move, and nothing is booked besides", async () => {
  // Who is asked for no place learns all the same that the new one is in another town.
  app.platform.control({ settings: { areas: { visibility: "0" } } });
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await button(page, "Change date").click();
  await times(page).and(page.locator('[value*="-3-"]')).first().click();
  await page.getByRole("dialog").getByText("Tre Tigli Padova").waitFor();
  const answer = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  // The clinic reports the ended session in the body of an answer with status 200, so the status
  // alone does not show the failure.
  app.platform.control({ fail: [{ match: "PUT reservations", status: 200, answer }] });
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  // Once the patient has signed in again, the appointment itself cannot be loaded. The page must
  // then show a problem and no times, as a time chosen now might be booked as a second visit.
  await page.route("**/reservations/7003?*", (route) => route.abort());
  await app.signIn(page);
  await hook(page, "page-problem").waitFor();
  expect(await times(page).count()).toBe(0);
  // The pattern must be the same string as above, or the blocked route would stay in place.
  await page.unroute("**/reservations/7003?*");
  await hook(page, "page-problem").getByRole("button").first().click();
  await page.getByRole("heading", { name: "Choose a new time" }).waitFor();
  // The first attempt was refused, so the time is chosen and confirmed anew.
  await times(page).first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  await page.getByText("Your appointment has been moved.").waitFor();
});

test("new times are offered to who is signed in, for an appointment that stands, and never for another service", async () => {
  // Nor do they name a doctor whom the clinic hides.
  app.platform.control({ settings: { resources: null } });
  // The address names both an appointment and a service. The search must go by the appointment,
  // which is why the service from the address may not turn up in it.
  const page = await app.open(`#availabilities/query/reservationid=7003&userid=1001&activityid=${FOLLOW_UP}`, phone);
  await app.signIn(page);
  await page.getByRole("heading", { name: "Choose a new time" }).waitFor();
  expect(await page.getByRole("main").innerText()).not.toContain("Dr. ");
  await times(page).first().waitFor();
  // findLast takes the latest search, in case earlier ones are in the log as well.
  const search = app.platform.log().findLast(({ call }) => call.startsWith("GET availabilities"));
  expect(JSON.stringify(search)).not.toContain(`activityid=${FOLLOW_UP}`);

  const other = await app.openBeside(page, "#reservations/print/7003");
  await cancel(other);
  await button(other, "Book again").waitFor();
  // The first window knows nothing of the cancellation in the other. After the reload it must
  // refuse to offer new times and propose a new booking.
  await page.reload();
  await page.getByText("This appointment has been cancelled").waitFor();
  await button(page, "Book again").waitFor();
  await page.goBack();
  expect(page.url()).not.toContain("reservationid");
});

test("who has booked for a child finds the visit among the family's, and moves it for the child", async () => {
  const page = await openTimes(phone);
  await times(page).first().click();
  await app.signIn(page);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  await book(page);
  const resid = /print\/(\d+)/.exec(page.url())?.[1];
  await button(page, "Back to appointments").click();
  await page.getByRole("article").getByText("Anna Rinaldi").first().waitFor();
  await hook(page, `res-${resid}`).getByText("Leo Rinaldi").waitFor();
  await hook(page, `res-${resid}`).getByRole("button").first().click();
  await button(page, "Change date").click();
  await times(page).first().click();
  await page.getByRole("dialog").getByText("Leo Rinaldi").waitFor();
  const search = app.platform.log().findLast(({ call }) => call.startsWith("GET availabilities"));
  // 1002 is the child and 1001 the parent who is signed in. Searching with the parent's number
  // would look for times for the wrong patient.
  expect(search?.query).toContain("userid=1002");
});

test("a one-time user sees the appointment, cannot change it, and ends the session", async () => {
  const page = await openTimes();
  await times(page).first().click();
  await app.signIn(page, "eva.novak");
  await book(page);
  await page.getByText("You cannot change this appointment online.").waitFor();
  expect(await button(page, /^(Change date|Cancel appointment)$/).count()).toBe(0);
  await expectNoBarriers(page);
  await page.getByRole("main").getByRole("button", { name: "Sign out" }).click();
  // The session is over once the address has left the appointments. Going back before that would
  // not test what remains after signing out.
  await page.waitForURL((url) => !url.hash.startsWith("#reservations"));
  await page.goBack();
  await page.getByText("What do you need?").waitFor();
  // The whole body is read, so that the name may not linger in a header or menu either.
  expect(await page.innerText("body")).not.toContain("Novak");
});

test.each(sizes)("on %s it is plain to see that an appointment can no longer be cancelled", async (_, viewport) => {
  const page = await app.open("#reservations", viewport);
  await app.signIn(page);
  await page.getByRole("article").first().click();
  await button(page, "Cancel appointment").click();
  const alert = page.getByText(/^You can cancel online only until/);
  await alert.waitFor();
  // Nothing lies over it once the page has come to rest.
  await expect.poll(() => isSeen(alert)).toBe(true);
});

test("a clinic whose system fails leaves the appointment in sight, to try again", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  const answer = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" };
  const told = page.getByText(/^This is not possible right now/);
  // The page also loads the documents of 7003, and that call begins with the same words as the
  // failure set below. Waiting for it keeps it from taking the error that is meant for the click.
  await expect.poll(() => app.platform.log().some(({ call }) => call.endsWith("7003/downloads"))).toBe(true);
  app.platform.control({ fail: [{ match: "GET reservations/7003", status: 200, answer }] });
  // Here the clinic already fails when the page asks for the appointment, before any reason is
  // chosen. Further down it fails at the cancellation itself.
  await button(page, "Cancel appointment").click();
  await told.waitFor();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await button(page, "Search again").count()).toBe(0);
  await button(page, "Close").click();
  await told.waitFor({ state: "detached" });
  app.platform.control({ fail: [{ match: "DELETE reservations", status: 200, answer }] });
  await cancel(page);
  await told.waitFor();
  // Clears whatever failure is left, so that the same steps can succeed on the same page.
  app.platform.control({ fail: [] });
  await cancel(page);
  await page.getByText("Your appointment is cancelled.").waitFor();
});

test("the clinic is asked once to cancel, also by a double tap", async () => {
  const page = await app.open("#reservations/print/7013", phone);
  await app.signIn(page);
  await button(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("The clinic will cancel this appointment for you").waitFor();
  await dialog.getByRole("button", { name: "Cancel appointment" }).dblclick();
  await page.getByText("Your request has been sent").waitFor();
  // The log is read after the confirmation has appeared. Two entries would mean that the second
  // tap had sent a request of its own.
  expect(app.platform.log().filter(({ call }) => call.endsWith("_apprequest"))).toHaveLength(1);
});

test("whoever looks at the app again sees what the clinic has cancelled meanwhile, as soon as there is a network", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await button(page, "Change date").waitFor();
  // Changes the record behind the open page's back. If 7003 were missing, the empty object would
  // take the change and the last wait would time out.
  Object.assign(appointments(app.platform.clinic).get("7003") ?? {}, { is_pending: pending.cancelledByClinic });
  await page.context().setOffline(true);
  await app.lookAway(page, 20);
  await app.pass(60);
  // Without a network the page keeps the appointment as it knew it, instead of emptying or showing
  // an error in its place.
  expect(await button(page, "Change date").isVisible()).toBe(true);
  await page.context().setOffline(false);
  // Nobody clicks or looks away again: the return of the network must be enough to bring the news.
  await button(page, "Book again").waitFor();
});

test.each(sizes)("on %s nobody confirms or keeps a time that they have not seen", async (_, size) => {
  const one = appointments(app.platform.clinic).get("7003");
  if (!one) throw new Error("There is no such visit");
  const { start } = one;
  // Puts the present about 48 hours before the visit, when the page offers to confirm it.
  app.platform.control({ clock: new Date((start - 48 * 3600) * 1000).toISOString() });
  const page = await app.open("#reservations/print/7003", size);
  await app.signIn(page);
  /** The clinic moves the visit while its page stands open. */
  const move = (hours: number) => {
    // The hours count from the first start, not from the last move: for a visit at 11:00, move(1)
    // gives 12:00 and move(2) then gives 13:00. The visit lasts 1200 seconds, or 20 minutes.
    Object.assign(one, { start: start + hours * 3600, end: start + hours * 3600 + 1200 });
    return new Date(one.start * 1000).toISOString().slice(11, 16);
  };
  const coming = button(page, "I am coming");
  const dialog = page.getByRole("dialog");
  await coming.waitFor();

  const second = move(1);
  // The page still shows the old hour. The click must not confirm at once, but name the new hour
  // and ask again.
  await coming.click();
  await page
    .getByRole("dialog", { name: new RegExp(`^The appointment has been moved. New time: .+, ${second}`) })
    .waitFor();
  await dialog.getByRole("button", { name: "Decide later" }).click();
  await page.getByText(new RegExp(`, ${second}$`)).waitFor();
  // Deciding later must leave the clinic's record as it was, with nothing confirmed.
  expect(one.is_pending).toBe(pending.approved);

  const third = move(2);
  await button(page, "Cancel appointment").click();
  // The question before a cancellation already names the new hour, and keeping the visit must
  // bring that hour to the page as well.
  await dialog.getByText(new RegExp(`, ${third}$`)).waitFor();
  await dialog.getByRole("button", { name: "Keep appointment" }).click();
  await dialog.waitFor({ state: "detached" });
  await page.getByText(new RegExp(`, ${third}$`)).waitFor();

  // By then it is too early to say.
  move(100);
  // The visit is now about 148 hours away instead of 50, so the button has to go, and the click
  // must confirm nothing.
  await coming.click();
  await page.getByText("The appointment has been moved. New time:").waitFor();
  await coming.waitFor({ state: "detached" });
  expect(one.is_pending).toBe(pending.approved);

  move(3);
  await page.reload();
  await coming.waitFor();
  // The page has just loaded the visit at three hours past its first start, so this change makes
  // it outdated once more. This time the patient accepts the hour in the dialog, and the record
  // must say confirmed.
  move(4);
  await coming.click();
  await dialog.getByRole("button", { name: "I am coming" }).click();
  await page.getByText("Thank you, we look forward to seeing you.").waitFor();
  expect(one.is_pending).toBe(pending.confirmed);
});

test("a visit that the clinic has removed does not stay open, whether its patient looks again or cancels it", async () => {
  const { clinic } = app.platform;
  const page = await app.open("#reservations/print/7011", phone);
  await app.signIn(page);
  const one = appointments(clinic).get("7011");
  if (!one) throw new Error("There is no such visit");
  // Two rounds with the same visit: first the patient looks at the app again, then tries to
  // cancel. Each waits until the visit is shown before removing it, because the message has to
  // name a visit that only the page still remembers.
  for (const act of [() => app.lookAway(page, 20), () => button(page, "Cancel appointment").click()]) {
    await button(page, "Cancel appointment").waitFor();
    appointments(clinic).delete("7011");
    await act();
    await page
      .getByText("The clinic no longer has this appointment: Eye care: Eye examination, Tue 24 February, 11:00.")
      .waitFor();
    await page.waitForURL(/#reservations$/);
    // The same record goes back into the store, and the visit is opened from the list, so that the
    // next round finds the page as the first one did.
    appointments(clinic).set("7011", one);
    await page.reload();
    await hook(page, "res-7011").getByRole("button").click();
  }
});
