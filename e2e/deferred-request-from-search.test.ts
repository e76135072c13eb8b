/*
 * Drives the form for requesting a service from the clinic in a browser, starting at the search,
 * and compares what the patient reads with what the demo platform stored. Each test goes through
 * openRequestForm, which leaves a signed-in patient in front of an empty form. The tests then set
 * refusals or failures on the shared platform shortly before the click that they should affect.
 * The clinic's store is read directly at the end, so a request counts as sent when it has arrived
 * there and not when the page says so.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { requestsToClinic } from "../platform/resources/requests-to-clinic.ts";
import { desktop, expectAccessibleWithoutOverflow, phone, setUpBrowserTests, viewports } from "./setup.ts";

/**
 * The expected lists below contain exactly one request, so the tests rely on a clinic that has no
 * requests when they start.
 */
const app = setUpBrowserTests();

const firstVisitQuestion = "Is this your first visit to this doctor?";
const getSendButton = (page: Page) => page.getByRole("button", { name: "Send the request" });
/**
 * Copies the stored values into an array, because toEqual and toMatchObject then also compare the
 * number of requests. A duplicate would fail the test even if its fields were right.
 */
const getDeferredRequests = () => [...requestsToClinic(app.platform.clinic).values()];

/** Searches for a service that can only be requested, and opens its request form. */
async function openRequestForm(viewport: typeof phone, service = /Removal of a skin lesion$/): Promise<Page> {
  const page = await app.open("#search", viewport);
  await page
    .getByRole("main")
    .getByRole("button", { name: /^Which service/ })
    .click();
  // Without "exact", Playwright would also accept options whose name merely contains
  // "Dermatology". The service is matched by the end of its name instead, so other text may stand
  // before it.
  await page.getByRole("option", { name: "Dermatology", exact: true }).click();
  await page.getByRole("option", { name: service }).click();
  // The notice about the service is shown next to the button and not again in a dialog.
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  // The form opens after the sign-in, so the send button serves as the sign that callers can start
  // to fill it in.
  await app.signIn(page);
  await getSendButton(page).waitFor();
  return page;
}

/**
 * On a phone the question is a button that opens radio buttons; on the other viewport it is a
 * native select. The viewport is compared by identity, so callers have to pass the phone object
 * from the setup and not a copy.
 */
async function answerFirstVisitQuestion(page: Page, viewport: typeof phone): Promise<void> {
  if (viewport === phone) {
    await page.getByRole("button", { name: firstVisitQuestion }).click();
    await page.getByRole("radio", { name: "No", exact: true }).click();
  } else {
    await page.getByLabel(firstVisitQuestion).selectOption("No");
  }
}

test.each(viewports)(
  "on %s a patient requests a call from the clinic for a relative, and the request is sent only once",
  async (_, viewport) => {
    // The steps below depend on these settings: they expect the form to insist on a mobile number
    // and on a priority for the prescription. The other tests send the form without a priority.
    app.platform.control({
      settings: {
        addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 },
        prescriptionPolicy: { kivCode: 1, kivPriority: 2, kivDoctor: 0, kivSummary: 1 },
      },
    });
    const page = await openRequestForm(viewport);
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("radio", { name: /^Leo/ }).click();
    await page.getByLabel("Mobile number").fill("");
    // The form reports one problem at a time. The three attempts to send therefore meet the
    // contact data first, then the question of the service, and then the priority.
    await getSendButton(page).click();
    await page.getByText("Please fill this in, so that we can reach you.").waitFor();
    await page.getByLabel("Mobile number").fill("+39 333 1");
    await getSendButton(page).click();
    await page.getByText(`Please also fill in: ${firstVisitQuestion}`).waitFor();
    await answerFirstVisitQuestion(page, viewport);
    const recipientWarning = page.getByText("Your answers are now for");
    // Leo was chosen before the question was answered, so the answers have been his from the start
    // and no warning is due. The warning is expected when the patient changes after that, first to
    // Anna and then back to Leo.
    expect(await recipientWarning.isVisible()).toBe(false);
    await page.getByRole("radio", { name: /^Anna/ }).click();
    await recipientWarning.getByText("Anna Rinaldi").waitFor();
    await page.getByRole("radio", { name: /^Leo/ }).click();
    await getSendButton(page).click();
    await page.getByText("Please choose the priority on the prescription.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    if (viewport === phone) {
      await page.getByRole("button", { name: /^Priority on the prescription/ }).click();
      await page.getByRole("radio", { name: "B - Breve" }).click();
    } else {
      await page.getByLabel("Priority on the prescription").selectOption("B");
    }
    // Three clicks on the send button came before this line, and none of the incomplete forms may
    // have reached the clinic.
    expect(getDeferredRequests()).toEqual([]);

    await page.reload();
    // The warning names Leo again after the reload, which shows that the chosen patient and the
    // state of the answers were both restored.
    await recipientWarning.getByText("Leo Rinaldi").waitFor();
    // The platform refuses with HTTP status 200 and an error in the body, so the app has to read
    // the body to notice it. The rule affects one request: the next attempt succeeds.
    app.platform.control({
      fail: [{ match: "_apprequest", status: 200, answer: { result: "ERROR", msg: "Our nurse is away." } }],
    });
    await getSendButton(page).click();
    await page.getByText("Our nurse is away.").waitFor();
    expect(await page.getByRole("radio", { name: /^Leo/ }).isChecked()).toBe(true);
    // The second click must not send a second request. The list below would then have two entries.
    await getSendButton(page).dblclick();
    await page.getByText("Leo Rinaldi, Dermatology: Removal of a skin lesion: Your request has been sent").waitFor();
    await page.waitForURL(/#search/);
    // The number typed as "+39 333 1" is stored without its spaces, as "+393331".
    expect(getDeferredRequests()).toMatchObject([
      { activityid: "303", requested_for_userid: "1002", custom_0: "No", phone: "+393331", prescription_priority: "B" },
    ]);

    await page.goBack();
    // count() does not wait, so the search has to be visible before the next line can show that
    // the sent form did not come back.
    await page.getByRole("button", { name: /^Which service/ }).waitFor();
    expect(await getSendButton(page).count()).toBe(0);

    // The message about the sent request disappears when the next form opens.
    await page.getByText("Your request has been sent").waitFor();
    await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
    await getSendButton(page).waitFor();
    await page.getByText("Your request has been sent").waitFor({ state: "detached" });
  },
);

test("when the result of a request is unknown, the form keeps its values and warns that the request may have arrived", async () => {
  const page = await openRequestForm(phone);
  await answerFirstVisitQuestion(page, phone);
  // A 502 with plain text says nothing about the request itself, unlike a refusal in the
  // platform's own format. The app can therefore not tell the patient that the request failed.
  app.platform.control({ fail: [{ match: "_apprequest", status: 502, answer: "Bad gateway" }] });
  await getSendButton(page).click();
  const unknownResultWarning = page.getByText("We do not know if your request has reached the clinic");
  await unknownResultWarning.waitFor();
  await page.reload();
  await unknownResultWarning.waitFor();
  // Being offline is a clear reason for a failure, so the patient reads that message. The form
  // stays usable, and the same button works when the connection is back.
  await page.context().setOffline(true);
  await getSendButton(page).click();
  await page.getByText("You are offline").waitFor();
  await page.context().setOffline(false);
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  // No relative was chosen here, so the request is for user 1001, whereas requests for Leo have
  // 1002.
  expect(getDeferredRequests()).toMatchObject([{ requested_for_userid: "1001", custom_0: "No" }]);
});

test('in the request form on a phone, "Back" keeps a typed text just like "Save", and errors disappear when the patient corrects them', async () => {
  // Adds a second question to the service in the demo catalogue before the page opens. If the
  // service were not found, nothing would be added, and the test would fail later at the button
  // for the medicines.
  catalogue(app.platform.clinic)
    .activities.find(({ activityid }) => activityid === "303")
    ?.questions.push("custom_1");
  app.platform.control({ settings: { addReservationAdditionalFields: { communicationPhone: 2 } } });
  const page = await openRequestForm(phone);
  const contactError = page.getByText("Please fill this in, so that we can reach you.");
  await page.getByLabel("Mobile number").fill("");
  await getSendButton(page).click();
  await contactError.waitFor();
  await page.getByLabel("Mobile number").fill("+39 333 1");
  // The message has to disappear while the patient types, before the form is sent again.
  await contactError.waitFor({ state: "detached" });
  await getSendButton(page).click();
  const missingAnswerError = page.getByText(`Please also fill in: ${firstVisitQuestion}`);
  await missingAnswerError.waitFor();
  await answerFirstVisitQuestion(page, phone);
  await missingAnswerError.waitFor({ state: "detached" });

  const medicinesButton = page.getByRole("button", { name: /^Your medicines and allergies/ });
  const answerField = page.getByRole("textbox", { name: "Your medicines and allergies" });
  await medicinesButton.click();
  await answerField.fill("No allergies");
  await page.getByRole("button", { name: "Save" }).click();
  await medicinesButton.click();
  // This text differs from the saved one. If "Back" discarded it, the button would still show "No
  // allergies".
  await answerField.fill("Allergic to penicillin");
  await page.getByRole("button", { name: "Back" }).click();
  await medicinesButton.getByText("Allergic to penicillin").waitFor();
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(getDeferredRequests()).toMatchObject([{ custom_0: "No", custom_1: "Allergic to penicillin" }]);
});

test("the request form keeps its values when the patient has to sign in again", async () => {
  const page = await openRequestForm(phone);
  await page.getByRole("radio", { name: /^Leo/ }).click();
  await answerFirstVisitQuestion(page, phone);
  // An expired session also arrives with status 200, and the exception in the body tells it from
  // an ordinary refusal.
  const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Please sign in." };
  app.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: expiredResponse }] });
  await getSendButton(page).click();
  await app.signIn(page);
  // The refused attempt stored nothing, so the patient sends the restored form again after signing
  // in, and one request is expected.
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(getDeferredRequests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("a new relative is selected in the request form, and the patient's later choice is kept", async () => {
  const page = await openRequestForm(phone);
  await answerFirstVisitQuestion(page, phone);
  await page.getByRole("button", { name: "Add a family member" }).click();
  await page.waitForURL(/#profile\/family\/new/);
  // Opens the route to which the profile returns after a relative was saved.
  await page.evaluate(() => {
    location.hash = "search/activity/thanks/user/1003";
  });
  // The checked state is part of the locator, so waitFor waits for the selection and not just for
  // the name to appear.
  const getCheckedPatient = (name: RegExp) => page.getByRole("radio", { name, checked: true });
  await getCheckedPatient(/^Teresa/).waitFor();
  await page.getByRole("radio", { name: /^Leo/ }).click();
  // Teresa was selected through the route. The reload shows that this does not override the later
  // choice of Leo.
  await page.reload();
  await getCheckedPatient(/^Leo/).waitFor();
  await getSendButton(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(getDeferredRequests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("the request form on the clinic's website receives the data of the relative", async () => {
  const page = await openRequestForm(desktop, /Laser treatment$/);
  await page.getByRole("radio", { name: /^Leo/ }).click();
  // The listener starts before the click, because the request could otherwise be missed. Looking
  // for a POST that navigates picks out the submitted form from the app's own calls, and listening
  // on the context includes other windows.
  const formRequest = page
    .context()
    .waitForEvent("request", (request) => request.method() === "POST" && request.isNavigationRequest());
  await getSendButton(page).click();
  const formValues = Object.fromEntries(new URLSearchParams((await formRequest).postData() ?? ""));
  // The person who asks and the patient are separate fields: Anna stays in "fname" while Leo is in
  // "requested_for_fname".
  expect(formValues).toMatchObject({
    activityid: "305",
    requested_for_userid: "1002",
    requested_for_fname: "Leo",
    fname: "Anna",
  });
  // The event fires when the browser sends the form, which can be before the platform has stored
  // it, so the list is polled.
  await expect.poll(getDeferredRequests).toMatchObject([{ activityid: "305", requested_for_userid: "1002" }]);
});
