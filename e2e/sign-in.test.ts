/*
 * Signs demo users in through a browser and checks the steps that can stand between the login form
 * and the requested page: a sign-in code, a contact to confirm, a changed privacy policy, a new
 * password. Password recovery and sign-in with a public identity or through an insurer's portal
 * follow the same pattern. Tests set up the demo platform with app.platform.control, act on the
 * page with the helpers below, and wait for headings or alerts before they read a state once. The
 * tests share one app object, whose clock they move with advanceTime to get past countdowns
 * without real waiting.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { demoPassword, demoVerificationCode } from "../platform/demo/people.ts";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests({ clock: "2026-02-06T09:00:10Z" });

/**
 * The tests that use these settings advance the clock by 121 seconds, one more than resendDelay,
 * to get past the countdown.
 */
const signInCodeSettings = { settings: { externalUserOTPValidation: { enabled: 1, options: { resendDelay: 120 } } } };
/**
 * The exact match matters because Playwright otherwise accepts parts of a name: "Send" would also
 * find "Send a new code", and a click on two matches fails.
 */
const getButton = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const waitForHeading = (page: Page, name: string) => page.getByRole("heading", { name, exact: true }).waitFor();
/**
 * Searches inside the alert region alone, so the same words elsewhere on the page do not satisfy
 * the wait.
 */
const waitForAlert = (page: Page, text: string) => page.locator("#alert-region").getByText(text).waitFor();

/**
 * Returns right after the click and does not wait for the outcome, because callers expect
 * different next steps. Each caller has to wait for its own heading, alert or element. The form
 * needs no separate wait, since fill and click wait for their elements.
 */
async function signInAs(page: Page, userName: string, password = demoPassword): Promise<void> {
  await page.locator("#inputUserAddress").fill(`${userName}@demo.example`);
  await page.locator("#inputUserPassword").fill(password);
  await page.locator("#loginButton").click();
}

/** Pastes a text, such as a code with other characters around it. */
async function paste(page: Page, text: string): Promise<void> {
  // The event goes to document.activeElement. Before an input has the focus that would be the
  // body, and the pasted text would be lost.
  await page.locator("input:focus").waitFor();
  await page.evaluate((copied) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text", copied);
    // A browser does not insert text for an event created by a script, so the field is filled only
    // if the app handles the paste itself. The event bubbles, so a handler on a parent element
    // receives it too.
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
  }, text);
}

test.each(viewports)("on %s a sign-in code is required in every tab and after a reload", async (_size, viewport) => {
  app.platform.control(signInCodeSettings);
  const page = await app.open("#reservations", viewport);
  await signInAs(page, "patient");
  await waitForHeading(page, "Enter your sign-in code");
  await expectAccessibleWithoutOverflow(page);
  // The button is marked with aria-disabled, so the tests read this attribute. getAttribute reads
  // it once without retrying for a value, which is why the heading is awaited first.
  expect(await getButton(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");

  const field = getByTestId(page, "login-otp-input");
  await field.fill("000000");
  await field.press("Enter");
  await waitForAlert(page, "This code is not right.");
  await page.reload();
  await waitForHeading(page, "Enter your sign-in code");
  // Counts the requests that send a code. Calls that check a code contain "_otp_verification" and
  // do not end with "_otp", so the wrong code entered above does not count.
  const countSentCodes = () => app.platform.log().filter(({ call }) => call.endsWith("_otp")).length;
  expect(countSentCodes()).toBe(1);

  // Changing the hash keeps the document loaded, so this tests navigation inside the running app,
  // while the reload above tests a fresh start. Neither may lead past the code.
  await page.evaluate(() => {
    location.hash = "#search";
  });
  await waitForHeading(page, "Enter your sign-in code");
  // A second window must ask for the same code and not send one of its own, so the count stays at
  // 1.
  const otherWindow = await app.openAnotherWindow(page, "#reservations");
  await waitForHeading(otherWindow, "Enter your sign-in code");
  expect(countSentCodes()).toBe(1);

  await app.advanceTime(121);
  await getButton(page, "Send a new code").click();
  await waitForAlert(page, "We have sent you a code.");
  expect(countSentCodes()).toBe(2);
  // Adds spaces around and inside the code, as people copy it: 123456 would become " 123 456 ".
  // The locator from before the reload still works because it looks up the element at each use.
  await field.fill(` ${demoVerificationCode.slice(0, 3)} ${demoVerificationCode.slice(3)} `);
  // Aborts one request and then lets the others through. The first click therefore ends with the
  // connection message, and the second one sends the code that is still in the field.
  await page.route("**/_otp_verification?*", (route) => route.abort(), { times: 1 });
  await getButton(page, "Continue").click();
  await waitForAlert(page, "The clinic cannot be reached online right now.");
  await getButton(page, "Continue").click();
  await waitForHeading(page, "Appointments");
  // The page requested first wins, although the hash was changed to #search while the code was
  // missing.
  expect(page.url()).toContain("#reservations");
  // Nobody enters a code in this window. It has to notice that the step was completed in the other
  // one.
  await waitForHeading(otherWindow, "Appointments");
  // Going back must not return to the completed code step. count() does not wait, so the main
  // region has to be there before the field is counted.
  await page.goBack();
  await page.locator("#main-region").waitFor();
  expect(await getByTestId(page, "login-otp-input").count()).toBe(0);
});

test("after too many sign-in codes the user cannot request another one, but can sign out or enter the last one", async () => {
  // Begins with five codes already counted for this person, so the limit is reached at the first
  // sign-in without requesting them one by one.
  app.platform.control({ ...signInCodeSettings, people: { "1001": { otpSent: 5 } } });
  const page = await app.open("#login");
  await signInAs(page, "patient");
  await waitForAlert(page, "We have sent you several codes already.");
  // The countdown of 120 seconds is over now, so a button that is still disabled shows that the
  // number of codes blocks it and not the time.
  await app.advanceTime(121);
  expect(await getButton(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");
  await page.getByText("Sign out").first().click();
  await page.locator("#inputUserPassword").waitFor();
  // Another user still gets a code, which shows that the limit belongs to a person and not to the
  // browser.
  await signInAs(page, "ines.costa");
  await waitForAlert(page, "We have sent you a code.");
  await page.getByText("Sign out").first().click();
  await signInAs(page, "patient");
  // Reaching the limit stops new codes, but the last one must still work, or the user would be
  // locked out.
  await getByTestId(page, "login-otp-input").fill(demoVerificationCode);
  await getButton(page, "Continue").click();
  await getByTestId(page, "logged-user-menu").waitFor();
});

test("a failure of the platform during a sign-in is not reported as a wrong password, and the user can try again", async () => {
  const page = await app.open("#reservations", phone);
  await page.locator("#inputUserPassword").waitFor();
  const credentialsError = page.locator("#login-alert-div");
  // The entry without options stands for a platform that answers with a failure, the one with drop
  // for a lost connection. They need different messages, but neither may look like a wrong
  // password.
  for (const failure of [{}, { drop: true, times: 0 }]) {
    app.platform.control({ fail: [{ match: "fn=login", ...failure }] });
    await signInAs(page, "patient");
    await waitForAlert(page, failure.drop ? "cannot be reached" : "not available");
    await page.locator("#loginButton").waitFor();
    // isVisible answers at once. Asked before the alert and the login button are there, it would
    // be false even if the error appeared a moment later.
    expect(await credentialsError.isVisible()).toBe(false);
    // The password stays in the field, so the user can try again without typing it a second time.
    expect(await page.locator("#inputUserPassword").inputValue()).toBe(demoPassword);
  }
});

/** Aborts these requests. The platform still processes changes (PUT), but their responses are lost. */
const loseResponse = (page: Page, path: string) =>
  page.route(`**/${path}?*`, async (route) => {
    // route.fetch sends the request to the platform but hands the response to this handler, not to
    // the page. The abort that follows then looks like a lost connection to the app, although the
    // change is stored. Other methods never reach the platform. The route stays in place, so
    // repeated requests are lost as well.
    if (route.request().method() === "PUT") await route.fetch();
    await route.abort();
  });

test("a confirmed contact and a new password are reported as saved although the response was lost", async () => {
  const contactPage = await app.open("#login");
  await signInAs(contactPage, "carla.neri");
  await contactPage.locator("#vcode_confirm").fill(demoVerificationCode);
  // Has to be awaited before the click, or the request could leave before the route is in place.
  await loseResponse(contactPage, "_validate");
  await getButton(contactPage, "Confirm").click();
  await contactPage.getByText("Your mobile number is confirmed.").waitFor();

  const expiredPasswordPage = await app.open("#login");
  await signInAs(expiredPasswordPage, "bruno.castelli");
  const field = expiredPasswordPage.getByLabel("New password");
  await field.waitFor();
  // Makes the password check fail, so the page has to offer "Try again" instead of leaving the
  // user with a button that stays disabled. It is set before the field is filled, because filling
  // it leads to the check.
  app.platform.control({ fail: [{ match: "_validatestrength" }] });
  await field.fill("Stronger-2026");
  await app.advanceTime(1);
  await getButton(expiredPasswordPage, "Try again").click();
  // The attribute disappears once the repeated check has succeeded. That happens some time after
  // the click, so the value is polled.
  await expect.poll(() => getButton(expiredPasswordPage, "Save password").getAttribute("aria-disabled")).toBeNull();
  await loseResponse(expiredPasswordPage, "_password");
  await getButton(expiredPasswordPage, "Save password").click();
  await expiredPasswordPage.getByText("Your new password is saved.").waitFor();
});

test("an expired password has to be replaced only once for all windows", async () => {
  const page = await app.open("#login");
  await signInAs(page, "bruno.castelli");
  await waitForHeading(page, "Choose a new password");
  const otherWindow = await app.openAnotherWindow(page, "#contactus/support");
  // The second window asks for the new password too, although it was opened for a different page.
  await waitForHeading(otherWindow, "Choose a new password");
  await page.getByLabel("New password").fill("Stronger-2026");
  await app.advanceTime(1);
  await getButton(page, "Save password").click();
  // Nothing is typed in this window. It learns from the first one that the password is saved, and
  // after three more seconds it opens the support form it was asked for.
  await otherWindow.getByText("Your new password is saved.").waitFor();
  await app.advanceTime(3);
  await otherWindow.getByLabel("Your message").waitFor();
});

test("after the response to a new password was lost, the user can try it on the login page", async () => {
  const page = await app.open("#login");
  await signInAs(page, "gaia.serra");
  // This user has to give the old password as well, because the sign-in is not complete yet. The
  // other user with an expired password is asked for the new one only.
  await page.locator("#old_password").fill(demoPassword);
  await page.getByLabel("New password").fill("Stronger-2026");
  await loseResponse(page, "_renewpassword");
  await getButton(page, "Save password").click();
  // Here the app cannot find out whether the change arrived, so it must not claim success or
  // failure. The user is sent to the login page to try the new password.
  await waitForAlert(page, "We do not know if your new password was saved.");
  await page.getByRole("main").getByRole("button", { name: "Sign in", exact: true }).click();
  await signInAs(page, "gaia.serra", "Stronger-2026");
  // The login form disappears only after a successful sign-in, so this proves that the platform
  // stored the password although its response was lost.
  await page.locator("#inputUserPassword").waitFor({ state: "detached" });
});

test.each([
  ["enter the sign-in code, ", true],
  ["", false],
])(
  "a chosen slot is kept while the user has to %saccept a new privacy policy and choose a new password",
  async (_, asksForCode) => {
    // The platform expects seconds, while getTime returns milliseconds. With the clinic's clock at
    // 09:00:10, minDate is 08:59:10: a consent given earlier is outdated, but the one given during
    // the test is newer, so the question does not come again.
    const minDate = Math.floor(app.platform.clinic.now().getTime() / 1000) - 60;
    // Without a code step settings is undefined, and spreading undefined below adds nothing.
    const { settings } = asksForCode ? signInCodeSettings : {};
    app.platform.control({ settings: { ...settings, keepPrivacyUpToDate: { enabled: 1, minDate } } });
    const page = await app.open("#availabilities/query/activityid%3D102", phone);
    // The slot is chosen before the sign-in, so it has to survive each of the steps that follow.
    await getByTestId(page, "availabilities-slot-btn").first().click();
    await signInAs(page, "bruno.castelli");
    if (asksForCode) {
      await getByTestId(page, "login-otp-input").fill(demoVerificationCode);
      await getButton(page, "Continue").click();
    }
    await waitForHeading(page, "Our privacy policy has changed");
    await page.getByRole("checkbox").click();
    await getButton(page, "Accept and continue").click();
    await waitForHeading(page, "Choose a new password");
    await page.getByLabel("New password").fill("Stronger-2026");
    await app.advanceTime(1);
    await expect.poll(() => getButton(page, "Save password").getAttribute("aria-disabled")).toBeNull();
    await getButton(page, "Save password").click();
    await page.getByText("Your new password is saved.").waitFor();
    // The success message stays for a moment before the app goes on, so the clock has to move
    // before the summary of the chosen slot appears.
    await app.advanceTime(3);
    await getByTestId(page, "summary-book-btn").waitFor();
    // Going back skips the completed steps.
    await page.goBack();
    await getByTestId(page, "availabilities-slot-btn").first().waitFor();
  },
);

test.each(viewports)("on %s a user corrects and confirms a contact", async (_size, viewport) => {
  const page = await app.open("#login", viewport);
  await signInAs(page, "carla.neri");
  await waitForHeading(page, "Confirm your contact details");
  await expectAccessibleWithoutOverflow(page);
  // Confirming with an empty field must ask for the code, which is a different message from the
  // one for a wrong code.
  await getButton(page, "Confirm").click();
  await waitForAlert(page, "Please enter the code");
  await page.locator("#vcode_confirm").fill("111111");
  await getButton(page, "Confirm").click();
  await waitForAlert(page, "This code is not right.");

  await getButton(page, "Correct it").click();
  const contactField = page.locator("#newAddress");
  await contactField.fill("abc");
  await contactField.press("Enter");
  await page.getByText("Please enter the whole number").waitFor();
  // Spaces and hyphens are accepted and removed: "+39 320 000-0000" is shown as +393200000000.
  // Letters, as in "abc", are refused before that.
  await contactField.fill("+39 320 000-0000");
  await contactField.press("Enter");
  await page.locator("#vcode_phone", { hasText: "+393200000000" }).waitFor();

  // Gets past the countdown of the button, which started again with the corrected contact.
  await app.advanceTime(61);
  await getButton(page, "Send a new code").click();
  await page.getByRole("dialog").getByText("+393200000000").waitFor();
  await page.getByRole("dialog").getByLabel("Close").click();
  // The corrected number has to survive a reload, or the page would name the old contact for a
  // code that went to the new one.
  await page.reload();
  await page.locator("#vcode_phone", { hasText: "+393200000000" }).waitFor();
  await page.locator("#vcode_confirm").fill(demoVerificationCode);
  await getButton(page, "Confirm").click();
  await waitForHeading(page, "Appointments");
});

test("the code page names the email address to which the code was sent, also after a reload, and it can be corrected", async () => {
  app.platform.control({ people: { "1005": { code_receiver: "email" } } });
  const page = await app.open("#login", phone);
  await signInAs(page, "carla.neri");
  const receiver = page.locator("#vcode_phone", { hasText: "carla.neri@demo.example" });
  await receiver.waitFor();
  // The countdown must go on across the reload. The button is still disabled after 40 seconds and
  // enabled after 40 + 21 = 61. If the reload started it again, only 21 seconds would have passed
  // at that point.
  await app.advanceTime(40);
  await page.reload();
  await receiver.waitFor();
  expect(await getButton(page, "Send a new code").isEnabled()).toBe(false);
  await app.advanceTime(21);
  await expect.poll(() => getButton(page, "Send a new code").isEnabled()).toBe(true);
  // Opens the code page by its own route, without a sign-in in this window, and it must still name
  // the receiver.
  const otherWindow = await app.openAnotherWindow(page, "#login/vcode");
  await otherWindow.locator("#vcode_phone", { hasText: "carla.neri@demo.example" }).waitFor();
  await page.getByText("Is this address wrong?").waitFor();
  await getButton(page, "Correct it").click();
  // The label shows that the form asks for an email address here, whereas the test above corrects
  // a mobile number.
  await page.getByRole("textbox", { name: "Your email address" }).fill("carla@praxis.health");
  await getButton(page, "Send").click();
  await page.locator("#vcode_phone", { hasText: "carla@praxis.health" }).waitFor();
  await page.locator("#vcode_confirm").fill(demoVerificationCode);
  await getButton(page, "Confirm").click();
  await waitForAlert(page, "Your email address is confirmed.");
});

test("a code that was requested too early can be requested again later", async () => {
  // Removes the countdown in the page, so the button can be clicked at once and the refusal has to
  // come from the platform. The app must show it and leave the button usable for a later attempt.
  app.platform.control({ settings: { validation_countdown: 0 } });
  const page = await app.open("#login");
  await signInAs(page, "carla.neri");
  await getButton(page, "Send a new code").click();
  await waitForAlert(page, "Please wait a moment");
  await app.advanceTime(21);
  await getButton(page, "Send a new code").click();
  await page.getByRole("dialog").getByText("We have sent a new code to").waitFor();
});

test.each(viewports)(
  "on %s a user replaces a forgotten password in spite of wrong codes and a lost connection",
  async (_size, viewport) => {
    const page = await app.open("#reservations", viewport);
    // The address is typed before the link is clicked, so the recovery has to take it over from
    // the login form.
    await page.locator("#inputUserAddress").fill("family@demo.example");
    await page.getByText("Forgot your password?").click();
    const lastNameField = getByTestId(page, "forgot-password-additional-field-input");
    await lastNameField.fill("Gallo");
    await expectAccessibleWithoutOverflow(page);
    await getButton(page, "Continue").click();
    await waitForHeading(page, "Enter your code");
    await expectAccessibleWithoutOverflow(page);

    await paste(page, "111 111");
    // Other buttons on the page can have the same name. The last one belongs to the code form.
    await getButton(page, "Sign in").last().click();
    await page.getByText("Attempts left: 2").waitFor();
    // The code page must come back after a reload, without the user starting the recovery again.
    await page.reload();
    await waitForHeading(page, "Enter your code");
    await paste(page, "111111");
    await getButton(page, "Sign in").last().click();
    const codeError = page.getByText("This code is not right.");
    await codeError.waitFor();
    await app.advanceTime(31);
    await getButton(page, "Send a new code").click();
    await waitForAlert(page, "A new code is on its way");
    // A new code makes the old error meaningless, so it has to be gone by the time the alert
    // appears.
    expect(await codeError.count()).toBe(0);
    // The pasted text contains words before the code, and only the code may end up in the fields.
    await paste(page, `Your code: ${demoVerificationCode}`);
    await page.route("**/_forgot_otp_validation?*", (route) => route.abort(), { times: 1 });
    await page.keyboard.press("Enter");
    await waitForAlert(page, "The clinic cannot be reached online right now.");
    // Nothing is pasted again, so the code must have stayed in the fields after the lost request.
    await getButton(page, "Sign in").last().click();

    await waitForHeading(page, "Choose a new password");
    await expectAccessibleWithoutOverflow(page);
    const field = page.locator("#main-region input[type=password]");
    const saveButton = getButton(page, "Save password");
    await field.fill("weak");
    await app.advanceTime(1);
    await page.locator("li", { hasText: "a capital letter" }).getByText("still missing").waitFor();
    // Holds back the answer to the strength check until the returned function is called. In
    // between, the test can see that a password which has not been checked yet cannot be saved.
    const releaseStrengthCheck = await delayRequests(page, "**/_validatestrength*");
    await field.fill("Stronger-2026");
    expect(await saveButton.getAttribute("aria-disabled")).toBe("true");
    releaseStrengthCheck();
    await app.advanceTime(1);
    await expect.poll(() => saveButton.getAttribute("aria-disabled")).toBeNull();
    await saveButton.click();
    await page.getByText("Your new password is saved.").waitFor();
    await app.advanceTime(4);
    await waitForHeading(page, "Appointments");
  },
);

test("after too many wrong codes the password recovery needs a new code, and it refuses a blocked account", async () => {
  // With the user name in the route, the recovery starts at once and opens the code page without
  // the login form.
  const page = await app.open("#login/forgot/username/patient@demo.example", phone);
  await waitForHeading(page, "Enter your code");
  // Three wrong codes use up the attempts: two are left, then one, then the code is no longer
  // accepted.
  for (const expectedMessage of ["Attempts left: 2", "Attempts left: 1", "To protect your account"]) {
    await paste(page, "111111");
    await getButton(page, "Sign in").last().click();
    await page.getByText(expectedMessage).waitFor();
  }
  // Even now a new code is available only after the usual wait, so wrong codes do not shorten it.
  expect(await getButton(page, "Send a new code").getAttribute("aria-disabled")).toBe("true");
  await app.advanceTime(31);
  await getButton(page, "Send a new code").click();
  await waitForHeading(page, "Enter your code");

  // Types the code instead of pasting it, because Enter must also work in the last field.
  await page.keyboard.type(demoVerificationCode);
  await page.keyboard.press("Enter");
  await waitForHeading(page, "Choose a new password");
  const blockedPage = await app.open("#login/forgot/username/fabio.greco@demo.example", desktop);
  await waitForHeading(blockedPage, "This account is blocked for now");
});

test("a user with an expired password has to enter it and choose a new one before signing in", async () => {
  const page = await app.open("#login");
  await signInAs(page, "gaia.serra");
  await waitForHeading(page, "Choose a new password");
  await expectAccessibleWithoutOverflow(page);
  // The empty form can be sent, and the answer tells the user what to fill in first.
  await getButton(page, "Save password").click();
  await waitForAlert(page, "Please enter your old password");
  await page.locator("#old_password").fill("wrong");
  await page.getByLabel("New password").fill("Stronger-2026");
  await getButton(page, "Save password").click();
  await waitForAlert(page, "Your present password is not right.");
  // After a refusal the new password must still be there, so that only the old one has to be
  // corrected.
  expect(await page.getByLabel("New password").inputValue()).toBe("Stronger-2026");
  await page.locator("#old_password").fill(demoPassword);
  await getButton(page, "Save password").click();
  // Saving does not sign this user in. The new password has to be entered on the login form
  // afterwards.
  await waitForAlert(page, "You can sign in with it now.");
  await signInAs(page, "gaia.serra", "Stronger-2026");
  await page.locator("#inputUserPassword").waitFor({ state: "detached" });
});

test("if the clinic sends passwords, the login page says where the password was sent", async () => {
  // Switches off recovery by code, so the platform sends a password instead and the login page has
  // to explain where it went.
  app.platform.control({ settings: { externalUserForgotPasswordOTP: null } });
  const page = await app.open("#login/forgot/username/+393205551001");
  await page.locator("#forgot-first-attempt").waitFor();
  expect(await page.locator("#inputUserAddress").inputValue()).toBe("+393205551001");
  await getButton(page, "No password yet?").click();
  await page.getByText("Please also check that this address or number is right: +393205551001").waitFor();
  // The contact cannot be corrected here, because anybody who enters this number could redirect the password.
  expect(await getButton(page, "Correct it").count()).toBe(0);
  await app.advanceTime(31);
  await getButton(page, "Ask for a new password").click();
  await page.locator("#forgot-second-attempt").waitFor();
});

test("a visitor confirms a second email address", async () => {
  const page = await app.open("#login/email-validation-code/demo-contact");
  // The characters & and = separate parameters in a URL. Without encoding, this input would be cut
  // off after "1" and add a parameter of its own.
  await page.getByLabel("Code").fill("1&2=3");
  await getButton(page, "Confirm").click();
  await waitForAlert(page, "This code is not right.");
  // Confirm is clicked once after this, so the app itself has to get over the one lost request.
  await page.route("**/token.php*", (route) => route.abort(), { times: 1 });
  await page.getByLabel("Code").fill(demoVerificationCode);
  await getButton(page, "Confirm").click();
  await waitForAlert(page, "Your email address is confirmed.");
});

const createSpidSettings = (settings: object = {}) => ({
  settings: {
    singleSignOn: {
      serviceProvider: { spid: { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {}, ...settings } },
    },
  },
});

test.each(viewports)(
  "on %s a user signs in with a public identity and returns to the requested page",
  async (_size, viewport) => {
    app.platform.control(createSpidSettings());
    // The URL still names the clinic's page, as after an external sign-in from a frame.
    const parentParameter = `parent_location=${encodeURIComponent("https://clinic.example/")}`;
    // These values must disappear from the URL during the sign-in, while those in clinicParameters
    // have to stay in force.
    const personalParameters = "login_custom_0=secret&email=anna@demo.example";
    const clinicParameters = "insuranceid=5&permanentAlert=Closed+on+Friday";
    const page = await app.open(`?${clinicParameters}&${personalParameters}&${parentParameter}#reservations`, viewport);
    await getButton(page, "Sign in with SPID").click();
    await getButton(page, "demo-identity").click();
    await getButton(page, "Go on as Anna Rinaldi").waitFor();
    expect(page.url()).not.toMatch(/secret|anna/);
    await getButton(page, "Go on as Anna Rinaldi").click();
    await waitForHeading(page, "Appointments");
    // The criteria in the link still apply to every search, and the clinic's message is still shown.
    expect(page.url()).toContain("insuranceid=5");
    await page.getByText("Closed on Friday").waitFor();
  },
);

test("a link that would send data to another site is not opened", async () => {
  app.platform.control(createSpidSettings());
  // Both parts are encoded so that the slashes in the address do not split the route: "[]" becomes
  // %5B%5D.
  const route = (url: string) => `#login/spidFromApp/url/${encodeURIComponent(url)}/params/${encodeURIComponent("[]")}`;
  const page = await app.open(route("https://elsewhere.example/collect"));
  await waitForAlert(page, "We could not sign you in.");
  await page.locator("#inputUserPassword").waitFor();
});

test("a user with another language stays signed in, and the URL contains no session id, also in a frame", async () => {
  const page = await app.open("#login");
  const clinicPageUrl = `${app.platform.url}/clinic.html`;
  // Answers this address with a small page that shows the app in a frame. It has the platform's
  // origin, so the relative src of the frame leads to the app.
  await page.route(clinicPageUrl, (route) =>
    route.fulfill({
      contentType: "text/html",
      body: `<iframe src="/kiv/index.php?parent_location=${encodeURIComponent(clinicPageUrl)}#login" width="1200" height="800"></iframe>`,
    }),
  );
  // Joins the addresses of the page and its frames, so one check covers the app whether it runs in
  // the window or in the frame.
  const getUrls = async () => [page.url(), ...page.frames().map((frame) => frame.url())].join(" ");
  // A page and a frame locator both offer locator(), so the same steps run for both. That is why
  // the elements are found by selectors here and not by getByTestId, which is called with pages.
  for (const appWindow of [page, page.frameLocator("iframe")]) {
    if (appWindow !== page) await page.goto(clinicPageUrl);
    await appWindow.locator("#inputUserAddress").fill("karin.moser@demo.example");
    await appWindow.locator("#inputUserPassword").fill(demoPassword);
    await appWindow.locator("#loginButton").click();
    const userMenu = appWindow.locator('[data-e2eid="logged-user-menu"]');
    await appWindow.locator('[data-e2eid="goto-search"]').getByText("Prenota").waitFor();
    await userMenu.waitFor();
    expect(await getUrls()).toContain("lang=it");
    expect(await getUrls()).not.toContain("sessionid");

    const otherWindow = await app.openAnotherWindow(page, "#profile");
    await getByTestId(otherWindow, "logged-user-menu").waitFor();
    await page.reload();
    await userMenu.waitFor();
    // Signs out in the second window. The first one has to follow, drop the language from its URL
    // and show the login form again.
    await getByTestId(otherWindow, "logged-user-menu").click();
    await getByTestId(otherWindow, "logout-button").click();
    await getByTestId(otherWindow, "goto-login").waitFor();
    await otherWindow.close();
    // The next user does not get the previous user's language.
    await expect.poll(getUrls).not.toContain("lang=it");
    await appWindow.locator("#inputUserAddress").waitFor();
  }
});

test.each(viewports)(
  "on %s a patient can sign in to an insurer's portal with a password from the clinic",
  async (_size, viewport) => {
    const page = await app.open("?dbName=qv_portal_orvessa#reservations", viewport);
    // The portal offers the password as a link beside its own way to sign in, so the usual form
    // appears only after a click.
    await page.getByRole("link", { name: "Sign in with a password" }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("link", { name: "Sign in with a password" }).click();
    await signInAs(page, "patient");
    await page.waitForURL(/#reservations/);
    await page.getByRole("main").getByText("Anna Rinaldi").first().waitFor();
  },
);
