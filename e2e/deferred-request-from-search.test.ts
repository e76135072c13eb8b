import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { callBackRequests } from "../platform/resources/requests-to-clinic.ts";
import { desktop, expectAccessibleWithoutOverflow, phone, setUpBrowserTests, sizes } from "./setup.ts";

const run = setUpBrowserTests();

const question = "Is this your first visit to this doctor?";
const send = (page: Page) => page.getByRole("button", { name: "Send the request" });
const requests = () => [...callBackRequests(run.platform.clinic).values()];

/** Searches for a service that can only be requested, and opens its request form. */
async function openRequestForm(viewport: typeof phone, service = /Removal of a skin lesion$/): Promise<Page> {
  const page = await run.open("#search", viewport);
  await page
    .getByRole("main")
    .getByRole("button", { name: /^Which service/ })
    .click();
  await page.getByRole("option", { name: "Dermatology", exact: true }).click();
  await page.getByRole("option", { name: service }).click();
  // The notice about the service is shown next to the button and not again in a dialog.
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await run.signIn(page);
  await send(page).waitFor();
  return page;
}

async function answerQuestion(page: Page, viewport: typeof phone): Promise<void> {
  if (viewport === phone) {
    await page.getByRole("button", { name: question }).click();
    await page.getByRole("radio", { name: "No", exact: true }).click();
  } else {
    await page.getByLabel(question).selectOption("No");
  }
}

test.each(sizes)(
  "on %s a patient requests a call from the clinic for a relative, and the request is sent only once",
  async (_, viewport) => {
    run.platform.control({
      settings: {
        addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 },
        prescriptionPolicy: { kivCode: 1, kivPriority: 2, kivDoctor: 0, kivSummary: 1 },
      },
    });
    const page = await openRequestForm(viewport);
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("radio", { name: /^Leo/ }).click();
    await page.getByLabel("Mobile number").fill("");
    await send(page).click();
    await page.getByText("Please fill this in, so that we can reach you.").waitFor();
    await page.getByLabel("Mobile number").fill("+39 333 1");
    await send(page).click();
    await page.getByText(`Please also fill in: ${question}`).waitFor();
    await answerQuestion(page, viewport);
    const recipientWarning = page.getByText("Your answers are now for");
    expect(await recipientWarning.isVisible()).toBe(false);
    await page.getByRole("radio", { name: /^Anna/ }).click();
    await recipientWarning.getByText("Anna Rinaldi").waitFor();
    await page.getByRole("radio", { name: /^Leo/ }).click();
    await send(page).click();
    await page.getByText("Please choose the priority on the prescription.").waitFor();
    await expectAccessibleWithoutOverflow(page);
    if (viewport === phone) {
      await page.getByRole("button", { name: /^Priority on the prescription/ }).click();
      await page.getByRole("radio", { name: "B - Breve" }).click();
    } else {
      await page.getByLabel("Priority on the prescription").selectOption("B");
    }
    expect(requests()).toEqual([]);

    await page.reload();
    await recipientWarning.getByText("Leo Rinaldi").waitFor();
    run.platform.control({
      fail: [{ match: "_apprequest", status: 200, answer: { result: "ERROR", msg: "Our nurse is away." } }],
    });
    await send(page).click();
    await page.getByText("Our nurse is away.").waitFor();
    expect(await page.getByRole("radio", { name: /^Leo/ }).isChecked()).toBe(true);
    await send(page).dblclick();
    await page.getByText("Leo Rinaldi, Dermatology: Removal of a skin lesion: Your request has been sent").waitFor();
    await page.waitForURL(/#search/);
    expect(requests()).toMatchObject([
      { activityid: "303", requested_for_userid: "1002", custom_0: "No", phone: "+393331", prescription_priority: "B" },
    ]);

    await page.goBack();
    await page.getByRole("button", { name: /^Which service/ }).waitFor();
    expect(await send(page).count()).toBe(0);

    // The message about the sent request disappears when the next form opens.
    await page.getByText("Your request has been sent").waitFor();
    await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
    await send(page).waitFor();
    await page.getByText("Your request has been sent").waitFor({ state: "detached" });
  },
);

test("a request without a response stays filled in, with a message that it may have arrived", async () => {
  const page = await openRequestForm(phone);
  await answerQuestion(page, phone);
  run.platform.control({ fail: [{ match: "_apprequest", status: 502, answer: "Bad gateway" }] });
  await send(page).click();
  const unknownResultWarning = page.getByText("We do not know if your request has reached the clinic");
  await unknownResultWarning.waitFor();
  await page.reload();
  await unknownResultWarning.waitFor();
  await page.context().setOffline(true);
  await send(page).click();
  await page.getByText("You are offline").waitFor();
  await page.context().setOffline(false);
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(requests()).toMatchObject([{ requested_for_userid: "1001", custom_0: "No" }]);
});

test('on a phone the form keeps an answer that was left with "Back", and errors disappear when they are corrected', async () => {
  catalogue(run.platform.clinic)
    .activities.find(({ activityid }) => activityid === "303")
    ?.questions.push("custom_1");
  run.platform.control({ settings: { addReservationAdditionalFields: { communicationPhone: 2 } } });
  const page = await openRequestForm(phone);
  const contactError = page.getByText("Please fill this in, so that we can reach you.");
  await page.getByLabel("Mobile number").fill("");
  await send(page).click();
  await contactError.waitFor();
  await page.getByLabel("Mobile number").fill("+39 333 1");
  await contactError.waitFor({ state: "detached" });
  await send(page).click();
  const missingAnswerError = page.getByText(`Please also fill in: ${question}`);
  await missingAnswerError.waitFor();
  await answerQuestion(page, phone);
  await missingAnswerError.waitFor({ state: "detached" });

  const medicines = page.getByRole("button", { name: /^Your medicines and allergies/ });
  const answerField = page.getByRole("textbox", { name: "Your medicines and allergies" });
  await medicines.click();
  await answerField.fill("No allergies");
  await page.getByRole("button", { name: "Save" }).click();
  await medicines.click();
  await answerField.fill("Allergic to penicillin");
  await page.getByRole("button", { name: "Back" }).click();
  await medicines.getByText("Allergic to penicillin").waitFor();
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(requests()).toMatchObject([{ custom_0: "No", custom_1: "Allergic to penicillin" }]);
});

test("the request form keeps its values when the patient has to sign in again", async () => {
  const page = await openRequestForm(phone);
  await page.getByRole("radio", { name: /^Leo/ }).click();
  await answerQuestion(page, phone);
  const expiredResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "Please sign in." };
  run.platform.control({ fail: [{ match: "_apprequest", status: 200, answer: expiredResponse }] });
  await send(page).click();
  await run.signIn(page);
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(requests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("a new relative is selected in the request form, and the patient's later choice is kept", async () => {
  const page = await openRequestForm(phone);
  await answerQuestion(page, phone);
  await page.getByRole("button", { name: "Add a family member" }).click();
  await page.waitForURL(/#profile\/family\/new/);
  // Opens the route to which the profile returns after a relative was saved.
  await page.evaluate(() => {
    location.hash = "search/activity/thanks/user/1003";
  });
  const getCheckedPatient = (name: RegExp) => page.getByRole("radio", { name, checked: true });
  await getCheckedPatient(/^Teresa/).waitFor();
  await page.getByRole("radio", { name: /^Leo/ }).click();
  await page.reload();
  await getCheckedPatient(/^Leo/).waitFor();
  await send(page).click();
  await page.getByText("Your request has been sent").waitFor();
  expect(requests()).toMatchObject([{ requested_for_userid: "1002", custom_0: "No" }]);
});

test("the request form on the clinic's website receives the data of the relative", async () => {
  const page = await openRequestForm(desktop, /Laser treatment$/);
  await page.getByRole("radio", { name: /^Leo/ }).click();
  const formRequest = page
    .context()
    .waitForEvent("request", (request) => request.method() === "POST" && request.isNavigationRequest());
  await send(page).click();
  const form = Object.fromEntries(new URLSearchParams((await formRequest).postData() ?? ""));
  expect(form).toMatchObject({
    activityid: "305",
    requested_for_userid: "1002",
    requested_for_fname: "Leo",
    fname: "Anna",
  });
  await expect.poll(requests).toMatchObject([{ activityid: "305", requested_for_userid: "1002" }]);
});
