/*
 * Follows visitors through registration in a browser: new accounts, people whom the clinic already
 * knows, relatives, invited patients, users from an identity provider, and one-time users without
 * a password. The helpers fill in the two forms and confirm a code, and the tests then check the
 * page, the platform's log and its stored people. Recurring concerns are that a lost response must
 * not lead to a second record, that a chosen slot or search survives the detour, and that entered
 * data is kept or removed at the right time. Clock changes are used to pass the limits of a
 * session or an offer.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import {
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

const FOLLOW_UP_ACTIVITY_ID = 102;

/**
 * Counts the logged calls whose name is exactly this. Calls that were answered with a configured
 * failure are counted too, which the test of the registration form's errors relies on.
 */
const countRequests = (name: string) => app.platform.log().filter(({ call }) => call === name).length;
/**
 * Matches a part of the label, so additions such as a mark for required fields do not matter. A
 * short label can match several fields, and Playwright then reports an error instead of choosing
 * one.
 */
const field = (page: Page, label: string) => page.getByRole("main").getByLabel(label, { exact: false });
const getRegisterButton = (page: Page) => getByTestId(page, "profile-register-button");

/**
 * Fills in the whole form, with the given values in place of the defaults. An empty string leaves
 * a field untouched: `{ "Choose a password": "" }` fills in everything but the password. The form
 * is not sent, so a test can still change it.
 */
async function fillRegistrationForm(page: Page, values: Record<string, string> = {}): Promise<void> {
  const defaultValues = {
    "First name": "Vera",
    "Last name": "Sartori",
    "Mobile number": "+39 320 555 7788",
    "Email address": "vera.sartori@demo.example",
    "Date of birth": "14021991",
    "Tax code (codice fiscale)": "SRTVRE91B54L781T",
    "Choose a password": "Tigli-2026",
  };
  for (const [label, value] of Object.entries({ ...defaultValues, ...values })) {
    if (value) await field(page, label).fill(value);
  }
  await page.getByLabel("Female").check();
  await page.getByRole("checkbox", { name: "I have read and accept the privacy policy" }).check();
}

/** Fills in the form for one-time users. */
async function fillOneTimeUserForm(page: Page, { name = "Tom", dateOfBirth = "01021980" } = {}): Promise<void> {
  // The phone number and last name stay the same in every call. Repeated registrations with the
  // default name therefore describe the same person to the platform.
  const values = {
    "First name": name,
    "Last name": "Hill",
    "Mobile number": "+4915155500",
    "Date of birth": dateOfBirth,
  };
  for (const [label, value] of Object.entries(values)) await field(page, label).fill(value);
}

/**
 * Works on whichever page asks for a code. The caller has to bring the app there, and the wait for
 * the result is also left to the caller.
 */
const confirmContact = async (page: Page) => {
  await page.locator("input[name=vcode]").fill("123456");
  await page.locator("#submit_vcode").click();
};

test.each(viewports)("on %s a visitor registers during a booking and books the chosen slot", async (_, viewport) => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP_ACTIVITY_ID}`, viewport);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  await getRegisterButton(page).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await fillRegistrationForm(page);
  await getRegisterButton(page).click();
  await confirmContact(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  // The heading has the focus, so that screen readers say that the appointment is not booked yet.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Check and book");
  // Going back skips the sign-in and the registration.
  await page.goBack();
  // Takes the second slot, unlike before, and expects the summary directly. The visitor has an
  // account by now, so no sign-in may come in between.
  await getByTestId(page, "availabilities-slot-btn").nth(1).click();
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("Your appointment is booked.").waitFor();
  // Going back and booking another slot must not have sent the registration again.
  expect(countRequests("POST fn=register_user")).toBe(1);

  // Waits until the appointment's page has sent all its requests.
  const countDocumentRequests = () => app.platform.log().filter(({ call }) => call.endsWith("/downloads")).length;
  // The failure set up below matches requests for appointments. If the page were still loading,
  // one of its requests could use the failure up before the next page is opened.
  await expect.poll(countDocumentRequests).toBe(1);
  // The user reads why another sign-in is needed, and no longer the message about the registration.
  const response = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  // The status is 200, so the app has to recognise the ended session from the exception in the
  // body and not from the HTTP status.
  app.platform.control({ fail: [{ match: "GET reservations", status: 200, answer: response }] });
  // The added `again=1` makes the address differ in more than its hash. With a change of the hash
  // alone the browser would not load the document again.
  await page.goto(`${app.platform.url}/kiv/index.php?again=1#reservations`);
  await page.getByText("you were signed out").waitFor();
  expect(await page.getByText("You are registered.").count()).toBe(0);
});

test("the registration form can calculate the tax code, and ask how the clinic may contact the patient", async () => {
  app.platform.control({ settings: { enableAutomaticCFCalc: 1, showRegistrationCommunicationOptions: 1 } });
  const page = await app.open("#profile/register", phone);
  await page.getByRole("region", { name: "How can we contact you?" }).getByLabel("Text message").waitFor();
  const values = {
    "First name": "Anna",
    "Last name": "Rinaldi",
    "Date of birth": "12041984",
    "Place of birth": "Verona",
  };
  // Name, date and place of birth have to be filled in before the button is used, because the code
  // is calculated from them and from the sex chosen afterwards.
  for (const [label, value] of Object.entries(values)) await field(page, label).fill(value);
  await page.getByLabel("Female").check();
  await page.getByRole("button", { name: "Work out the tax code" }).click();
  // The expected code follows from the entries: 84 is the year, D is April, and 52 is the day 12
  // plus the 40 that is added for women. L781 comes from the place of birth, and the last letter
  // is a check character.
  await expect.poll(() => page.getByRole("textbox", { name: /^Tax code/ }).inputValue()).toBe("RNLNNA84D52L781X");
});

test("a contact can be confirmed later, and the app then returns to the booking or the booked appointment", async () => {
  app.platform.control({ settings: { validation_required: 0, validation_countdown: 0 } });
  // The whole query is encoded below, so its `&` and `=` stay inside one part of the route. The
  // titles are passed along because the registration page has to name the service that was chosen.
  const query = `activityid=${FOLLOW_UP_ACTIVITY_ID}&activityTitle=Follow-up visit&typologyTitle=General medicine`;
  const page = await app.open(`#availabilities/query/${encodeURIComponent(query)}`, phone);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  const chosenService = page.getByText("You are booking: General medicine: Follow-up visit");
  await chosenService.waitFor();
  // The chosen slot is kept when the visitor opens the search in between.
  await page.getByText("Book an appointment").click();
  // Waits for the search to open before going back, as otherwise there would be no step to undo.
  await page.waitForURL(/#search/);
  await page.goBack();
  await chosenService.waitFor();
  await fillRegistrationForm(page);
  await getRegisterButton(page).click();
  // Postpones the code, opens the code page again and postpones it once more. Both times the app
  // has to return to the unfinished booking.
  await page.getByRole("button", { name: "Do this later" }).click();
  await page.getByRole("button", { name: "Enter your code now" }).click();
  await page.getByRole("button", { name: "Do this later" }).click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  // The same button is used after the booking. Now a confirmed code has to lead to the booked
  // appointment and not to the booking form.
  await page.getByRole("button", { name: "Enter your code now" }).click();
  await confirmContact(page);
  await page.waitForURL(/print\/\d+/);
  // The page has to be complete before the absence of the reminder is checked, because `count`
  // does not wait.
  await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
  expect(await page.getByText("Enter your code now").count()).toBe(0);
});

test("a request for an appointment is kept during the registration, also after going back and forward", async () => {
  app.platform.control({ newSearch: true, settings: { validation_required: 0 } });
  // The search runs with an encoded query and ends in a request to the clinic, not in a slot. The
  // request therefore has to be remembered by itself while the account is created.
  const page = await app.open(`#search/query/${encodeURIComponent("typologyid=30&activityid=303")}`);
  await getByTestId(page, "search-deferred-btn").click();
  await page.getByRole("link", { name: "Create an account" }).click();
  await fillRegistrationForm(page);
  await getRegisterButton(page).click();
  await page.locator("input[name=vcode]").waitFor();
  // Going back from the code page has to skip the sent registration form and show the request.
  // Going forward must then still lead to a code page that works.
  await page.goBack();
  await page.getByRole("heading", { name: "Request this appointment" }).waitFor();
  await page.goForward();
  await confirmContact(page);
  await page.getByRole("heading", { name: "Request this appointment" }).waitFor();
});

test("before entering the sign-in code, only a newly registered user can correct the contact", async () => {
  // Makes the platform ask for a code at the sign-in of patients as well, so the new user and the
  // existing one reach comparable pages.
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const getCorrectButton = (page: Page) => page.getByRole("button", { name: "Correct it" });
  const page = await app.open("#profile/register", phone);
  await fillRegistrationForm(page);
  await getRegisterButton(page).click();
  await getCorrectButton(page).waitFor();
  // The platform may format the number with spaces.
  const newPerson = [...people(app.platform.clinic).values()].at(-1);
  // A Map keeps the order of insertion, so the last person is the one who has just registered. The
  // spaces are added in the store, and the reload lets the app receive the number in that form.
  if (newPerson) newPerson.phone = "+39 320 555 7788";
  await page.reload();
  await getCorrectButton(page).click();
  await page.locator("#newAddress").fill("+39 320 555 7799");
  await page.locator("#newAddress").press("Enter");
  // The corrected number appears without spaces: "+39 320 555 7799" becomes "+393205557799".
  await page.locator("#vcode_phone", { hasText: "+393205557799" }).waitFor();
  await getCorrectButton(page).waitFor();

  const otherUserPage = await app.open("#login", phone);
  await app.signIn(otherUserPage, "carla.neri");
  // This text shows that the code page is open. Without it, the count of 0 below would also hold
  // while the page is still loading.
  await otherUserPage.getByText("No code after a few minutes?").waitFor();
  expect(await getCorrectButton(otherUserPage).count()).toBe(0);
});

test("a newly registered user can correct the contact to which the clinic sends the password", async () => {
  app.platform.control({ settings: { externalUserForgotPasswordOTP: null, validation_required: -1 } });
  const page = await app.open("#profile/register", phone);
  // Leaves the password out, as the clinic sends one in this configuration.
  await fillRegistrationForm(page, { "Choose a password": "" });
  await getRegisterButton(page).click();
  // Opens the dialog in which the contact can be corrected. It is separate from `correctContact`,
  // because after the reload below the dialog has to be open already.
  const requestPassword = async () => {
    await page.getByRole("button", { name: "No password yet?" }).click();
    await page.getByRole("button", { name: "Correct it" }).click();
  };
  const correctContact = async (number: string) => {
    await page.getByRole("textbox", { name: "Your mobile number" }).fill(number);
    await page.getByRole("dialog").getByRole("button", { name: "Ask for a new password" }).click();
  };
  await requestPassword();
  // This number belongs to Anna.
  await correctContact("+39 320 555 1001");
  await page.getByText("Somebody else already uses this mobile number.").waitFor();
  await page.reload();
  // Is called without opening the dialog first. The step must survive the reload, and the refused
  // number must not have been taken over.
  await correctContact("+39 320 555 7799");
  const userNameField = page.locator("#inputUserAddress");
  // The sign-in form has to take over the corrected number, again without spaces, because the
  // earlier one no longer belongs to the account.
  await expect.poll(() => userNameField.inputValue()).toBe("+393205557799");
  // Corrects the contact of the new account, even if the form contains another user name.
  await userNameField.fill("patient@demo.example");
  await requestPassword();
  await correctContact("+39 320 555 7700");
  await expect.poll(() => userNameField.inputValue()).toBe("+393205557700");
});

test("the registration form keeps its values after an error, a lost connection and a reload", async () => {
  const page = await app.open("#profile/register", phone);
  // The address has no domain, so the form has to stop it before anything is sent to the platform.
  await fillRegistrationForm(page, { "Email address": "vera.sartori" });
  await getRegisterButton(page).click();
  await page.getByText("Enter an email address such as").waitFor();
  // The wrong field gets the focus, so the user can type the correction at once.
  expect(await field(page, "Email address").evaluate((input) => input === document.activeElement)).toBe(true);
  await field(page, "Email address").fill("vera.sartori@demo.example");

  const exception = "VELQUIN_VALIDATION_ERROR";
  // A refusal with a reason: the platform's own message has to be shown, and the form stays open
  // for another attempt.
  const validationError = {
    result: "ERROR",
    exception,
    msg: "We need your tax code",
    return: { vat_number: "Required" },
  };
  app.platform.control({ fail: [{ match: "POST fn=check_duplicates", answer: validationError }] });
  await getRegisterButton(page).click();
  await page.getByText("We need your tax code").waitFor();

  // Breaks the next two answers, so the automatic or manual attempt after the first failure fails
  // as well.
  const failures = [{ match: "POST fn=check_duplicates", answer: "no JSON", times: 2 }];
  app.platform.control({ fail: failures });
  await getRegisterButton(page).click();
  const retryButton = page.getByRole("button", { name: "Try again now" });
  await retryButton.click();
  // One call was answered with the validation error and two with unreadable answers, which makes
  // three. The attempt with the wrong email address does not count, because it sent nothing.
  await expect.poll(() => countRequests("POST fn=check_duplicates")).toBe(3);
  await retryButton.waitFor();

  await page.reload();
  // The digits 14021991 were typed without separators. After the reload the form shows them as a
  // date with slashes.
  await expect.poll(() => field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  // The number is restored without the spaces that were typed.
  expect(await field(page, "Mobile number").inputValue()).toBe("+393205557788");
  // Passwords are never saved.
  expect(await field(page, "Choose a password").inputValue()).toBe("");
});

test("when the response to a registration is lost, the account is found and not created twice, and keeps the clinic's data about the patient", async () => {
  const page = await app.open("#profile/register", phone);
  const knownPerson = { "First name": "Olivia", "Last name": "Zago", "Date of birth": "15031969" };
  // The later keys win in both spreads, so the known person's name, birth date and tax code
  // replace the defaults, while the phone number and email address stay the usual ones.
  await fillRegistrationForm(page, { ...knownPerson, "Tax code (codice fiscale)": "ZGALVO69C55L781F" });
  // The platform creates the account, but its response is lost.
  await page.route(/fn=register_user/, async (route) => {
    // The account is created before the connection breaks. The app has to find this out and go on
    // to the code page.
    await route.fetch();
    await route.abort("connectionreset");
  });
  await getRegisterButton(page).click();
  await page.locator("input[name=vcode]").waitFor();
  // Reaching the code page is not enough: a repeated registration would get there too, but would
  // show up here as a second call.
  expect(countRequests("POST fn=register_user")).toBe(1);
  // The existing address is kept, because the form did not require one.
  const record = people(app.platform.clinic).get("1030");
  // The entered email address was added to the clinic's record, while the address data that the
  // form did not contain was not overwritten with empty values.
  expect(record).toMatchObject({ email: "vera.sartori@demo.example", address: "Via Mazzini", city: "Verona" });
});

test("registering with the email address of an existing account shows a message and creates no second account", async () => {
  const page = await app.open("#profile/register");
  await fillRegistrationForm(page, { "Email address": "patient@demo.example" });
  await getRegisterButton(page).click();
  await page.getByRole("dialog").getByText("patient@demo.example").waitFor();
  // The duplicate has to be found before the registration is sent, so the platform receives no
  // such call.
  expect(countRequests("POST fn=register_user")).toBe(0);
  await page.getByRole("button", { name: "Change email or number" }).click();
  await page.getByText("Another account already uses this email address or number.").waitFor();
  // After the dialog is closed, the focus goes to the field that has to change.
  expect(await field(page, "Email address").evaluate((input) => input === document.activeElement)).toBe(true);
});

test("a person whom the front desk has registered takes over that account and keeps the entered values", async () => {
  const savedPatient = {
    fname: "Vera",
    lname: "Sartori",
    phone: "+393205557788",
    email: "",
    birthday: "",
    idnumber: "",
  };
  // Gives record 1017 the name and phone number that the form uses by default. Email address,
  // birth date and tax code stay empty, so the platform knows the person but not the details.
  app.platform.control({ people: { 1017: savedPatient } });
  const page = await app.open("#profile/register", phone);
  // A password that breaks the rules has to be refused first. The message must then disappear as
  // soon as an acceptable one has been entered, before the form is sent again.
  await fillRegistrationForm(page, { "Choose a password": "weak" });
  await getRegisterButton(page).click();
  const passwordError = page.getByText("Please choose a password that follows these rules.");
  await passwordError.waitFor();
  await field(page, "Choose a password").fill("Tigli-2026");
  await passwordError.waitFor({ state: "detached" });
  await getRegisterButton(page).click();
  // The record exists already, so instead of a second account the app offers a new password for
  // this one.
  await page.getByRole("button", { name: "Get a new password" }).click();
  await page.getByText("We have sent you a code").waitFor();
  // Types without choosing a field, which works if the code field has received the focus.
  await page.keyboard.type("123456");
  await getByTestId(page, "forgot-password-login-btn").click();
  await field(page, "New password").fill("Tigli-2027");
  await page.getByRole("button", { name: "Save password" }).click();
  // The clinic's record lacks a few details, but the user entered them before the detour. The form
  // has to offer those values instead of empty fields.
  await page.getByText("A few details are missing").waitFor();
  expect(await field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  expect(await field(page, "Tax code (codice fiscale)").inputValue()).toBe("SRTVRE91B54L781T");
});

test("a known person who signs in during the registration is not added as a relative, and books the chosen slot", async () => {
  // The front desk has saved the patient's name and number, but she has no password yet.
  const savedPatient = { fname: "Vera", lname: "Sartori", phone: "3205557788", email: "", birthday: "", validated: "" };
  app.platform.control({ people: { 1017: savedPatient } });
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP_ACTIVITY_ID}`, phone);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  // The same number as in the record, with spaces and without a country prefix. The two spellings
  // have to be recognised as one number.
  await fillRegistrationForm(page, { "Mobile number": "320 555 7788" });
  await getRegisterButton(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  // At this point the app still assumes that the account belongs to somebody else and that the
  // registered person is a relative. The sign-in shows that both are the same person.
  await page.getByText("We will then add").waitFor();
  // The user name is not filled in here, so the sign-in form has to contain the number from the
  // registration already.
  await page.getByLabel("Password").fill("demo-clinic");
  await page.getByRole("button", { name: "Sign in", exact: true }).click();
  await confirmContact(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  await getByTestId(page, "summary-book-btn").click();
  // The form contains the values that she has already entered.
  await page.getByText("A few details are missing").waitFor();
  expect(await field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  // Saving the details leads to another code page, and the booking goes on after that.
  await getByTestId(page, "profile-update-button").click();
  await page.getByText("We have sent a code to").waitFor();
  await confirmContact(page);
  await page.getByText("Your appointment is booked.").waitFor();
  // A child with the same name would mean that the person had been added to her own family.
  expect(countRequests("POST users/1017/children")).toBe(0);
});

test("the offer to add a relative with the account holder's phone number expires after half an hour", async () => {
  const page = await app.open("#profile/register");
  // This is the number of an existing account holder, so the registration leads to a sign-in with
  // the offer to add the new person as a relative.
  await fillRegistrationForm(page, { "Mobile number": "+393205551001" });
  await getRegisterButton(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  const relativeNotice = page.getByText("We will then add");
  await relativeNotice.waitFor();
  // The sign-in form starts with the number from the registration. The next step replaces it, to
  // see whether the expiry leaves the user's own entry alone.
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("+393205551001");
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  // 31 times 60 is 1860 seconds, one minute more than the half hour for which the offer is valid.
  await app.advanceTime(31 * 60);
  await relativeNotice.waitFor({ state: "detached" });
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("patient@demo.example");
});

test("a relative with the account holder's phone number is added after the account holder's external sign-in", async () => {
  // Offers one identity provider, so the sign-in leaves the app and comes back. The offer to add
  // the relative has to survive this round trip.
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open("#profile/register");
  await fillRegistrationForm(page, { "Mobile number": "+393205551001" });
  await getRegisterButton(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  // No further form is filled in: the details from the registration have to be used as soon as the
  // account holder is known.
  await page.getByText("We have added this person to your family.").waitFor();
});

test("a child is registered during a booking and selected for it", async () => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP_ACTIVITY_ID}`, phone);
  // Enlarges the text to one and a half times the usual 16 pixels. Content that fits a phone at
  // the normal size may no longer fit, which the checks for overflow and visibility would show.
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await getByTestId(page, "summary-add-relative").click();
  await field(page, "First name").fill("Nora");
  await field(page, "Last name").fill("Rinaldi");
  // The date is entered with slashes here, so the field has to accept both ways of writing it.
  await field(page, "Date of birth").fill("03/05/2020");
  await page.getByLabel("Female").check();
  await expectAccessibleWithoutOverflow(page);
  await getByTestId(page, "profile-update-button").click();
  const noraOption = page.getByRole("option", { name: "Nora Rinaldi" });
  // Adding the child also selects it, so the booking is made for the child without another click.
  await expect.poll(() => noraOption.getAttribute("aria-selected")).toBe("true");
  // The selected relative must be visible next to the button for booking.
  await expect.poll(() => isVisibleOnScreen(noraOption)).toBe(true);
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
});

// A row holds the detail to confirm, the setting that selects it, the stored consent, the name
// shown before the confirmation, and the field with its value. When the last name has to be
// confirmed, the page shortens it to an initial, so that it does not reveal the answer.
test.each([
  ["last name", 0, 0, "Rita C.", "Last name", "Conti"],
  // The clinic already has the patient's signed consent, and contacts need no confirmation.
  ["tax code", 2, 1, "Rita Conti", "Tax code (codice fiscale)", "CNTRTI68R52L781S"],
])(
  "an invited patient confirms the %s, and the invitation then expires",
  async (_, fieldNumber, privacy, expectedName, label, value) => {
    // With a consent of 0 the spread adds nothing. With 1 it also switches off the confirmation of
    // contacts and requires a sign-in for the whole app.
    app.platform.control({
      settings: {
        kivInviteValidationField: fieldNumber,
        kivPrivacyPromotion: 1,
        // The reason for the sign-in is shown even if the clinic requires a sign-in for every page.
        ...(privacy && { validation_required: -1, loginFirst: 1 }),
      },
      people: { 1031: { privacy, privacy_promotions: 2 } },
    });
    const page = await app.open();
    await page.goto(`${app.platform.url}/demo/invitation`);
    await page.getByText(`Account holder: ${expectedName}`, { exact: true }).waitFor();
    await page.getByRole("button", { name: "I am somebody else" }).click();
    await page.waitForURL(/#login/);

    // Declining must not have used the invitation up, so the same link has to work again.
    await page.goto(`${app.platform.url}/demo/invitation`);
    await field(page, label).waitFor();
    for (const route of ["reservations", "profile/expired", "profile/details"]) {
      // Until the invitation has been completed, other routes have to lead back to it. Otherwise a
      // person who has not confirmed the detail could open the patient's pages.
      await page.evaluate((hash) => window.location.assign(`#${hash}`), route);
      await page.waitForURL(/#profile\/invitation$/);
    }
    // A new page in the same browser context shares its cookies, so the platform treats it as the
    // same session. The restriction must therefore hold here too.
    const otherWindow = await page.context().newPage();
    await otherWindow.goto(`${app.platform.url}/kiv/index.php#reservations`);
    await otherWindow.getByText(`Account holder: ${expectedName}`, { exact: true }).waitFor();
    expect(await otherWindow.locator("#header-region").textContent()).not.toContain("Rita");
    // Checks the requests and not just the page: no user record or message may have been asked for
    // before the confirmation.
    expect(app.platform.log().filter(({ call }) => /GET (users|messages)/.test(call))).toEqual([]);
    await otherWindow.close();
    await field(page, label).fill(value);
    await field(page, "Choose a password").fill("Tigli-2026");
    await getByTestId(page, "privacy-checkbox").check();
    await getByTestId(page, "privacy-promotions-checkbox").check();
    await expectAccessibleWithoutOverflow(page);
    // The button differs between the variants of the form, and `or` accepts whichever of the two
    // is shown.
    await getRegisterButton(page).or(getByTestId(page, "profile-update-button")).click();
    await page.getByText("Your account is ready.").waitFor();

    const laterPage = await app.open();
    await laterPage.goto(`${app.platform.url}/demo/invitation`);
    // The link was used up by the finished registration. The page has to say so and still allow
    // the owner of an account to sign in.
    await laterPage.getByText("This invitation link no longer works").waitFor();
    await app.signIn(laterPage);
    await laterPage.waitForURL(/#reservations/);
    // The invitation must not change the password of a user who is already signed in.
    await laterPage.goto(`${app.platform.url}/demo/invitation`);
    await laterPage.getByText("This invitation has already been used. You are signed in as Anna Rinaldi.").waitFor();
    await laterPage.waitForURL(/#reservations/);
    // An invitation link can carry a search as its fallback. For a user who cannot use the
    // invitation any more, it opens that search, here with `activityid=201`.
    await laterPage.goto(laterPage.url().replace(/#.*/, "#profile/invitation/search-fallback/query/activityid%3D201"));
    await laterPage.waitForURL(/#search/);
    await laterPage.getByText("Cardiology visit").waitFor();
  },
);

test("a user from an identity provider enters only the missing details", async () => {
  app.platform.control({ settings: { loginFirst: 1 } });
  const page = await app.open();
  await page.goto(`${app.platform.url}/demo/identity`);
  await page.getByRole("button", { name: "Go on as somebody new" }).click();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  // The name comes from the identity provider, so the user can see it but not change it.
  expect(await field(page, "First name").isDisabled()).toBe(true);

  // The data are restored after going back and after a reload, but the URL does not contain them.
  await page.waitForURL(/#profile\/spid$/);
  // Leaves for the sign-in page and returns through the history. The first name has to come back
  // although it is not part of the route.
  await page.getByRole("link", { name: "Sign in", exact: true }).first().click();
  await page.waitForURL(/#login/);
  await page.goBack();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  await page.reload();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  // Opens the same hash elsewhere. The provider's data must not be available there, because the
  // route alone holds none of it.
  const otherBrowserPage = await app.open(new URL(page.url()).hash);
  await otherBrowserPage.getByText("Your sign-in has expired").waitFor();

  // Just the contact details, the consent and the button are left to do. The name that was
  // received is not typed again.
  await field(page, "Mobile number").fill("+393205557799");
  await field(page, "Email address").fill("sara.zanetti@demo.example");
  await getByTestId(page, "privacy-checkbox").check();
  await getRegisterButton(page).click();
  // Registering also signs the user in, so the search opens although this clinic requires a
  // sign-in first.
  await page.waitForURL(/#search/);
});

test("a one-time user registers without a password, and only once although the response was lost", async () => {
  const page = await app.open("#profile/ot_registration", phone);
  await fillOneTimeUserForm(page);
  await expectAccessibleWithoutOverflow(page);
  await getByTestId(page, "privacy-checkbox").check();
  // The platform creates the record, but its response is lost.
  await page.route(/register_user/, async (route) => {
    // Unlike an ordinary failure, this one leaves a stored record behind that the app does not
    // know about.
    await route.fetch();
    await route.abort("connectionreset");
  });
  await getRegisterButton(page).click();
  const retryButton = page.getByRole("button", { name: "Try again now" });
  await retryButton.waitFor();
  // The handler would also swallow the response to the retry, so it has to be removed before the
  // button is used.
  await page.unroute(/register_user/);
  await retryButton.click();
  await page.waitForURL(/#search/);
  // The retry reached the platform a second time, but must have found the first record instead of
  // creating another.
  expect([...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Hill")).toHaveLength(1);
});

test("on a phone a one-time user can change the language, and sign out to register with another name", async () => {
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1&lang=it#availabilities/query/${query}`, phone);
  // The button still has its Italian name, because the address asks for `lang=it`. After the
  // change, the helpers can find the fields by their English labels.
  await page.getByRole("button", { name: "Lingua" }).click();
  await getByTestId(page, "language-menu-en").click();
  // Goes through the whole form again for another first name. It works for the second person only
  // if signing out has brought back the form.
  const registerAs = async (name: string) => {
    await fillOneTimeUserForm(page, { name });
    await getByTestId(page, "privacy-checkbox").check();
    await getRegisterButton(page).click();
  };
  await registerAs("Tom");
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByText("Tom Hill").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Sign out" }).click();
  await registerAs("Mary");
  // The second person starts with the general search: the first person's chosen service must not
  // be carried over.
  await page.waitForURL(/#search/);

  // Moves the platform forward by 9 times 3600 seconds, which is nine hours, so its session for
  // this user is over when the app sends its next request.
  app.platform.control({ advance: 9 * 3600 });
  await page.goto(page.url().replace(/#.*/, `#availabilities/query/${query}`));
  await page.getByText("Anything that you have booked stays booked.").waitFor();
  // Instead of an error, the expired session has to end at the form, where the visitor can
  // register again.
  await field(page, "First name").waitFor();
});

test("a one-time user adds the payment card that a service needs, and a minor is asked to call the clinic", async () => {
  const query = encodeURIComponent("activityid=205&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`, phone);
  // A birth date in 2015 is below the limit of 18 years. The form has to stay open, so that just
  // the date needs to be corrected before the next attempt.
  await fillOneTimeUserForm(page, { dateOfBirth: "01022015" });
  await getByTestId(page, "privacy-checkbox").check();
  await getRegisterButton(page).click();
  const phoneLink = page
    .getByText("You can register online from the age of 18. Please check the date, or call the clinic")
    .getByRole("link");
  // The clinic's number has to be a real telephone link in international form, which a phone can
  // dial with one tap.
  expect(await phoneLink.getAttribute("href")).toMatch(/^tel:\+/);
  await field(page, "Date of birth").fill("01021980");
  await getRegisterButton(page).click();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: "Tom Hill Sign out" }).waitFor();
  await page.getByRole("button", { name: "Add a payment card to book" }).click();
  await page.getByLabel("Name on the card").fill("Tom Hill");
  // The card fields are inside separate iframes, so a normal locator on the page would not find
  // them. The name is the id of the element around the iframe.
  const type = (name: string, value: string) => page.frameLocator(`#${name} iframe`).locator("input").fill(value);
  await type("card-number", "4000 0000 0000 1000");
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
  await page.getByRole("button", { name: "Continue" }).click();
  // The booking continues automatically after the card was stored.
  await page.getByText("We have received your booking").waitFor();
});

test("a one-time user can extend the session, and no data remain after it has expired", async () => {
  // The platform's session expires after the same time as the app's.
  app.platform.control({ sessionLimits: { idle: 1200 } });
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`);
  await fillOneTimeUserForm(page);
  await getByTestId(page, "privacy-checkbox").check();
  await getRegisterButton(page).click();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: "Write a note (optional)" }).click();
  const note = page.getByRole("dialog").getByRole("textbox");
  await note.fill("It hurts ");
  const warning = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  // After 1145 of the 1200 seconds the warning has to be visible, with 55 seconds left.
  await app.advanceTime(1145);
  await warning.first().waitFor();
  await expectAccessibleWithoutOverflow(page);
  // Waits for the platform's response before time passes. Otherwise the platform's session would expire.
  const waitForExtension = () => page.waitForResponse(/users\/\d+\/sessions/);
  // Starts to listen before the typing that causes the request, since the response could otherwise
  // be missed.
  let extensionResponse = waitForExtension();
  await note.pressSequentially("a lot");
  await extensionResponse;
  await app.advanceTime(6);
  await warning.first().waitFor({ state: "detached" });
  // 1145, 6 and 64 add up to 1215 seconds, more than the limit of 1200. The session and the note
  // can only still be there because typing has extended it.
  await app.advanceTime(64);
  expect(await note.inputValue()).toBe("It hurts a lot");
  await page.getByRole("button", { name: "Save", exact: true }).click();

  // Together with the 70 seconds since the last extension this makes 1150, so the warning is due
  // again. This time the button extends the session and not the typing.
  await app.advanceTime(1080);
  extensionResponse = waitForExtension();
  await warning.getByRole("button", { name: "Keep me signed in" }).click();
  await extensionResponse;
  // 1150 and 70 seconds exceed the limit once more, so the booking works only if the button has
  // really extended the session on both sides.
  await app.advanceTime(70);
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Please sign out when you have finished").waitFor();
  // This appointment belongs to another patient. The page has to ask for a sign-in with a code
  // instead of showing it.
  await page.evaluate(() => location.assign("#reservations/print/7201"));
  await page.getByText("sign in with the code that the clinic sent you").waitFor();

  await app.advanceTime(1080);
  await warning.waitFor();
  // Counted from the last extension, 70, 1080 and 61 seconds make 1211, which is past the limit of
  // 1200.
  await app.advanceTime(61);
  await page.getByText("Anything that you have booked stays booked").waitFor();
  expect(await field(page, "First name").inputValue()).toBe("");
  // Collects both kinds of browser storage and the visible text in one string, so that leftovers
  // in an unexpected key are found as well.
  const remainingData = await page.evaluate(() =>
    JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.body.textContent]),
  );
  // Looks for parts of the entries: the last name, a word from the note and the digits of the
  // phone number without the prefix. These match even if the number was stored in another format.
  expect(remainingData).not.toMatch(/Hill|hurts|15155500/);
});

test("a one-time user's session does not continue in a new window after it has expired", async () => {
  const page = await app.open("#profile/ot_registration");
  await fillOneTimeUserForm(page);
  await getByTestId(page, "privacy-checkbox").check();
  await getRegisterButton(page).click();
  await page.waitForURL(/#search/);
  // With the window closed, no timer in the app can end the session. The next window has to notice
  // by itself that the time has passed.
  await page.close();
  // 1300 seconds are 100 more than the 1200 after which a one-time session ends in the test above.
  await app.advanceTime(1300);
  const secondPage = await app.openAnotherWindow(page, "#search");
  await secondPage.getByText("Anything that you have booked stays booked").waitFor();
  // The message alone would not prove that the earlier user is gone, so the name must not be on
  // the page either.
  expect(await secondPage.getByText("Tom Hill").count()).toBe(0);
});

test.each(viewports)("on %s a one-time user finds the booked appointment again", async (_, viewport) => {
  // An extra query has to start with `&`, because it follows `otufirst=1`. The search is encoded,
  // so it stays one part of the route.
  const createStartUrl = (query = "") =>
    `?otufirst=1${query}#availabilities/query/${encodeURIComponent("activityid=102&insuranceid=1")}`;
  // One-time users sign in with their phone number and the code that they received, which is
  // entered in the password field.
  const signIn = async (page: Page) => {
    await page.getByLabel(/^Email or mobile/).fill("+4915155500");
    await page.locator("input[type=password]").fill("123456");
    await page.getByRole("main").getByRole("button", { name: "Sign in", exact: true }).click();
  };
  // Sends the same name, number and birth date as the first registration. The platform can
  // recognise the person, and the page then offers the sign-in.
  const registerAgain = async (query?: string) => {
    const page = await app.open(createStartUrl(query), viewport);
    await fillOneTimeUserForm(page);
    await getByTestId(page, "privacy-checkbox").check();
    await getRegisterButton(page).click();
    return page;
  };
  const page = await registerAgain();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();

  // Registering again must not create a second record.
  const portalParameter = "dbName=qv_portal_orvessa";
  // Repeats the attempt on the clinic's own page and on the insurer's portal. Both have to lead to
  // the sign-in and then back to the slots of the search.
  for (const query of ["", `&${portalParameter}`]) {
    const secondPage = await registerAgain(query);
    expect(await secondPage.locator(".qv-page-action-action").count()).toBe(0);
    await secondPage.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
    await signIn(secondPage);
    await getByTestId(secondPage, "availabilities-slot-btn").first().waitFor();
  }
  // Three registrations were sent in this test, and they must have left one record.
  expect([...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Hill")).toHaveLength(1);

  const formPage = await app.open(createStartUrl(), viewport);
  // Takes the direct way from the form to the sign-in, without registering first. No search has to
  // be continued in this case, so the app opens the appointments.
  await formPage.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await signIn(formPage);
  await formPage.waitForURL(/#reservations$/);
  await formPage.getByRole("main").getByText("Tom Hill").waitFor();
  // Uses the button on the page, because one-time users have no menu.
  await formPage.getByRole("button", { name: "Book an appointment" }).click();
  await formPage.waitForURL(/#search/);

  for (const query of ["", `?${portalParameter}`]) {
    // Opens the page for one-time users first, so the link in the message is followed in a browser
    // that already holds the app's state from that visit.
    const messagePage = await app.open(createStartUrl(), viewport);
    await messagePage.goto(`${app.platform.url}/demo/visit-message${query}`);
    await messagePage.getByRole("link", { name: "See your visit" }).click();
    // On the insurer's portal, patients with an insurance account get the same message, so they can sign in here too.
    const insurerLink = messagePage.getByRole("link", { name: "Sign in with your insurance account" });
    // Waits for the form before counting the insurer's link, because `count` would return 0 on a
    // page that is still loading.
    await messagePage.getByLabel(/^Email or mobile/).waitFor();
    expect(await insurerLink.count()).toBe(query ? 1 : 0);
    await signIn(messagePage);
    // The sign-in has to end at the visit from the message and not at the list of appointments.
    await messagePage.waitForURL(/#reservations\/print\/\d+$/);
    await messagePage.getByRole("main").getByText("Tom Hill").first().waitFor();
  }
});

test("a user with an account can sign in from a link for one-time users and books with the existing record", async () => {
  // Takes the size before the visit. The same size at the end shows that the booking used the
  // existing record.
  const previousCount = people(app.platform.clinic).size;
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`, phone);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  // The search is kept when the visitor switches to the form without an account.
  await page.getByRole("link", { name: "Continue without an account" }).click();
  await expectAccessibleWithoutOverflow(page);
  // Changes to the form and back again before signing in, so the search has to survive several
  // switches.
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await app.signIn(page);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  expect(people(app.platform.clinic).size).toBe(previousCount);
});

test("a one-time user opens the appointment with a code, which must then be replaced by a password", async () => {
  // The code counts as an expired password, so after the sign-in a new one is required before the
  // appointment is shown.
  app.platform.control({ people: { "1017": { onetime_user: 1, pwd_expired: 1 } } });
  const page = await app.open("?otufirst=1#reservations/print/7201", phone);
  await app.signIn(page, "petra.lenz");
  await page
    .getByLabel(/new password/i)
    .first()
    .waitFor();
  // Fills in as many password fields as the form has, for example a second one for the repetition.
  // `all` does not wait for elements, which is why the form has to be visible before.
  for (const passwordField of await page.locator("input[type=password]").all()) await passwordField.fill("Tigli-2027");
  await page
    .getByRole("main")
    .getByRole("button", { name: /save|continue/i })
    .click();
  // The appointment from the link has to be remembered while the password is changed, and opens
  // without a further step.
  await page.waitForURL(/print\/7201/);
  await page.getByRole("main").getByText("Nutrition advice").first().waitFor();
});
