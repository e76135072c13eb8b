/*
 * Takes patients through booking, rescheduling, cancelling, confirming and refusing appointments,
 * and checks what the page shows as well as what the demo platform has stored or received. The
 * helpers cover the common steps: openSlotList leads to the slots, openNextWeek moves on and
 * returns a slot id, and book and cancel complete the flow. The time within a slot id is later
 * compared with the time on the page. Some tests act as the clinic or as another window by
 * changing the appointment store directly, which the open page notices only when it next asks the
 * platform. Failures are simulated in the browser with routes, or on the platform with
 * app.platform.control.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

/**
 * The service that most of the flows here book. Its number is also the first part of the slot ids,
 * which the tests of the search rely on.
 */
const FOLLOW_UP_ACTIVITY_ID = 102;

/**
 * Leaves out hidden elements with the same test id, because a click on a locator that matches
 * several elements fails.
 */
const getVisibleByTestId = (page: Page, name: string) => getByTestId(page, name).filter({ visible: true });
const getSlotButtons = (page: Page) => getVisibleByTestId(page, "availabilities-slot-btn");
const getButton = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
/**
 * Waits for a slot button if there is none yet. A button without a value gives an empty string.
 */
const getFirstSlotId = async (page: Page) => (await getSlotButtons(page).first().getAttribute("value")) ?? "";
/** Finds the button of a slot for any insurance, because a slot has a different id for each insurance. */
const getSlotButtonById = (page: Page, id: string) => page.locator(`button[value$="${id.replace(/^\d+-\d+/, "")}"]`);
/**
 * The last part of a slot id is the start in seconds since 1970. For an id that ends in
 * -1770213600, the date is 2026-02-04T14:00:00.000Z and the result is 14:00. The UTC time is
 * compared directly with the time on the page, so no time zone is applied.
 */
const getSlotTime = (id: string) => new Date(Number(id.split("-").at(-1)) * 1000).toISOString().slice(11, 16);

async function openSlotList(viewport = desktop): Promise<Page> {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP_ACTIVITY_ID}`, viewport);
  // Callers can use the slots at once, because the page is returned only after the first one is
  // visible.
  await getSlotButtons(page).first().waitFor();
  return page;
}

/** Opens the next week, and returns the id of its first slot. */
async function openNextWeek(page: Page): Promise<string> {
  // Must be read before the click, because it is the only way to tell the new week from the old
  // one.
  const previousId = await getFirstSlotId(page);
  await getButton(page, "Next week").first().click();
  // The old slots may remain for a moment, or there may be none while the week loads. Counting
  // first prevents getFirstSlotId from waiting for a button that is not there yet.
  await expect
    .poll(async () => (await getSlotButtons(page).count()) > 0 && (await getFirstSlotId(page)) !== previousId)
    .toBe(true);
  return getFirstSlotId(page);
}

/**
 * Needs a signed-in patient on the summary of the chosen slot. When it returns, the address ends
 * with the number of the new appointment, which some callers read from there.
 */
async function book(page: Page): Promise<void> {
  await getVisibleByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/reservations\/userid\/\d+\/print\/\d+/);
  await page.getByText("Your appointment is booked.").waitFor();
}

/**
 * Starts on the page of an appointment and chooses the first reason in the list. It returns right
 * after the last click without waiting for a result, because some callers expect an error instead
 * of a cancellation.
 */
async function cancel(page: Page): Promise<void> {
  await getButton(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /Why do you want to cancel/ }).click();
  // The options are looked up in the whole page, so it does not matter whether the list is
  // rendered inside the dialog.
  await page.getByRole("option").first().click();
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
}

test("rescheduling and cancelling succeed although the platform's responses are lost", async () => {
  const page = await openSlotList();
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  await book(page);
  // Matches only requests for a single appointment, which have a number before the question mark,
  // and not those for the list.
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (!["PUT", "DELETE"].includes(route.request().method())) return route.fallback();
    // The request reaches the platform and takes effect there. Aborting the route afterwards hides
    // the response, so the app sees a network error although the change has been made.
    await route.fetch();
    await route.abort();
  });
  await getButton(page, "Change date").click();
  await getSlotButtons(page).first().waitFor();
  const secondSlotId = await openNextWeek(page);
  await getSlotButtons(page).first().click();
  await page.getByRole("dialog").getByRole("listitem").first().waitFor();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  // The time must be at the end of the text, as in ", 14:30", so that a time elsewhere in a
  // sentence does not count.
  await page.getByText(new RegExp(`, ${getSlotTime(secondSlotId)}$`)).waitFor();

  await cancel(page);
  await page.getByText("Your appointment is cancelled.").waitFor();
  await getButton(page, "Book again").waitFor();
  // A cancelled appointment no longer offers to add documents.
  expect(await page.getByText("Add a document").count()).toBe(0);
});

test("an offered earlier slot is shown as not booked, and replaces the appointment when the patient accepts it", async () => {
  // Creates the demo appointments before the clock moves to the day before the offered slot. On that day, the clinic
  // asks patients to confirm an appointment.
  appointments(app.platform.clinic);
  app.platform.control({ clock: "2026-02-09T10:00:10Z" });
  const page = await app.open("#login", phone);
  await app.signIn(page);
  // Changes only the part after #, so the app stays loaded and the patient stays signed in.
  await page.evaluate(() => location.assign("#reservations"));
  const card = getByTestId(page, "res-7048");
  await card.getByText("Offered, not booked").waitFor();
  await card.getByText("Instead of Tue 24 February, 11:00").waitFor();
  await card.getByRole("button").click();
  const offerExplanation = page.getByText(
    /your later appointment will be cancelled: .+, Tue 24 February, 11:00\. You still have to pay €\s100 for the earlier appointment\./,
  );
  // It is too late to refuse the offered slot. The patient can ignore the offer and keep the appointment.
  await offerExplanation
    .filter({ hasText: /If you do not take this time, your appointment stays as it is\.$/ })
    .waitFor();
  for (const name of ["I am coming", "Change date", "Add to my calendar", "Refuse this time"])
    expect(await getButton(page, name).count()).toBe(0);
  expect(await page.getByText("Check-in").count()).toBe(0);
  await expectAccessibleWithoutOverflow(page);
  // The list cannot be refreshed any more, but must still show only one appointment.
  await page.route(/reservations\?/, (request) => request.abort());
  await getButton(page, "Take the earlier time").click();
  await page.getByText("The new time is yours.").waitFor();
  await getButton(page, "I am coming").waitFor();
  await page.getByText("Confirmed", { exact: true }).waitFor();
  await getButton(page, "Back to appointments").click();
  await card.getByText("Confirmed", { exact: true }).waitFor();
  // The accepted slot replaces appointment 7011, so its card has to disappear even though the list
  // could not be loaded again.
  expect(await getByTestId(page, "res-7011").count()).toBe(0);
});

test("a patient who refuses an earlier slot keeps the appointment, and can no longer accept the slot in another window", async () => {
  const offeredAppointment = appointments(app.platform.clinic).get("7048");
  if (!offeredAppointment) throw new Error("The clinic offers no earlier time");
  // Kept in order to restore the offer after the first part of the test has emptied this field.
  const { replaceable_resid } = offeredAppointment;
  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate(() => location.assign("#reservations"));
  await getByTestId(page, "res-7048").getByRole("button").click();
  const refuseButton = getButton(page, "Refuse this time");
  await refuseButton.waitFor();

  // Simulates that the patient has accepted the earlier slot in another window.
  offeredAppointment.replaceable_resid = "";
  await refuseButton.click();
  await page.getByText("You have already accepted this time").waitFor();
  await page.getByText("Confirmed", { exact: true }).waitFor();
  offeredAppointment.replaceable_resid = replaceable_resid;
  // The page shows the appointment as confirmed by now, and only loading it again brings the
  // restored offer back.
  await page.reload();
  // Has to be opened before the refusal, so that this window still shows an offer that is out of
  // date later on.
  const otherWindow = await app.openAnotherWindow(page, "#reservations/userid/1001/print/7048");
  const acceptButton = getButton(otherWindow, "Take the earlier time");
  await acceptButton.waitFor();

  await refuseButton.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Your appointment on Tue 24 February, 11:00 stays as it is.").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await dialog.getByRole("button", { name: "Refuse this time" }).click();
  await page.getByText("You refused the earlier time. Your appointment on Tue 24 February, 11:00 stays").waitFor();
  // After the refusal, the app leads to the original appointment, which is 7011, and not back to
  // the refused one.
  await page.waitForURL(/print\/7011$/);
  await page.getByText("Confirmed by you").waitFor();
  // Refusing the offer is stored as a cancellation by the patient, but only for the offered
  // appointment.
  expect(offeredAppointment.is_pending).toBe(appointmentStatus.cancelledByPatient);
  // Going back does not open the refused offer again.
  await page.goBack();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  // The other window still shows the offer, but must not say that the patient has accepted it.
  await acceptButton.click();
  await otherWindow.getByText("This time is no longer available.").waitFor();
});

test.each(["the appointment", "the cancellation dialog", "the list of slots"])(
  "a patient who has opened %s sees the new time as soon as a slow rescheduling succeeds",
  async (openedView) => {
    const page = await openSlotList();
    // Chooses a later appointment, because one on the same day cannot be cancelled.
    await openNextWeek(page);
    await getSlotButtons(page).first().click();
    await app.signIn(page);
    await book(page);
    const appointmentUrl = page.url();
    // Holds back the request that moves the appointment until releaseResponse is called. This
    // gives the test time to open another view.
    const releaseResponse = await delayRequests(page, /reservations\/\d+\?/, "PUT");
    await getButton(page, "Change date").click();
    await getSlotButtons(page).first().waitFor();
    const secondSlotId = await openNextWeek(page);
    await getSlotButtons(page).first().click();
    // Starts to listen before the click, because a request that is sent earlier than the listener
    // exists would be missed.
    const sentRequest = page.waitForRequest((request) => request.method() === "PUT");
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await sentRequest;
    // Leaves the list only after the request has been sent. Going back earlier could prevent the
    // rescheduling instead of overtaking it.
    await page.goBack();
    await page.waitForURL(appointmentUrl);
    await getButton(page, "Change date").waitFor();
    const cancelQuestion = page.getByRole("dialog").getByText("Do you want to cancel this appointment?");
    // The appointment itself is already open after going back, so only the other two views need
    // more steps.
    if (openedView === "the list of slots") {
      await getButton(page, "Change date").click();
      await getSlotButtons(page).first().waitFor();
    } else if (openedView !== "the appointment") {
      await getButton(page, "Cancel appointment").click();
      await cancelQuestion.waitFor();
    }
    releaseResponse();
    // This message ends with a full stop after the time, while the line of the appointment below
    // ends with the time itself. The two patterns therefore find different texts, and both have to
    // show the new time.
    await page
      .getByText(new RegExp(`^General medicine: Follow-up visit: .* New time: .*, ${getSlotTime(secondSlotId)}\\.$`))
      .waitFor();
    await page.getByText(new RegExp(`, ${getSlotTime(secondSlotId)}$`)).waitFor();
    // The dialog closes, because its question was about the old time.
    await expect.poll(() => cancelQuestion.count()).toBe(0);
  },
);

test.each(viewports)(
  "on %s a patient books, reschedules and cancels an appointment, and its slots are free again",
  async (_, viewport) => {
    const page = await openSlotList(viewport);
    const slotListUrl = page.url();
    const firstSlotId = await openNextWeek(page);
    await getSlotButtons(page).first().click();
    await app.signIn(page);
    await book(page);
    // The last part of the address is the number of the appointment, so an address that ends in
    // print/7101 gives 7101.
    const resid = page.url().split("/").at(-1);

    await getButton(page, /^Back to (my )?appointments$/).click();
    // The whole card opens the appointment, not only its button.
    await getVisibleByTestId(page, `res-${resid}`).click({ position: { x: 20, y: 8 } });
    await getButton(page, "Change date").click();
    await getSlotButtons(page).first().waitFor();
    // The slot of the appointment itself is taken, so it must not be offered as a new time.
    expect(await getSlotButtonById(page, firstSlotId).count()).toBe(0);
    await expectAccessibleWithoutOverflow(page);
    const secondSlotId = await openNextWeek(page);
    await getSlotButtons(page).first().click();
    await page
      .getByRole("dialog")
      .getByText(`at ${getSlotTime(secondSlotId)}?`)
      .waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.getByText("Your appointment has been moved.").waitFor();
    await page.getByText(new RegExp(`, ${getSlotTime(secondSlotId)}$`)).waitFor();

    await cancel(page);
    await page.getByText("Your appointment is cancelled.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await getButton(page, "Book again").click();
    await getButton(page, "See available times").click();
    await getSlotButtons(page).first().waitFor();

    await page.goto(slotListUrl);
    await getSlotButtons(page).first().waitFor();
    for (const id of [firstSlotId, secondSlotId]) {
      // Each round moves one week further. The first slot is one week after the start of the list
      // and the second slot another week later, so the ids must stay in this order.
      await openNextWeek(page);
      // It is enough that the button is in the page, because a slot that is free again may be in a
      // part that is not visible.
      await getSlotButtonById(page, id).first().waitFor({ state: "attached" });
    }
  },
);

test("rescheduling searches for the appointment's service, not for the one in the link that opened the app", async () => {
  // The link names another service than the one of appointment 7003, and the app must not mix them
  // up.
  const page = await app.open("?activityid=301&resourceid=309#reservations/print/7003");
  await app.signIn(page);
  await getButton(page, "Change date").click();
  await getSlotButtons(page).first().waitFor();
  // The first part of the id is the service, so 102 has to be there. The 301 in the third place
  // only happens to equal the service number in the link.
  expect(await getFirstSlotId(page)).toMatch(new RegExp(`^${FOLLOW_UP_ACTIVITY_ID}-\\d+-301-`));
  await page.goBack();
  await getButton(page, "Change date").click();
  await getSlotButtons(page).first().waitFor();
  // The search must still use the service of the appointment when the app starts again from the
  // address alone.
  await page.reload();
  await getSlotButtons(page).first().waitFor();
  expect(await getFirstSlotId(page)).toMatch(new RegExp(`^${FOLLOW_UP_ACTIVITY_ID}-`));
});

test("going forward in the browser reschedules the same appointment again instead of booking another one", async () => {
  const page = await openSlotList();
  await openNextWeek(page);
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  await book(page);
  // Expects the list of slots to be open, and ends on the page of the appointment with the message
  // about the move.
  const reschedule = async () => {
    await getSlotButtons(page).first().click();
    await page
      .getByRole("dialog")
      .getByRole("button", { name: /^Move to/ })
      .click();
    await page.waitForURL(/reservations\/.*print\/\d+/);
    await page.getByText("Your appointment has been moved.").waitFor();
  };
  await getButton(page, "Change date").click();
  await reschedule();
  // The list of slots is the next entry in the browser's history, so this opens it again without
  // the button "Change date".
  await page.goForward();
  await reschedule();
  // Removes the number at the end, so that PUT reservations/7101 becomes PUT reservations/ and the
  // comparison does not depend on the number of the new appointment.
  const sentRequests = app.platform.log().map(({ call }) => call.replace(/\d+$/, ""));
  // One POST creates the appointment and the two PUT requests move it. A second POST would mean
  // that going forward had booked another appointment.
  expect(sentRequests.filter((call) => /^(POST|PUT) reservations/.test(call))).toEqual([
    "POST reservations",
    "PUT reservations/",
    "PUT reservations/",
  ]);
});

test("a patient whose session expires while rescheduling continues after the sign-in, even if loading fails at first", async () => {
  // The dialog names the new location, although this clinic's search does not ask for one.
  app.platform.control({ settings: { areas: { visibility: "0" } } });
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await getButton(page, "Change date").click();
  // Both conditions apply to the same button: a visible slot whose id contains -3-. The dialog
  // must then name the location in Padova.
  await getSlotButtons(page).and(page.locator('[value*="-3-"]')).first().click();
  await page.getByRole("dialog").getByText("Tre Tigli Padova").waitFor();
  // The platform reports the expired session in the body of the response, with status 200. The app
  // therefore has to look at the content to know that a new sign-in is needed.
  const response = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "PUT reservations", status: 200, answer: response }] });
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  // Is in place before the sign-in, so that loading the appointments fails right after it.
  await page.route("**/reservations?*", (route) => route.abort());
  await app.signIn(page);
  await getByTestId(page, "page-problem").waitFor();
  // Without the appointment the app cannot know what to reschedule, so it must not offer slots
  // that could be taken for a new booking.
  expect(await getSlotButtons(page).count()).toBe(0);
  // Needs the same pattern as the route above, since Playwright removes a route by its pattern.
  await page.unroute("**/reservations?*");
  await getByTestId(page, "page-problem").getByRole("button").first().click();
  await page.getByRole("heading", { name: "Choose a new time" }).waitFor();
  // The slot has to be chosen again, because the sign-in interrupted the first attempt.
  await getSlotButtons(page).first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  await page.getByText("Your appointment has been moved.").waitFor();
});

test("rescheduling requires a sign-in and an active appointment, and never changes the service", async () => {
  // The page must not name the doctor, because this clinic hides its doctors.
  app.platform.control({ settings: { resources: null } });
  // Opens the search directly with the number of an appointment, as a saved address would. The
  // service in this address must not decide what is searched.
  const page = await app.open(
    `#availabilities/query/reservationid=7003&userid=1001&activityid=${FOLLOW_UP_ACTIVITY_ID}`,
    phone,
  );
  await app.signIn(page);
  await page.getByRole("heading", { name: "Choose a new time" }).waitFor();
  expect(await page.getByRole("main").innerText()).not.toContain("Dr. ");
  await getSlotButtons(page).first().waitFor();
  // Takes the latest search, because there may have been others before it.
  const searchRequest = app.platform.log().findLast(({ call }) => call.startsWith("GET availabilities"));
  expect(JSON.stringify(searchRequest)).not.toContain(`activityid=${FOLLOW_UP_ACTIVITY_ID}`);

  const otherWindow = await app.openAnotherWindow(page, "#reservations/print/7003");
  // The first window learns of this cancellation only when it is reloaded below.
  await cancel(otherWindow);
  await getButton(otherWindow, "Book again").waitFor();
  await page.reload();
  await page.getByText("This appointment has been cancelled").waitFor();
  await getButton(page, "Book again").waitFor();
  // The address for rescheduling must not remain in the history, or going back would lead to a
  // cancelled appointment once more.
  await page.goBack();
  expect(page.url()).not.toContain("reservationid");
});

test("an appointment for a child is listed with those of the family and rescheduled for the child", async () => {
  const page = await openSlotList(phone);
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  // Chooses the child on the summary page before booking, so that the appointment belongs to Leo
  // and not to the person who signed in.
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  await book(page);
  // Takes the digits after print/, so an address with print/7101 gives 7101.
  const resid = /print\/(\d+)/.exec(page.url())?.[1];
  await getButton(page, "Back to appointments").click();
  await page.getByRole("article").getByText("Anna Rinaldi").first().waitFor();
  await getByTestId(page, `res-${resid}`).getByText("Leo Rinaldi").waitFor();
  await getByTestId(page, `res-${resid}`).getByRole("button").first().click();
  await getButton(page, "Change date").click();
  await getSlotButtons(page).first().click();
  await page.getByRole("dialog").getByText("Leo Rinaldi").waitFor();
  // The list of slots has been loaded at least twice by now, and only the last search belongs to
  // the rescheduling.
  const searchRequest = app.platform.log().findLast(({ call }) => call.startsWith("GET availabilities"));
  // The search has to ask for times for the child, not for the signed-in parent.
  expect(searchRequest?.query).toContain("userid=1002");
});

test("a relative's appointment that only the clinic's own system stores is rescheduled and cancelled", async () => {
  const reservedResid = "7018";
  const page = await app.open(`#reservations/print/${reservedResid}`, phone);
  await app.signIn(page);
  await getButton(page, "Change date").click();
  await getSlotButtons(page).first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  // Only the end of the message is matched, because the appointment belongs to a relative and the
  // text need not begin as it does for the patient's own.
  await page.getByText("has been moved.").waitFor();
  await cancel(page);
  await page.getByText("appointment is cancelled.").waitFor();
  // Reads the store as well, because the message alone would not prove that the platform has
  // cancelled the appointment.
  expect(appointments(app.platform.clinic).get(reservedResid)?.is_pending).toBe(appointmentStatus.cancelledByPatient);
});

test("a one-time user sees the appointment, cannot change it, and can sign out", async () => {
  const page = await openSlotList();
  await getSlotButtons(page).first().click();
  await app.signIn(page, "eva.novak");
  await book(page);
  await page.getByText("You cannot change this appointment online.").waitFor();
  expect(await getButton(page, /^(Change date|Cancel appointment)$/).count()).toBe(0);
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("main").getByRole("button", { name: "Sign out" }).click();
  // Signing out has to leave the pages with appointments before the test goes back, otherwise it
  // would not check the history at all.
  await page.waitForURL((url) => !url.hash.startsWith("#reservations"));
  await page.goBack();
  await page.getByText("What do you need?").waitFor();
  // Neither the history nor the page may bring back the name of the person who has signed out.
  expect(await page.innerText("body")).not.toContain("Novak");
});

test.each(viewports)(
  "on %s a message on the screen says that an appointment can no longer be cancelled online",
  async (_, viewport) => {
    const page = await app.open("#reservations", viewport);
    await app.signIn(page);
    await page.getByRole("article").first().click();
    // The button is there although the deadline has passed. The click leads to the explanation
    // instead of a cancellation.
    await getButton(page, "Cancel appointment").click();
    const alert = page.getByText(/^You can cancel online only until/);
    await alert.waitFor();
    // Waits until no other element covers the alert.
    await expect.poll(() => isVisibleOnScreen(alert)).toBe(true);
  },
);

test("an appointment stays on the page when the clinic's system fails, and can be cancelled later", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  const response = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" };
  const errorMessage = page.getByText(/^This is not possible right now/);
  // Waits for the request for the documents, so that the page has loaded before the requests for
  // reservations start to fail. Otherwise the failure could hit the loading instead of the click.
  await expect.poll(() => app.platform.log().some(({ call }) => call.endsWith("7003/downloads"))).toBe(true);
  app.platform.control({ fail: [{ match: "GET reservations", times: 0, status: 200, answer: response }] });
  // The app asks the platform for the current state of the appointment before it lets the patient
  // cancel. That request fails here, so the dialog closes again and the error remains.
  await getButton(page, "Cancel appointment").click();
  await errorMessage.waitFor();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The appointment is still there, so the page must not send the patient to a new search.
  expect(await getButton(page, "Search again").count()).toBe(0);
  await getButton(page, "Close").click();
  await errorMessage.waitFor({ state: "detached" });
  // Reading works again from here on, so the dialog stays open and a reason can be chosen. Only
  // the request that cancels the appointment fails next.
  app.platform.control({ fail: [] });
  app.platform.control({ fail: [{ match: "DELETE reservations", status: 200, answer: response }] });
  await cancel(page);
  await errorMessage.waitFor();
  app.platform.control({ fail: [] });
  // Repeats all steps from the page of the appointment, which shows that the failed attempt has
  // left it usable.
  await cancel(page);
  await page.getByText("Your appointment is cancelled.").waitFor();
});

test("a double tap sends only one request to cancel an appointment", async () => {
  const page = await app.open("#reservations/print/7013", phone);
  await app.signIn(page);
  await getButton(page, "Cancel appointment").click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("The clinic will cancel this appointment for you").waitFor();
  // Both clicks arrive before the response, so the app has to ignore the second one itself.
  await dialog.getByRole("button", { name: "Cancel appointment" }).dblclick();
  await page.getByText("Your request has been sent").waitFor();
  // Counts the requests that reached the platform, because a second one might not be noticeable on
  // the page.
  expect(app.platform.log().filter(({ call }) => call.endsWith("_apprequest"))).toHaveLength(1);
});

test("the page of an appointment refreshes when the phone has a network again, and shows a cancellation by the clinic", async () => {
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  await getButton(page, "Change date").waitFor();
  // Changes the stored appointment without telling the open page, as a cancellation by the clinic
  // would.
  Object.assign(appointments(app.platform.clinic).get("7003") ?? {}, {
    is_pending: appointmentStatus.cancelledByClinic,
  });
  // Goes offline before the app returns to the foreground, so that the refresh at that moment
  // cannot succeed.
  await page.context().setOffline(true);
  await app.hideAndReturn(page, 20);
  await app.advanceTime(60);
  // The old state stays visible while there is no network, even after a minute, instead of giving
  // way to an error.
  expect(await getButton(page, "Change date").isVisible()).toBe(true);
  await page.context().setOffline(false);
  await getButton(page, "Book again").waitFor();
});

test.each(viewports)(
  "on %s a patient sees the new time of a rescheduled appointment before confirming or cancelling it",
  async (_, viewport) => {
    const appointment = appointments(app.platform.clinic).get("7003");
    if (!appointment) throw new Error("There is no such appointment");
    const { start } = appointment;
    // Sets the clock to 48 hours before the appointment, when the patient can already confirm it.
    // The start is in seconds and Date expects milliseconds, hence the factor of 1000.
    app.platform.control({ clock: new Date((start - 48 * 3600) * 1000).toISOString() });
    const page = await app.open("#reservations/print/7003", viewport);
    await app.signIn(page);
    /** Reschedules the appointment as the clinic would, while its page is open. Returns the new time. */
    const rescheduleByClinic = (hoursLater: number) => {
      // The hours count from the original start, not from the latest one: a call with 1 and then
      // with 2 moves the appointment by two hours in total. The end is 1200 seconds, or 20
      // minutes, after the start.
      Object.assign(appointment, { start: start + hoursLater * 3600, end: start + hoursLater * 3600 + 1200 });
      return new Date(appointment.start * 1000).toISOString().slice(11, 16);
    };
    const confirmButton = getButton(page, "I am coming");
    const dialog = page.getByRole("dialog");
    await confirmButton.waitFor();

    const firstNewTime = rescheduleByClinic(1);
    // The page still shows the old time. The app has to notice the change at this click and ask
    // again instead of confirming at once.
    await confirmButton.click();
    await page
      .getByRole("dialog", { name: new RegExp(`^The appointment has been moved. New time: .+, ${firstNewTime}`) })
      .waitFor();
    await dialog.getByRole("button", { name: "Decide later" }).click();
    await page.getByText(new RegExp(`, ${firstNewTime}$`)).waitFor();
    // Learning the new time and postponing the decision must not count as a confirmation.
    expect(appointment.is_pending).toBe(appointmentStatus.approved);

    const secondNewTime = rescheduleByClinic(2);
    await getButton(page, "Cancel appointment").click();
    // The dialog for cancelling must name the new time too, so that the patient knows which
    // appointment is at stake.
    await dialog.getByText(new RegExp(`, ${secondNewTime}$`)).waitFor();
    await dialog.getByRole("button", { name: "Keep appointment" }).click();
    await dialog.waitFor({ state: "detached" });
    await page.getByText(new RegExp(`, ${secondNewTime}$`)).waitFor();

    // The new time is so far ahead that the patient cannot confirm it yet.
    rescheduleByClinic(100);
    // The appointment is now 148 hours away, so the click brings only the message, and the button
    // disappears.
    await confirmButton.click();
    await page.getByText("The appointment has been moved. New time:").waitFor();
    await confirmButton.waitFor({ state: "detached" });
    expect(appointment.is_pending).toBe(appointmentStatus.approved);

    // Three hours after the original start is 51 hours away, close enough to confirm. The page has
    // to be reloaded because its button is gone.
    rescheduleByClinic(3);
    await page.reload();
    await confirmButton.waitFor();
    rescheduleByClinic(4);
    // The appointment has moved once more since the reload, so the confirmation takes a second
    // click in the dialog with the new time.
    await confirmButton.click();
    await dialog.getByRole("button", { name: "I am coming" }).click();
    await page.getByText("Thank you, we look forward to seeing you.").waitFor();
    expect(appointment.is_pending).toBe(appointmentStatus.confirmed);
  },
);

test("the page of an appointment that the clinic has removed closes with a message", async () => {
  const { clinic } = app.platform;
  const page = await app.open("#reservations/print/7011", phone);
  await app.signIn(page);
  const appointment = appointments(clinic).get("7011");
  if (!appointment) throw new Error("There is no such appointment");
  // The app can discover the removal in two ways: when it returns to the foreground, and when the
  // patient wants to cancel. Both have to end with the same message and in the list.
  for (const refreshAppointment of [
    () => app.hideAndReturn(page, 20),
    () => getButton(page, "Cancel appointment").click(),
  ]) {
    // Ensures that the page shows the appointment before it is removed, in both rounds.
    await getButton(page, "Cancel appointment").waitFor();
    appointments(clinic).delete("7011");
    await refreshAppointment();
    await page
      .getByText("The clinic no longer has this appointment: Eye care: Eye examination, Tue 24 February, 11:00.")
      .waitFor();
    await page.waitForURL(/#reservations$/);
    // Puts the appointment back and opens it from the list, so that the next round starts like the
    // first one.
    appointments(clinic).set("7011", appointment);
    await page.reload();
    await getByTestId(page, "res-7011").getByRole("button").click();
  }
});
