/*
 * Drives the app in a browser through booking an appointment, from the free slots and the sign-in
 * to the summary and the booked appointment. Tests usually reach the summary with chooseFirstSlot
 * and app.signIn, and then press the button that getBookButton finds. They check the page and
 * often, with countBookings, the requests that reached the platform, because a page can look right
 * after a repeated booking. Platform errors are set up through app.platform.control, and slow or
 * lost connections through page.route. Both have to be in place before the click that sends the
 * affected request.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

const FOLLOW_UP_ACTIVITY_ID = 102;
const ELECTROCARDIOGRAM_ACTIVITY_ID = 202;
const PHYSIOTHERAPY_ACTIVITY_ID = 702;

/**
 * A locator searches the page again at each use, so this can be called before the button exists.
 * The page is a parameter because one test has two windows open.
 */
const getBookButton = (page: Page) => getByTestId(page, "summary-book-btn");

/** Opens the free slots of a service and chooses the first one. */
async function chooseFirstSlot(activityid: number, viewport = desktop, query = ""): Promise<Page> {
  // The query is one part of the hash route, so its equals sign is encoded as %3D. For service
  // 102, the route is #availabilities/query/activityid%3D102.
  const page = await app.open(`${query}#availabilities/query/activityid%3D${activityid}`, viewport);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  return page;
}

/**
 * Counts the booking requests that reached the platform, whether it accepted them or not. A
 * refused booking counts as 1, and one that the browser aborted before sending it counts as 0.
 */
const countBookings = () =>
  app.platform.log().filter(({ call }) => call === "POST reservations" || call === "POST reserved").length;

test.each(viewports)(
  "a visitor on %s signs in during the booking and sees the booked appointment",
  async (_, viewport) => {
    const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID, viewport);
    await app.signIn(page);
    await getBookButton(page).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await getBookButton(page).click();
    await page.waitForURL(/reservations\/userid\/1001\/print\/\d+/);
    await page.getByText("Your appointment is booked.").waitFor();
    await page.getByRole("main").getByText("Follow-up visit").first().waitFor();
    expect(countBookings()).toBe(1);
  },
);

test("a booking for a relative survives a reload, and the next booking is for the user again", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  const leoOption = page.getByRole("option", { name: "Leo Rinaldi" });
  const slot = getByTestId(page, "availabilities-slot-btn").first();
  await leoOption.click();
  await page.goBack();
  await slot.waitFor();
  // 1002 is the relative's id. The address of the slot list has to contain it too, so that the
  // choice is not lost on the way back.
  expect(page.url()).toContain("1002");
  await page.goForward();
  await leoOption.waitFor();
  await page.reload();
  await expect.poll(() => leoOption.getAttribute("aria-selected")).toBe("true");
  await getBookButton(page).click();
  await page.waitForURL(/reservations\/userid\/1002\/print/);
  // Going back shows the summary of the booked appointment first, and then the list of slots. The booked slot is no
  // longer in the list.
  await page.goBack();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.goBack();
  await slot.click();
  // Anna Rinaldi is the user herself. The relative's selection must not carry over from the
  // finished booking.
  await expect
    .poll(() => page.getByRole("option", { name: "Anna Rinaldi" }).getAttribute("aria-selected"))
    .toBe("true");
});

test("after adding a child during a booking, going back shows the free slots", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID, phone);
  await app.signIn(page);
  await writeNote(page, "Allergic to nuts");
  await page.getByRole("button", { name: "Add a family member" }).click();
  const values = { "First name": "Nora", "Last name": "Rinaldi", "Date of birth": "04052020" };
  for (const [label, value] of Object.entries(values)) await page.getByLabel(label, { exact: false }).fill(value);
  await page.getByLabel("Female", { exact: true }).check();
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await expect.poll(() => page.getByRole("option", { name: /^Nora/ }).getAttribute("aria-selected")).toBe("true");
  await page.getByText("Your answers are now for Nora Rinaldi").waitFor();
  // One step back has to lead to the slots, so the form for the family member must not remain in
  // the history between them.
  await page.goBack();
  await getByTestId(page, "availabilities-slot-btn").first().waitFor();
});

test("a patient who pays online is taken to the payment and can postpone it", async () => {
  const page = await chooseFirstSlot(ELECTROCARDIOGRAM_ACTIVITY_ID);
  await app.signIn(page);
  await page.getByRole("button", { name: "Pay at the clinic" }).click();
  await expect.poll(() => getBookButton(page).innerText()).toBe("Book");
  await page.getByRole("button", { name: "Pay online now" }).click();
  // \s also matches a no-break space, which innerText keeps. The $ at the end makes a price such
  // as € 180 fail.
  await expect.poll(() => getBookButton(page).innerText()).toMatch(/^Book and pay €\s18$/);
  await getBookButton(page).click();
  await page.waitForURL(/payment\/pay\/\d+/);
  await page.getByRole("main").getByText("Electrocardiogram").waitFor();
  await page.getByRole("button", { name: "Pay later", exact: true }).click();
  await page.waitForURL(/#reservations/);
});

test("a booking whose response is lost is found and not repeated", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  await getBookButton(page).waitFor();
  await page.route("**/reservations?*", async (route) => {
    // Requests with other methods pass, so that the app can look for the booking after the lost
    // response.
    if (route.request().method() !== "POST") return route.fallback();
    // The booking reaches the platform here, but its answer is dropped and the app's request is
    // aborted, so the app sees a broken connection.
    await route.fetch();
    await route.abort();
  });
  await getBookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  expect(countBookings()).toBe(1);
  await page.getByText("Show this number at the front desk").waitFor();
});

test.each(["the same page", "another page"])(
  "a patient cannot book again while the result of a booking is unknown, and then sees the result on %s",
  async (resultPage) => {
    const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
    await app.signIn(page);
    await getBookButton(page).waitFor();
    // Each request to this address cuts the connection, but a POST is delivered first. So the
    // booking exists, and the app cannot find out.
    await page.route("**/reservations?*", async (route) => {
      if (route.request().method() === "POST") await route.fetch();
      // Goes offline before the abort. Otherwise the app could look for the booking as soon as its
      // request fails, and the result would be known too early.
      await page.context().setOffline(true);
      await route.abort();
    });
    await getBookButton(page).click();
    await getByTestId(page, "summary-look-again").waitFor();
    await page.getByText("Anna Rinaldi: The connection was lost").waitFor();
    expect(await getBookButton(page).count()).toBe(0);
    if (resultPage === "another page") await getByTestId(page, "goto-myReservations").first().click();
    // The route is removed before the connection returns, because its handler would abort the
    // app's next request to this address and go offline again.
    await page.unroute("**/reservations?*");
    await page.context().setOffline(false);
    if (resultPage === "another page")
      await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked/).waitFor();
    else await page.waitForURL(/print\/\d+/);
    expect(countBookings()).toBe(1);
  },
);

/** Delays booking requests. Returns a function that releases them or, with `true`, aborts them. */
async function delayBookings(page: Page): Promise<(shouldAbort?: boolean) => void> {
  // The empty function only satisfies the type checker, which does not know that a promise runs
  // its callback at once. The real function is assigned before the route is set up.
  let releaseBooking: (shouldAbort?: boolean) => void = () => {};
  const bookingReleased = new Promise<boolean | undefined>((resolve) => {
    releaseBooking = resolve;
  });
  await page.route("**/reservations?*", async (route) => {
    // Only a POST waits, so the list of appointments can still load. All held requests wait for
    // the same promise, and after its release later ones pass or fail at once in the same way.
    // Without an argument the value is undefined, and the request goes on to the platform.
    if (route.request().method() === "POST" && (await bookingReleased)) await route.abort();
    else await route.fallback();
  });
  return releaseBooking;
}

test.each(["accepted", "refused", "lost"])(
  "on a slow connection, the list of appointments shows a message when the booking is %s",
  async (bookingResult) => {
    const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
    await app.signIn(page);
    await getBookButton(page).waitFor();
    const releaseBooking = await delayBookings(page);
    await getBookButton(page).click();
    await page.getByText("We are booking your appointment.").waitFor();
    await getByTestId(page, "goto-myReservations").first().click();
    await page.waitForURL(/#reservations/);
    const listedAppointments = page.getByRole("main").getByText("Follow-up visit");
    // count() does not wait, so the list has to be shown before its entries are counted.
    await listedAppointments.first().waitFor();
    const previousCount = await listedAppointments.count();
    const response = { result: "ERROR", exception: "VELQUIN_AGE_LIMIT_VIOLATION", msg: "Too young." };
    if (bookingResult === "refused")
      app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer: response }] });
    // For a lost booking, the browser aborts the request before the platform receives it. The
    // other two results come from the platform.
    releaseBooking(bookingResult === "lost");
    const expectedText = {
      accepted: "Your appointment is booked.",
      refused: "Too young.",
      lost: "Nothing has been booked",
    }[bookingResult];
    const message = page.getByText(new RegExp(`^General medicine: Follow-up visit, .*: .*${expectedText}`));
    await message.waitFor();
    // With 3 visits listed before, 4 are expected after an accepted booking, and still 3 after a
    // refused or lost one.
    await expect.poll(() => listedAppointments.count()).toBe(previousCount + (bookingResult === "accepted" ? 1 : 0));
    expect(page.url()).toMatch(/#reservations\/?$/);
    if (bookingResult !== "accepted") {
      // The message stays on the next page until the patient closes it, because the patient may believe that the
      // appointment is booked.
      await getByTestId(page, "goto-search").first().click();
      await listedAppointments.first().waitFor({ state: "detached" });
      await getByTestId(page, "alert-close-btn").click();
      await message.waitFor({ state: "detached" });
    }
    // A refused booking did reach the platform, and is counted like an accepted one.
    expect(countBookings()).toBe(bookingResult === "lost" ? 0 : 1);
  },
);

test("a patient who goes back and chooses another slot has to wait for the first booking", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  await getBookButton(page).waitFor();
  const releaseBooking = await delayBookings(page);
  await getBookButton(page).click();
  await page.getByText("We are booking your appointment.").waitFor();
  // Changing the hash does not reload the page, so the held request stays alive. 101 is another
  // service than the one being booked.
  await page.evaluate(() => {
    location.hash = "availabilities/query/activityid%3D101";
  });
  await getByTestId(page, "availabilities-slot-btn").nth(1).click();
  await page.getByText("We are still booking the time that you chose before.").waitFor();
  expect(await getBookButton(page).count()).toBe(0);
  releaseBooking();
  await page.waitForURL(/print\/\d+/);
  // The name of the service shows that the page belongs to the first booking, because the second
  // slot was chosen for service 101.
  await page.getByRole("main").getByText("Follow-up visit").first().waitFor();
  expect(countBookings()).toBe(1);
});

test("a patient who goes back during a booking sees the slots, and then a list without the booked one", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  await page.evaluate((activityid) => {
    location.hash = `availabilities/query/activityid%3D${activityid}`;
  }, FOLLOW_UP_ACTIVITY_ID);
  const firstSlot = getByTestId(page, "availabilities-slot-btn").first();
  // Remembers the id before the click, because the same locator will find another button once this
  // slot is booked.
  const chosenSlotId = await firstSlot.getAttribute("value");
  await firstSlot.click();
  await getBookButton(page).waitFor();
  const releaseBooking = await delayBookings(page);
  await getBookButton(page).click();
  await page.getByText("We are booking your appointment.").waitFor();
  await page.goBack();
  // Choosing the same slot again shows that its booking is still being sent.
  await firstSlot.click();
  await page.getByText("We are booking your appointment.").waitFor();
  await page.goBack();
  await firstSlot.waitFor();
  releaseBooking();
  await page.getByText(/^General medicine: Follow-up visit, .*: Your appointment is booked/).waitFor();
  // The list on the screen has to be updated without a navigation. If it began with slots A and B,
  // and A was booked, the first button now has to be B.
  expect(await firstSlot.getAttribute("value")).not.toBe(chosenSlotId);
  expect(countBookings()).toBe(1);
});

test.each(["a coupon", "a relative's profile", "the booking"])(
  "the booking form stays filled in when the platform reports an error for %s",
  async (failingRequest) => {
    app.platform.control({ settings: { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 } });
    const page = await chooseFirstSlot(ELECTROCARDIOGRAM_ACTIVITY_ID);
    await app.signIn(page);
    await writeNote(page, "I use a wheelchair");
    const response = { result: "EXCEPTION", exception: "PROVIDER_ERROR", msg: "Broken" };
    const match = { "a coupon": "POST coupons", "a relative's profile": "GET users/1002", "the booking": "POST res" }[
      failingRequest
    ];
    await page.getByRole("option", { name: "Leo Rinaldi" }).click();
    // Waits until the app has loaded the relative's insurance.
    await expect.poll(() => app.platform.log().some(({ call }) => call === "GET users/1002")).toBe(true);
    // Set up only now, because the app already loads the profile when the relative is chosen. The
    // error is meant for the request that follows the click below.
    app.platform.control({ fail: [{ match: match ?? "", status: 200, answer: response }] });
    if (failingRequest === "a coupon") {
      await page.getByPlaceholder("Coupon code").fill("WELCOME10");
      await getByTestId(page, "coupon-redeem").click();
    } else {
      await getBookButton(page).click();
    }
    await page.getByRole("alert").waitFor();
    await page.getByText("I use a wheelchair").waitFor();
    await getBookButton(page).waitFor();
    if (failingRequest !== "a coupon") return;
    // The coupon field gets the focus, but the message above it stays visible.
    await page.locator('[data-e2eid="coupon-input"]:focus').waitFor();
    // y is the distance from the top of the visible area, so a negative value would mean that
    // focusing the field scrolled the message away. Without a box the value is undefined, and the
    // check fails as well.
    expect((await page.getByRole("alert").boundingBox())?.y).toBeGreaterThan(0);
    // The message disappears when the next attempt succeeds.
    await getByTestId(page, "coupon-redeem").click();
    await getByTestId(page, "coupon-remove-icon").waitFor();
    await page.getByRole("alert").waitFor({ state: "detached" });
  },
);

/**
 * Tests above can use this constant, because their callbacks run after the whole module has been
 * evaluated. Text that is already in the field is replaced.
 */
const writeNote = async (page: Page, text: string) => {
  await page.getByRole("button", { name: /^Your note to the clinic/ }).click();
  await page.getByRole("dialog").getByRole("textbox").fill(text);
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
};

test("the booking form keeps its values when the patient has to sign in again", async () => {
  const page = await chooseFirstSlot(ELECTROCARDIOGRAM_ACTIVITY_ID);
  await app.signIn(page);
  await writeNote(page, "I use a wheelchair");
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  const warning = page.getByText("Your answers are now for Leo Rinaldi");
  await warning.waitFor();
  const response = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST coupons", status: 200, answer: response }] });
  await page.getByPlaceholder("Coupon code").fill("WELCOME10");
  await getByTestId(page, "coupon-redeem").click();
  await app.signIn(page);
  await page.getByText("I use a wheelchair").waitFor();
  expect(await page.getByRole("option", { selected: true }).innerText()).toBe("Leo Rinaldi");
  await warning.waitFor();

  // The values, and the warning that they were entered for another patient, are kept when the patient chooses
  // another slot.
  await page.getByText("Choose another time").click();
  await getByTestId(page, "availabilities-slot-btn").nth(2).click();
  await page.getByText("I use a wheelchair").waitFor();
  await warning.waitFor();
});

test("after a session has expired during a booking, the patient reads that nothing was booked", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  // The platform answers this request, so the app knows that nothing was booked, and must not
  // speak of a lost connection.
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer: response }] });
  await getBookButton(page).click();
  await app.signIn(page);
  await page.getByText("Nothing has been booked").waitFor();
  expect(await page.getByText("The connection was lost").count()).toBe(0);
  await getBookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("Nothing has been booked").waitFor({ state: "detached" });
});

test("going back from the summary shows the slots, and going forward the filled-in form", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  await writeNote(page, "I use a wheelchair");
  await page.goBack();
  await getByTestId(page, "availabilities-slot-btn").first().waitFor();
  await page.goForward();
  await page.getByText("I use a wheelchair").waitFor();
});

test("a slot in a later week is found again when the patient goes back and forward after signing in", async () => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP_ACTIVITY_ID}`);
  const firstSlot = getByTestId(page, "availabilities-slot-btn").first();
  await firstSlot.waitFor();
  await page.getByRole("button", { name: "Next week" }).first().click();
  // Waits for an enabled button for the previous week, which shows that the list has moved on.
  // Otherwise the click below could hit a slot of the first week.
  await page
    .getByRole("button", { name: "Previous week" })
    .and(page.locator("[aria-disabled=false]"))
    .first()
    .waitFor();
  const getHistoryLength = () => page.evaluate(() => history.length);
  const previousLength = await getHistoryLength();
  await firstSlot.click();
  await app.signIn(page);
  await getBookButton(page).waitFor();
  // The sign-in adds no history entry, so going back once leaves the summary.
  expect(await getHistoryLength()).toBe(previousLength + 1);
  const { hash } = new URL(page.url());
  await page.goBack();
  await firstSlot.waitFor();
  await page.goForward();
  await getBookButton(page).waitFor();
  expect(new URL(page.url()).hash).toBe(hash);
});

test("booking the same slot in two windows creates one appointment", async () => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID);
  await app.signIn(page);
  await getBookButton(page).waitFor();
  // Pages of one context share cookies and storage, so the second window needs no sign-in.
  const otherWindow = await page.context().newPage();
  await otherWindow.goto(page.url());
  // Both windows show the summary before either one books, so the second still offers the slot
  // after it is taken.
  await getBookButton(otherWindow).waitFor();
  await getBookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  await getBookButton(otherWindow).click();
  await otherWindow.waitForURL(/print\/\d+/);
  // The address ends with the number of the appointment, so equal addresses mean that both windows
  // show the same one.
  expect(otherWindow.url()).toBe(page.url());
});

/**
 * Chooses the last free slot on the first day, and returns its id. For Chiara Pavan, the platform refuses to book this
 * slot, as if another system had already booked it.
 */
async function chooseLastSlot(page: Page): Promise<string | undefined> {
  const slotButtons = getByTestId(page, "availabilities-slot-btn");
  // evaluateAll below does not wait. Without any slots, the smallest day would be Infinity and the
  // returned id undefined.
  await slotButtons.first().waitFor();
  const moreButtons = page.locator(".qv-slot--more, .qv-week-row__toggle[aria-expanded=false]");
  // Expands the list until no such button is left. This ends only because an expanded button no
  // longer matches the selector.
  while ((await moreButtons.count()) > 0) await moreButtons.first().click();
  const ids = await slotButtons.evaluateAll((buttons) => buttons.map((button) => (button as HTMLButtonElement).value));
  // The last part of an id is the start of the slot in seconds. Dividing it by the 86,400 seconds
  // of a day gives the day: 180,000 is on day 2, and 260,000 on day 3.
  const getStart = (id: string) => Number(id.split("-").at(-1));
  const getDay = (id: string) => Math.floor(getStart(id) / 86_400);
  const firstDay = Math.min(...ids.map(getDay));
  // With the starts 175,000, 180,000 and 260,000, the first day is 2, and the descending order
  // puts 180,000 first.
  const lastSlotId = ids
    .filter((id) => getDay(id) === firstDay)
    .sort((first, second) => getStart(second) - getStart(first))[0];
  // Waits because a tap directly after "More" is ignored.
  const expandedAt = await page.evaluate(() => performance.now());
  await page.waitForFunction((since) => performance.now() - since > 600, expandedAt);
  await page.locator(`button[value="${lastSlotId}"]`).click();
  return lastSlotId;
}

test.each(viewports)(
  "on %s a message and the other slots are shown when somebody else has taken the slot",
  async (_, viewport) => {
    const page = await app.open(`#availabilities/query/activityid%3D${PHYSIOTHERAPY_ACTIVITY_ID}`, viewport);
    const takenSlotId = await chooseLastSlot(page);
    await app.signIn(page);
    await getBookButton(page).click();
    await page.getByText("Somebody has just taken this time.").waitFor();
    await getByTestId(page, "availabilities-slot-btn").first().waitFor();
    expect(page.url()).not.toContain("summary");
    expect(await page.locator(`button[value="${takenSlotId}"]`).count()).toBe(0);
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await getBookButton(page).waitFor();
    await page.getByText("Somebody has just taken this time.").waitFor({ state: "detached" });
  },
);

test("a patient who returns the next evening reads that the slot has passed, and the typed note is kept for another slot", async () => {
  const page = await app.open("#login", phone);
  await app.signIn(page);
  const slot = getByTestId(page, "availabilities-slot-btn").first();
  await page.evaluate((id) => location.assign(`#availabilities/query/activityid%3D${id}`), FOLLOW_UP_ACTIVITY_ID);
  await slot.click();
  await writeNote(page, "Allergic to nuts");
  // The argument is 33 hours in seconds, which is one day and nine hours. The session does not
  // last that long, so a second sign-in follows.
  await app.hideAndReturn(page, 33 * 3600);
  await app.signIn(page);
  await page.getByText("This time has passed. Please choose another one.").waitFor();
  await slot.click();
  await page.getByRole("main").getByText("Allergic to nuts").waitFor();
});

test.each(viewports)("on %s an operator has to choose the patient before booking", async (_, viewport) => {
  const page = await chooseFirstSlot(FOLLOW_UP_ACTIVITY_ID, viewport);
  await app.signIn(page, "operator");
  await getBookButton(page).waitFor();
  expect(await getBookButton(page).isDisabled()).toBe(true);
  await page.getByPlaceholder(/^Find a patient/).fill("Rinaldi");
  await page.getByText("Anna Rinaldi").first().click();
  await getByTestId(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await getBookButton(page).click();
  // Polls because the click can return before the platform has received the request.
  await expect.poll(countBookings).toBe(1);
});
