/*
 * Plays whole visits in a browser in which somebody asks a clinic to make contact, and then
 * compares what the page says with what the demo platform has stored. Most tests reach the form
 * through askForService, answer its question with answerFirstVisit and press the button that send
 * finds. Failures are ordered from the platform, or routed in the browser, before the press that
 * is to meet them. The stored requests are read after the page has shown the outcome, since the
 * platform is shared state that changes while a test runs.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { callBackRequests } from "../platform/resources/requests-to-clinic.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const run = journeys();

const SKIN_LESION = 303;
const LASER = 305;

/**
 * The query is encoded as one part of the route: for 303 it is activityid=303&insuranceid=1 that
 * goes through encodeQuery. The result starts with the hash sign, so it can be opened, assigned to
 * location.hash or put in place of another hash.
 */
const list = (activityid: number) => `#availabilities/query/${encodeQuery(`activityid=${activityid}&insuranceid=1`)}`;
/**
 * Builds a new array from the store at each call. Call it after the page has shown the result, or
 * a request that is still on its way is missing.
 */
const requests = () => [...callBackRequests(run.platform.clinic).values()];
const send = (page: Page) => hook(page, "deferred-confirm");
const leo = (page: Page) => page.getByRole("option", { name: "Leo Rinaldi" });

/** From the free times, where there are none, to the form. */
async function askForService(viewport = desktop, activityid = SKIN_LESION): Promise<Page> {
  // The page is opened without an account. Pressing the button is what brings up the sign-in, so
  // signing in has to come after it, and the form appears last.
  const page = await run.open(list(activityid), viewport);
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await run.signIn(page);
  // Callers may use the form at once, because its button is known to be there.
  await send(page).waitFor();
  return page;
}

async function answerFirstVisit(page: Page, answer = "No"): Promise<void> {
  // The name is matched by its beginning because the button also contains the chosen answer.
  await page.getByRole("button", { name: /^Is this your first visit/ }).click();
  // Without exact, "No" would match as part of a longer name, in capitals or not, and could find
  // more than one option.
  await page.getByRole("option", { name: answer, exact: true }).click();
}

test.each(sizes)("on %s a patient asks for an appointment of a relative", async (_, viewport) => {
  run.platform.control({
    settings: { addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 } },
  });
  const page = await askForService(viewport);
  await expectNoBarriers(page);
  await leo(page).click();
  // An empty number must be stopped by the page itself: the message appears and the store stays
  // empty.
  await page.getByLabel("Mobile number").fill("");
  await send(page).click();
  await page.getByText("Please fill this in, so that we can reach you.").waitFor();
  await expectNoBarriers(page);
  expect(requests()).toEqual([]);
  await page.getByLabel("Mobile number").fill("+39 333 1");
  await answerFirstVisit(page);
  // A locator looks again at each use, so this one serves before and after the reload. The count
  // is zero here because Leo was chosen before the question was answered. The notice is due once
  // the person changes while an answer is already there.
  const whose = page.getByText("Your answers are now for");
  expect(await whose.count()).toBe(0);
  await page.getByRole("option", { name: "Anna Rinaldi" }).click();
  await whose.getByText("Anna Rinaldi").waitFor();
  await leo(page).click();

  // The person and the notice have to survive a reload, not just a change within the page.
  await page.reload();
  await whose.getByText("Leo Rinaldi").waitFor();
  // The refusal comes with status 200, so the page has to read the result in the body to notice
  // it.
  const refusal = { result: "ERROR", msg: "Our nurse is away." };
  // The entry is used up by one request: the first press below is refused, and the second one goes
  // through without another call of control.
  run.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: refusal }] });
  await send(page).click();
  await page.getByText("Our nurse is away.").waitFor();
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  await page.waitForURL(/#search/);
  // The array must match in length too, so the refused attempt has left no record. The number
  // typed as "+39 333 1" is stored without its spaces, as "+393331".
  expect(requests()).toMatchObject([
    { activityid: "303", requested_for_userid: "1002", custom_0: "No", phone: "+393331", communication_phone: "2" },
  ]);

  // Above the next free times it would be taken for that visit.
  await page.evaluate((next) => {
    // Changing the hash keeps the app loaded, so the message would still stand there if the app
    // did not remove it. The address is passed as an argument because this function runs in the
    // browser and cannot see the test's variables.
    location.hash = next;
  }, list(102));
  await hook(page, "availabilities-slot-btn").first().waitFor();
  await page.getByText("Your request has been sent").waitFor({ state: "detached" });
});

test("a request without an answer stays filled in, and the patient learns that it may have arrived", async () => {
  const page = await askForService(phone);
  await answerFirstVisit(page);
  // A 502 does not tell whether the request was handled, unlike the refusal with status 200, so
  // the page has to show a different message.
  run.platform.control({ fail: [{ match: "_apprequest", status: 502, answer: "Bad gateway" }] });
  await send(page).click();
  const warning = page.getByText("We do not know if your request has reached the clinic");
  await warning.waitFor();
  // Both the warning and the answer "No" have to be there again after the reload.
  await page.reload();
  await warning.waitFor();
  await page
    .getByRole("button", { name: /^Is this your first visit/ })
    .getByText("No")
    .waitFor();
});

test("that a request has been sent is still read when everything after it fails", async () => {
  const page = await askForService(phone);
  await answerFirstVisit(page);
  // The match is on the method, so reading fails while the sending, which is not a GET, still gets
  // through.
  run.platform.control({ fail: [{ match: "GET ", times: 0, status: 502, answer: "Bad gateway" }] });
  await send(page).click();
  // Waits for the loading error first, so that the message about the request is looked for when
  // the failure is already on the page.
  await page
    .getByText(/cannot be reached|could not be loaded/)
    .first()
    .waitFor();
  await page.getByText("Your request has been sent").waitFor();
});

test("a reload while the request is being sent shows it again, and says that it may have arrived", async () => {
  const page = await askForService(phone);
  await answerFirstVisit(page);
  // Never answered: however busy the machine is, the reload comes first.
  await page.route(/_apprequest/, () => {});
  // The wait starts before the press, because a request that goes out earlier would be missed. It
  // ends when the request is sent, not when it is answered.
  const isSent = page.waitForRequest(/_apprequest/);
  await send(page).click();
  await isSent;
  await page.reload();
  await page.getByText("We do not know if your request has reached the clinic").waitFor();
  await send(page).waitFor();
});

test("whoever has to sign in again, or adds a relative, finds the request as it was", async () => {
  const page = await askForService();
  await answerFirstVisit(page);
  await leo(page).click();
  // The session ends at the moment of sending. After the new sign-in the form must still have Leo
  // chosen, although he was picked before it.
  run.platform.control({
    fail: [{ match: "_apprequest", status: 200, answer: { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" } }],
  });
  await send(page).click();
  await run.signIn(page);
  // Polled, because the form may still be coming back when the sign-in is done.
  await expect.poll(() => leo(page).getAttribute("aria-selected")).toBe("true");

  await page.getByRole("button", { name: "Add a family member" }).click();
  await page.waitForURL(/family\/new/);
  await page.goBack();
  await expect.poll(() => leo(page).getAttribute("aria-selected")).toBe("true");
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  // One record in all: the attempt that met the ended session is not stored.
  expect(requests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("the clinic gets the documents, and the patient hears when one is missing", async () => {
  // The catalogue keeps its ids as text, so the number is turned into "303" for the comparison.
  // The question is added before the page opens, so that the form asks for a document.
  const service = catalogue(run.platform.clinic).activities.find(({ activityid }) => activityid === `${SKIN_LESION}`);
  service?.questions.push("custom_3");
  const page = await askForService();
  await answerFirstVisit(page);
  await send(page).click();
  await page.getByText("Please fill this in.").waitFor();
  // The file is made in memory, so the test needs none on the disk.
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByText("referral.png").waitFor();
  // With the slash at the end, this matches the sending of the documents and not the request
  // itself. The request is therefore stored, and what fails is the part after it.
  run.platform.control({
    fail: [{ match: "apprequest/", status: 200, answer: { result: "ERROR", msg: "It is locked." } }],
  });
  await send(page).click();
  await page.getByText(/but not all of your documents.*It is locked\./).waitFor();
  expect(requests()).toMatchObject([{ custom_3: "1" }]);
});

test("the clinic's own form learns who the relative is", async () => {
  const page = await askForService(desktop, LASER);
  await leo(page).click();
  await send(page).click();
  // An answer had to come first, after which no window opens: the form takes the place of the app.
  await page.getByText("requested_for_fname").waitFor();
  // \W+ allows whatever spaces, colons or line breaks the page puts between the field's name and
  // its value.
  expect(await page.locator("body").innerText()).toMatch(/requested_for_fname\W+Leo/);
  expect(requests()).toMatchObject([{ activityid: "305", requested_for_userid: "1002" }]);
  // Going back leads to the search and not to the form whose request is already stored.
  await page.goBack();
  await page.waitForURL(/#search/);
});

test("staff are asked whom a request is for, and nothing is noted down for the next caller", async () => {
  const page = await run.open("#login");
  await run.signIn(page, "operator");
  // Matches a hash that does not begin with login, so it waits until the sign-in is over wherever
  // staff land.
  await page.waitForURL(/#(?!login)/);
  await page.goto(page.url().replace(/#.*/, list(SKIN_LESION)));
  await page.getByRole("button", { name: "Ask the clinic to contact the patient" }).click();
  await answerFirstVisit(page);
  await send(page).click();
  await page.getByText("Please choose who the appointment is for.").waitFor();
  // Without a patient nothing may be sent, even though the question has been answered.
  expect(requests()).toEqual([]);
  const choose = async (name: string) => {
    await page.getByRole("textbox", { name: "Find a patient" }).fill(name);
    await page.getByRole("button", { name: new RegExp(name) }).click();
    // The chosen patient is shown as the name, a bracket and a digit, which tells this line from
    // the search result that was pressed.
    await page.getByText(new RegExp(`^${name} \\(\\d`)).waitFor();
  };
  await choose("Jacopo Villa");
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Choose another patient" }).click();
  // The focus must return to a field, so that the next name can be typed at once.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("INPUT");
  await choose("Leo Rinaldi");
  const refusal = { result: "ERROR", msg: "Our nurse is away." };
  run.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: refusal }] });
  await send(page).click();
  const refused = page.getByText("Our nurse is away.");
  await refused.waitFor();
  // The form comes back beside it.
  await send(page).waitFor();
  // Lets one frame and one further task pass, so that a second copy of the message would have been
  // drawn before the count.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  expect(await refused.count()).toBe(1);
  // Just the first sending is left without an answer. The press after the reload reaches the
  // platform.
  await page.route(/_apprequest/, () => {}, { times: 1 });
  const isSent = page.waitForRequest(/_apprequest/);
  await send(page).click();
  await isSent;
  await page.reload();
  await page.getByText(/Leo Rinaldi.*We do not know if the request has arrived/).waitFor();
  await send(page).click();
  await page.getByText(/Leo Rinaldi.*The request has been sent/).waitFor();
  await hook(page, "patient-bar").getByText("Leo Rinaldi").waitFor();
  // The patient is still known after the reload, but the answer "No" is gone, so custom_0 arrives
  // empty.
  expect(requests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "" }]);
});

test("without a request under way the page leads to the search", async () => {
  const page = await run.open("#availabilities/deferred");
  await page.waitForURL(/#search/);
});

test.each(sizes)("on %s who may not book online asks for the time, with a note", async (_, viewport) => {
  const page = await run.open("#availabilities/query/activityid%3D102", viewport);
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page, "hugo.bianchi");
  await page.waitForURL(/summary/);
  const summary = page.url();
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).waitFor();
  // A change of the hash alone would not load the app again. The blank page in between makes the
  // request page start from its address alone.
  await page.goto("about:blank");
  await page.goto(summary.replace("/summary/", "/request/"));
  await page.getByText("Write a note").click();
  // The tags are there to show that the note reaches the clinic as typed: the same text is
  // expected in the store below.
  await page.getByLabel("Your note to the clinic").fill("Only <b>mornings</b>");
  await expectNoBarriers(page);
  run.platform.control({ fail: [{ match: "_untrustablemail", status: 502, answer: "Bad gateway" }] });
  const ask = page.getByRole("button", { name: "Ask the clinic to contact me" });
  await ask.click();
  await page.getByText("We do not know if your request has reached the clinic").waitFor();
  const refusal = { result: "ERROR", msg: "Not now" };
  // The first failure was used up by the first press, so each press meets its own outcome:
  // unknown, refused, then sent.
  run.platform.control({ fail: [{ match: "_untrustablemail", status: 200, answer: refusal }] });
  await ask.click();
  await page.getByText("Your request could not be sent.").waitFor();
  await ask.click();
  await page.getByText("Your request has been sent.").waitFor();
  expect(requests()).toMatchObject([
    { wishes: [{ activity_web_title: "Follow-up visit", summary: "Only <b>mornings</b>" }] },
  ]);
});
