/*
 * Checks the profile pages in a browser: editing details, consents, relatives and contacts, and
 * the forms that interrupt a visit until missing data or a new privacy policy are dealt with. A
 * typical test opens a route signed out, signs in and lands on that route, acts on the form, and
 * then compares the message on the page with the fields that the platform logged. Failures are set
 * up on the platform or by intercepting requests, and have to be in place before the click that
 * should meet them. Most of the checks poll, because the pages update after the platform's
 * response.
 */
import type { Page, Route } from "playwright-core";
import { expect, test } from "vitest";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

/** Opens a route directly, like a link in a message or a bookmark. */
const openRoute = (page: Page, route: string) => page.goto(page.url().replace(/#.*/, `#${route}`));

/** Opens a route and signs in as this user. */
async function openAsUser(user: string, route: string, viewport = desktop): Promise<Page> {
  // The route is opened while signed out, so the tests that use this helper also rely on the app
  // returning to the requested route after the sign-in.
  const page = await app.open(`#${route}`, viewport);
  await app.signIn(page, user);
  return page;
}

/**
 * Decodes the form-encoded bodies of the logged calls with exactly this name. A body
 * `address=Via+Cappello&userid=1001` becomes an object with the address "Via Cappello" and the
 * userid "1001". Values are strings, a repeated key keeps its last value, and the length of the
 * result is the number of calls, including those that were answered with an error.
 */
const findSentFields = (call: string) =>
  app.platform
    .log()
    .filter((loggedCall) => loggedCall.call === call)
    .map(({ body }) => Object.fromEntries(new URLSearchParams(body)));

const waitForAlert = (page: Page, text: RegExp) => getByTestId(page, "alert-message").getByText(text).waitFor();

test.each(viewports)("on %s saving the profile sends only the changed address", async (_, viewport) => {
  const page = await openAsUser("patient", "profile/details", viewport);
  const street = page.getByLabel("Street");
  await street.fill("Via Cappello");
  // The unsaved text survives a reload.
  await page.reload();
  // Polls because the text is put back by the app after the reload, which may happen later than
  // the page's load event.
  await expect.poll(() => street.inputValue()).toBe("Via Cappello");
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await waitForAlert(page, /have been saved/);
  // The exact comparison proves two things at once: a single request was sent, and it held no
  // unchanged field besides the user's id.
  expect(findSentFields("PUT users/1001")).toEqual([{ address: "Via Cappello", userid: "1001" }]);
  // After saving, the app returns to the profile's overview.
  await getByTestId(page, "profile-details").click();
  await expect.poll(() => street.inputValue()).toBe("Via Cappello");
});

// In the first case the response holds no usable message, so the app has to show its own text. In
// the second, the platform's message is expected on the page.
test.each([
  ["an invalid response", "no JSON", /Your change was not made/],
  ["an exception", { result: "EXCEPTION", exception: "VELQUIN_EXCEPTION", msg: "Not now" }, /Not now/],
])("after %s, the profile form stays filled in and can be saved again", async (_, response, text) => {
  const page = await openAsUser("patient", "profile/details");
  app.platform.control({ fail: [{ match: "PUT users/1001", answer: response }] });
  await page.getByLabel("Street").fill("Via Cappello");
  const saveButton = page.getByRole("button", { name: "Save", exact: true });
  await saveButton.click();
  await waitForAlert(page, text);
  expect(await page.getByLabel("Street").inputValue()).toBe("Via Cappello");
  // The configured failure was used up by the first attempt, so the same button now reaches the
  // platform normally. The form must not have been cleared or locked in between.
  await saveButton.click();
  await waitForAlert(page, /have been saved/);
});

test("pages with dates and calendars show their content for a clinic in Brazil", async () => {
  app.platform.control({
    newSearch: true,
    settings: { defaultLanguage: "pt_BR", dossierOTPVerification: 0, kivSecondConfigurationTemplate: "" },
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await openAsUser("patient", "reservations", phone);
  // Pairs a route with a text that appears when its content has been rendered. The last route
  // holds an encoded query: `activityid%3D301%26insuranceid%3D1` is
  // `activityid=301&insuranceid=1`.
  const texts: [route: string, text: string | RegExp][] = [
    ["profile", "Leo Rinaldi, Teresa Rinaldi"],
    ["home", "Hello, Anna"],
    ["reservations", /Mon 9 February/],
    ["reservations/print/7003", /Mon 9 February/],
    ["notifications", /Wed 4 February/],
    ["dossier", "Cholesterol test"],
    ["first_availability/typologyid/20", "today"],
    ["find_doctor", "Your favourites"],
    ["profile/family/new", "Date of birth"],
    ["availabilities/query/activityid%3D301%26insuranceid%3D1", "4–10 February"],
  ];
  // The routes are opened one after the other in the same page. The search is limited to the main
  // area, so a menu entry with the same words cannot satisfy it.
  for (const [route, text] of texts) {
    await openRoute(page, route);
    await page.getByRole("main").getByText(text).first().waitFor();
  }
  await openRoute(page, "search/query/activityid%3D201%26areaid%3D1");
  await getByTestId(page, "criterion-dates").click();
  // The word boundaries keep 15 from matching inside a longer number such as 2015.
  await page.getByRole("button", { name: /\b15\b/ }).click();
  await getByTestId(page, "criterion-dates").getByText("15 February").waitFor();
});

test("a user without an ID number has to complete the profile before the requested page opens", async () => {
  const page = await openAsUser("diego.fabbri", "reservations", phone);
  await page.getByRole("heading", { name: "A few details are missing" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  const continueButton = page.getByRole("button", { name: "Continue" });
  // The first click sends the form with the tax code still empty and should stop at the error
  // messages. The failure from the platform is set up after that, so it meets the second click.
  await continueButton.click();
  await page.getByText("Please fill this in.").last().waitFor();
  await page.getByLabel(/^Tax code/).fill("FBBDGI66L30G224X");
  app.platform.control({ fail: [{ match: "PUT users", answer: { result: "ERROR", msg: "Not now" } }] });
  await continueButton.click();
  await waitForAlert(page, /Not now/);
  await continueButton.click();
  await waitForAlert(page, /your details are complete/);
  // The requested route was held back while details were missing, and has to open once the
  // platform has accepted them.
  await expect.poll(() => page.url()).toMatch(/#reservations/);
});

test("missing details of a relative are requested during a booking, which then continues", async () => {
  // The minimum age for registration does not apply to relatives.
  app.platform.control({
    people: { 1002: { gender: "", birthday: "" } },
    settings: { kivRegistrationAgeLimits: { min: 18 } },
  });
  const page = await app.open("#availabilities/query/activityid%3D102", phone);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("To book for Leo Rinaldi").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByLabel("Male", { exact: true }).check();
  // Types the digits one by one without separators, day first, so this is 4 May 2018. The clinic's
  // minimum age of 18 must not stop this entry.
  await page.getByLabel(/^Date of birth/).pressSequentially("04052018");
  await page.getByRole("button", { name: "Continue" }).click();
  // The id in the URL shows that the appointment was booked for the relative and not for the
  // account holder who is signed in.
  await page.waitForURL(/reservations\/userid\/1002\/print/);
});

test("a relative is added only once after a lost connection, and can be changed and removed", async () => {
  const page = await openAsUser("patient", "profile/family/new", phone);
  await page.getByLabel(/^First name/).fill("Nora");
  await page.getByLabel(/^Last name/).fill("Rinaldi");
  await page.getByLabel(/^Date of birth/).pressSequentially("04052020");
  await page.getByLabel("Female").check();
  const saveButton = page.getByRole("button", { name: "Save", exact: true });
  await page.route("**/users/1001/children*", async (route) => {
    // The platform adds the relative first. Going offline before the abort means that the app can
    // neither read the response nor ask at once whether the change was made, so it has to report
    // an uncertain result.
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort();
  });
  await saveButton.click();
  await waitForAlert(page, /If we find out, we will tell you/);
  // Back online, the app has to find the relative that the platform already stored, instead of
  // sending the form a second time.
  await page.context().setOffline(false);
  await waitForAlert(page, /Nora Rinaldi: .* has been added/);
  // The form stays open and changes the relative who was added.
  await getByTestId(page, "profile-add-more").click();
  await page.getByLabel("Place of birth").fill("Padova");
  // This save must change the stored relative. If it sent another POST, the comparison below would
  // fail, because `toMatchObject` also requires arrays to have the same length.
  await saveButton.click();
  await page.waitForURL(/family\/list/);
  // The address is empty, because the user has not seen the prefilled one of the account holder.
  expect(findSentFields("POST users/1001/children")).toMatchObject([{ address: "" }]);

  await page.getByRole("button", { name: "Nora Rinaldi" }).click();
  await page.getByRole("button", { name: "Remove", exact: true }).click();
  await page.getByRole("button", { name: "Yes, remove" }).click();
  await waitForAlert(page, /has been removed/);
  // Waits for the remaining relative before counting. `count` does not wait, and a list that is
  // still loading would also contain no removed relative.
  await page.getByRole("button", { name: "Leo Rinaldi" }).waitFor();
  expect(await page.getByRole("button", { name: "Nora Rinaldi" }).count()).toBe(0);
  await expectAccessibleWithoutOverflow(page);
});

test("a user changes consents and deletes the account", async () => {
  app.platform.control({ settings: { kivPrivacyPromotionOnUpdate: 1 } });
  const page = await openAsUser("patient", "profile/edit", phone);
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: /deletion of my data/ }).click();
  const newsCheckbox = page.getByLabel(/offers and news/);
  app.platform.control({ fail: [{ match: "PUT users/1001", answer: { result: "ERROR", msg: "Not now" } }] });
  await newsCheckbox.click();
  await waitForAlert(page, /Not now/);
  // The app may show the checkbox as changed at once, but after the refusal it must return to the
  // state that the platform has.
  await expect.poll(() => newsCheckbox.isChecked()).toBe(false);
  await newsCheckbox.click();
  // The refused attempt is in the log as well, so the second click brings the number to two.
  await expect.poll(() => findSentFields("PUT users/1001").length).toBe(2);
  await page.getByText("Not now").waitFor({ state: "detached" });
  // Loading the page again shows that the consent was stored by the platform and not just kept in
  // the open page.
  await page.reload();
  await expect.poll(() => newsCheckbox.isChecked()).toBe(true);
  await expectAccessibleWithoutOverflow(page);
  await page.context().setOffline(true);
  await newsCheckbox.click();
  await waitForAlert(page, /You are offline/);
  await page.context().setOffline(false);
  // While offline, the app reports the missing connection first. After the connection is back, it
  // has to say that the change was not made, and a further click has to remove that message.
  const failureMessage = page.getByText("Your change was not made");
  await failureMessage.waitFor();
  await newsCheckbox.click();
  await failureMessage.waitFor({ state: "detached" });

  await page.getByRole("button", { name: "Delete my account" }).click();
  // Signing out fails on the server here. The deletion must still end at the sign-in form, without
  // leaving the user in a half-open session.
  app.platform.control({ fail: [{ match: "fn=logout", status: 500 }] });
  // The page and the dialog have a button with the same name, so the search is limited to the
  // dialog.
  await page.getByRole("dialog").getByRole("button", { name: "Delete my account" }).click();
  await waitForAlert(page, /Your account is being deleted/);
  await page.getByLabel(/^Email or mobile/).waitFor();
});

test("a user has to accept a changed privacy policy before the requested page opens, but only once", async () => {
  const page = await openAsUser("patient", "reservations", phone);
  // Converts the clinic's time from milliseconds to whole seconds and goes back one minute:
  // 1,000,000,500 ms becomes 1,000,000 s and then 999,940 s. The acceptance made in this test is
  // later than that, so it counts and the question does not return.
  const minDate = Math.floor(app.platform.clinic.now().getTime() / 1000) - 60;
  app.platform.control({ settings: { keepPrivacyUpToDate: { enabled: 1, minDate } } });
  // The setting was changed after the app had started, so the page is loaded again to make the app
  // read it.
  await page.reload();
  await page.getByRole("heading", { name: "Our privacy policy has changed" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("checkbox").click();
  await page.getByRole("button", { name: "Accept and continue" }).click();
  await page.getByRole("heading", { name: "Our privacy policy has changed" }).waitFor({ state: "detached" });
  await expect.poll(() => page.url()).toMatch(/#reservations/);
  await page.reload();
  // Waits for the appointments first. Counting the heading earlier would also give 0 while the
  // page is still loading.
  await page.getByRole("article").first().waitFor();
  expect(await page.getByRole("heading", { name: "Our privacy policy has changed" }).count()).toBe(0);
});

test("the front desk can register and change patients in spite of a possible duplicate", async () => {
  const page = await openAsUser("operator", "login");
  await page.locator("#main-region").getByRole("heading").first().waitFor();
  await openRoute(page, "profile/admin/profile/new");
  await page.getByLabel(/^First name/).fill("Paola");
  await page.getByLabel(/^Last name/).fill("Rinaldi");
  // This number already belongs to another patient in the demo data, which is what makes the
  // dialog about a possible duplicate appear.
  await page.getByLabel("Mobile number").fill("+39 320 5551001");
  const saveButton = page.getByRole("button", { name: "Save", exact: true });
  await saveButton.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("What do you want to do?").selectOption("Add as a family member of");
  // Choosing to add a family member has to offer the patient who was found as the account holder.
  // The test then switches to the other choice, so this one must not be carried out.
  await dialog.getByLabel(/Anna Rinaldi/).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await dialog.getByLabel("What do you want to do?").selectOption("Save anyway");
  await dialog.getByRole("button", { name: "Continue" }).click();
  await waitForAlert(page, /The patient has been saved/);
  await expect.poll(() => page.url()).toMatch(/#patients\/query\/.*userid/);

  await openRoute(page, "profile/admin/profile/1012");
  await page.getByLabel("Email address").fill("patient@demo.example");
  await saveButton.click();
  await page.getByRole("dialog").getByText("patient@demo.example").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Save anyway" }).click();
  await waitForAlert(page, /The patient has been saved/);
  // Two requests are expected: one that meets the duplicate and one after "Save anyway". The
  // missing `fname` in both shows that the unchanged name is not sent when the save is repeated.
  expect(findSentFields("PUT users/1012").map(({ email, fname }) => [email, fname])).toEqual([
    ["patient@demo.example", undefined],
    ["patient@demo.example", undefined],
  ]);
});

test("a changed phone number must be confirmed with a code", async () => {
  const page = await openAsUser("patient", "profile/details", phone);
  await page.getByLabel(/^Mobile number/).fill("+393209990000");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await waitForAlert(page, /sent a code to your new contact/);
  await expect.poll(() => page.url()).toMatch(/login\/vcode/);
  // Leaves the code page without confirming. The form must show the new number and not fall back
  // to the earlier one.
  await openRoute(page, "profile/details");
  await expect.poll(() => page.getByLabel(/^Mobile number/).inputValue()).toBe("+393209990000");
});

test("after saving a changed email address, the app asks for the code that was sent there, although the response was lost", async () => {
  const page = await openAsUser("patient", "profile/details", phone);
  await page.route("**/users/1001?*", async (route) => {
    // Loses the responses to changes and lets reading requests pass, so the app can load the
    // user's record and find out that the new address was stored.
    if (route.request().method() !== "PUT") return route.continue();
    await route.fetch();
    await route.abort();
  });
  await page.getByLabel("Email address").fill("new.anna@demo.example");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.waitForURL(/login\/vcode/);
  await page.getByText("new.anna@demo.example").waitFor();
});

test("staff without a phone number have to enter one after signing in", async () => {
  app.platform.control({
    settings: { backofficeUsersVcodeEnabled: 1 },
    people: { 201: { phone: "", validated: "" } },
  });
  const page = await openAsUser("operator", "login", phone);
  const continueButton = page.getByRole("button", { name: "Continue" });
  // Sent with an empty number on purpose, so that the field is marked as wrong and gets the focus.
  await continueButton.click();
  // The field has the focus and is linked to the error message for screen readers.
  const number = page.getByLabel(/^Mobile number/).and(page.locator(":focus[aria-describedby]"));
  await number.waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByLabel(/^Mobile number/).fill("+393209990000");
  // The platform saves the number, but its response is lost.
  const loseResponse = async (route: Route) => {
    // `fallback` hands other requests to the next matching handler, or to the network if there is
    // none. Only the saving request loses its response.
    if (route.request().method() !== "PUT") return route.fallback();
    await route.fetch();
    return route.abort();
  };
  await page.route("**/users/201*", loseResponse);
  await continueButton.click();
  await expect.poll(() => page.url()).toMatch(/login\/vcode/);
  expect(findSentFields("PUT users/201")).toEqual([{ phone: "+393209990000" }]);
  await page.locator("#vcode_phone", { hasText: "+393209990000" }).waitFor();
  // One request for a code is enough. A second one could replace the code that the user has just
  // received.
  expect(findSentFields("PUT users/201/_vcode")).toHaveLength(1);
  await page.getByLabel(/code/i).fill("123456");
  await page.keyboard.press("Enter");
  await page.getByLabel("Find a patient").waitFor();
});

test("going back from a section restores the profile's scroll position, and going back from the profile opens the previous page", async () => {
  // The height of 480 pixels replaces the phone's own, so that the page has to scroll to reach the
  // row for the password.
  const page = await app.open("#reservations", { ...phone, height: 480 });
  await app.signIn(page);
  await page.getByRole("article").first().waitFor();
  await getByTestId(page, "menu-bottom-bar").click();
  await page.getByText("My profile").filter({ visible: true }).click();
  await page.waitForURL(/#profile\/edit/);
  await page.getByRole("heading", { name: "My profile" }).waitFor();
  const row = page.getByRole("button", { name: "Change my password" });
  // Runs the same check for the browser's back function and for the button on the page. The
  // actions are wrapped in functions because they may run only after the section has been opened.
  for (const goBack of [() => page.goBack(), () => page.getByRole("button", { name: "Back to profile" }).click()]) {
    await row.click();
    await page.waitForURL(/#profile\/password/);
    await goBack();
    await page.waitForURL(/#profile\/edit/);
    await expect.poll(() => isVisibleOnScreen(row)).toBe(true);
  }
  // A single step back has to leave the profile. If the visits to the password section had left
  // extra history entries, this would show the profile again.
  await page.goBack();
  await page.getByRole("article").first().waitFor();
});

test('a double tap on "Family Members" opens only the list', async () => {
  const page = await openAsUser("patient", "profile/edit", phone);
  // The second tap can arrive when the list is already open and hit whatever is at the same place.
  // The hash at the end shows that it opened nothing further.
  await page.getByRole("button", { name: "Family Members" }).dblclick();
  await page.getByRole("heading", { name: "My family" }).waitFor();
  await page.getByRole("button", { name: "Add a family member" }).waitFor();
  expect(await page.evaluate(() => location.hash)).toBe("#profile/family/list");
});
