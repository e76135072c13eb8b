/*
 * Drives the clinic app in a browser and checks how a patient builds a search and gets from it to
 * available times or to a request to the clinic. One shared app object opens pages, signs patients
 * in and gives access to the demo platform, whose catalogue, delays, failures and log the tests
 * change or read. The helpers click through the criteria by their visible labels and decode the
 * criteria kept in the URL, so a test can compare the page with its address. Order matters:
 * settings that shape the first page come before it is opened, and checks for absent things follow
 * a wait.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { requestsToClinic } from "../platform/resources/requests-to-clinic.ts";
import {
  delayRequests,
  expectAccessibleWithoutOverflow,
  measureTypingCpuTime,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

/**
 * The accessible name of a criterion starts with its question and ends with the chosen answer. A
 * pattern with ^ therefore finds the criterion whatever is chosen, and one with $ also proves the
 * choice, as in /Cardiology visit$/. The locator is evaluated again at each use, so it survives a
 * new rendering.
 */
const getCriterion = (page: Page, label: RegExp) => page.getByRole("main").getByRole("button", { name: label });
const criterionLabels = {
  insurance: /^How will you pay/,
  service: /^Which service/,
  location: /^Which place/,
  doctor: /^Which doctor/,
};

/**
 * Several option names are clicked one after the other and form a path through nested lists, such
 * as "Cardiology" and then "Cardiology visit". With no option name, the list would just be left
 * open.
 */
async function chooseCriterion(page: Page, label: RegExp, ...optionNames: string[]): Promise<void> {
  await getCriterion(page, label).click();
  // The exact match is needed because "Cardiology" is also part of "Cardiology visit", and
  // Playwright refuses to click when a locator matches several elements. Each click waits for its
  // option, so lists that are still loading need no extra wait.
  for (const name of optionNames) await page.getByRole("option", { name, exact: true }).click();
}

/** Returns the search criteria in the URL. */
function getUrlCriteria(page: Page): Record<string, string> {
  // Criteria are encoded as one component, and percent signs inside the values are written as
  // {PERCENT}. For example, "activityid%3D303%26insuranceid%3D1" becomes
  // "activityid=303&insuranceid=1", and a value with "{PERCENT}20" becomes "%20", which
  // URLSearchParams then turns into a space. A URL without "/query/" gives an empty object.
  const query = decodeURIComponent(page.url().split("/query/")[1] ?? "").replaceAll("{PERCENT}", "%");
  return Object.fromEntries(new URLSearchParams(query));
}

/**
 * The tests use this button as the sign that the criteria are complete: it is expected to be
 * missing as long as a required answer is open or cannot be used.
 */
const getSearchButton = (page: Page) => page.getByRole("button", { name: "See available times" });

// Each row of viewports supplies a name for the test title and the viewport itself, so the whole
// flow runs once for each screen size.
test.each(viewports)(
  "on %s a patient searches step by step, and the criteria are kept after a reload and going back",
  async (_, viewport) => {
    const page = await app.open("#search", viewport);
    // isVisible does not wait and returns false for a missing element. Without this wait, the next
    // check would also pass on a page that has not been rendered yet.
    await getCriterion(page, criterionLabels.service).waitFor();
    expect(await getSearchButton(page).isVisible()).toBe(false);
    await expectAccessibleWithoutOverflow(page);

    await getCriterion(page, criterionLabels.service).click();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("option", { name: "Cardiology" }).click();
    // The $ keeps out longer names that begin in the same way, such as "Cardiology visit with
    // electrocardiogram".
    await page.getByRole("option", { name: /Cardiology visit$/ }).click();
    await chooseCriterion(page, criterionLabels.location, "Tre Tigli Centro - Verona");
    await chooseCriterion(page, criterionLabels.doctor, "Dr. Paolo Ferrante");
    await page.getByRole("button", { name: /^From which day/ }).click();
    // The calendar opens above the search button and does not cover it.
    const lastDay = page.getByRole("button", { name: "28 February 2026" });
    // Measures from the lower edge of the last day to the upper edge of the button. A day at y 500
    // with a height of 40 and a button at y 560 give 20, and an overlap gives a negative number.
    // If one of them has no box yet, the result is NaN, which is not greater than 0, so the poll
    // tries again.
    const getSpaceBelowCalendar = async () => {
      const [day, button] = await Promise.all([lastDay.boundingBox(), getSearchButton(page).boundingBox()]);
      return day && button ? button.y - day.y - day.height : Number.NaN;
    };
    await expect.poll(getSpaceBelowCalendar).toBeGreaterThan(0);
    await page.getByRole("button", { name: "Next month" }).click();
    // The space after 15 ends the day number. Day names have the form "28 February 2026", so the
    // pattern does not depend on the month that is shown.
    await page.getByRole("button", { name: /^15 / }).click();
    await getCriterion(page, /^What time of day/).click();
    await page.getByRole("option", { name: "Morning" }).click();
    await expectAccessibleWithoutOverflow(page);

    const chosenCriteria = {
      activityid: "201",
      areaid: "1",
      resourceid: "302",
      typologyTitle: "Cardiology",
      minTime: "540",
    };
    // Polls because the URL may be updated a moment after the click. toMatchObject ignores further
    // keys in the URL, such as the start date, which is checked separately.
    await expect.poll(() => getUrlCriteria(page)).toMatchObject(chosenCriteria);
    expect(getUrlCriteria(page).start_date).toMatch(/^15\//);

    // Compares both sides of the state, the labels on the page and the criteria in the URL. It
    // runs after the reload, after going back and after the change of insurance, so it must hold
    // for each of these ways to reach the page.
    const expectChosenCriteria = async () => {
      await getCriterion(page, /Dr\. Paolo Ferrante$/).waitFor();
      await getCriterion(page, /Cardiology visit$/).waitFor();
      await getCriterion(page, /15\/\d\d\/\d{4}$/).waitFor();
      // The time can be shown by its name or by its hours, so both forms are accepted.
      await getCriterion(page, /Morning$|09:00 - 10:00$/).waitFor();
      await expect.poll(() => getUrlCriteria(page)).toMatchObject(chosenCriteria);
    };
    await page.reload();
    await expectChosenCriteria();
    await getSearchButton(page).click();
    await page.waitForURL(/#availabilities\/query\//);
    // The page with the available times uses the same "/query/" form in its URL, so the same
    // helper can show that the criteria were handed over unchanged.
    expect(getUrlCriteria(page)).toMatchObject(chosenCriteria);
    await page.goBack();
    await expectChosenCriteria();
    // Changing the insurance resets the service, but keeps the other criteria.
    await chooseCriterion(page, criterionLabels.insurance, "Salus Mutua");
    // Just the service is chosen again. The check that follows would fail if the location, doctor,
    // day or time had been lost with it.
    await chooseCriterion(page, criterionLabels.service, "Cardiology", "Cardiology visit");
    await expectChosenCriteria();
  },
);

// Chooses the doctor first and the insurance afterwards, because the conflict arises when an
// existing choice stops fitting a later one.
test("a message says that the chosen doctor is not available with the chosen insurance", async () => {
  const page = await app.open("#search", phone);
  const service = ["General medicine", "General check-up"];
  await chooseCriterion(page, criterionLabels.service, ...service);
  await chooseCriterion(page, criterionLabels.doctor, "Dr. Elena Marchetti");
  await chooseCriterion(page, criterionLabels.insurance, "Regional health service");
  // The change of insurance has reset the service, so it must be chosen again before the app can
  // compare the doctor with both.
  await chooseCriterion(page, criterionLabels.service, ...service);
  const unavailableMessage = page.getByText("“Dr. Elena Marchetti” does not fit your other answers.");
  await unavailableMessage.waitFor();
  // After the reload the message must appear again from the criteria that were kept, not from
  // something the page remembered in memory.
  await page.reload();
  await unavailableMessage.waitFor();
  await chooseCriterion(page, criterionLabels.insurance, "I pay myself");
  await unavailableMessage.waitFor({ state: "detached" });
  await chooseCriterion(page, criterionLabels.service, ...service);
  // The doctor was not chosen a second time, so finding the name here shows that the choice was
  // kept while it did not fit.
  await getCriterion(page, criterionLabels.doctor).filter({ hasText: "Dr. Elena Marchetti" }).waitFor();
});

// Covers both outcomes in one page: first an address that cannot be found, then one that can,
// entered into the same field.
test("the search uses a typed address, or says that the address was not found", async () => {
  const page = await app.open("#search", phone);
  await chooseCriterion(page, criterionLabels.service, "Cardiology", "Cardiology visit");
  await chooseCriterion(page, criterionLabels.location, "Search near an address");
  const addressField = page.getByRole("textbox", { name: "Near which address?" });
  await addressField.fill("Nowhere");
  // Leaving the field makes the app look up the address. The message is awaited first, so the
  // check for the missing search button runs after the lookup has ended.
  await addressField.press("Tab");
  await page.getByText(/^This address was not found/).waitFor();
  expect(await getSearchButton(page).isVisible()).toBe(false);
  await expectAccessibleWithoutOverflow(page);
  // The field is not left with Tab this time, so the click on the search button has to work with
  // an address that was just typed.
  await addressField.fill("Piazza dei Signori");
  // Clicks by script, because some phones leave the focus in the address field.
  await getSearchButton(page).dispatchEvent("click");
  // The page names the full address although just the square was typed, which shows that the
  // search used the result of the lookup.
  await page.getByText("Distances are measured from Piazza dei Signori, 36100 Vicenza, Italy.").waitFor();
});

// Starts outside the search, because the permission and the position belong to the browser context
// and must be set before the search page asks for them.
test("on a phone the search uses the phone's position, also after another address was typed and cleared", async () => {
  const page = await app.open("", phone);
  await page.context().grantPermissions(["geolocation"]);
  await page.context().setGeolocation({ latitude: 45.44, longitude: 10.99 });
  // Changes just the hash, so the app moves to the search without loading the page again.
  await page.evaluate(() => location.assign("#search"));
  await chooseCriterion(page, criterionLabels.service, "Cardiology", "Cardiology visit");
  await chooseCriterion(page, criterionLabels.location, "Search near an address");
  const addressField = page.getByRole("textbox", { name: "Near which address?" });
  // Other criteria can have a button with the same name, and last takes the one that comes last in
  // the page.
  const clearButton = page.getByRole("button", { name: "Clear", exact: true }).last();
  const nearMeButton = page.getByRole("button", { name: "Near me" });
  // Nobody has typed here: the address comes from the position that was set above.
  await expect.poll(() => addressField.inputValue()).toBe("37121 Verona, Italy");
  await clearButton.click();
  await addressField.fill("Piazza dei Signori");
  await addressField.press("Tab");
  // Waits until the typed text has been replaced by a found address in Vicenza. The next check,
  // that the button for the position is hidden, would be too early before that.
  await expect.poll(() => addressField.inputValue()).toMatch(/Vicenza/);
  expect(await nearMeButton.isVisible()).toBe(false);
  await clearButton.click();
  // Leaves an address that cannot be found in the field, so the button has to replace unusable
  // text and not just fill an empty field.
  await addressField.fill("Nowhere");
  await expectAccessibleWithoutOverflow(page);
  await nearMeButton.click();
  // The latitude in the URL must be the one set for the phone. This shows that the coordinates
  // changed together with the text and were not left over from the address in Vicenza.
  await expect
    .poll(() => getUrlCriteria(page))
    .toMatchObject({ localization: "37121 Verona, Italy", latitude: "45.44" });
  expect(await addressField.inputValue()).toBe("37121 Verona, Italy");
});

test("on a phone the search button stays inside its card in large text", async () => {
  const page = await app.open("#search", phone);
  // Browsers normally use 16 pixels, so this makes text that is sized relative to the root 1.5
  // times as large.
  await page.addStyleTag({ content: "html { font-size: 24px; }" });
  await chooseCriterion(page, criterionLabels.service, "Eye care", "Visual field test");
  // Rounds to whole pixels so that fractions do not make equal edges differ. An element without a
  // box gives NaN.
  const getLeftEdge = async (locator: Locator) => Math.round((await locator.boundingBox())?.x ?? Number.NaN);
  await getSearchButton(page).waitFor();
  // Waits for the lists that depend on the service, because they cover the page while loading.
  await expect.poll(() => getLeftEdge(getCriterion(page, criterionLabels.service))).toBeGreaterThan(0);
  // Read after the poll above, when the edge is a real number. Otherwise both edges could be NaN,
  // and toBe treats NaN as equal to NaN, so the comparison would prove nothing.
  const expectedLeft = await getLeftEdge(getCriterion(page, criterionLabels.service));
  await expect.poll(() => getLeftEdge(getSearchButton(page))).toBe(expectedLeft);
});

test("the only possible doctor is selected automatically, and a doctor's notice is shown", async () => {
  const page = await app.open("#search");
  await chooseCriterion(page, criterionLabels.service, "Eye care", "Visual field test");
  await page.getByText("Dr. Tomás Herrera").waitFor();
  // The doctor was never clicked, so the id in the URL must come from the automatic choice. With
  // nothing left to decide, the question about the doctor is not shown, which the next check
  // confirms.
  await expect.poll(() => getUrlCriteria(page).resourceid).toBe("307");
  expect(await getCriterion(page, criterionLabels.doctor).count()).toBe(0);

  await getCriterion(page, criterionLabels.service).click();
  // The list opens again inside the group of the chosen service, so the way to another group leads
  // through this entry.
  await page.getByRole("option", { name: "Back to all services" }).click();
  await page.getByRole("option", { name: "Dermatology" }).click();
  await page.getByRole("option", { name: /Mole check$/ }).click();
  await chooseCriterion(page, criterionLabels.doctor, "Dr. Sofia Lindqvist");
  await page.getByText("Please remove make-up").waitFor();
});

test("services are found by their synonyms, and a notice says how to prepare", async () => {
  const page = await app.open("#search");
  await getCriterion(page, criterionLabels.service).click();
  const searchField = page.getByRole("combobox", { name: "Which service?" });
  // Types key by key, as a patient would, while fill below replaces the whole text at once.
  await searchField.pressSequentially("nothing of this kind");
  await page.getByText("Nothing found. Try another word.").waitFor();
  await searchField.fill("blood sam");
  // The text is part of the synonym "Blood sample" and not of the title "Blood test". An option
  // shows its synonym on a second line, hence the line break. The comparison also demands that
  // this is the single option left before Enter is pressed.
  await expect.poll(() => page.getByRole("option").allInnerTexts()).toEqual(["Blood test\nBlood sample"]);
  await page.keyboard.press("Enter");
  // Picks the dialog by its text, so another open dialog would not be closed by mistake. The
  // notice is closed before the test goes on with the page behind it.
  const dialog = page.getByRole("dialog").filter({ hasText: "Come fasting" });
  await dialog.getByRole("button", { name: "Close" }).click();
  await getSearchButton(page).waitFor();
  expect(getUrlCriteria(page).activityid).toBe("801");

  // The clinic offers physiotherapy, but this insurance does not cover it.
  await chooseCriterion(page, criterionLabels.insurance, "Fondo Adige");
  await getCriterion(page, criterionLabels.service).click();
  await searchField.fill("physio");
  await page.getByText("Nothing found with “Fondo Adige”.").waitFor();
});

test("a service that needs a request is offered with a button for the request, also after signing in", async () => {
  const page = await app.open("#search");
  await chooseCriterion(page, criterionLabels.service, "Dermatology", "Removal of a skin lesion");
  // This wait comes first, so the next two checks see a page that has already reacted to the
  // chosen service.
  await page.getByRole("button", { name: "Sign in to request an appointment" }).waitFor();
  expect(await getSearchButton(page).isVisible()).toBe(false);
  expect(await getCriterion(page, criterionLabels.location).count()).toBe(0);
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await app.signIn(page);
  // The service is not chosen again after the sign-in, so finding the button for the request here
  // shows that the app has kept it.
  await page.waitForURL(/#search\/activity\/thanks$/);
  await page.getByRole("button", { name: "Send the request" }).waitFor();
  // No price is shown, because the price without insurance would be wrong for this patient.
  expect(await page.getByText("€").count()).toBe(0);
  await page.getByText("Change search").click();
  await getCriterion(page, /Removal of a skin lesion$/).waitFor();

  // Opens a link that decodes to activityid=303&insuranceid=1. With a known insurance the price
  // does appear, so the earlier check for a missing euro sign is meaningful.
  await page.evaluate(() => location.assign("#search/query/activityid%3D303%26insuranceid%3D1"));
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await page.getByText("€").waitFor();
});

test("a request is sent together with its document", async () => {
  const services = catalogue(app.platform.clinic).activities;
  // Replaces the first two questions of the service with one, directly in the clinic's data and
  // before the page is opened. This relies on catalogue returning the live objects and not copies.
  // If the id did not exist, the optional call would silently change nothing.
  services.find(({ activityid }) => activityid === "303")?.questions.splice(0, 2, "custom_3");
  const page = await app.open("#search", phone);
  await chooseCriterion(page, criterionLabels.service, "Dermatology", "Removal of a skin lesion");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await app.signIn(page);
  // The file exists just in memory, so the test needs no file on disk.
  const file = { name: "referral.png", mimeType: "image/png", buffer: Buffer.from("89504e470d0a1a0a", "hex") };
  await page.locator("input[type=file]").setInputFiles(file);
  await page.getByRole("dialog").getByRole("checkbox").click();
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await page.getByRole("button", { name: "Send the request" }).click();
  await page.getByText("Your request has been sent").waitFor();
  // For arrays, toMatchObject also compares the length, so this proves that exactly one request
  // arrived. The checked box in the dialog arrives as "1" under the key of the question that was
  // put in above.
  expect([...requestsToClinic(app.platform.clinic).values()]).toMatchObject([{ activityid: "303", custom_3: "1" }]);
});

/** Makes the app send requests without showing a summary first. Clinics can choose this for each insurance. */
function skipRequestSummary(): void {
  // Changes the clinic's own objects, so it must run before the app loads the insurances.
  for (const insurance of catalogue(app.platform.clinic).insurances) insurance.showsRequestSummary = false;
}

// The counterpart is the next test, where the same choices without a kiosk send the request right
// after the sign-in. Here the same steps must stop at a button.
test("at a kiosk a request is not sent automatically with the previous person's criteria", async () => {
  skipRequestSummary();
  const page = await app.open("?kiosk=7#search", phone);
  // The insurance at the kiosk may have been chosen by the previous person.
  await chooseCriterion(page, criterionLabels.insurance, "Previdenza Nord");
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await app.signIn(page);
  const sendButton = page.getByRole("button", { name: "Send the request" });
  await sendButton.waitFor();
  // Reads the log again at each call, so the same function serves for the check before the click
  // and for the poll after it.
  const getRequests = () => app.platform.log().filter(({ call }) => call.includes("_apprequest"));
  expect(getRequests()).toEqual([]);
  await sendButton.click();
  await expect.poll(() => getRequests().length).toBe(1);
});

test("a request that is sent after the sign-in is reported even if the page is reloaded meanwhile", async () => {
  skipRequestSummary();
  const page = await app.open("#search");
  await chooseCriterion(page, criterionLabels.insurance, "Previdenza Nord");
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  // A handler that neither continues nor answers leaves the request hanging. The page therefore
  // sends it but gets no result, which is the state that the reload has to meet.
  await page.route(/_apprequest/, () => {});
  // Starts listening before the sign-in, because the request may leave while signIn is still
  // running and would then be missed.
  const sentRequest = page.waitForRequest(/_apprequest/);
  await app.signIn(page);
  await sentRequest;
  await page.reload();
  // The message must not claim success or failure, because the page was reloaded before an answer
  // came. It still names the patient and the service, so these details must have survived the
  // reload.
  await page
    .getByText(
      /^Anna Rinaldi, General medicine: Follow-up visit: .*We do not know if your request has reached the clinic/,
    )
    .waitFor();
});

test("a request for an insurance that does not allow booking is sent for the chosen child", async () => {
  const page = await app.open("#search", phone);
  await chooseCriterion(page, criterionLabels.insurance, "Previdenza Nord");
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Follow-up visit");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  await app.signIn(page);
  // The signed-in user chooses for whom the request is meant. The last check compares the id of
  // that person in the stored request, and the single array element also rules out a second
  // request.
  await page.getByRole("radio", { name: /^Leo/ }).click();
  await page.getByRole("button", { name: "Send the request" }).click();
  await page.getByText("Leo Rinaldi, General medicine: Follow-up visit: Your request has been sent").waitFor();
  expect([...requestsToClinic(app.platform.clinic).values()]).toMatchObject([{ requested_for_userid: "1002" }]);
});

test("a request for an insurance that does not allow booking can be sent again after an error", async () => {
  skipRequestSummary();
  const page = await app.open("#search");
  await chooseCriterion(page, criterionLabels.insurance, "Previdenza Nord");
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Follow-up visit");
  await page.getByText("Previdenza Nord confirms each visit first").waitFor();
  await page.getByRole("button", { name: "Sign in to request an appointment" }).click();
  // Set after the choices and before the sign-in, so that it hits the request that is sent
  // automatically. The rule is not removed later, yet the second request succeeds, so it applies
  // to one request.
  app.platform.control({ fail: [{ match: "_apprequest" }] });
  await app.signIn(page);
  await page.getByRole("button", { name: "Ask the clinic to contact me" }).click();
  await page.getByText("Anna Rinaldi, General medicine: Follow-up visit: Your request has been sent").waitFor();
  await page.goBack();
  // Going back and reloading must not send the request once more. The log is read after the page
  // is ready again and must still hold two entries: the failed one and the repeated one.
  await page.reload();
  await getCriterion(page, criterionLabels.service).waitFor();
  const requests = app.platform.log().filter(({ call }) => call.includes("_apprequest"));
  expect(requests).toHaveLength(2);
  expect(requests[1]).toMatchObject({ call: "POST activities/102/_apprequest", result: "OK" });
});

test("a slow list shows that it is loading, and a failed one can be loaded again", async () => {
  const page = await app.open("#search");
  await getCriterion(page, criterionLabels.service).waitFor();
  // Set after the services have loaded, so the delay affects the lists that depend on the chosen
  // service.
  app.platform.control({ delay: 1500 });
  await chooseCriterion(page, criterionLabels.service, "Cardiology", "Electrocardiogram");
  // Waits for the element to exist and not for it to be visible, because a status meant for screen
  // readers may have no visible size.
  await page.getByRole("status", { name: /^Loading/ }).waitFor({ state: "attached" });
  await getCriterion(page, criterionLabels.location).waitFor();

  // Ends the delay and makes the next request for the locations fail. Choosing another service
  // then asks for the locations again.
  app.platform.control({ delay: 0, fail: [{ match: "GET areas" }] });
  // One name is enough here, because the list opens in the group "Cardiology", which the previous
  // choice has selected.
  await chooseCriterion(page, criterionLabels.service, "Cardiology visit");
  await page.getByText("This list could not be loaded. Your answers are still here.").waitFor();
  await page.getByRole("button", { name: "Try again" }).click();
  await getCriterion(page, /Cardiology visit$/).waitFor();
  await getCriterion(page, criterionLabels.location).waitFor();
  await getSearchButton(page).waitFor();
});

test.each([400, 700])(
  "all choices are kept if the platform responds after %i ms and the patient goes on",
  async (delay) => {
    const page = await app.open("#search", phone);
    await getCriterion(page, criterionLabels.service).waitFor();
    app.platform.control({ delay });
    // The first item of each entry is the label, and the rest is the path of options. The loop
    // needs them apart, because it pauses before each option.
    const choices: [RegExp, ...string[]][] = [
      [criterionLabels.service, "Cardiology", "Cardiology visit"],
      [criterionLabels.location, "Tre Tigli Centro - Verona"],
      [criterionLabels.doctor, "Dr. Paolo Ferrante"],
      [/^What time of day/, "Morning"],
    ];
    for (const [label, ...optionNames] of choices) {
      await getCriterion(page, label).click();
      for (const name of optionNames) {
        // Waits exactly as long as the platform needs to respond, so that clicks and responses
        // fall close together. This is where a late response could overwrite a newer choice.
        await page.waitForTimeout(delay);
        await page.getByRole("option", { name, exact: true }).click();
      }
    }
    await getSearchButton(page).click();
    await page.waitForURL(/#availabilities\/query\//);
    expect(getUrlCriteria(page)).toMatchObject({ activityid: "201", areaid: "1", resourceid: "302", maxTime: "780" });
  },
);

test("on a phone an open list stays where the patient has moved it when its items are loaded again", async () => {
  const page = await app.open("#search", phone);
  await chooseCriterion(page, criterionLabels.service, "Cardiology", "Cardiology visit");
  await getCriterion(page, criterionLabels.location).waitFor();
  // The app loads the doctors again after this check.
  const releaseCheck = await delayRequests(page, /check_availabilities/);
  await chooseCriterion(page, criterionLabels.location, "Tre Tigli Centro - Verona");
  await getCriterion(page, criterionLabels.doctor).click();
  const list = page.getByRole("listbox", { name: "Which doctor?" });
  // A handle stays bound to this one element, while the locator finds whichever list is current.
  // The test needs both: the handle to notice the replacement, the locator to measure the new
  // list.
  const firstListElement = await list.elementHandle();
  const getTop = async () => Math.round((await list.boundingBox())?.y ?? Number.NaN);
  const firstTop = await getTop();
  await page.mouse.move(100, 100);
  // A wheel step of 120 pixels upwards moves the list down. The poll demands more than 100 pixels,
  // for example from y 300 to above 400, so the position differs clearly from the one at the
  // start.
  await page.mouse.wheel(0, -120);
  await expect.poll(getTop).toBeGreaterThan(firstTop + 100);
  const movedTop = await getTop();
  releaseCheck();
  // Once the old element has left the page, the new list is in place. Comparing the position
  // earlier would measure the old list again and prove nothing.
  await expect.poll(() => firstListElement?.evaluate(({ isConnected }) => isConnected)).toBe(false);
  expect(await getTop()).toBe(movedTop);
});

test("the search can begin with the service, the location or the doctor", async () => {
  const service = ["Cardiology", "Electrocardiogram"];
  // This doctor has only one group of services, so the services are listed without groups.
  const criteriaByTemplate = {
    activity: [[criterionLabels.service, ...service]],
    area: [
      [criterionLabels.insurance, "I pay myself"],
      [criterionLabels.location, "Tre Tigli Borgo - Verona"],
      [criterionLabels.service, ...service],
    ],
    resource: [
      [criterionLabels.doctor, "Dr. Paolo Ferrante"],
      [criterionLabels.service, "Electrocardiogram"],
      [criterionLabels.location, "Tre Tigli Borgo - Verona"],
    ],
  } as const;
  // The setting is made before each opening, since it decides which question comes first. The
  // orders above follow this: each begins with the criterion of its template, apart from the
  // insurance in front of the location.
  for (const template of ["activity", "area", "resource"] as const) {
    app.platform.control({ searchBy: template });
    const page = await app.open("#search");
    for (const [label, ...optionNames] of criteriaByTemplate[template]) {
      await getCriterion(page, label).waitFor();
      // Checked before each answer, the last one included, so the button must not appear until the
      // whole path has been answered.
      expect(await getSearchButton(page).isVisible()).toBe(false);
      await chooseCriterion(page, label, ...optionNames);
    }
    await getSearchButton(page).waitFor();
    expect(page.url()).toContain(`#search/${template}/query/`);
    await getSearchButton(page).click();
    await page.waitForURL(/#availabilities\/query\//);
  }
});

test.each([
  ["a doctor", "?resourceid=302"],
  ["a category of services", "?typologyid=20"],
])(
  "after opening a link to %s, a patient can add another appointment, and still search for the first one alone",
  async (_, link) => {
    app.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
    // The parameter comes before the hash, for example "?resourceid=302#search", so it applies to
    // the whole app and not to one route.
    const page = await app.open(`${link}#search`);
    await getCriterion(page, criterionLabels.service).click();
    const serviceGroup = page.getByRole("option", { name: "Cardiology", exact: true });
    // count does not wait. Without this line, a list that is still loading would look like one
    // without groups, and the group would not be opened.
    await page.getByRole("option").first().waitFor();
    if (await serviceGroup.count()) await serviceGroup.click();
    await page.getByRole("option", { name: "Electrocardiogram", exact: true }).click();
    await chooseCriterion(page, criterionLabels.location, "Tre Tigli Centro - Verona");
    // The filter keeps just the visible button, because a click needs a single match and the page
    // may also contain a hidden one.
    await page
      .getByRole("button", { name: /^Add (another|this) appointment$/ })
      .filter({ visible: true })
      .click();
    // The second service is left open on purpose. The search must still work with the first one
    // alone.
    await getCriterion(page, /^Which other service/).waitFor();
    await getSearchButton(page).click();
    await page.getByRole("heading", { name: "Electrocardiogram" }).waitFor();
  },
);

test("a search for several appointments includes only those that were added", async () => {
  app.platform.control({ settings: { kivAllowMultipleReservations: 1 } });
  const page = await app.open("#search");
  const otherServiceLabel = /^Which other service/;
  // With the visibility filter in the locator, count below gives the number of visible buttons and
  // ignores hidden ones.
  const addButton = page.getByRole("button", { name: /^Add (another|this) appointment$/ }).filter({ visible: true });
  // A video consultation has no location, so it cannot be combined with other services.
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Video consultation");
  await getSearchButton(page).waitFor();
  expect(await addButton.count()).toBe(0);
  await chooseCriterion(page, criterionLabels.service, "Back to all services", "Cardiology", "Electrocardiogram");
  await chooseCriterion(page, criterionLabels.location, "Tre Tigli Borgo - Verona");
  await addButton.click();

  // The patient can search for this service alone, and still add another one after going back.
  await getCriterion(page, otherServiceLabel).waitFor();
  await getSearchButton(page).click();
  await page.getByRole("heading", { name: "Electrocardiogram" }).waitFor();
  await page.goBack();
  await getCriterion(page, /Electrocardiogram$/).waitFor();
  // The criteria of the first service must return unchanged after going back, before another
  // service is added to them.
  expect(getUrlCriteria(page)).toMatchObject({ activityid: "202", areaid: "2" });
  await addButton.click();

  await getCriterion(page, otherServiceLabel).click();
  await page.getByRole("combobox", { name: "Which other service?" }).fill("ECG");
  await page.getByText("Nothing found. Try another word.").waitFor();
  await page.keyboard.press("Escape");
  // Waits, because the browser would count the next click on the same button as a double click.
  await page.waitForTimeout(600);
  await chooseCriterion(page, otherServiceLabel, "Cardiology", "Cardiology visit");
  await addButton.click();
  await addButton.click();
  // This third service is chosen but not added, so it must be missing from the search request that
  // is compared below.
  await chooseCriterion(page, otherServiceLabel, "Cardiology", "Cardiology visit with electrocardiogram");
  await addButton.waitFor();
  await page.reload();
  await getCriterion(page, /with electrocardiogram$/).waitFor();
  await page.getByRole("button", { name: "Clear" }).click();
  await expect.poll(() => getUrlCriteria(page).activityid).toBe("");
  await page.reload();
  await getSearchButton(page).click();
  await page.getByText("Total time").first().waitFor();
  const [searchRequest] = app.platform.log().filter(({ call }) => call === "POST availabilities");
  // The body is text, and the pattern collects the service ids in their order. Just 202 and 201
  // may appear: the two added services, without the third one that was cleared.
  expect(searchRequest?.body?.match(/"activityid":"\d+"/g)).toEqual(['"activityid":"202"', '"activityid":"201"']);

  // This page asks for the insurance only once for all services.
  await page.getByRole("button", { name: "Choose", exact: true }).first().click();
  await app.signIn(page);
  await page.getByText("If you no longer have it, please start a new search.").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "Search again" }).click();
  await page.getByRole("button", { name: "Start over" }).click();
  await getCriterion(page, criterionLabels.insurance).waitFor();
});

test("a search that begins with the province offers only matching criteria, and all of them can be changed", async () => {
  app.platform.control({ start: { template: "province" } });
  const page = await app.open("#search");
  const province = /^Which province/;
  // Opens a list, compares its options in order and closes it with Escape, so the check does not
  // change a choice. The names have the type unknown because a matcher such as
  // expect.arrayContaining is accepted as well as a plain array.
  const expectOptions = async (label: RegExp, names: unknown) => {
    await getCriterion(page, label).click();
    await expect.poll(() => page.getByRole("option").allInnerTexts()).toEqual(names);
    await page.keyboard.press("Escape");
  };
  await chooseCriterion(page, province, "Verona");
  await chooseCriterion(page, criterionLabels.service, "General medicine", "Video consultation");
  // The chosen province is kept, although this service has no location.
  await getSearchButton(page).waitFor();
  expect(await getCriterion(page, criterionLabels.location).count()).toBe(0);
  await chooseCriterion(page, province, "Padova");
  // This insurance needs a request, so the sign-in button takes the place of the search button.
  // The service is not chosen again, and the next insurance must bring the search button back.
  await chooseCriterion(page, criterionLabels.insurance, "Previdenza Nord");
  await page.getByRole("button", { name: "Sign in to request an appointment" }).waitFor();
  await chooseCriterion(page, criterionLabels.insurance, "Cassa Veneta");
  await getCriterion(page, /Video consultation$/).waitFor();
  await getSearchButton(page).waitFor();
  await chooseCriterion(page, criterionLabels.service, "Back to all services", "Cardiology", "Cardiology visit");
  await getCriterion(page, criterionLabels.doctor).waitFor();
  // Doctors who work in Padova.
  await expectOptions(criterionLabels.doctor, ["Any doctor", "Dr. Elena Marchetti", "Dr. Luca Moretti"]);

  await getSearchButton(page).click();
  await page.getByRole("button", { name: "Change search" }).click();
  await getCriterion(page, /Cardiology visit$/).waitFor();
  // Both provinces are offered although one is already chosen. The choice narrows the other lists
  // but not its own.
  await expectOptions(province, ["Verona", "Padova"]);
  await expectOptions(criterionLabels.service, expect.arrayContaining(["Cardiology visit"]));
});

test("a list of 2,000 services reacts to typing without delay, also on a slow phone", async () => {
  app.platform.control({ services: 2000 });
  const page = await app.open("#search", phone);
  await getCriterion(page, criterionLabels.service).click();
  // The texts get longer, get shorter and change completely, and "e" alone can match many entries.
  // This covers cases where the earlier results cannot simply be narrowed.
  const typedTexts = ["vis", "visi", "visit", "vis", "car", "card", "e", "exa"];
  const cpuTimePerText = await measureTypingCpuTime(
    page,
    page.getByRole("combobox", { name: "Which service?" }),
    typedTexts,
  );
  // A slow phone has a quarter of this machine's speed. The limit includes a reserve for a busy machine.
  expect(cpuTimePerText).toBeLessThan(50);
});

test("titles in a shared link are shown as text and not as HTML", async () => {
  // If this text were inserted as HTML, the image would fail to load and its handler would change
  // the page title. The last two checks look for both traces: the title and the image element.
  const markup = encodeURIComponent("<img src=x onerror=\"document.title='broken into'\">");
  const query = `activityid=201&activityTitle=${markup}&areaid=1&areaTitle=${markup}&typologyTitle=${markup}`;
  // Builds the link in the reverse order of getUrlCriteria: the values are encoded first, then
  // their percent signs become {PERCENT}, then the whole query is encoded.
  const page = await app.open(`#search/activity/query/${encodeURIComponent(query.replaceAll("%", "{PERCENT}"))}`);
  await getCriterion(page, /Cardiology visit$/).waitFor();
  expect(await page.title()).not.toBe("broken into");
  expect(await page.locator("img[src=x]").count()).toBe(0);
});
