import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const FOLLOW_UP = 102;

const calls = (name: string) => app.platform.log().filter(({ call }) => call === name).length;
const field = (page: Page, label: string) => page.getByRole("main").getByLabel(label, { exact: false });
const register = (page: Page) => hook(page, "profile-register-button");

async function fillIn(page: Page, answers: Record<string, string> = {}): Promise<void> {
  const usual = {
    "First name": "Vera",
    "Last name": "Sartori",
    "Mobile number": "+39 320 555 7788",
    "Email address": "vera.sartori@demo.example",
    "Date of birth": "14021991",
    "Tax code (codice fiscale)": "SRTVRE91B54L781T",
    "Choose a password": "Tigli-2026",
  };
  for (const [label, answer] of Object.entries({ ...usual, ...answers })) {
    if (answer) await field(page, label).fill(answer);
  }
  await page.getByLabel("Female").check();
  await page.getByRole("checkbox", { name: "I have read and accept the privacy policy" }).check();
}

/** Somebody who comes for one visit. */
async function introduce(page: Page, { name = "Tom", born = "01021980" } = {}): Promise<void> {
  const answers = { "First name": name, "Last name": "Hill", "Mobile number": "+4915155500", "Date of birth": born };
  for (const [label, answer] of Object.entries(answers)) await field(page, label).fill(answer);
}

const confirmContact = async (page: Page) => {
  await page.locator("input[name=vcode]").fill("123456");
  await page.locator("#submit_vcode").click();
};

test.each(sizes)("on %s a visitor registers and books in one go", async (_, viewport) => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP}`, viewport);
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  await register(page).waitFor();
  await expectNoBarriers(page);
  await fillIn(page);
  await register(page).click();
  await confirmContact(page);
  await hook(page, "summary-book-btn").waitFor();
  // Heard, too, or people would believe that they have booked.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("Check and book");
  // Neither the sign-in nor the registration lies on the way back to another time.
  await page.goBack();
  await hook(page, "availabilities-slot-btn").nth(1).click();
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("Your appointment is booked.").waitFor();
  expect(calls("POST fn=register_user")).toBe(1);

  // The appointment's page has asked for everything that it needs.
  const documents = () => app.platform.log().filter(({ call }) => call.endsWith("/downloads")).length;
  await expect.poll(documents).toBe(1);
  // Whoever has to sign in again is told why, and nothing of the registration.
  const answer = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "GET reservations", status: 200, answer }] });
  await page.goto(`${app.platform.url}/kiv/index.php?again=1#reservations`);
  await page.getByText("you were signed out").waitFor();
  expect(await page.getByText("You are registered.").count()).toBe(0);
});

test("a clinic that works out the tax code asks all that it takes, and how it may write", async () => {
  app.platform.control({ settings: { enableAutomaticCFCalc: 1, showRegistrationCommunicationOptions: 1 } });
  const page = await app.open("#profile/register", phone);
  await page.getByRole("region", { name: "How can we contact you?" }).getByLabel("Text message").waitFor();
  const answers = {
    "First name": "Anna",
    "Last name": "Rinaldi",
    "Date of birth": "12041984",
    "Place of birth": "Verona",
  };
  for (const [label, answer] of Object.entries(answers)) await field(page, label).fill(answer);
  await page.getByLabel("Female").check();
  await page.getByRole("button", { name: "Work out the tax code" }).click();
  await expect.poll(() => page.getByRole("textbox", { name: /^Tax code/ }).inputValue()).toBe("RNLNNA84D52L781X");
});

test("a contact that can be confirmed later leads back to the booking, and hides nothing that has become of it", async () => {
  app.platform.control({ settings: { validation_required: 0, validation_countdown: 0 } });
  const search = `activityid=${FOLLOW_UP}&activityTitle=Follow-up visit&typologyTitle=General medicine`;
  const page = await app.open(`#availabilities/query/${encodeURIComponent(search)}`, phone);
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  const chosen = page.getByText("You are booking: General medicine: Follow-up visit");
  await chosen.waitFor();
  // A look at the search costs nobody the time.
  await page.getByText("Book an appointment").click();
  await page.waitForURL(/#search/);
  await page.goBack();
  await chosen.waitFor();
  await fillIn(page);
  await register(page).click();
  await page.getByRole("button", { name: "Do this later" }).click();
  await page.getByRole("button", { name: "Enter your code now" }).click();
  await page.getByRole("button", { name: "Do this later" }).click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.getByRole("button", { name: "Enter your code now" }).click();
  await confirmContact(page);
  await page.waitForURL(/print\/\d+/);
  await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
  expect(await page.getByText("Enter your code now").count()).toBe(0);
});

test("whoever registers for a request to the clinic finds it again, also when going back and forward meanwhile", async () => {
  app.platform.control({ newSearch: true, settings: { validation_required: 0 } });
  const page = await app.open(`#search/query/${encodeURIComponent("typologyid=30&activityid=303")}`);
  await hook(page, "search-deferred-btn").click();
  await page.getByRole("link", { name: "Create an account" }).click();
  await fillIn(page);
  await register(page).click();
  await page.locator("input[name=vcode]").waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Request this appointment" }).waitFor();
  await page.goForward();
  await confirmContact(page);
  await page.getByRole("heading", { name: "Request this appointment" }).waitFor();
});

test("while the sign-in code is due only whoever has just registered corrects where codes go", async () => {
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const correct = (page: Page) => page.getByRole("button", { name: "Correct it" });
  const page = await app.open("#profile/register", phone);
  await fillIn(page);
  await register(page).click();
  await correct(page).waitFor();
  // The platform may write a number in groups.
  const vera = [...people(app.platform.clinic).values()].at(-1);
  if (vera) vera.phone = "+39 320 555 7788";
  await page.reload();
  await correct(page).click();
  await page.locator("#newAddress").fill("+39 320 555 7799");
  await page.locator("#newAddress").press("Enter");
  await page.locator("#vcode_phone", { hasText: "+393205557799" }).waitFor();
  await correct(page).waitFor();

  const stranger = await app.open("#login", phone);
  await app.signIn(stranger, "carla.neri");
  await stranger.getByText("No code after a few minutes?").waitFor();
  expect(await correct(stranger).count()).toBe(0);
});

test("whoever has just registered corrects the contact to which the clinic sends the password", async () => {
  app.platform.control({ settings: { externalUserForgotPasswordOTP: null, validation_required: -1 } });
  const page = await app.open("#profile/register", phone);
  await fillIn(page, { "Choose a password": "" });
  await register(page).click();
  const ask = async () => {
    await page.getByRole("button", { name: "No password yet?" }).click();
    await page.getByRole("button", { name: "Correct it" }).click();
  };
  const correct = async (number: string) => {
    await page.getByRole("textbox", { name: "Your mobile number" }).fill(number);
    await page.getByRole("dialog").getByRole("button", { name: "Ask for a new password" }).click();
  };
  await ask();
  // Anna's.
  await correct("+39 320 555 1001");
  await page.getByText("Somebody else already uses this mobile number.").waitFor();
  await page.reload();
  await correct("+39 320 555 7799");
  const name = page.locator("#inputUserAddress");
  await expect.poll(() => name.inputValue()).toBe("+393205557799");
  // Whatever name is typed, it is the new account's contact that changes.
  await name.fill("patient@demo.example");
  await ask();
  await correct("+39 320 555 7700");
  await expect.poll(() => name.inputValue()).toBe("+393205557700");
});

test("a refused field, a lost connection and a reload leave what was typed", async () => {
  const page = await app.open("#profile/register", phone);
  await fillIn(page, { "Email address": "vera.sartori" });
  await register(page).click();
  await page.getByText("Enter an email address such as").waitFor();
  expect(await field(page, "Email address").evaluate((input) => input === document.activeElement)).toBe(true);
  await field(page, "Email address").fill("vera.sartori@demo.example");

  const exception = "VELQUIN_VALIDATION_ERROR";
  const unasked = { result: "ERROR", exception, msg: "We need your tax code", return: { vat_number: "Required" } };
  app.platform.control({ fail: [{ match: "POST fn=check_duplicates", answer: unasked }] });
  await register(page).click();
  await page.getByText("We need your tax code").waitFor();

  const fail = [{ match: "POST fn=check_duplicates", answer: "no JSON", times: 2 }];
  app.platform.control({ fail });
  await register(page).click();
  const again = page.getByRole("button", { name: "Try again now" });
  await again.click();
  await expect.poll(() => calls("POST fn=check_duplicates")).toBe(3);
  await again.waitFor();

  await page.reload();
  await expect.poll(() => field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  expect(await field(page, "Mobile number").inputValue()).toBe("+393205557788");
  // A password is never kept.
  expect(await field(page, "Choose a password").inputValue()).toBe("");
});

test("an account whose making was never confirmed is found, and not made twice; the clinic's record stays", async () => {
  const page = await app.open("#profile/register", phone);
  const known = { "First name": "Olivia", "Last name": "Zago", "Date of birth": "15031969" };
  await fillIn(page, { ...known, "Tax code (codice fiscale)": "ZGALVO69C55L781F" });
  // The platform acts, and its answer gets lost on the way.
  await page.route(/fn=register_user/, async (route) => {
    await route.fetch();
    await route.abort("connectionreset");
  });
  await register(page).click();
  await page.locator("input[name=vcode]").waitFor();
  expect(calls("POST fn=register_user")).toBe(1);
  // Of her address the form has asked nothing that she had to answer.
  const record = people(app.platform.clinic).get("1030");
  expect(record).toMatchObject({ email: "vera.sartori@demo.example", address: "Via Mazzini", city: "Verona" });
});

test("somebody who has an account is told before a second one is made", async () => {
  const page = await app.open("#profile/register");
  await fillIn(page, { "Email address": "patient@demo.example" });
  await register(page).click();
  await page.getByRole("dialog").getByText("patient@demo.example").waitFor();
  expect(calls("POST fn=register_user")).toBe(0);
  await page.getByRole("button", { name: "Change email or number" }).click();
  await page.getByText("Another account already uses this.").waitFor();
  expect(await field(page, "Email address").evaluate((input) => input === document.activeElement)).toBe(true);
});

test("whom the front desk has noted takes that account, and finds again what was typed", async () => {
  const noted = { fname: "Vera", lname: "Sartori", phone: "+393205557788", email: "", birthday: "", idnumber: "" };
  app.platform.control({ people: { 1017: noted } });
  const page = await app.open("#profile/register", phone);
  await fillIn(page, { "Choose a password": "weak" });
  await register(page).click();
  const wrong = page.getByText("Please choose a password that follows these rules.");
  await wrong.waitFor();
  await field(page, "Choose a password").fill("Tigli-2026");
  await wrong.waitFor({ state: "detached" });
  await register(page).click();
  await page.getByRole("button", { name: "Get a new password" }).click();
  await page.getByText("We have sent you a code").waitFor();
  await page.keyboard.type("123456");
  await hook(page, "forgot-password-login-btn").click();
  await field(page, "New password").fill("Tigli-2027");
  await page.getByRole("button", { name: "Save password" }).click();
  await page.getByText("A few details are missing").waitFor();
  expect(await field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  expect(await field(page, "Tax code (codice fiscale)").inputValue()).toBe("SRTVRE91B54L781T");
});

test("whoever the clinic knows is no relative of their own, and books the time that they had chosen", async () => {
  // The front desk has noted her name and number; she knows no password yet.
  const noted = { fname: "Vera", lname: "Sartori", phone: "3205557788", email: "", birthday: "", validated: "" };
  app.platform.control({ people: { 1017: noted } });
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP}`, phone);
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("link", { name: "Create an account" }).click();
  await fillIn(page, { "Mobile number": "320 555 7788" });
  await register(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  await page.getByText("We will then add").waitFor();
  await page.getByLabel("Password").fill("demo-clinic");
  await page.getByRole("button", { name: "Sign in", exact: true }).click();
  await confirmContact(page);
  await hook(page, "summary-book-btn").waitFor();
  await hook(page, "summary-book-btn").click();
  // What she has typed is not asked again.
  await page.getByText("A few details are missing").waitFor();
  expect(await field(page, "Date of birth").inputValue()).toBe("14/02/1991");
  await hook(page, "profile-update-button").click();
  await page.getByText("We have sent a code to").waitFor();
  await confirmContact(page);
  await page.getByText("Your appointment is booked.").waitFor();
  expect(calls("POST users/1017/children")).toBe(0);
});

test("a child who registers with a parent's number waits half an hour for the parent to sign in", async () => {
  const page = await app.open("#profile/register");
  await fillIn(page, { "Mobile number": "+393205551001" });
  await register(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  const promise = page.getByText("We will then add");
  await promise.waitFor();
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("+393205551001");
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await app.pass(31 * 60);
  await promise.waitFor({ state: "detached" });
  expect(await page.getByLabel(/^Email or mobile/).inputValue()).toBe("patient@demo.example");
});

test("the child is added also when the parent signs on with a public identity", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open("#profile/register");
  await fillIn(page, { "Mobile number": "+393205551001" });
  await register(page).click();
  await page.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await page.getByText("We have added this person to your family.").waitFor();
});

test("a child is registered on the way through a booking, and the booking is for the child", async () => {
  const page = await app.open(`#availabilities/query/activityid%3D${FOLLOW_UP}`, phone);
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  await hook(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await hook(page, "summary-add-relative").click();
  await field(page, "First name").fill("Nora");
  await field(page, "Last name").fill("Rinaldi");
  await field(page, "Date of birth").fill("03/05/2020");
  await page.getByLabel("Female").check();
  await expectNoBarriers(page);
  await hook(page, "profile-update-button").click();
  const nora = page.getByRole("option", { name: "Nora Rinaldi" });
  await expect.poll(() => nora.getAttribute("aria-selected")).toBe("true");
  // Beside the button, nobody would know for whom they book.
  await expect.poll(() => isSeen(nora)).toBe(true);
  await hook(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
});

test.each([
  ["surname", 0, 0, "Rita C.", "Last name", "Conti"],
  // The front desk has her signature already, and nobody has to confirm a contact.
  ["document", 2, 1, "Rita Conti", "Tax code (codice fiscale)", "CNTRTI68R52L781S"],
])(
  "an invited patient proves who they are by the %s; then the link is used up",
  async (_, datum, privacy, who, label, answer) => {
    app.platform.control({
      settings: {
        kivInviteValidationField: datum,
        kivPrivacyPromotion: 1,
        // Nor does a clinic where everybody signs in first leave the reason out.
        ...(privacy && { validation_required: -1, loginFirst: 1 }),
      },
      people: { 1031: { privacy, privacy_promotions: 2 } },
    });
    const page = await app.open();
    await page.goto(`${app.platform.url}/demo/invitation`);
    await page.getByText(`Account holder: ${who}`, { exact: true }).waitFor();
    await page.getByRole("button", { name: "I am somebody else" }).click();
    await page.waitForURL(/#login/);

    await page.goto(`${app.platform.url}/demo/invitation`);
    await field(page, label).waitFor();
    for (const route of ["reservations", "profile/expired", "profile/details"]) {
      await page.evaluate((hash) => window.location.assign(`#${hash}`), route);
      await page.waitForURL(/#profile\/invitation$/);
    }
    const beside = await page.context().newPage();
    await beside.goto(`${app.platform.url}/kiv/index.php#reservations`);
    await beside.getByText(`Account holder: ${who}`, { exact: true }).waitFor();
    expect(await beside.locator("#header-region").textContent()).not.toContain("Rita");
    expect(app.platform.log().filter(({ call }) => /GET (users|messages)/.test(call))).toEqual([]);
    await beside.close();
    await field(page, label).fill(answer);
    await field(page, "Choose a password").fill("Tigli-2026");
    await hook(page, "privacy-checkbox").check();
    await hook(page, "privacy-promotions-checkbox").check();
    await expectNoBarriers(page);
    await register(page).or(hook(page, "profile-update-button")).click();
    await page.getByText("Your account is ready.").waitFor();

    const later = await app.open();
    await later.goto(`${app.platform.url}/demo/invitation`);
    await later.getByText("This invitation link no longer works").waitFor();
    await app.signIn(later);
    await later.waitForURL(/#reservations/);
    // Whoever is signed in where it is opened once more must not change their own password.
    await later.goto(`${app.platform.url}/demo/invitation`);
    await later.getByText("This invitation has already been used. You are signed in as Anna Rinaldi.").waitFor();
    await later.waitForURL(/#reservations/);
    await later.goto(later.url().replace(/#.*/, "#profile/invitation/search-fallback/query/activityid%3D201"));
    await later.waitForURL(/#search/);
    await later.getByText("Cardiology visit").waitFor();
  },
);

test("somebody who comes from an identity provider adds only what is missing", async () => {
  app.platform.control({ settings: { loginFirst: 1 } });
  const page = await app.open();
  await page.goto(`${app.platform.url}/demo/identity`);
  await page.getByRole("button", { name: "Go on as somebody new" }).click();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  expect(await field(page, "First name").isDisabled()).toBe(true);

  // The way back and a reload show her data; the address, which others may see or open, does not.
  await page.waitForURL(/#profile\/spid$/);
  await page.getByRole("link", { name: "Sign in", exact: true }).first().click();
  await page.waitForURL(/#login/);
  await page.goBack();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  await page.reload();
  await expect.poll(() => field(page, "First name").inputValue()).toBe("Sara");
  const elsewhere = await app.open(new URL(page.url()).hash);
  await elsewhere.getByText("Your sign-in has expired").waitFor();

  await field(page, "Mobile number").fill("+393205557799");
  await field(page, "Email address").fill("sara.zanetti@demo.example");
  await hook(page, "privacy-checkbox").check();
  await register(page).click();
  await page.waitForURL(/#search/);
});

test("who comes for one visit only needs neither password nor account", async () => {
  const page = await app.open("#profile/ot_registration", phone);
  await introduce(page);
  await expectNoBarriers(page);
  await hook(page, "privacy-checkbox").check();
  // The clinic has the record, and its answer never comes.
  await page.route(/register_user/, async (route) => {
    await route.fetch();
    await route.abort("connectionreset");
  });
  await register(page).click();
  const again = page.getByRole("button", { name: "Try again now" });
  await again.waitFor();
  await page.unroute(/register_user/);
  await again.click();
  await page.waitForURL(/#search/);
  expect([...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Hill")).toHaveLength(1);
});

test("on a phone who comes for one visit chooses the language, corrects whom it is for, and is asked for no password", async () => {
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1&lang=it#availabilities/query/${query}`, phone);
  await page.getByRole("button", { name: "Lingua" }).click();
  await hook(page, "language-menu-en").click();
  const comeAs = async (name: string) => {
    await introduce(page, { name });
    await hook(page, "privacy-checkbox").check();
    await register(page).click();
  };
  await comeAs("Tom");
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByText("Tom Hill").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Sign out" }).click();
  await comeAs("Mary");
  await page.waitForURL(/#search/);

  app.platform.control({ advance: 9 * 3600 });
  await page.goto(page.url().replace(/#.*/, `#availabilities/query/${query}`));
  await page.getByText("Anything that you have booked stays booked.").waitFor();
  await field(page, "First name").waitFor();
});

test("who comes for one visit leaves the card without which it cannot be booked; a parent reads whom to call", async () => {
  const query = encodeURIComponent("activityid=205&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`, phone);
  await introduce(page, { born: "01022015" });
  await hook(page, "privacy-checkbox").check();
  await register(page).click();
  const call = page.getByText("You can register online from the age of 18. Please call the clinic").getByRole("link");
  expect(await call.getAttribute("href")).toMatch(/^tel:\+/);
  await field(page, "Date of birth").fill("01021980");
  await register(page).click();
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: "Tom Hill Sign out" }).waitFor();
  await page.getByRole("button", { name: "Add a payment card to book" }).click();
  await page.getByLabel("Name on the card").fill("Tom Hill");
  const type = (name: string, value: string) => page.frameLocator(`#${name} iframe`).locator("input").fill(value);
  await type("card-number", "4000 0000 0000 1000");
  await type("card-expiry", "09/31");
  await type("card-cvc", "123");
  await page.getByRole("button", { name: "Continue" }).click();
  // The booking goes on by itself.
  await page.getByText("We have received your booking").waitFor();
});

test("who comes for one visit and is still at it when its time is over goes on; whoever comes later finds nothing", async () => {
  // The clinic's own limit is as long.
  app.platform.control({ sessionLimits: { idle: 1200 } });
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`);
  await introduce(page);
  await hook(page, "privacy-checkbox").check();
  await register(page).click();
  await hook(page, "availabilities-slot-btn").first().click();
  await page.getByRole("button", { name: "Write a note (optional)" }).click();
  const note = page.getByRole("dialog").getByRole("textbox");
  await note.fill("It hurts ");
  const warning = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  await app.pass(1145);
  await warning.first().waitFor();
  await expectNoBarriers(page);
  // Time that passes before the platform has heard of it would end its own session.
  const extension = () => page.waitForResponse(/users\/\d+\/sessions/);
  let isExtended = extension();
  await note.pressSequentially("a lot");
  await isExtended;
  await app.pass(6);
  await warning.first().waitFor({ state: "detached" });
  await app.pass(64);
  expect(await note.inputValue()).toBe("It hurts a lot");
  await page.getByRole("button", { name: "Save", exact: true }).click();

  await app.pass(1080);
  isExtended = extension();
  await warning.getByRole("button", { name: "Keep me signed in" }).click();
  await isExtended;
  await app.pass(70);
  await hook(page, "summary-book-btn").click();
  await page.getByText("Please sign out when you have finished").waitFor();
  await page.evaluate(() => location.assign("#reservations/print/7201"));
  await page.getByText("sign in with the code that the clinic sent you").waitFor();

  await app.pass(1080);
  await warning.waitFor();
  await app.pass(61);
  await page.getByText("Anything that you have booked stays booked").waitFor();
  expect(await field(page, "First name").inputValue()).toBe("");
  const left = await page.evaluate(() =>
    JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.body.textContent]),
  );
  expect(left).not.toMatch(/Hill|hurts|15155500/);
});

test("who has come for one visit and closed the window is not signed in any more for whoever opens the next one", async () => {
  const page = await app.open("#profile/ot_registration");
  await introduce(page);
  await hook(page, "privacy-checkbox").check();
  await register(page).click();
  await page.waitForURL(/#search/);
  await page.close();
  await app.pass(1300);
  const next = await app.openBeside(page, "#search");
  await next.getByText("Anything that you have booked stays booked").waitFor();
  expect(await next.getByText("Tom Hill").count()).toBe(0);
});

test.each(sizes)("on %s whoever has booked without an account finds the visit again", async (_, viewport) => {
  const start = (query = "") =>
    `?otufirst=1${query}#availabilities/query/${encodeURIComponent("activityid=102&insuranceid=1")}`;
  const signIn = async (page: Page) => {
    await page.getByLabel(/^Email or mobile/).fill("+4915155500");
    await page.locator("input[type=password]").fill("123456");
    await page.getByRole("main").getByRole("button", { name: "Sign in", exact: true }).click();
  };
  const comeAgain = async (query?: string) => {
    const page = await app.open(start(query), viewport);
    await introduce(page);
    await hook(page, "privacy-checkbox").check();
    await register(page).click();
    return page;
  };
  const page = await comeAgain();
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();

  // Entered once more, they would be two.
  const portal = "dbName=qv_portal_orvessa";
  for (const query of ["", `&${portal}`]) {
    const again = await comeAgain(query);
    expect(await again.locator(".qv-page-action-action").count()).toBe(0);
    await again.getByRole("dialog").getByRole("button", { name: "Sign in" }).click();
    await signIn(again);
    await hook(again, "availabilities-slot-btn").first().waitFor();
  }
  expect([...people(app.platform.clinic).values()].filter(({ lname }) => lname === "Hill")).toHaveLength(1);

  const byForm = await app.open(start(), viewport);
  await byForm.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await signIn(byForm);
  await byForm.waitForURL(/#reservations$/);
  await byForm.getByRole("main").getByText("Tom Hill").waitFor();
  // There is no menu that would lead to another visit.
  await byForm.getByRole("button", { name: "Book an appointment" }).click();
  await byForm.waitForURL(/#search/);

  for (const query of ["", `?${portal}`]) {
    const byMessage = await app.open(start(), viewport);
    await byMessage.goto(`${app.platform.url}/demo/visit-message${query}`);
    await byMessage.getByRole("link", { name: "See your visit" }).click();
    // Such a message also comes to those who have an account with the insurer.
    const ofInsurer = byMessage.getByRole("link", { name: "Sign in with your insurance account" });
    await byMessage.getByLabel(/^Email or mobile/).waitFor();
    expect(await ofInsurer.count()).toBe(query ? 1 : 0);
    await signIn(byMessage);
    await byMessage.waitForURL(/#reservations\/print\/\d+$/);
    await byMessage.getByRole("main").getByText("Tom Hill").first().waitFor();
  }
});

test("whoever has an account signs in by a link for one visit, and books with the record that they have", async () => {
  const before = people(app.platform.clinic).size;
  const query = encodeURIComponent("activityid=102&insuranceid=1");
  const page = await app.open(`?otufirst=1#availabilities/query/${query}`, phone);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  // Whoever looks at the other way meanwhile still finds the free times.
  await page.getByRole("link", { name: "Continue without an account" }).click();
  await expectNoBarriers(page);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).click();
  await app.signIn(page);
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  expect(people(app.platform.clinic).size).toBe(before);
});

test("who came for one visit comes back to it with a code, which gives way to a password", async () => {
  app.platform.control({ people: { "1017": { onetime_user: 1, pwd_expired: 1 } } });
  const page = await app.open("?otufirst=1#reservations/print/7201", phone);
  await app.signIn(page, "petra.lenz");
  await page
    .getByLabel(/new password/i)
    .first()
    .waitFor();
  for (const field of await page.locator("input[type=password]").all()) await field.fill("Tigli-2027");
  await page
    .getByRole("main")
    .getByRole("button", { name: /save|continue/i })
    .click();
  await page.waitForURL(/print\/7201/);
  await page.getByRole("main").getByText("Nutrition advice").first().waitFor();
});
