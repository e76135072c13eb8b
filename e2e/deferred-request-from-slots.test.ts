/*
 * Checks the request form that is reached from a list without free slots, for patients and for
 * staff, and the request that replaces a booking when a patient may not book online. Most tests
 * enter through openRequestForm, answer the question of the service and then disturb the sending
 * with a refusal, a missing response, a reload or an expired session. Afterwards they look for the
 * right message on the page, the kept values in the form and the requests in the clinic's store.
 * Rules for failures have to be set before the click that sends, because they act on the
 * platform's next matching requests.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { requestsToClinic } from "../platform/resources/requests-to-clinic.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  phone,
  setUpBrowserTests,
  viewports,
  waitForAnimations,
} from "./setup.ts";

const app = setUpBrowserTests();

/**
 * The catalogue stores these identifiers as strings, so the tests convert the numbers before they
 * compare them.
 */
const LESION_REMOVAL_ACTIVITY_ID = 303;
const LASER_ACTIVITY_ID = 305;

/**
 * The search is itself a query string inside the route. It is encoded as a whole, so that its "="
 * and "&" do not mix with the route around it.
 */
const createSlotListRoute = (activityid: number) =>
  `#availabilities/query/${encodeQuery(`activityid=${activityid}&insuranceid=1`)}`;
const getDeferredRequests = () => [...requestsToClinic(app.platform.clinic).values()];
const getSendButton = (page: Page) => getByTestId(page, "deferred-confirm");
/**
 * In this form the patients are options of a list, so their selection is read from "aria-selected"
 * and not from a checked radio button.
 */
const getLeoOption = (page: Page) => page.getByRole("option", { name: "Leo Rinaldi" });

/** Opens the request form from a search without free slots. */
async function openRequestForm(viewport = desktop, activityid = LESION_REMOVAL_ACTIVITY_ID): Promise<Page> {
  const page = await app.open(createSlotListRoute(activityid), viewport);
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  // The sign-in comes between the button and the form. Waiting for the send button afterwards lets
  // callers act on the form at once.
  await app.signIn(page);
  await getSendButton(page).waitFor();
  return page;
}

/**
 * Here the question works in the same way on both viewports, so this helper needs no viewport.
 */
async function answerFirstVisitQuestion(page: Page, answer = "No"): Promise<void> {
  await page.getByRole("button", { name: /^Is this your first visit/ }).click();
  await page.getByRole("option", { name: answer, exact: true }).click();
}

test.each(viewports)("on %s a patient requests an appointment for a relative", async (_, viewport) => {
  app.platform.control({
    settings: { addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 } },
  });
  const page = await openRequestForm(viewport);
  await expectAccessibleWithoutOverflow(page);
  await getLeoOption(page).click();
  await page.getByLabel("Mobile number").fill("");
  await getSendButton(page).click();
  await page.getByText("Please fill this in, so that we can reach you.").waitFor();
  await expectAccessibleWithoutOverflow(page);
  expect(getDeferredRequests()).toEqual([]);
  await page.getByLabel("Mobile number").fill("+39 333 1");
  await answerFirstVisitQuestion(page);
  const recipientWarning = page.getByText("Your answers are now for");
  // Leo was chosen before the question was answered, so nothing has changed hands yet. The warning
  // is due when the patient changes to Anna afterwards, and it has to name the latest choice.
  expect(await recipientWarning.count()).toBe(0);
  await page.getByRole("option", { name: "Anna Rinaldi" }).click();
  await recipientWarning.getByText("Anna Rinaldi").waitFor();
  await getLeoOption(page).click();

  // The draft has to come back in both cases. The warning for Leo, expected next, depends on the
  // restored patient and on the restored answers.
  if (viewport === phone) await app.closeHiddenPageAndReturn(page);
  else await page.reload();
  await recipientWarning.getByText("Leo Rinaldi").waitFor();
  const refusalResponse = { result: "ERROR", msg: "Our nurse is away." };
  // The refusal applies to one request. The second click sends the same form without changes,
  // which shows that the refusal did not empty it.
  app.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: refusalResponse }] });
  await getSendButton(page).click();
  await page.getByText("Our nurse is away.").waitFor();
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  await page.waitForURL(/#search/);
  expect(getDeferredRequests()).toMatchObject([
    { activityid: "303", requested_for_userid: "1002", custom_0: "No", phone: "+393331", communication_phone: "2" },
  ]);

  // The message disappears on the next page, because it would seem to be about the slots there.
  await page.evaluate((nextRoute) => {
    // This function runs in the browser and cannot see the variables of the test, so the route is
    // handed over as an argument.
    location.hash = nextRoute;
  }, createSlotListRoute(102));
  // The slots have to be there first. The missing message then belongs to the new page and not to
  // a moment between two pages.
  await getByTestId(page, "availabilities-slot-btn").first().waitFor();
  await page.getByText("Your request has been sent").waitFor({ state: "detached" });
});

test("when the result of a request is unknown, the form keeps its values and warns that the request may have arrived", async () => {
  const page = await openRequestForm(phone);
  await answerFirstVisitQuestion(page);
  app.platform.control({ fail: [{ match: "_apprequest", status: 502, answer: "Bad gateway" }] });
  await getSendButton(page).click();
  const unknownResultWarning = page.getByText("We do not know if your request has reached the clinic");
  await unknownResultWarning.waitFor();
  await page.reload();
  await unknownResultWarning.waitFor();
  // The button of the question shows the chosen answer, so "No" inside it proves that the answer
  // survived the reload together with the warning.
  await page
    .getByRole("button", { name: /^Is this your first visit/ })
    .getByText("No")
    .waitFor();
});

test("the message that a request was sent is shown even if the next page cannot load", async () => {
  const page = await openRequestForm(phone);
  await answerFirstVisitQuestion(page);
  // The match text starts with the method, so the app's reads fail while the request itself still
  // gets through.
  app.platform.control({ fail: [{ match: "GET ", times: 0, status: 502, answer: "Bad gateway" }] });
  await getSendButton(page).click();
  // Either message may appear, and possibly in several places. Without first(), Playwright would
  // reject a locator that matches more than one element.
  await page
    .getByText(/cannot be reached|could not be loaded/)
    .first()
    .waitFor();
  await page.getByText("Your request has been sent").waitFor();
});

test("a request that was being sent during a reload is shown again, with a message that it may have arrived", async () => {
  const page = await openRequestForm(phone);
  await answerFirstVisitQuestion(page);
  // Never sends a response, so that the reload always comes first.
  await page.route(/_apprequest/, () => {});
  // Waiting starts before the click, so that a fast request is not missed. The reload must come
  // after the request has left: before that, the app would have no reason to say that it may have
  // arrived.
  const sentRequest = page.waitForRequest(/_apprequest/);
  await getSendButton(page).click();
  await sentRequest;
  await page.reload();
  await page.getByText("We do not know if your request has reached the clinic").waitFor();
  // The warning must not block the patient, who can still send the restored form.
  await getSendButton(page).waitFor();
});

test("the request form keeps its values when the patient has to sign in again or opens the form for a new relative", async () => {
  const page = await openRequestForm();
  await answerFirstVisitQuestion(page);
  await getLeoOption(page).click();
  // This answer carries the exception without a message, so the app has to recognise the expired
  // session by the exception alone.
  app.platform.control({
    fail: [{ match: "_apprequest", status: 200, answer: { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" } }],
  });
  await getSendButton(page).click();
  await app.signIn(page);
  // Reading an attribute waits for the element but not for a certain value, so the check is
  // repeated until the draft is restored.
  await expect.poll(() => getLeoOption(page).getAttribute("aria-selected")).toBe("true");

  await page.getByRole("button", { name: "Add a family member" }).click();
  // The route must have changed before going back. Otherwise the step back could leave the request
  // form itself.
  await page.waitForURL(/family\/new/);
  await page.goBack();
  await expect.poll(() => getLeoOption(page).getAttribute("aria-selected")).toBe("true");
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(getDeferredRequests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("documents are sent with the request, and a message says when one could not be sent", async () => {
  const service = catalogue(app.platform.clinic).activities.find(
    ({ activityid }) => activityid === `${LESION_REMOVAL_ACTIVITY_ID}`,
  );
  // The service asks for a document from now on. The catalogue is changed before the page opens,
  // so that the form is loaded with the new question.
  service?.questions.push("custom_3");
  const page = await openRequestForm();
  await answerFirstVisitQuestion(page);
  await getSendButton(page).click();
  await page.getByText("Please fill this in.").waitFor();
  // The file is made in memory, so the test needs no file on disk.
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByText("referral.png").waitFor();
  // The slash at the end of the match matters: the request itself still succeeds, and the failure
  // hits the sending of the document that follows it.
  app.platform.control({
    fail: [{ match: "apprequest/", status: 200, answer: { result: "ERROR", msg: "It is locked." } }],
  });
  await getSendButton(page).click();
  await page.getByText(/but not all of your documents.*It is locked\./).waitFor();
  // The request stays in the clinic although its document was refused. The message therefore has
  // to report both results, or the patient might send everything again.
  expect(getDeferredRequests()).toMatchObject([{ custom_3: "1" }]);
});

test("the request form on the clinic's website receives the data of the relative, and the app deletes the sent form", async () => {
  // Gives the laser service the question about the first visit, which answerFirstVisitQuestion
  // looks for below.
  catalogue(app.platform.clinic)
    .activities.find(({ activityid }) => activityid === `${LASER_ACTIVITY_ID}`)
    ?.questions.push("custom_0");
  const page = await openRequestForm(desktop, LASER_ACTIVITY_ID);
  await getLeoOption(page).click();
  await answerFirstVisitQuestion(page);
  await getSendButton(page).click();
  // No new window can open after the response, so the clinic's form replaces the app.
  await page.getByText("requested_for_fname").waitFor();
  // The clinic's page prints the names and values of the received fields. The pattern accepts
  // whatever punctuation or space stands between "requested_for_fname" and "Leo".
  expect(await page.locator("body").innerText()).toMatch(/requested_for_fname\W+Leo/);
  expect(getDeferredRequests()).toMatchObject([{ activityid: "305", requested_for_userid: "1002" }]);
  await page.goBack();
  // Going back leads to the search and not to the form that was already sent.
  await page.waitForURL(/#search/);
  await getByTestId(page, "logged-user-menu").click();
  await getByTestId(page, "logout-button").click();
  // The password field appears without a question about unsent data, so the app no longer holds a
  // draft of the request.
  await page.locator("input[type=password]").waitFor();
});

test("staff have to choose the patient of a request, and the form is empty for the next caller", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  // Waits until the route is something other than "login", because the next line builds its
  // address from the current one.
  await page.waitForURL(/#(?!login)/);
  await page.goto(page.url().replace(/#.*/, createSlotListRoute(LESION_REMOVAL_ACTIVITY_ID)));
  await page.getByRole("button", { name: "Ask the clinic to contact the patient" }).click();
  await answerFirstVisitQuestion(page);
  await getSendButton(page).click();
  await page.getByText("Please choose who the appointment is for.").waitFor();
  // The question was answered and only the patient was missing, so this shows that a missing
  // patient alone stops the request.
  expect(getDeferredRequests()).toEqual([]);
  const choosePatient = async (name: string) => {
    await page.getByRole("textbox", { name: "Find a patient" }).fill(name);
    await page.getByRole("button", { name: new RegExp(name) }).click();
    // The chosen patient is shown with a date of birth, as in "Jacopo Villa (18/05/1993)". The
    // bracket and digit distinguish this from the plain name in the search results.
    await page.getByText(new RegExp(`^${name} \\(\\d`)).waitFor();
  };
  await choosePatient("Jacopo Villa");
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Choose another patient" }).click();
  // The button that had the focus is gone after the click, so the focus has to move to the search
  // field for people who use the keyboard.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("INPUT");
  await choosePatient("Leo Rinaldi");
  const refusalResponse = { result: "ERROR", msg: "Our nurse is away." };
  app.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: refusalResponse }] });
  await getSendButton(page).click();
  const refusalMessage = page.getByText("Our nurse is away.");
  await refusalMessage.waitFor();
  // The form appears again together with the message.
  await getSendButton(page).waitFor();
  // count() looks once and does not wait, so moving elements have to settle before the message is
  // counted.
  await waitForAnimations(page);
  expect(await refusalMessage.count()).toBe(1);
  // Swallows one request without a response. The attempt after the reload passes this route and
  // reaches the platform.
  await page.route(/_apprequest/, () => {}, { times: 1 });
  const sentRequest = page.waitForRequest(/_apprequest/);
  await getSendButton(page).click();
  await sentRequest;
  await page.reload();
  // Staff send requests for many patients, so the message has to name the patient to whom the
  // unknown result belongs.
  await page.getByText(/Leo Rinaldi.*We do not know if the request has arrived/).waitFor();
  await getSendButton(page).click();
  await page.getByText(/Leo Rinaldi.*The request has been sent/).waitFor();
  await getByTestId(page, "patient-bar").getByText("Leo Rinaldi").waitFor();
  // The answer "No" was given before a patient was chosen. It does not reach the request for Leo,
  // so an answer from an earlier use of the form is not attributed to him.
  expect(getDeferredRequests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "" }]);
});

test("the route of the request form opens the search if no request was started", async () => {
  // The address can be opened directly, for example from a bookmark. No draft exists then that the
  // form could show.
  const page = await app.open("#availabilities/deferred");
  await page.waitForURL(/#search/);
});

test.each(viewports)("on %s a patient who may not book online requests the slot, with a note", async (_, viewport) => {
  const page = await app.open("#availabilities/query/activityid%3D102", viewport);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page, "hugo.bianchi");
  await page.waitForURL(/summary/);
  const summaryUrl = page.url();
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).waitFor();
  // Two addresses that differ only after the "#" do not reload the page. The blank page in between
  // forces a full start at the second address.
  await page.goto("about:blank");
  await page.goto(summaryUrl.replace("/summary/", "/request/"));
  await page.getByText("Write a note").click();
  // The tags are part of the typed text. The stored summary at the end has to contain them
  // unchanged.
  await page.getByLabel("Your note to the clinic").fill("Only <b>mornings</b>");
  await expectAccessibleWithoutOverflow(page);
  // The two failures need different words: after a 502 the result is unknown, while the later
  // error in the body is a definite refusal.
  app.platform.control({ fail: [{ match: "_untrustablemail", status: 502, answer: "Bad gateway" }] });
  const sendButton = page.getByRole("button", { name: "Ask the clinic to contact me" });
  await sendButton.click();
  await page.getByText("We do not know if your request has reached the clinic").waitFor();
  const refusalResponse = { result: "ERROR", msg: "Not now" };
  app.platform.control({ fail: [{ match: "_untrustablemail", status: 200, answer: refusalResponse }] });
  await sendButton.click();
  await page.getByText("Your request could not be sent.").waitFor();
  await sendButton.click();
  await page.getByText("Your request has been sent.").waitFor();
  // Three clicks lead to one stored request, because the two failed attempts left nothing in the
  // clinic.
  expect(getDeferredRequests()).toMatchObject([
    { wishes: [{ activity_web_title: "Follow-up visit", summary: "Only <b>mornings</b>" }] },
  ]);
});
