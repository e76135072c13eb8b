/*
 * Follows a visit from the list of free times through the sign-in and the summary to the booking,
 * or to a request that the clinic should get in touch. The usual path picks a time as a visitor
 * and signs in afterwards, so the time, the week, the patient, the insurance and the note all have
 * to survive that detour. Small helpers find the recurring parts of the pages and build the
 * addresses. Some tests first change the platform's settings or the stored person, and they read
 * its log or its stored requests at the end to see what really arrived.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { callBackRequests } from "../platform/resources/requests-to-clinic.ts";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

/**
 * This service has free times with the patient's own insurance too, so the summary can switch to
 * that insurance without losing the time.
 */
const FOLLOW_UP = 102;

/**
 * A name given as a string matches a part of the label and ignores upper and lower case, since
 * exact is not set.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("main").getByRole("button", { name });
/**
 * Hidden buttons are left out, so that first and nth count the times that a user can see.
 */
const times = (page: Page) => hook(page, "availabilities-slot-btn").filter({ visible: true });
/**
 * The criteria form one encoded part of the address, in which %3D stands for "=" and %26 for "&".
 * For 102 and an added %26insuranceid%3D1, the app reads activityid=102&insuranceid=1.
 */
const listOf = (activityid: number) => `#availabilities/query/activityid%3D${activityid}`;
const bookButton = (page: Page) => hook(page, "summary-book-btn");

/**
 * Takes the path of a visitor: the first free time is chosen before the sign-in, and the summary
 * must open with it afterwards. The booking button is the sign that the summary is ready.
 */
async function openSummary(activityid: number, viewport = desktop): Promise<Page> {
  const page = await app.open(listOf(activityid), viewport);
  await times(page).first().click();
  await app.signIn(page);
  await bookButton(page).waitFor();
  return page;
}

/**
 * Changes the hash without loading the document again, as a link inside the app does. It does not
 * wait for the new page, so callers have to wait for something on it.
 */
const goTo = (page: Page, route: string): Promise<void> =>
  page.evaluate((hash) => {
    location.hash = hash;
  }, route);

test.each([
  ["the search", {}],
  ["the newer search", { newSearch: true }],
])(
  "whoever was chosen in the summary stays chosen through %s, with the insurance that stood there",
  async (_, clinic) => {
    // Set before the page is opened, so that the app finds the right kind of search from the
    // start.
    app.platform.control(clinic);
    const page = await openSummary(FOLLOW_UP);
    await page.getByRole("option", { name: "Leo Rinaldi" }).click();
    await page.goBack();
    // The list names the insurance of the summary after going back, although the link that opened
    // the list had none.
    await payer(page).getByText("Salus Mutua", { exact: true }).waitFor();
    await button(page, "Change search").click();
    await page.waitForURL(/#search/);
    await button(page, "See available times").click();
    await times(page).first().click();
    await bookButton(page).waitFor();
    // The summary has been built anew after a second search, so the selected option shows that the
    // choice of the child was carried along.
    expect(await page.getByRole("option", { name: "Leo Rinaldi" }).getAttribute("aria-selected")).toBe("true");
  },
);

/**
 * With this service the tests do not pick a time. They ask the clinic to get in touch instead.
 */
const REMOVAL = 303;
const EYE_EXAMINATION = 601;
/**
 * Used further up as well. That works because the test functions run after the whole module has
 * been evaluated.
 */
const payer = (page: Page) => page.locator(".qv-search-titles__insurance").filter({ visible: true });

/**
 * This sentence explains an insurance that the app has filled in, so that the patient does not
 * take it for their own choice.
 */
const toldWhy = (page: Page) => page.getByText("This is the insurance from your last booking.");

test("a new search for a child begins without the insurance that the summary has filled in", async () => {
  const page = await openSummary(FOLLOW_UP);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  // After the reload nothing is left in memory, so the insurance shown in the list below must have
  // been kept elsewhere.
  await page.reload();
  await button(page, "Choose another time").click();
  await payer(page).getByText("Salus Mutua", { exact: true }).waitFor();
  await button(page, "Change search").click();
  await button(page, "Clear").first().click();
  await button(page, /^Which service/).click();
  // The first name opens the group and the second chooses the service in it, so the order matters.
  // The $ excludes options whose name goes on after "Follow-up visit".
  for (const name of ["General medicine", /Follow-up visit$/]) await page.getByRole("option", { name }).click();
  await button(page, "See available times").click();
  // The insurance was filled in for the earlier booking and not chosen by anyone, so the new
  // search starts with the prices for paying oneself.
  await payer(page).getByText("Times and prices for “I pay myself”").waitFor();
});

// Each row gives the words for the title, the link, the insurance in the list before the sign-in
// and the one in the summary after it. An insurance in the link counts as a choice and stays,
// while a missing one is replaced by the patient's own.
test.each([
  ["nobody has chosen", listOf(FOLLOW_UP), /I pay myself/, "Salus Mutua"],
  ["was chosen before", `${listOf(FOLLOW_UP)}%26insuranceid%3D1`, "I pay myself", "I pay myself"],
])("a time whose insurance %s is booked after the sign-in with the right one", async (_, link, before, after) => {
  const page = await app.open("#search");
  await page.getByRole("heading", { name: "What do you need?" }).waitFor();
  await goTo(page, link);
  await payer(page).getByText(before).waitFor();
  // Remembers the value of the button, which contains the start of the time, for the comparison
  // with the booking.
  const chosen = await times(page).nth(3).getAttribute("value");
  await times(page).nth(3).click();
  await app.signIn(page);
  const lines = page.locator(".qv-summary__info");
  await lines.getByText(after, { exact: true }).waitFor();
  // The explanation is expected only in the row where the app has replaced the insurance.
  if (after === "Salus Mutua") await toldWhy(page).waitFor();
  // Going back and forward checks that the list has taken over the insurance as well, and that the
  // summary can still be booked afterwards.
  await page.goBack();
  await payer(page).getByText(after, { exact: true }).waitFor();
  await page.goForward();
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  const booked = app.platform.log().find(({ call }) => call.startsWith("POST reservations"));
  // The booking is sent as form data. If no booking was logged, the parameters are empty and the
  // checks below fail.
  const sent = new URLSearchParams(booked?.body);
  expect(sent.get("insuranceid")).toBe(after === "Salus Mutua" ? "2" : "1");
  // The start that was sent must be a part of the value read before the sign-in, so the booked
  // time is the one that was clicked.
  expect(chosen).toContain(sent.get("start_datetime_timestamp"));
});

test.each([
  ["the search", false, "Now choose a service from: Cardiology"],
  ["the newer search", true, "Which service? Select"],
])("a link without a service opens %s, which asks for the service", async (_, newSearch, question) => {
  app.platform.control({ newSearch });
  const page = await app.open("#reservations");
  // The appointments need a sign-in, so this page becomes the entry in the history to which the
  // test returns at the end.
  await page
    .getByRole("heading", { name: /sign in/i })
    .first()
    .waitFor();
  // The link names a group of services and a doctor but no activityid, so there is nothing yet for
  // which times could be listed.
  await goTo(page, "#availabilities/query/typologyid%3D20%26resourceid%3D302");
  await button(page, question).waitFor();
  // One step back has to be enough. If the link stayed in the history beside the search that it
  // opens, this step would lead to the link and open the search again.
  await page.goBack();
  await page.waitForURL(/#login/);
});

test("a search begins with the own insurance after the sign-in, and a link shows others only where that has no times", async () => {
  // Changes the stored person in place, before the sign-in, so that the app receives "Fondo Adige"
  // (3) as the last insurance. If there were no person 1001, the change would go to an empty
  // object and the waits below would fail.
  Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
  const page = await app.open("#search");
  await page.getByText("I do not know yet").first().waitFor();
  await page.getByRole("link", { name: "Sign in" }).click();
  await app.signIn(page);
  await page.getByRole("main").getByText("Fondo Adige").first().waitFor();
  await goTo(page, listOf(FOLLOW_UP));
  await payer(page).getByText("Fondo Adige", { exact: true }).waitFor();
  // The same patient and the same insurance, but a service that has no times with it, so the list
  // shows the times for paying oneself instead of staying empty.
  await goTo(page, listOf(EYE_EXAMINATION));
  await payer(page).getByText("Times and prices for “I pay myself”").waitFor();
});

test.each([
  ["a low laptop", { width: 1280, height: 680 }],
  ["a small phone", { width: 320, height: 568 }],
])("on %s the patient and the doubt about the insurance stay in sight", async (_, viewport) => {
  const page = await openSummary(FOLLOW_UP, viewport);
  const choose = (name: string) => page.getByRole("option", { name }).click();
  // The insurance belongs to the signed-in patient, so the summary raises this doubt once somebody
  // else is chosen.
  const forTeresa = page.getByText("Payment: “Salus Mutua”. Please check that this is right for Teresa Rinaldi.");
  const patient = page.getByText("Appointment for", { exact: false }).locator("strong");
  // Compares name and visibility together, because a name that is in the document may still lie
  // outside the screen.
  expect([await patient.innerText(), await isSeen(patient)]).toEqual(["Anna Rinaldi", true]);
  await choose("Teresa Rinaldi");
  await forTeresa.waitFor();
  // Scrolls to the top of the page, where the patient and the doubt must be in sight as well.
  await page.locator("h1").scrollIntoViewIfNeeded();
  expect([await patient.innerText(), await isSeen(patient), await isSeen(forTeresa)]).toEqual([
    "Teresa Rinaldi",
    true,
    true,
  ]);
  // The bar hides nothing at the end of the page.
  const last = page.getByRole("button", { name: /^Write a note|^Your note/ });
  // The wheel acts on what lies under the pointer. This point is inside both screen sizes, even
  // the one that is 320 pixels wide.
  await page.mouse.move(150, 200);
  await page.mouse.wheel(0, 5000);
  // Playwright does not wait for the scrolling to end, hence the poll.
  await expect.poll(() => isSeen(last)).toBe(true);
  await expectNoBarriers(page);
  await choose("Anna Rinaldi");
  // For the patient who is signed in there is no doubt, so the sentence has to disappear from the
  // document.
  await forTeresa.waitFor({ state: "detached" });

  // The page for a request has a different way in but must show the same doubt.
  await goTo(page, listOf(REMOVAL));
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await hook(page, "deferred-confirm").waitFor();
  await choose("Teresa Rinaldi");
  await expect.poll(() => isSeen(forTeresa)).toBe(true);
});

test("a time that is not free with the own insurance stays, and its page says so", async () => {
  Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
  // The time was picked at the price for paying oneself and is not free with insurance 3. The
  // summary keeps the time, keeps that way of paying, and says that it differs from the last
  // booking.
  const page = await openSummary(EYE_EXAMINATION);
  await page
    .getByText("Payment: “I pay myself”. Your last booking was different, so please check that this is right.")
    .waitFor();
});

test("nobody pays more because the platform was busy when the own insurance was asked for the chosen time", async () => {
  const page = await app.open(listOf(FOLLOW_UP));
  await times(page).first().click();
  const busy = { result: "ERROR", exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED", msg: "Busy" };
  // Set after the list has loaded and a time has been clicked, so that the failure meets the
  // question about the own insurance after the sign-in and not the first list.
  app.platform.control({ fail: [{ match: "GET availabilities", status: 200, answer: busy }] });
  await app.signIn(page);
  // The app must offer another attempt. If it went on without an answer, the patient would book at
  // the price for paying oneself.
  await button(page, "Try again").click();
  await page.locator(".qv-summary__info").getByText("Salus Mutua", { exact: true }).waitFor();
});

const note = "Two weeks of headache";

/**
 * Needs an open summary. It returns once the note stands on the page itself, so callers can leave
 * the page straight away.
 */
async function writeNote(page: Page): Promise<void> {
  await button(page, /^Your note to the clinic/).click();
  await page.getByRole("dialog").getByRole("textbox").fill(note);
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByRole("main").getByText(note).waitFor();
}

test.each(sizes)("on %s a time of a later week is still there after a look at another page", async (_, viewport) => {
  const page = await app.open(listOf(FOLLOW_UP), viewport);
  await times(page).first().waitFor();
  const first = await times(page).first().getAttribute("value");
  await page.getByRole("button", { name: "Next week" }).first().click();
  // Waits until the times have changed. Otherwise the next click could hit a time of the first
  // week.
  await expect.poll(() => times(page).first().getAttribute("value")).not.toBe(first);
  await times(page).first().click();
  await app.signIn(page);
  await writeNote(page);
  // Kept so that the step back can be compared with the exact address of this summary.
  const summary = new URL(page.url()).hash;
  await goTo(page, "#reservations");
  await page
    .getByRole("heading", { name: /appointments/i })
    .first()
    .waitFor();
  await page.goBack();
  await page.getByRole("main").getByText(note).waitFor();
  expect(new URL(page.url()).hash).toBe(summary);
  // The reload clears the memory of the page, so the booking and the note must come from what was
  // kept outside it.
  await page.reload();
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  await page.getByRole("main").getByText(note).waitFor();
});

test.each([
  ["with the own insurance", FOLLOW_UP],
  ["where that has no free times", EYE_EXAMINATION],
])("whoever turns back at the sign-in, or signs in there, finds the week that was read, %s", async (_, service) => {
  Object.assign(people(app.platform.clinic).get("1001") ?? {}, { preSelectLastBookedInsurance: "3" });
  const page = await app.open(listOf(service), phone);
  const chooser = page.locator(".qv-week-chooser__days");
  // The text of the week chooser serves as the name of a week in the comparisons below.
  const first = await chooser.innerText();
  await page.getByRole("button", { name: "Next week" }).first().click();
  await expect.poll(() => chooser.innerText()).not.toBe(first);
  const week = await chooser.innerText();
  const chosen = await times(page).nth(1).getAttribute("value");
  // Tries the browser's own step back and the button on the page in turn. Both start from the same
  // week, so the second round also shows that the first one left the list unchanged.
  for (const turnBack of [() => page.goBack(), () => page.getByRole("button", { name: "Back", exact: true }).click()]) {
    await times(page).nth(1).click();
    await page.waitForURL(/#login/);
    await turnBack();
    await chooser.getByText(week).waitFor();
  }
  // The same button value shows that the times themselves have stayed the same, and not just the
  // heading of the week.
  expect(await times(page).nth(1).getAttribute("value")).toBe(chosen);
  await times(page).nth(1).click();
  await app.signIn(page);
  await bookButton(page).waitFor();
  await page.getByRole("button", { name: "Back to available times" }).click();
  // The list is now read by a signed-in patient with another insurance. It must stay in the chosen
  // week even for the service that has no times with that insurance.
  await chooser.getByText(week).waitFor();
  await page.getByRole("button", { name: "Previous week" }).first().click();
  await chooser.getByText(first).waitFor();
});

test("the note stays when somebody else was faster", async () => {
  const page = await openSummary(FOLLOW_UP);
  await writeNote(page);
  const taken = { result: "ERROR", exception: "PROVIDER_RESERVATION_CONFLICT_ERROR", msg: "Taken" };
  // Refuses the booking as if another patient had taken the time in the meantime.
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer: taken }] });
  await bookButton(page).click();
  // Allows no further slash after the criteria, so the address of a summary, which continues with
  // the chosen time, does not match.
  await page.waitForURL(/availabilities\/query\/[^/]*$/);
  // Takes the second time, because the first one is the time that was just refused.
  await times(page).nth(1).click();
  await page.getByRole("main").getByText(note).waitFor();
});

test("a session that the clinic ends takes neither the chosen time nor the note", async () => {
  const page = await openSummary(FOLLOW_UP);
  await writeNote(page);
  await page.goBack();
  const lost = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Please sign in." };
  // The session ends when the next time is being reserved, which is after the choice but before
  // the summary opens.
  app.platform.control({ fail: [{ match: "POST availabilities/_lock", status: 200, answer: lost }] });
  await times(page).nth(1).click();
  await page.waitForURL(/#login/);
  await app.signIn(page);
  // The summary opens without another click on a time, so the app has kept both the time and the
  // note over the second sign-in.
  await page.getByRole("main").getByText(note).waitFor();
});

/**
 * Reads what the platform has stored and not what a page shows. Each call builds a new list, so it
 * has to be called after the request was sent.
 */
const requests = () => [...callBackRequests(app.platform.clinic).values()];
test("what was typed for a request waits while the search is looked at again, and the way back leads back", async () => {
  const page = await app.open(listOf(REMOVAL));
  const ask = () => page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await ask();
  await app.signIn(page);
  await button(page, /^Your medicines and allergies/).click();
  await page.getByRole("dialog").getByRole("textbox").fill("Aspirin");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  // Leaves the form without sending it. The text about the medicines must wait until the patient
  // returns.
  await button(page, "Change search").click();
  await page.waitForURL(/#search/);
  await goTo(page, listOf(REMOVAL));
  await ask();
  await page.getByText("Aspirin").waitFor();
  await button(page, /^Is this your first visit/).click();
  await page.getByRole("option", { name: "No", exact: true }).click();
  await hook(page, "deferred-confirm").click();
  await page.waitForURL(/#search/);
  // The list must have exactly this length, so the check also shows that the request was sent
  // once.
  expect(requests()).toMatchObject([{ activityid: "303", custom_1: "Aspirin" }]);
  await page.goBack();
  // The way back leads to the list and not to the form that was already sent. The address has
  // gained insuranceid=2, the insurance of the patient who signed in.
  await page.waitForURL((url) => url.hash === `${listOf(REMOVAL)}%26insuranceid%3D2`);
});

test("staff ask the clinic in the patient's name", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  // The userid in the link names the patient, because the person who is signed in is a member of
  // staff.
  await goTo(page, `${listOf(REMOVAL)}%26userid%3D1001`);
  await page.getByRole("button", { name: "Ask the clinic to contact the patient" }).click();
  await page.getByText("Anna Rinaldi").first().waitFor();
  const over = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" };
  // The first attempt to send the request ends the session.
  app.platform.control({ fail: [{ match: "_apprequest", answer: over }] });
  await hook(page, "deferred-confirm").click();
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  // After the second sign-in the request must still be for the patient and not for the member of
  // staff.
  await page.getByText("Anna Rinaldi").first().waitFor();
  await hook(page, "deferred-confirm").click();
  await page.waitForURL(/#patients\/.*1001/);
  // Two presses but one stored request: the one that was refused has left nothing behind.
  expect(requests()).toMatchObject([{ activityid: "303", requested_for_userid: "1001" }]);
});

test("an insurance that takes requests gets one for each of several services", async () => {
  app.platform.control({ newSearch: true, settings: { kivAllowMultipleReservations: 1 } });
  // The lists belong together by position: 20 with 201 and 20 with 202. The single typologyid and
  // activityid repeat the first pair.
  const services = "typologyid=20&activityid=201&all_typologyids[]=20&all_typologyids[]=20";
  const query = `${services}&all_activityids[]=201&all_activityids[]=202&insuranceid=4`;
  // Encoding the whole query turns its "&" and "=" into one part of the address, as in the links
  // to the free times.
  const page = await app.open(`#search/query/${encodeURIComponent(query)}`);
  await hook(page, "search-deferred-btn").click();
  await app.signIn(page);
  await page.getByText("Cardiology visit, Cardiology: Electrocardiogram").waitFor();
  await hook(page, "deferred-confirm").click();
  await page.waitForURL(/#search/);
  // One request for each service, in the order of the link.
  expect(requests().map(({ activityid }) => activityid)).toEqual(["201", "202"]);
});

test("after a public sign-on one way back leads from the summary to the free times", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  // The setting has to be there before the page opens, because the sign-in page builds its buttons
  // from it.
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open(listOf(FOLLOW_UP));
  await times(page).first().click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await bookButton(page).waitFor();
  // The pages of the identity provider lie between the list and the summary. A single step back
  // must skip them.
  await page.goBack();
  await times(page).first().click();
  // The patient is signed in by now, so the time opens the summary directly.
  await bookButton(page).waitFor();
});

test("whoever registers by an identity provider on the way finds the chosen time again", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open(listOf(FOLLOW_UP));
  const first = await times(page).first().getAttribute("value");
  await page.getByRole("button", { name: "Next week" }).first().click();
  // The list has to show the later week before its first time is read, otherwise the value would
  // belong to the week before.
  await expect.poll(() => times(page).first().getAttribute("value")).not.toBe(first);
  const chosen = await times(page).first().getAttribute("value");
  await times(page).first().click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  // Nobody is registered under this identity, so the way leads through the registration form
  // before it reaches the summary.
  await page.getByRole("button", { name: "Go on as somebody new" }).click();
  await page.getByLabel("Mobile number").fill("+393205557799");
  await page.getByLabel("Email address").fill("sara.zanetti@demo.example");
  await hook(page, "privacy-checkbox").check();
  await hook(page, "profile-register-button").click();
  // The address of a summary ends with the value of the chosen time, which shows that the
  // registration has led back to exactly this time.
  await page.waitForURL((url) => url.hash.endsWith(`/summary/${chosen}`));
  await bookButton(page).waitFor();
});

test("whoever opens a link with an insurance that is not theirs reads so, also before booking, and leaves it", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "petra.lenz");
  // Going to an address that differs only in its hash would not load the document again. The empty
  // page in between makes the link open as if it came from outside.
  await page.goto("about:blank");
  await page.goto(`${app.platform.url}/kiv/index.php#availabilities/query/activityid%3D201%26insuranceid%3D3`);
  // The parameter hides the helper of the same name inside this function and is a plain text here.
  const prices = (payer: string) => page.getByText(`Times and prices for “${payer}”`);
  await prices("Fondo Adige").waitFor();
  // The insurance from the link must also survive a reload, since it stands in the address.
  await page.reload();
  await prices("Fondo Adige").waitFor();
  await hook(page, "availabilities-slot-btn").first().click();
  // The user is already signed in, so the summary follows at once, and the warning comes before
  // anything is booked.
  await page.getByText("Payment: “Fondo Adige”. Please check that this is right for you.").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "I pay in another way" }).click();
  await prices("I pay myself").waitFor();
  await page.getByText("€ 120").first().waitFor();
  // The criteria are encoded, so the address is decoded before the search. Leaving the insurance
  // must remove it from the address, or a reload would bring it back.
  expect(decodeURIComponent(page.url())).not.toContain("insurance");
});
