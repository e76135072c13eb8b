/*
 * Drives the booking pages in a browser and checks that what a patient has chosen or typed
 * survives detours: going back, reloading, signing in, an expired session, or a slot that somebody
 * else has taken. A typical test opens a slot list by its hash route, clicks a slot while signed
 * out, signs in and arrives at the summary, then leaves it and looks at what is still there. The
 * tests share one app object, through which they steer the simulated platform with `control` or by
 * changing its demo data. Such a change has to come before the request that it should affect. The
 * platform's log and its stored requests show what was really sent.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { requestsToClinic } from "../platform/resources/requests-to-clinic.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

/**
 * The tests further down compare the complete list of stored requests with their own, so they rely
 * on a platform that does not carry requests over from one test to the next.
 */
const app = setUpBrowserTests();

/**
 * The patient's own insurance has free slots for this service, in contrast to
 * `EYE_EXAMINATION_ACTIVITY_ID`. The tests in which the insurance is switched after the sign-in
 * depend on that.
 */
const FOLLOW_UP_ACTIVITY_ID = 102;

/**
 * Looks inside the main landmark, so buttons elsewhere on the page are not matched. Playwright
 * treats a string as a part of the name and ignores upper and lower case; callers that need the
 * beginning of the name pass a regular expression with `^`.
 */
const getButton = (page: Page, name: string | RegExp) => page.getByRole("main").getByRole("button", { name });
/**
 * Hidden buttons are left out because callers pick slots by position, and a hidden one would shift
 * what `first()` or `nth(3)` means. The locator is evaluated again at each use, so after a change
 * of the week the same expression stands for a button of the new week.
 */
const getSlotButtons = (page: Page) => getByTestId(page, "availabilities-slot-btn").filter({ visible: true });
/**
 * The search criteria form one encoded part of the route, in which `%3D` stands for `=` and `%26`
 * for `&`. For 102 the result is `#availabilities/query/activityid%3D102`. Callers add criteria by
 * appending text such as `%26insuranceid%3D1`, which has to be encoded in the same way.
 */
const createSlotListRoute = (activityid: number) => `#availabilities/query/activityid%3D${activityid}`;
const getBookButton = (page: Page) => getByTestId(page, "summary-book-btn");

/**
 * The slot is clicked before the sign-in, so the login page comes between the slot list and the
 * summary. Waiting for the book button makes sure that the summary is there before the caller goes
 * on, for example with `goBack`.
 */
async function openSummary(activityid: number, viewport = desktop): Promise<Page> {
  const page = await app.open(createSlotListRoute(activityid), viewport);
  await getSlotButtons(page).first().click();
  await app.signIn(page);
  await getBookButton(page).waitFor();
  return page;
}

/**
 * Changes the hash without loading the document again, so the app keeps running with what it holds
 * in memory. A new hash also adds a history entry, to which the tests return with `goBack`. The
 * promise does not wait for the app to draw the new page, so callers wait for an element or a URL
 * afterwards.
 */
const openRoute = (page: Page, route: string): Promise<void> =>
  page.evaluate((hash) => {
    // This function runs in the browser and cannot see the variables of the test, so the route is
    // passed to it as an argument.
    location.hash = hash;
  }, route);

test.each([
  ["the older search", {}],
  ["the newer search", { newSearch: true }],
])(
  "the chosen relative and the prefilled insurance are kept when the patient goes back to %s",
  async (_, platformSettings) => {
    // Has to come before `openSummary`, which loads the page.
    app.platform.control(platformSettings);
    const page = await openSummary(FOLLOW_UP_ACTIVITY_ID);
    await page.getByRole("option", { name: "Leo Rinaldi" }).click();
    await page.goBack();
    // The slot list was opened without an insurance. The exact title here shows that the insurance
    // prefilled in the summary was carried back to the list.
    await getInsuranceLabel(page).getByText("Salus Mutua", { exact: true }).waitFor();
    await getButton(page, "Change search").click();
    await page.waitForURL(/#search/);
    await getButton(page, "See available times").click();
    await getSlotButtons(page).first().click();
    await getBookButton(page).waitFor();
    // This is a second summary, reached through the search and a newly clicked slot. The relative
    // was chosen in the first one, so the selection must have been kept in between.
    expect(await page.getByRole("option", { name: "Leo Rinaldi" }).getAttribute("aria-selected")).toBe("true");
  },
);

/**
 * The page of this service offers “Ask the clinic to contact me”, which leads to a request form
 * with its own confirm button instead of the summary of a slot.
 */
const LESION_REMOVAL_ACTIVITY_ID = 303;
const EYE_EXAMINATION_ACTIVITY_ID = 601;
/**
 * The test above can already use this constant because Vitest runs the test functions after the
 * whole module has been evaluated.
 */
const getInsuranceLabel = (page: Page) => page.locator(".qv-search-titles__insurance").filter({ visible: true });

const getInsuranceReason = (page: Page) => page.getByText("This is the insurance from your last booking.");

test("a new search for a child starts without the insurance that was prefilled in the summary", async () => {
  const page = await openSummary(FOLLOW_UP_ACTIVITY_ID);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // The reload discards what the page holds in memory, so the relative and the insurance have to
  // be restored from somewhere else.
  await page.reload();
  await getButton(page, "Choose another time").click();
  // Makes sure that there is a prefilled insurance at this point. Without this step, the last
  // check could pass although there was nothing to remove.
  await getInsuranceLabel(page).getByText("Salus Mutua", { exact: true }).waitFor();
  await getButton(page, "Change search").click();
  await getButton(page, "Clear").first().click();
  await getButton(page, /^Which service/).click();
  // The second option appears after the first one has been chosen, so the order matters; `click`
  // waits for it.
  for (const name of ["General medicine", /Follow-up visit$/]) await page.getByRole("option", { name }).click();
  await getButton(page, "See available times").click();
  await getInsuranceLabel(page).getByText("Times and prices for “I pay myself”").waitFor();
});

test.each([
  [
    "the patient's own insurance if none was chosen",
    createSlotListRoute(FOLLOW_UP_ACTIVITY_ID),
    /I pay myself/,
    "Salus Mutua",
  ],
  [
    "the insurance that was chosen before",
    `${createSlotListRoute(FOLLOW_UP_ACTIVITY_ID)}%26insuranceid%3D1`,
    "I pay myself",
    "I pay myself",
  ],
])("after the sign-in, a slot is booked with %s", async (_, route, expectedBefore, expectedAfter) => {
  // Opens the search first and then changes the hash, so the slot list is reached inside the
  // running app and not by loading a page.
  const page = await app.open("#search");
  await page.getByRole("heading", { name: "What do you need?" }).waitFor();
  await openRoute(page, route);
  await getInsuranceLabel(page).getByText(expectedBefore).waitFor();
  // Is read before the click because the button is gone once the login page is shown.
  const chosenSlotId = await getSlotButtons(page).nth(3).getAttribute("value");
  await getSlotButtons(page).nth(3).click();
  await app.signIn(page);
  const summaryLines = page.locator(".qv-summary__info");
  await summaryLines.getByText(expectedAfter, { exact: true }).waitFor();
  if (expectedAfter === "Salus Mutua") await getInsuranceReason(page).waitFor();
  // The list must show the same insurance as the summary, although it was opened before the
  // patient was known. Going forward then returns to the same summary for the booking.
  await page.goBack();
  await getInsuranceLabel(page).getByText(expectedAfter, { exact: true }).waitFor();
  await page.goForward();
  await getBookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  const bookingRequest = app.platform.log().find(({ call }) => call.startsWith("POST reservations"));
  // The body is form-encoded. If no booking was logged, the parameters are empty, `get` returns
  // null and the check of the insurance fails.
  const sentFields = new URLSearchParams(bookingRequest?.body);
  expect(sentFields.get("insuranceid")).toBe(expectedAfter === "Salus Mutua" ? "2" : "1");
  // The id of a slot contains its start. This shows that the booking is for the time that was
  // clicked, even if the insurance was switched after the click.
  expect(chosenSlotId).toContain(sentFields.get("start_datetime_timestamp"));
});

test.each([
  ["the older search", false, "Now choose a service from: Cardiology"],
  ["the newer search", true, "Which service? Select"],
])("a link without a service opens %s, which asks for the service", async (_, newSearch, buttonName) => {
  app.platform.control({ newSearch });
  const page = await app.open("#reservations");
  await page
    .getByRole("heading", { name: /sign in/i })
    .first()
    .waitFor();
  // Contains a `typologyid` and a `resourceid` but no `activityid`, so there is no service whose
  // slots could be listed.
  await openRoute(page, "#availabilities/query/typologyid%3D20%26resourceid%3D302");
  await getButton(page, buttonName).waitFor();
  // One step back has to reach the login page. If the link's own route were still in the history
  // below the search, the browser would stop there and the wait would time out.
  await page.goBack();
  await page.waitForURL(/#login/);
});

test("after the sign-in, searches and links use the patient's own insurance, unless it has no slots", async () => {
  // Makes insurance 3, “Fondo Adige”, the patient's own before the page is opened. If the demo
  // data had no person 1001, the value would go to an unused object and the waits for this
  // insurance would fail.
  Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
  const page = await app.open("#search");
  await page.getByText("I do not know yet").first().waitFor();
  await page.getByRole("link", { name: "Sign in" }).click();
  await app.signIn(page);
  await page.getByRole("main").getByText("Fondo Adige").first().waitFor();
  await openRoute(page, createSlotListRoute(FOLLOW_UP_ACTIVITY_ID));
  await getInsuranceLabel(page).getByText("Fondo Adige", { exact: true }).waitFor();
  await openRoute(page, createSlotListRoute(EYE_EXAMINATION_ACTIVITY_ID));
  await getInsuranceLabel(page).getByText("Times and prices for “I pay myself”").waitFor();
});

test.each([
  ["a laptop with a low screen", { width: 1280, height: 680 }],
  ["a small phone", { width: 320, height: 568 }],
])("on %s the patient's name and the warning about the insurance stay visible", async (_, viewport) => {
  const page = await openSummary(FOLLOW_UP_ACTIVITY_ID, viewport);
  const choosePatient = (name: string) => page.getByRole("option", { name }).click();
  const insuranceWarning = page.getByText(
    "Payment: “Salus Mutua”. Please check that this is right for Teresa Rinaldi.",
  );
  const patientName = page.getByText("Appointment for", { exact: false }).locator("strong");
  expect([await patientName.innerText(), await isVisibleOnScreen(patientName)]).toEqual(["Anna Rinaldi", true]);
  await choosePatient("Teresa Rinaldi");
  await insuranceWarning.waitFor();
  // Returns to the top of the page, because choosing a patient may have scrolled it. The name and
  // the warning are then checked from there.
  await page.locator("h1").scrollIntoViewIfNeeded();
  expect([
    await patientName.innerText(),
    await isVisibleOnScreen(patientName),
    await isVisibleOnScreen(insuranceWarning),
  ]).toEqual(["Teresa Rinaldi", true, true]);
  // Scrolls to the end of the page, where the fixed bar must not cover the last button.
  const lastButton = page.getByRole("button", { name: /^Write a note|^Your note/ });
  // The wheel scrolls what lies under the pointer, so the pointer is placed over the page first.
  await page.mouse.move(150, 200);
  await page.mouse.wheel(0, 5000);
  // The wheel event returns before the scrolling has ended, so the position is polled.
  await expect.poll(() => isVisibleOnScreen(lastButton)).toBe(true);
  await expectAccessibleWithoutOverflow(page);
  await choosePatient("Anna Rinaldi");
  await insuranceWarning.waitFor({ state: "detached" });

  // Repeats the check on the request form, which has to show the same warning. Waiting for its
  // confirm button ensures that the patient is chosen there and not on the summary that was open
  // before.
  await openRoute(page, createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID));
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await getByTestId(page, "deferred-confirm").waitFor();
  await choosePatient("Teresa Rinaldi");
  await expect.poll(() => isVisibleOnScreen(insuranceWarning)).toBe(true);
});

test("a chosen slot that the patient's own insurance does not offer stays selected, and the summary warns of the other insurance", async () => {
  Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
  const page = await openSummary(EYE_EXAMINATION_ACTIVITY_ID);
  await page
    .getByText("Payment: “I pay myself”. Your last booking was different, so please check that this is right.")
    .waitFor();
});

test("when the platform is overloaded, the patient can try again to switch a chosen slot to the patient's own insurance", async () => {
  const page = await app.open(createSlotListRoute(FOLLOW_UP_ACTIVITY_ID));
  await getSlotButtons(page).first().click();
  const overloadedResponse = { result: "ERROR", exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED", msg: "Busy" };
  // Is set after the slots have loaded, because that request matches as well. The failing request
  // is thus one sent after the sign-in. The test does not lift the failure itself, so it relies on
  // the entry no longer applying when “Try again” is clicked. The status is 200, so the app has to
  // recognise the error from the body.
  app.platform.control({ fail: [{ match: "GET availabilities", status: 200, answer: overloadedResponse }] });
  await app.signIn(page);
  await getButton(page, "Try again").click();
  await page.locator(".qv-summary__info").getByText("Salus Mutua", { exact: true }).waitFor();
});

const note = "Two weeks of headache";

/**
 * Ends when the note is shown in the main area, outside the dialog. Callers leave or reload the
 * page right afterwards, and without this wait they could do so before the note is saved.
 */
async function writeNote(page: Page): Promise<void> {
  await getButton(page, /^Your note to the clinic/).click();
  await page.getByRole("dialog").getByRole("textbox").fill(note);
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByRole("main").getByText(note).waitFor();
}

test.each(viewports)(
  "on %s a slot in a later week is kept while the patient opens another page",
  async (_, viewport) => {
    const page = await app.open(createSlotListRoute(FOLLOW_UP_ACTIVITY_ID), viewport);
    await getSlotButtons(page).first().waitFor();
    const firstSlotId = await getSlotButtons(page).first().getAttribute("value");
    await page.getByRole("button", { name: "Next week" }).first().click();
    // The first button gets another id once the next week is drawn. A click before that would
    // choose a slot of the first week, and the test would no longer cover a later one.
    await expect.poll(() => getSlotButtons(page).first().getAttribute("value")).not.toBe(firstSlotId);
    await getSlotButtons(page).first().click();
    await app.signIn(page);
    await writeNote(page);
    const summaryRoute = new URL(page.url()).hash;
    await openRoute(page, "#reservations");
    await page
      .getByRole("heading", { name: /appointments/i })
      .first()
      .waitFor();
    await page.goBack();
    await page.getByRole("main").getByText(note).waitFor();
    expect(new URL(page.url()).hash).toBe(summaryRoute);
    // Books after a reload, so the slot and the note must also survive the loss of the page's
    // memory. The note on the print page shows that it was part of the booking.
    await page.reload();
    await getBookButton(page).click();
    await page.waitForURL(/print\/\d+/);
    await page.getByRole("main").getByText(note).waitFor();
  },
);

test.each([
  ["has free slots", FOLLOW_UP_ACTIVITY_ID],
  ["has no free slots", EYE_EXAMINATION_ACTIVITY_ID],
])(
  "the shown week is kept after going back from the login page and after signing in, if the patient's own insurance %s",
  async (_, activityid) => {
    Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
    const page = await app.open(createSlotListRoute(activityid), phone);
    const weekChooser = page.locator(".qv-week-chooser__days");
    const firstWeek = await weekChooser.innerText();
    await page.getByRole("button", { name: "Next week" }).first().click();
    await expect.poll(() => weekChooser.innerText()).not.toBe(firstWeek);
    const shownWeek = await weekChooser.innerText();
    const chosenSlotId = await getSlotButtons(page).nth(1).getAttribute("value");
    // Leaves the login page in two ways, with the browser's history and with the app's own button.
    // Both rounds start from the shown week, so the first must have restored it before the second
    // begins.
    for (const goBack of [() => page.goBack(), () => page.getByRole("button", { name: "Back", exact: true }).click()]) {
      await getSlotButtons(page).nth(1).click();
      await page.waitForURL(/#login/);
      await goBack();
      await weekChooser.getByText(shownWeek).waitFor();
    }
    // Compares the slot as well as the title of the week, since the list below the title could
    // belong to another week.
    expect(await getSlotButtons(page).nth(1).getAttribute("value")).toBe(chosenSlotId);
    await getSlotButtons(page).nth(1).click();
    await app.signIn(page);
    await getBookButton(page).waitFor();
    await page.getByRole("button", { name: "Back to available times" }).click();
    await weekChooser.getByText(shownWeek).waitFor();
    // One step back must lead to the first week. This shows that the list still moves from the
    // kept week and does not merely display its title.
    await page.getByRole("button", { name: "Previous week" }).first().click();
    await weekChooser.getByText(firstWeek).waitFor();
  },
);

test("the note is kept when somebody else has taken the slot", async () => {
  const page = await openSummary(FOLLOW_UP_ACTIVITY_ID);
  await writeNote(page);
  const conflictResponse = { result: "ERROR", exception: "PROVIDER_RESERVATION_CONFLICT_ERROR", msg: "Taken" };
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer: conflictResponse }] });
  await getBookButton(page).click();
  // After `query/` the pattern allows no further slash. It therefore matches the slot list but not
  // the summary, whose route continues with `/summary/` and the id of the slot.
  await page.waitForURL(/availabilities\/query\/[^/]*$/);
  // Takes the second slot because the first is the one that was just reported as taken.
  await getSlotButtons(page).nth(1).click();
  await page.getByRole("main").getByText(note).waitFor();
});

test("when the session expires while choosing a slot, the sign-in leads to the summary with the note", async () => {
  const page = await openSummary(FOLLOW_UP_ACTIVITY_ID);
  await writeNote(page);
  await page.goBack();
  const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Please sign in." };
  // Is set when the patient is already signed in and back at the list, so the click on the next
  // slot is what reveals the expired session.
  app.platform.control({ fail: [{ match: "POST availabilities/_lock", status: 200, answer: expiredResponse }] });
  await getSlotButtons(page).nth(1).click();
  await page.waitForURL(/#login/);
  await app.signIn(page);
  await page.getByRole("main").getByText(note).waitFor();
});

/**
 * Reads the platform's requests anew at each call. The tests compare the whole list, so a request
 * that was sent twice would make them fail.
 */
const getDeferredRequests = () => [...requestsToClinic(app.platform.clinic).values()];
test("a request form keeps its values while the patient changes the search, and going back returns to the slots", async () => {
  const page = await app.open(createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID));
  const openRequestForm = () => page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await openRequestForm();
  await app.signIn(page);
  await getButton(page, /^Your medicines and allergies/).click();
  await page.getByRole("dialog").getByRole("textbox").fill("Aspirin");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await getButton(page, "Change search").click();
  await page.waitForURL(/#search/);
  // Opens the service again without a reload or a second sign-in. The form must then show the
  // medicines that were saved before the search was opened.
  await openRoute(page, createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID));
  await openRequestForm();
  await page.getByText("Aspirin").waitFor();
  await getButton(page, /^Is this your first visit/).click();
  await page.getByRole("option", { name: "No", exact: true }).click();
  await getByTestId(page, "deferred-confirm").click();
  await page.waitForURL(/#search/);
  expect(getDeferredRequests()).toMatchObject([{ activityid: "303", custom_1: "Aspirin" }]);
  await page.goBack();
  // The list was opened without an insurance, but its route now contains the patient's own. Going
  // back must lead to this list and not to the form that has already been sent.
  await page.waitForURL((url) => url.hash === `${createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID)}%26insuranceid%3D2`);
});

test("staff can send a request for a patient", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  // The `userid` in the criteria names the patient for whom the operator acts. It must still be
  // known after the session has expired and the operator has signed in again.
  await openRoute(page, `${createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID)}%26userid%3D1001`);
  await page.getByRole("button", { name: "Ask the clinic to contact the patient" }).click();
  await page.getByText("Anna Rinaldi").first().waitFor();
  const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" };
  app.platform.control({ fail: [{ match: "_apprequest", answer: expiredResponse }] });
  await getByTestId(page, "deferred-confirm").click();
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  await page.getByText("Anna Rinaldi").first().waitFor();
  await getByTestId(page, "deferred-confirm").click();
  await page.waitForURL(/#patients\/.*1001/);
  // One request is expected although the button was clicked twice, because the first attempt was
  // answered with the expired session.
  expect(getDeferredRequests()).toMatchObject([{ activityid: "303", requested_for_userid: "1001" }]);
});

test("a request is sent for each of several services if the insurance does not allow booking", async () => {
  app.platform.control({ newSearch: true, settings: { kivAllowMultipleReservations: 1 } });
  // The lists hold one entry for each service, so 20 appears twice: once for 201 and once for 202.
  // The whole query is encoded below, which keeps its `&` and `=` inside one part of the route.
  const services = "typologyid=20&activityid=201&all_typologyids[]=20&all_typologyids[]=20";
  const query = `${services}&all_activityids[]=201&all_activityids[]=202&insuranceid=4`;
  const page = await app.open(`#search/query/${encodeURIComponent(query)}`);
  await getByTestId(page, "search-deferred-btn").click();
  await app.signIn(page);
  await page.getByText("Cardiology visit, Cardiology: Electrocardiogram").waitFor();
  await getByTestId(page, "deferred-confirm").click();
  await page.waitForURL(/#search/);
  expect(getDeferredRequests().map(({ activityid }) => activityid)).toEqual(["201", "202"]);
});

test("after an external sign-in, going back once from the summary shows the slots", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open(createSlotListRoute(FOLLOW_UP_ACTIVITY_ID));
  await getSlotButtons(page).first().click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await getBookButton(page).waitFor();
  // A single step must be enough, so the pages of the identity provider must not lie between the
  // summary and the slots in the history.
  await page.goBack();
  await getSlotButtons(page).first().click();
  await getBookButton(page).waitFor();
});

test("the chosen slot is kept while a visitor registers through an identity provider", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open(createSlotListRoute(FOLLOW_UP_ACTIVITY_ID));
  const firstSlotId = await getSlotButtons(page).first().getAttribute("value");
  await page.getByRole("button", { name: "Next week" }).first().click();
  await expect.poll(() => getSlotButtons(page).first().getAttribute("value")).not.toBe(firstSlotId);
  // Takes a slot of the second week, which a freshly opened list would not show first. The route
  // at the end must contain exactly this id, after the identity provider and the registration
  // form.
  const chosenSlotId = await getSlotButtons(page).first().getAttribute("value");
  await getSlotButtons(page).first().click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as somebody new" }).click();
  await page.getByLabel("Mobile number").fill("+393205557799");
  await page.getByLabel("Email address").fill("sara.zanetti@demo.example");
  await getByTestId(page, "privacy-checkbox").check();
  await getByTestId(page, "profile-register-button").click();
  await page.waitForURL((url) => url.hash.endsWith(`/summary/${chosenSlotId}`));
  await getBookButton(page).waitFor();
});

test("the free slots and the summary name the insurance that a link contains, and the patient can choose another one", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "petra.lenz");
  // Going to an address that differs only in its hash would not load the document again. The blank
  // page in between makes the link open as it does from outside the app.
  await page.goto("about:blank");
  await page.goto(`${app.platform.url}/kiv/index.php#availabilities/query/activityid%3D201%26insuranceid%3D3`);
  const getPriceNotice = (insuranceTitle: string) => page.getByText(`Times and prices for “${insuranceTitle}”`);
  await getPriceNotice("Fondo Adige").waitFor();
  await page.reload();
  await getPriceNotice("Fondo Adige").waitFor();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByText("Payment: “Fondo Adige”. Please check that this is right for you.").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "I pay in another way" }).click();
  await getPriceNotice("I pay myself").waitFor();
  await page.getByText("€ 120").first().waitFor();
  // Choosing to pay oneself removes the insurance from the route instead of replacing its id.
  expect(decodeURIComponent(page.url())).not.toContain("insurance");
});
