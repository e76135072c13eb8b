/*
 * Runs the contact form at #contactus in a browser and follows the typed text through failed
 * sending, sign-in, sign-out, reload and a long absence. The tests share one app, whose platform
 * logs the calls it receives, and each test opens its own page. Most steps wait for a visible
 * result before they read a field, because the form is filled again some time after a sign-in.
 * Where two people use the same browser, the checks make sure that a text comes back to its author
 * and not to the other person.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, getByTestId, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)(
  "on %s a message to the clinic stays in the form until the device is online",
  async (_name, viewport) => {
    const page = await app.open("#contactus", viewport);
    const clickButton = (name: string) => page.getByRole("button", { name, exact: true }).click();
    const message = page.getByLabel("Your message");
    await message.fill("I cannot find my bill.");
    // Presses the button for a moment, because the phone's menu bar returns when the field loses the focus. The bar
    // must not appear under the finger.
    await page.getByRole("button", { name: "Send", exact: true }).click({ delay: 100 });
    // Only the message has been filled in so far, so the press is refused by the form itself. More
    // than one field can show this text, hence the first match.
    await page.getByText("Please fill this in.").first().waitFor();
    await expectAccessibleWithoutOverflow(page);
    // The second tap of a double tap neither closes the list nor chooses an option.
    await page.getByRole("button", { name: /^Reason/ }).dblclick({ delay: 60 });
    await page.getByRole("dialog").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByText("A bill", { exact: true }).click();
    await page.getByLabel("Name").fill("Rosa Marin");

    // The form is complete from here on, so the next press can fail only because of the connection
    // and not because of an empty field.
    await page.context().setOffline(true);
    await clickButton("Send");
    await page
      .getByText(/offline|connection|internet/i)
      .first()
      .waitFor();
    expect(await message.inputValue()).toBe("I cannot find my bill.");
    await page.context().setOffline(false);
    await clickButton("Send");
    await page.getByRole("heading", { name: /We have your message/ }).waitFor();
    await expectAccessibleWithoutOverflow(page);
    // One entry means that neither the press with empty fields nor the press while offline reached
    // the platform, and that the text was not sent again once the connection returned.
    expect(app.platform.log().filter(({ call }) => call.includes("send_support_mail"))).toHaveLength(1);
  },
);

test("a text that a visitor has typed is kept after signing in from the same page, but not from another page", async () => {
  const page = await app.open("#contactus");
  const message = page.getByLabel("Your message");
  await message.fill("Please call me, I may be pregnant.");
  await getByTestId(page, "goto-login").click();
  await app.signIn(page);
  // Polls, because the field may still be empty for a moment after the sign-in has led back to the
  // form.
  await expect.poll(() => message.inputValue()).toBe("Please call me, I may be pregnant.");
  // The form contains the name that the clinic knows.
  expect(await page.getByLabel("Name").inputValue()).toBe("Anna Rinaldi");

  // Here the visitor goes to the doctors before signing in. The same text must then be gone, since
  // the sign-in no longer starts from the form.
  const otherPage = await app.open("#contactus");
  await otherPage.getByLabel("Your message").fill("Please call me, I may be pregnant.");
  await otherPage.getByRole("link", { name: "Doctors" }).click();
  await otherPage.getByRole("heading", { name: "Doctors", exact: true }).waitFor();
  await getByTestId(otherPage, "goto-login").click();
  await app.signIn(otherPage, "petra.lenz");
  await otherPage.getByRole("link", { name: "Help" }).click();
  // The name shows that the form has been filled for the signed-in user. Without this wait, the
  // next check could read an empty field too early and pass by accident.
  await expect.poll(() => otherPage.getByLabel("Name").inputValue()).toBe("Petra Lenz");
  expect(await otherPage.getByLabel("Your message").inputValue()).toBe("");

  await otherPage.getByLabel("Your message").fill("I cannot find my bill.");
  await otherPage.getByRole("button", { name: /^Reason/ }).click();
  await otherPage.getByText("A bill", { exact: true }).click();
  await otherPage.getByRole("button", { name: "Send", exact: true }).click();
  await otherPage.getByRole("heading", { name: /We have your message/ }).waitFor();
  // After a message was sent, the menu item opens an empty form.
  await otherPage.getByRole("link", { name: "Help" }).click();
  await expect.poll(() => otherPage.getByLabel("Your message").inputValue()).toBe("");
  // The app does not ask before signing out if only the reason was chosen.
  await otherPage.getByRole("button", { name: /^Reason/ }).click();
  await otherPage.getByText("A bill", { exact: true }).click();
  await getByTestId(otherPage, "logged-user-menu").click();
  await getByTestId(otherPage, "logout-button").click();
  // The sign-in link appears only if the sign-out went through, so a question in between would
  // make this wait fail.
  await getByTestId(otherPage, "goto-login").waitFor();
});

test("an unsent message is kept for its author after a sign-out in another window, even if another user signs in", async () => {
  const page = await app.open("#login");
  // Playwright dismisses dialogs when there is no listener, and a dismissed beforeunload dialog
  // keeps the page from being left. Accepting lets the page go on.
  page.on("dialog", (dialog) => dialog.accept());
  const message = page.getByLabel("Your message");
  const openHelp = () => page.getByRole("link", { name: "Help" }).click();
  // Without an argument this signs out in the first window. The steps that pass the other window
  // check how the first one reacts.
  const signOut = async (targetPage = page) => {
    await getByTestId(targetPage, "logged-user-menu").click();
    await getByTestId(targetPage, "logout-button").click();
  };
  await app.signIn(page);
  await openHelp();
  await message.fill("I may be pregnant.");
  const otherWindow = await app.openAnotherWindow(page, "#reservations");
  await signOut(otherWindow);
  await page.getByText("You have signed out in another window.").waitFor();

  await app.signIn(otherWindow, "petra.lenz");
  // Nobody signs in on this page. It takes over the new user from the other window, because both
  // windows share the session.
  await getByTestId(page, "logged-user-menu").waitFor();
  await openHelp();
  await expect.poll(() => page.getByLabel("Name").inputValue()).toBe("Petra Lenz");
  expect(await message.inputValue()).toBe("");
  await signOut(otherWindow);
  // After the second user has left, the page mentions the unsaved text without showing it.
  await page.getByText("left something unsaved here").waitFor();

  // A text that is typed before the sign-in is a separate message.
  await openHelp();
  await message.fill("I cannot find my bill.");
  await getByTestId(page, "goto-login").click();
  await app.signIn(page);
  // The author now has two unsent messages. The one typed just before the sign-in comes first, and
  // the older one follows after this one has been sent.
  await expect.poll(() => message.inputValue()).toBe("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByRole("heading", { name: /We have your message/ }).waitFor();
  await openHelp();
  await expect.poll(() => message.inputValue()).toBe("I may be pregnant.");
  await page.getByRole("link", { name: "Doctors" }).click();
  // The form is not open at this point, so the question before the sign-out must come from the
  // stored message and not from a field on the page.
  await signOut();
  await page.getByRole("dialog").getByText("Your message has not been sent yet").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Open the message" }).click();
  await expect.poll(() => message.inputValue()).toBe("I may be pregnant.");
});

test("after a reload while a message is being sent, the page says that it may have arrived", async () => {
  const page = await app.open("#contactus");
  await page.getByLabel("Your message").fill("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.getByLabel("Name").fill("Rosa Marin");
  // The handler neither continues nor answers the request, so it stays pending and the reload
  // falls in the middle of sending.
  await page.route(/send_support_mail/, () => {});
  // Starts waiting before the press, because a request that is sent earlier would be missed.
  const sentRequest = page.waitForRequest(/send_support_mail/);
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await sentRequest;
  await page.reload();
  await page.getByText("We do not know if your message has been sent").waitFor();
});

test("an unfinished message is kept overnight for its author, and the browser asks before it would be lost", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  const openHelp = () => page.getByRole("link", { name: "Help" }).click();
  await openHelp();
  const message = page.getByLabel("Your message");
  await message.pressSequentially("I cannot find my bill.");
  // The listener must exist before the reload starts. Otherwise Playwright would close the dialog
  // itself and the test could not see its type.
  const leaveDialog = page.waitForEvent("dialog");
  // Not awaited here, because the call may not finish until the dialog has been answered.
  const reload = page.evaluate(() => window.location.reload());
  expect((await leaveDialog).type()).toBe("beforeunload");
  // Dismissing means staying on the page, so the text is still in the form when the night begins.
  // Awaiting the same promise twice gives the same dialog.
  await (await leaveDialog).dismiss();
  await reload;
  // 9 * 3600 is 32400 seconds, or nine hours. The next line signs in without opening the sign-in
  // page, so the app has to show it by itself after that time.
  await app.advanceTime(9 * 3600);
  await app.signIn(page);
  await expect.poll(() => message.inputValue()).toBe("I cannot find my bill.");
});
