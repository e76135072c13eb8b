import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { demoCode, demoPassword } from "../platform/demo/people.ts";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys({ clock: "2026-02-06T09:00:10Z" });

const withCode = { settings: { externalUserOTPValidation: { enabled: 1, options: { resendDelay: 120 } } } };
const byName = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const heading = (page: Page, name: string) => page.getByRole("heading", { name, exact: true }).waitFor();
const alert = (page: Page, text: string) => page.locator("#alert-region").getByText(text).waitFor();

async function signInAs(page: Page, who: string, password = demoPassword): Promise<void> {
  await page.locator("#inputUserAddress").fill(`${who}@demo.example`);
  await page.locator("#inputUserPassword").fill(password);
  await page.locator("#loginButton").click();
}

/** As the clipboard gives it after the code was marked a little too widely. */
async function paste(page: Page, text: string): Promise<void> {
  await page.locator("input:focus").waitFor();
  await page.evaluate((copied) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text", copied);
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
  }, text);
}

test.each(sizes)("on %s the sign-in code is owed in every tab and after a reload", async (_size, viewport) => {
  app.platform.control(withCode);
  const page = await app.open("#reservations", viewport);
  await signInAs(page, "patient");
  await heading(page, "Enter your sign-in code");
  await expectNoBarriers(page);
  expect(await byName(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");

  const field = hook(page, "login-otp-input");
  await field.fill("000000");
  await field.press("Enter");
  await alert(page, "This code is not right.");
  await page.reload();
  await heading(page, "Enter your sign-in code");
  const sent = () => app.platform.log().filter(({ call }) => call.endsWith("_otp")).length;
  expect(sent()).toBe(1);

  await page.evaluate(() => {
    location.hash = "#search";
  });
  await heading(page, "Enter your sign-in code");
  const beside = await app.openBeside(page, "#reservations");
  await heading(beside, "Enter your sign-in code");
  expect(sent()).toBe(1);

  await app.pass(121);
  await byName(page, "Send a new code").click();
  await alert(page, "We have sent you a code.");
  expect(sent()).toBe(2);
  await field.fill(` ${demoCode.slice(0, 3)} ${demoCode.slice(3)} `);
  await page.route("**/_otp_verification?*", (route) => route.abort(), { times: 1 });
  await byName(page, "Continue").click();
  await alert(page, "The clinic cannot be reached online right now.");
  await byName(page, "Continue").click();
  await heading(page, "Appointments");
  expect(page.url()).toContain("#reservations");
  await heading(beside, "Appointments");
  await page.goBack();
  await page.locator("#main-region").waitFor();
  expect(await hook(page, "login-otp-input").count()).toBe(0);
});

test("after too many sign-in codes the person can still type one, or sign out", async () => {
  app.platform.control({ ...withCode, people: { "1001": { otpSent: 5 } } });
  const page = await app.open("#login");
  await signInAs(page, "patient");
  await alert(page, "We have sent you several codes already.");
  await app.pass(121);
  expect(await byName(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");
  await page.getByText("Sign out").first().click();
  await page.locator("#inputUserPassword").waitFor();
  await signInAs(page, "ines.costa");
  await alert(page, "We have sent you a code.");
});

test("a sign-in that the clinic's service cannot take blames no password and can be tried again", async () => {
  const page = await app.open("#reservations", phone);
  await page.locator("#inputUserPassword").waitFor();
  const blame = page.locator("#login-alert-div");
  for (const failure of [{}, { drop: true, times: 0 }]) {
    app.platform.control({ fail: [{ match: "fn=login", ...failure }] });
    await signInAs(page, "patient");
    await alert(page, failure.drop ? "cannot be reached" : "not available");
    await page.locator("#loginButton").waitFor();
    expect(await blame.isVisible()).toBe(false);
    expect(await page.locator("#inputUserPassword").inputValue()).toBe(demoPassword);
  }
});

/** The platform acts, but the app never hears of it. */
const loseAnswer = (page: Page, path: string) =>
  page.route(`**/${path}?*`, async (route) => {
    if (route.request().method() === "PUT") await route.fetch();
    await route.abort();
  });

test("a contact or password whose answer is lost is found to be stored", async () => {
  const contact = await app.open("#login");
  await signInAs(contact, "carla.neri");
  await contact.locator("#vcode_confirm").fill(demoCode);
  await loseAnswer(contact, "_validate");
  await byName(contact, "Confirm").click();
  await contact.getByText("Your mobile number is confirmed.").waitFor();

  const expired = await app.open("#login");
  await signInAs(expired, "bruno.castelli");
  const field = expired.getByLabel("New password");
  await field.waitFor();
  app.platform.control({ fail: [{ match: "_validatestrength" }] });
  await field.fill("Stronger-2026");
  await app.pass(1);
  await byName(expired, "Try again").click();
  await expect.poll(() => byName(expired, "Save password").getAttribute("aria-disabled")).toBeNull();
  await loseAnswer(expired, "_password");
  await byName(expired, "Save password").click();
  await expired.getByText("Your new password is saved.").waitFor();
});

test("a password that is due is chosen once for all windows", async () => {
  const page = await app.open("#login");
  await signInAs(page, "bruno.castelli");
  await heading(page, "Choose a new password");
  const beside = await app.openBeside(page, "#contactus/support");
  await heading(beside, "Choose a new password");
  await page.getByLabel("New password").fill("Stronger-2026");
  await app.pass(1);
  await byName(page, "Save password").click();
  await beside.getByText("Your new password is saved.").waitFor();
  await app.pass(3);
  await beside.getByLabel("Your message").waitFor();
});

test("a renewed password whose answer is lost is tried at the sign-in", async () => {
  const page = await app.open("#login");
  await signInAs(page, "gaia.serra");
  await page.locator("#old_password").fill(demoPassword);
  await page.getByLabel("New password").fill("Stronger-2026");
  await loseAnswer(page, "_renewpassword");
  await byName(page, "Save password").click();
  await alert(page, "We do not know if your new password was saved.");
  await page.getByRole("main").getByRole("button", { name: "Sign in", exact: true }).click();
  await signInAs(page, "gaia.serra", "Stronger-2026");
  await page.locator("#inputUserPassword").waitFor({ state: "detached" });
});

test.each([
  ["the sign-in code, ", true],
  ["", false],
])("a chosen time waits for %sa new privacy policy and a new password", async (_, asksForCode) => {
  const minDate = Math.floor(app.platform.clinic.now().getTime() / 1000) - 60;
  const { settings } = asksForCode ? withCode : {};
  app.platform.control({ settings: { ...settings, keepPrivacyUpToDate: { enabled: 1, minDate } } });
  const page = await app.open("#availabilities/query/activityid%3D102", phone);
  await hook(page, "availabilities-slot-btn").first().click();
  await signInAs(page, "bruno.castelli");
  if (asksForCode) {
    await hook(page, "login-otp-input").fill(demoCode);
    await byName(page, "Continue").click();
  }
  await heading(page, "Our privacy policy has changed");
  await page.getByRole("checkbox").click();
  await byName(page, "Accept and continue").click();
  await heading(page, "Choose a new password");
  await page.getByLabel("New password").fill("Stronger-2026");
  await app.pass(1);
  await expect.poll(() => byName(page, "Save password").getAttribute("aria-disabled")).toBeNull();
  await byName(page, "Save password").click();
  await page.getByText("Your new password is saved.").waitFor();
  await app.pass(3);
  await hook(page, "summary-book-btn").waitFor();
  // What was asked for on the way is done, and not asked for again on the way back.
  await page.goBack();
  await hook(page, "availabilities-slot-btn").first().waitFor();
});

test.each(sizes)("on %s a contact is corrected and confirmed", async (_size, viewport) => {
  const page = await app.open("#login", viewport);
  await signInAs(page, "carla.neri");
  await heading(page, "Confirm your contact details");
  await expectNoBarriers(page);
  await byName(page, "Confirm").click();
  await alert(page, "Please enter the code");
  await page.locator("#vcode_confirm").fill("111111");
  await byName(page, "Confirm").click();
  await alert(page, "This code is not right.");

  await byName(page, "Correct it").click();
  const number = page.locator("#newAddress");
  await number.fill("abc");
  await number.press("Enter");
  await page.getByText("Please enter the whole number").waitFor();
  await number.fill("+39 320 000-0000");
  await number.press("Enter");
  await page.locator("#vcode_phone", { hasText: "+393200000000" }).waitFor();

  await app.pass(61);
  await byName(page, "Send a new code").click();
  await page.getByRole("dialog").getByText("+393200000000").waitFor();
  await page.getByRole("dialog").getByLabel("Close").click();
  await page.reload();
  await page.locator("#vcode_phone", { hasText: "+393200000000" }).waitFor();
  await page.locator("#vcode_confirm").fill(demoCode);
  await byName(page, "Confirm").click();
  await heading(page, "Appointments");
});

test("the code page names the email address where the code went, also after a reload, and lets it be corrected", async () => {
  app.platform.control({ people: { "1005": { code_receiver: "email" } } });
  const page = await app.open("#login", phone);
  await signInAs(page, "carla.neri");
  const receiver = page.locator("#vcode_phone", { hasText: "carla.neri@demo.example" });
  await receiver.waitFor();
  await app.pass(40);
  await page.reload();
  await receiver.waitFor();
  expect(await byName(page, "Send a new code").isEnabled()).toBe(false);
  await app.pass(21);
  await expect.poll(() => byName(page, "Send a new code").isEnabled()).toBe(true);
  const beside = await app.openBeside(page, "#login/vcode");
  await beside.locator("#vcode_phone", { hasText: "carla.neri@demo.example" }).waitFor();
  await page.getByText("Is this address wrong?").waitFor();
  await byName(page, "Correct it").click();
  await page.getByRole("textbox", { name: "Your email address" }).fill("carla@praxis.health");
  await byName(page, "Send").click();
  await page.locator("#vcode_phone", { hasText: "carla@praxis.health" }).waitFor();
  await page.locator("#vcode_confirm").fill(demoCode);
  await byName(page, "Confirm").click();
  await alert(page, "Your email address is confirmed.");
});

test("a code that is asked for too early can be asked for again later", async () => {
  app.platform.control({ settings: { validation_countdown: 0 } });
  const page = await app.open("#login");
  await signInAs(page, "carla.neri");
  await byName(page, "Send a new code").click();
  await alert(page, "Please wait a moment");
  await app.pass(21);
  await byName(page, "Send a new code").click();
  await page.getByRole("dialog").getByText("We have sent a new code to").waitFor();
});

test.each(sizes)("on %s a forgotten password is replaced, whatever goes wrong on the way", async (_size, viewport) => {
  const page = await app.open("#reservations", viewport);
  await page.locator("#inputUserAddress").fill("family@demo.example");
  await page.getByText("Forgot your password?").click();
  const datum = hook(page, "forgot-password-additional-field-input");
  await datum.fill("Gallo");
  await expectNoBarriers(page);
  await byName(page, "Continue").click();
  await heading(page, "Enter your code");
  await expectNoBarriers(page);

  await paste(page, "111 111");
  await byName(page, "Sign in").last().click();
  await page.getByText("Attempts left: 2").waitFor();
  await page.reload();
  await heading(page, "Enter your code");
  await paste(page, "111111");
  await byName(page, "Sign in").last().click();
  const wrong = page.getByText("This code is not right.");
  await wrong.waitFor();
  await app.pass(31);
  await byName(page, "Send a new code").click();
  await alert(page, "A new code is on its way");
  expect(await wrong.count()).toBe(0);
  await paste(page, `Your code: ${demoCode}`);
  await page.route("**/_forgot_otp_validation?*", (route) => route.abort(), { times: 1 });
  await page.keyboard.press("Enter");
  await alert(page, "The clinic cannot be reached online right now.");
  await byName(page, "Sign in").last().click();

  await heading(page, "Choose a new password");
  await expectNoBarriers(page);
  const field = page.locator("#main-region input[type=password]");
  const save = byName(page, "Save password");
  await field.fill("weak");
  await app.pass(1);
  await page.locator("li", { hasText: "a capital letter" }).getByText("still missing").waitFor();
  let look = () => {};
  const looked = new Promise<void>((resolve) => {
    look = resolve;
  });
  await page.route("**/_validatestrength*", (route) => looked.then(() => route.continue()));
  await field.fill("Stronger-2026");
  expect(await save.getAttribute("aria-disabled")).toBe("true");
  look();
  await app.pass(1);
  await expect.poll(() => save.getAttribute("aria-disabled")).toBeNull();
  await save.click();
  await page.getByText("Your new password is saved.").waitFor();
  await app.pass(4);
  await heading(page, "Appointments");
});

test("recovery stops after too many wrong codes, and for a blocked account", async () => {
  const page = await app.open("#login/forgot/username/patient@demo.example", phone);
  await heading(page, "Enter your code");
  for (const left of ["Attempts left: 2", "Attempts left: 1", "To protect your account"]) {
    await paste(page, "111111");
    await byName(page, "Sign in").last().click();
    await page.getByText(left).waitFor();
  }
  expect(await byName(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");
  await app.pass(31);
  await byName(page, "Send a new code").click();
  await heading(page, "Enter your code");

  // Typed, not pasted: Enter goes on from the last digit.
  await page.keyboard.type(demoCode);
  await page.keyboard.press("Enter");
  await heading(page, "Choose a new password");
  const blocked = await app.open("#login/forgot/username/fabio.greco@demo.example", desktop);
  await heading(blocked, "This account is blocked for now");
});

test("an expired password is renewed with the old one before signing in", async () => {
  const page = await app.open("#login");
  await signInAs(page, "gaia.serra");
  await heading(page, "Choose a new password");
  await expectNoBarriers(page);
  await byName(page, "Save password").click();
  await alert(page, "Please enter your old password");
  await page.locator("#old_password").fill("wrong");
  await page.getByLabel("New password").fill("Stronger-2026");
  await byName(page, "Save password").click();
  await alert(page, "Your present password is not right.");
  expect(await page.getByLabel("New password").inputValue()).toBe("Stronger-2026");
  await page.locator("#old_password").fill(demoPassword);
  await byName(page, "Save password").click();
  await alert(page, "You can sign in with it now.");
  await signInAs(page, "gaia.serra", "Stronger-2026");
  await page.locator("#inputUserPassword").waitFor({ state: "detached" });
});

test("clinics that send passwords tell on the sign-in page what became of it", async () => {
  app.platform.control({ settings: { externalUserForgotPasswordOTP: null } });
  const page = await app.open("#login/forgot/username/+393205551001");
  await page.locator("#forgot-first-attempt").waitFor();
  expect(await page.locator("#inputUserAddress").inputValue()).toBe("+393205551001");
  await byName(page, "No password yet?").click();
  await page.getByText("Please also check that this is right: +393205551001").waitFor();
  // Anybody could have typed the number, and would lead the next password to their own.
  expect(await byName(page, "Correct it").count()).toBe(0);
  await app.pass(31);
  await byName(page, "Ask for a new password").click();
  await page.locator("#forgot-second-attempt").waitFor();
});

test("a second e-mail address is confirmed by a visitor", async () => {
  const page = await app.open("#login/email-validation-code/demo-contact");
  await page.getByLabel("Code").fill("1&2=3");
  await byName(page, "Confirm").click();
  await alert(page, "This code is not right.");
  await page.route("**/token.php*", (route) => route.abort(), { times: 1 });
  await page.getByLabel("Code").fill(demoCode);
  await byName(page, "Confirm").click();
  await alert(page, "Your email address is confirmed.");
});

const spid = (settings: object = {}) => ({
  settings: {
    singleSignOn: {
      serviceProvider: { spid: { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {}, ...settings } },
    },
  },
});

test.each(sizes)("on %s a public identity signs in and leads back", async (_size, viewport) => {
  app.platform.control(spid());
  // After the first sign-on of a day in the clinic's page the app stands alone, and still names that page.
  const around = `parent_location=${encodeURIComponent("https://clinic.example/")}`;
  const personal = "login_custom_0=secret&email=anna@demo.example";
  const page = await app.open(`?insuranceid=5&${personal}&${around}#reservations`, viewport);
  await byName(page, "Sign in with SPID").click();
  await byName(page, "demo-identity").click();
  await byName(page, "Go on as Anna Rinaldi").waitFor();
  expect(page.url()).not.toMatch(/secret|anna/);
  await byName(page, "Go on as Anna Rinaldi").click();
  await heading(page, "Appointments");
  // What the link asks of every search still holds.
  expect(page.url()).toContain("insuranceid=5");
});

test("a link that asks to post to somebody else is not followed", async () => {
  app.platform.control(spid());
  const route = (url: string) => `#login/spidFromApp/url/${encodeURIComponent(url)}/params/${encodeURIComponent("[]")}`;
  const page = await app.open(route("https://elsewhere.example/collect"));
  await alert(page, "We could not sign you in.");
  await page.locator("#inputUserPassword").waitFor();
});

test("somebody of another language stays signed in without a session in the address, in a frame too", async () => {
  const page = await app.open("#login");
  const clinic = `${app.platform.url}/clinic.html`;
  await page.route(clinic, (route) =>
    route.fulfill({
      contentType: "text/html",
      body: `<iframe src="/kiv/index.php?parent_location=${encodeURIComponent(clinic)}#login" width="1200" height="800"></iframe>`,
    }),
  );
  const addresses = async () => [page.url(), ...page.frames().map((frame) => frame.url())].join(" ");
  for (const place of [page, page.frameLocator("iframe")]) {
    if (place !== page) await page.goto(clinic);
    await place.locator("#inputUserAddress").fill("karin.moser@demo.example");
    await place.locator("#inputUserPassword").fill(demoPassword);
    await place.locator("#loginButton").click();
    const account = place.locator('[data-e2eid="logged-user-menu"]');
    await place.locator('[data-e2eid="goto-search"]').getByText("Prenota").waitFor();
    await account.waitFor();
    expect(await addresses()).toContain("lang=it");
    expect(await addresses()).not.toContain("sessionid");

    const beside = await app.openBeside(page, "#profile");
    await hook(beside, "logged-user-menu").waitFor();
    await page.reload();
    await account.waitFor();
    await hook(beside, "logged-user-menu").click();
    await hook(beside, "logout-button").click();
    await hook(beside, "goto-login").waitFor();
    await beside.close();
    // Nor does the next person read hers.
    await expect.poll(addresses).not.toContain("lang=it");
    await place.locator("#inputUserAddress").waitFor();
  }
});

test.each(sizes)("on %s an account of the clinic's own opens at an insurer's portal, too", async (_size, viewport) => {
  const page = await app.open("?dbName=qv_portal_orvessa#reservations", viewport);
  await page.getByRole("link", { name: "Sign in with a password" }).waitFor();
  await expectNoBarriers(page);
  await page.getByRole("link", { name: "Sign in with a password" }).click();
  await signInAs(page, "patient");
  await page.waitForURL(/#reservations/);
  await page.getByRole("main").getByText("Anna Rinaldi").first().waitFor();
});
