/*
 * Plays people who use the app on a shared screen (`?kiosk=7`) one after the other, and checks
 * that nothing of one person is left for the next. A typical test opens a page, signs in, leaves
 * something behind, and lets time pass with `app.advanceTime`. Then `getRemainingData` collects
 * what storage, URL and page still hold, to be searched for a session id or for names and notes.
 * Three limits recur: about three minutes without activity until a question, half a minute to
 * answer it, and ten seconds on the final page.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { appointmentStatus } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import {
  delayRequests,
  desktop,
  expectAccessibleWithoutOverflow,
  getByTestId,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests({ clock: "2026-03-02T09:00:10Z" });

const query = encodeQuery("activityid=102&activityTitle=Follow-up visit&insuranceid=1");
/**
 * Finds a session id that is not empty. `\\*` allows for any number of backslashes before the
 * quotes, because JSON stored as text inside other JSON is escaped again. `"sessionid":"a1"`
 * matches, while `"sessionid":""` does not, so a cleared session counts as gone.
 */
const sessionPattern = /"sessionid\\*":\\*"[^"\\]/;

/**
 * Returns everything that the browser still stores or shows: its storage, the URL without the platform's port, and the
 * texts and fields of the page.
 */
const getRemainingData = (page: Page) =>
  page.evaluate(() =>
    [
      JSON.stringify({ ...localStorage }),
      JSON.stringify({ ...sessionStorage }),
      location.search + location.hash,
      document.body.textContent,
      ...Array.from(document.querySelectorAll("input, textarea"), (field) => (field as HTMLInputElement).value),
    ].join("\n"),
  );

/**
 * Books an appointment with a note as Anna and returns the page at the confirmation, with the
 * session still open. The note and the name give the later searches something to find. Callers go
 * on from here to let the ten seconds of the final page pass, or to leave it earlier.
 */
async function bookAsAnna(viewport = desktop): Promise<Page> {
  const page = await app.open(`?kiosk=7#availabilities/query/${query}`, viewport);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await page.getByRole("button", { name: "Write a note (optional)" }).click();
  await page.getByRole("dialog").getByRole("textbox").fill("My secret allergy");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Your appointment is booked.").waitFor();
  return page;
}

test.each(viewports)(
  "on a kiosk with the screen size of %s, a booking ends with a confirmation, and no data remain for the next person",
  async (_, viewport) => {
    const page = await bookAsAnna(viewport);
    await page.getByText("You are signed in as Anna Rinaldi.").waitFor();
    // The `s` flag lets `.` cross line breaks, since date, service and address of the item may
    // stand on separate lines.
    await page
      .getByRole("listitem")
      .filter({ hasText: /March, \d+:\d+.*Follow-up visit.*Tre Tigli \w+, Via/s })
      .waitFor();
    await expectAccessibleWithoutOverflow(page);
    await app.advanceTime(11);
    await page.waitForURL(/#search/);
    await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
    for (const trace of ["Anna", "Rinaldi", "1001", "allergy", "patient@"]) {
      expect(await getRemainingData(page)).not.toContain(trace);
    }
    // Does not count the first history entry, which is the browser's own empty page.
    const historyLength = await page.evaluate(() => window.history.length - 2);
    // With nothing to go back to, the loop below would check nothing and pass.
    expect(historyLength).toBeGreaterThan(1);
    for (let steps = 0; steps < historyLength; steps += 1) {
      await page.evaluate(
        () =>
          new Promise((resolve) => {
            // Listens before it goes back, or the event could be missed. The timeout lets the
            // app's own listeners for the same event run first, so that the URL is read after the
            // app has reacted.
            window.addEventListener("popstate", () => setTimeout(resolve), { once: true });
            window.history.back();
          }),
      );
      expect(page.url()).toMatch(/#search/);
      // 102 is the activity in `query`: an earlier entry must not bring back what the previous
      // person searched for.
      expect(new URL(page.url()).hash).not.toContain("102");
    }
    expect(await getRemainingData(page)).not.toMatch(/Anna|allergy/);
  },
);

// Activity 102 is booked at once in the test above, and 204 needs the clinic's confirmation. The
// second case joins the two, so one unconfirmed appointment is enough for the message.
test.each([
  ["an appointment", "activityid=204&insuranceid=1", "availabilities-slot-btn"],
  [
    "two appointments",
    "areaid=3&insuranceid=1&all_typologyids[]=10&all_typologyids[]=20&all_activityids[]=102&all_activityids[]=204",
    "availabilities-multiple-btn",
  ],
])("a kiosk says that the clinic still has to confirm %s", async (_, criteria, slotButtonId) => {
  const page = await app.open(`?kiosk=7#availabilities/query/${encodeQuery(criteria)}`);
  await getByTestId(page, slotButtonId).first().click();
  await app.signIn(page, "petra.lenz");
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("The clinic will confirm it shortly.").waitFor();
  expect(await page.getByText("Your appointment is booked.").count()).toBe(0);
});

test.each([
  ["signs out", (page: Page) => page.getByRole("button", { name: "Esci" }).click(), "Sign in for yourself"],
  ["walks away", () => app.advanceTime(9 * 3600), "you were signed out"],
])("a kiosk returns to its own language when a user %s", async (_, endSession, expectedMessage) => {
  const page = await app.open("?kiosk=7#login");
  await app.signIn(page);
  await page.getByText("Doctors", { exact: true }).first().click();
  await page.waitForURL(/#find_doctor/);
  await getByTestId(page, "language-menu").click();
  await getByTestId(page, "language-menu-it").click();
  await page.locator("html[lang=it]").waitFor();
  await page.getByRole("button", { name: "Esci" }).waitFor();
  await endSession(page);
  await page.locator("html[lang=en]").waitFor();
  await page.getByText(expectedMessage).first().waitFor();
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).waitFor();
  expect(await getRemainingData(page)).not.toMatch(sessionPattern);
  await page.goBack();
  await page.waitForURL(/#(search|login)/);
  expect(await getRemainingData(page)).not.toMatch(/Anna|Rinaldi/);
});

test("a kiosk offers no files or external pages, and refers to the front desk when a booking is unconfirmed", async () => {
  app.platform.control({ settings: { kivShowReservationPrintButton: 1 } });
  const openAppointment = async (url: string) => {
    const page = await app.open(`${url}#reservations/print/7001`);
    await app.signIn(page);
    await page.getByRole("button", { name: "Cancel appointment" }).waitFor();
    return page;
  };
  const countFileButtons = (page: Page) =>
    page.getByRole("button", { name: /^(Add to my calendar|Print or save)$/ }).count();
  // The same appointment outside a kiosk has both buttons. This makes the zero below meaningful:
  // it comes from the kiosk and not from a missing setting.
  expect(await countFileButtons(await openAppointment(""))).toBe(2);
  const page = await openAppointment("?kiosk=7");
  expect(await countFileButtons(page)).toBe(0);
  // A kiosk opens no external page either, because its users have no button to close the page.
  expect(await page.getByRole("button", { name: /reviews/ }).isDisabled()).toBe(true);

  await page.evaluate((url) => location.assign(url), `#availabilities/query/${query}`);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  // Blocks requests only now, when the slots are loaded. An aborted request brings no answer, so
  // the app cannot tell whether the booking arrived, and a second attempt might book twice.
  await page.route(/reservations/, (route) => route.abort());
  await getByTestId(page, "summary-book-btn").click();
  await page.getByText("Please do not book it again: ask at the front desk.").waitFor();
});

test.each([
  ["without signing in", ""],
  ["after signing in", "petra.lenz"],
])("when a person leaves a kiosk, the text that the person typed %s is deleted", async (_, userName) => {
  const page = await app.open(userName ? "?kiosk=7#login" : "?kiosk=7#contactus");
  if (userName) {
    await app.signIn(page, userName);
    await page.evaluate(() => location.assign("#contactus"));
  }
  const message = page.getByLabel("Your message");
  await message.fill("I found a lump");
  const presenceDialog = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  await app.advanceTime(181);
  await presenceDialog.waitFor();
  // An empty `userName` stands for the person who has not signed in, and then the question must
  // not name anybody.
  expect(await presenceDialog.getByText("You are signed in as Petra Lenz.").count()).toBe(userName ? 1 : 0);
  await expectAccessibleWithoutOverflow(page);
  // The backdrop is opaque, so that the page behind the question cannot be read.
  const backdropColor = await presenceDialog.evaluate(
    (element) => getComputedStyle(element, "::backdrop").backgroundColor,
  );
  // Browsers write a colour with transparency as `rgba(...)`, such as `rgba(0, 0, 0, 0.5)`, so
  // `rgb(` at the start means opaque.
  expect(backdropColor).toMatch(/^rgb\(/);
  await presenceDialog.getByRole("button", { name: "I am still here" }).click();
  await presenceDialog.waitFor({ state: "detached" });
  expect(await message.inputValue()).toBe("I found a lump");

  // The answer has started the three minutes anew. This time nobody answers: 31 seconds after the
  // question the kiosk goes back to its start page.
  await app.advanceTime(181);
  await presenceDialog.waitFor();
  await app.advanceTime(31);
  await page.waitForURL(/#search/);
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
  expect(await getRemainingData(page)).not.toMatch(/lump|Petra|Lenz|1017/);
  // Expects no further dialog in the next ten minutes. The session has ended, and no new user has opened a page.
  await app.advanceTime(600);
  expect(await presenceDialog.count()).toBe(0);
});

test('after a sign-out, a kiosk asks "Are you still there?" if somebody has opened a page, but not if somebody has only touched the screen', async () => {
  const page = await app.open("?kiosk=7#login");
  // Uses a patient who prefers Italian. After signing out, the app restarts in the kiosk's language.
  await app.signIn(page, "karin.moser");
  await page.getByRole("button", { name: "Esci" }).click();
  await page.getByText("Sign in for yourself").waitFor();
  const presenceDialog = page.getByRole("dialog");
  const waitUntilInactive = async () => {
    await app.advanceTime(181);
    await app.advanceTime(1);
  };
  // Runs the same wait three times: with nobody there, after a touch on plain text, and after a
  // visit to a page. Only the last may bring up the question.
  await waitUntilInactive();
  await page.getByText("What do you need?").click();
  await waitUntilInactive();
  await page.getByText("What do you need?").waitFor();
  expect(await presenceDialog.count()).toBe(0);
  await page.getByRole("navigation").getByRole("link", { name: "Places" }).click();
  await page.getByText("Tre Tigli Borgo").first().click();
  // Phone numbers and email addresses are not links on a kiosk, because no other app could open them.
  for (const contactText of ["+39 045 555 0100", "welcome@tretigli.example"]) {
    const contact = page.getByRole("main").getByText(contactText);
    await contact.waitFor();
    // With `pointer-events` set to `none` a press goes through the element, so the text stays
    // readable but starts nothing.
    expect(await contact.evaluate((link) => getComputedStyle(link).pointerEvents)).toBe("none");
  }
  await waitUntilInactive();
  await presenceDialog.getByText("Are you still there?").waitFor();
});

// Each label pattern covers both languages, because the same locator has to find the field before
// and after the change. The locator searches anew on every use, so it also finds a field that was
// rendered again.
test.each([
  ["contactus", /^(Your message|Il suo messaggio)/],
  ["profile/register", /^(First name|Nome)/],
  ["login", /^Email (or mobile|o numero)/],
])(
  "on a kiosk a change of language keeps the text in the form #%s, and leaving the page deletes it",
  async (route, label) => {
    const page = await app.open(`?kiosk=7#${route}`);
    const field = page.getByLabel(label).first();
    await field.fill("Leonora");
    for (const language of ["it", "en"]) {
      await getByTestId(page, "language-menu").click();
      await getByTestId(page, `language-menu-${language}`).click();
      await page.locator(`html[lang=${language}]`).waitFor();
      await expect.poll(() => field.inputValue()).toBe("Leonora");
    }
    await page.getByRole("navigation").getByRole("link", { name: "Doctors" }).click();
    await page.waitForURL(/#find_doctor/);
    expect(await getRemainingData(page)).not.toContain("Leonora");
    // Comes back by the route alone, without a reload, so an empty field shows that the app itself
    // dropped the text.
    await page.evaluate((to) => location.assign(to), `#${route}`);
    await field.waitFor();
    expect(await field.inputValue()).toBe("");
  },
);

test("while a payment provider's frame is in use, a kiosk waits ten minutes before it asks whether the user is still there", async () => {
  const page = await app.open("?kiosk=7#payment/pay/7202/userid/1017");
  await app.signIn(page, "petra.lenz");
  const presenceDialog = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  await page.getByRole("button", { name: /4417/ }).click();
  // The field lives in the provider's frame. What is typed there raises no events in the app's own
  // document, so the app cannot count it as activity in the usual way.
  const cardNumberField = page.frameLocator("#card-number iframe").locator("input");
  await cardNumberField.fill("4000 0000");
  await app.advanceTime(181);
  // 181 and 31 seconds together would end an ordinary session on a kiosk. Here not even the
  // question may appear.
  await app.advanceTime(31);
  await cardNumberField.pressSequentially(" 0000 1000");
  expect(await presenceDialog.count()).toBe(0);
  // The dialog is shown before the click has an effect, because somebody else may have clicked after such a long time.
  const backButton = page.getByRole("button", { name: /^Back/ }).first();
  await backButton.click();
  await presenceDialog.getByRole("button", { name: "I am still here" }).click();
  await presenceDialog.waitFor({ state: "detached" });
  // The whole number is still there, so the click that brought up the question did not also go
  // back.
  expect(await cardNumberField.inputValue()).toBe("4000 0000 0000 1000");
  await app.advanceTime(181);
  // The same must hold for the keyboard: `press` focuses the button and sends Enter without a
  // click of the mouse.
  await backButton.press("Enter");
  await presenceDialog.getByRole("button", { name: "I am still here" }).click();
  await presenceDialog.waitFor({ state: "detached" });
  await cardNumberField.waitFor();
  // The dialog is shown after ten minutes even if the card field is in use, because the card number would stay
  // visible.
  await app.advanceTime(610);
  await presenceDialog.getByRole("button", { name: "I am still here" }).click();
  await presenceDialog.waitFor({ state: "detached" });
  // Without the provider's frame the usual time limit applies again.
  await page.getByRole("button", { name: /^Back/ }).first().click();
  await app.advanceTime(181);
  await presenceDialog.waitFor();
});

test("on a kiosk a one-time user sees only one question at a time about staying signed in", async () => {
  const page = await app.open("?kiosk=7#login");
  await app.signIn(page, "eva.novak");
  await page.evaluate(() => location.assign("#contactus"));
  const message = page.getByLabel("Your message");
  await message.fill("I have moved");
  const presenceDialog = page.getByRole("dialog").filter({ hasText: "Are you still there?" });
  // Eight rounds of 120 seconds make 960. The End key counts as activity and leaves the text as it
  // is, so the question after three minutes stays away, while the session itself gets older.
  for (let minutes = 0; minutes < 16; minutes += 2) {
    await app.advanceTime(120);
    await message.press("End");
  }
  // Both questions are due at almost the same time: after three minutes without activity, and one minute before the
  // session expires.
  await app.advanceTime(172);
  // 960 + 172 + 10 is 1142 seconds, just past 1140, where the three minutes since the last key
  // (960 + 180) and the session's last minute meet.
  await app.advanceTime(10);
  await page.getByRole("button", { name: "Keep me signed in" }).click();
  await presenceDialog.waitFor({ state: "detached" });
  // Makes 1204 seconds in total, past the moment at which the session would have expired without
  // the button.
  await app.advanceTime(62);
  expect([await presenceDialog.count(), await message.inputValue()]).toEqual([0, "I have moved"]);
});

test("a kiosk does not show the name of a user who still has to enter the sign-in code", async () => {
  app.platform.control({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  const page = await app.open("?kiosk=7#login");
  await app.signIn(page, "petra.lenz");
  await page.getByText("Enter your sign-in code").waitFor();
  await app.advanceTime(181);
  await page.getByRole("dialog").getByText("Are you still there?").waitFor();
  // The first step of the sign-in has succeeded, so the app may already know the name. Neither the
  // question nor the page behind it may show it.
  expect(await page.innerText("body")).not.toMatch(/Petra|Lenz/);
});

test("the next person at a kiosk sees who is signed in and can start a new session", async () => {
  app.platform.control({ sessionLimits: { idle: 600 } });
  const page = await app.open("?kiosk=7#login");
  await app.signIn(page, "petra.lenz");
  // 575 seconds are well past the kiosk's three minutes but leave 25 of the 600 that the platform
  // allows, so the question appears while the session still exists.
  await app.advanceTime(575);
  await page.getByRole("dialog").getByText("You are signed in as Petra Lenz.").waitFor();
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await page.waitForURL(/#login/);
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
  expect(await getRemainingData(page)).not.toMatch(/Petra|Lenz/);
});

test("a kiosk does not end the session while a booking is being sent, but ends it afterwards", async () => {
  const page = await app.open(`?kiosk=7#availabilities/query/${query}`);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  const releaseBooking = await delayRequests(page, /reservations/, "POST");
  // Starts listening before the click, since a request sent earlier than the listener would be
  // missed. Awaiting it afterwards makes sure that the booking is under way when time passes.
  const sentRequest = page.waitForRequest(
    (request) => request.method() === "POST" && /reservations/.test(request.url()),
  );
  await getByTestId(page, "summary-book-btn").click();
  await sentRequest;
  await app.advanceTime(181);
  await app.advanceTime(31);
  // 212 seconds have passed, enough for the question and for the end that follows it. Both have to
  // wait while the booking has no answer.
  expect(await page.getByRole("dialog").filter({ hasText: "Are you still there?" }).count()).toBe(0);
  releaseBooking();
  await page.getByText("Your appointment is booked.").waitFor();
  await app.advanceTime(11);
  await page.waitForURL(/#search/);
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
});

test("when a user leaves the booking confirmation on a kiosk, the session ends, but text that is typed on the next page is kept", async () => {
  const page = await bookAsAnna();
  await page.getByRole("navigation").getByRole("link", { name: "Doctors" }).click();
  await page.waitForURL(/#find_doctor/);
  const nameField = page.getByRole("main").getByRole("textbox").first();
  await nameField.fill("Marchetti");
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
  await app.advanceTime(11);
  // 17 seconds in all go past the ten of the confirmation page. A timer left over from it would
  // take the new person to the start page and lose the name just typed.
  await app.advanceTime(6);
  expect([new URL(page.url()).hash, await nameField.inputValue()]).toEqual(["#find_doctor", "Marchetti"]);
  expect(await getRemainingData(page)).not.toMatch(/Anna|Rinaldi|allergy/);
  // Shows that the platform was also asked to end the session, and that the browser did not merely
  // forget it.
  expect(app.platform.log().some(({ call }) => call.includes("fn=logout"))).toBe(true);
});

test("a kiosk's user can sign in after going back to the previous person's login page", async () => {
  const page = await app.open("?kiosk=7&loginFirst=1#login");
  await page.getByText("Forgot your password?").click();
  await page.waitForURL(/#login\/forgot/);
  await page.getByRole("main").getByRole("textbox").fill("petra.lenz@demo.example");
  await app.advanceTime(181);
  await page.getByRole("button", { name: "I am somebody else" }).click();
  await page.waitForURL(/#login$/);
  await page.getByText("Sign in for yourself").waitFor();
  // Goes back to an entry that the previous person left behind. The form there must still work for
  // a full sign-in.
  await page.goBack();
  await app.signIn(page);
  await page.getByText("What do you need?").waitFor();
});

test("with large text, a kiosk still shows the button for signing out", async () => {
  const page = await app.open(`?kiosk=7#availabilities/query/${query}`, phone);
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Sign out" }).click();
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
});

test("on a kiosk a payment at the provider's page also ends with a confirmation", async () => {
  const page = await app.open(
    `?kiosk=7#availabilities/query/${encodeQuery("activityid=906&activityTitle=Posture analysis&insuranceid=1")}`,
  );
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page, "petra.lenz");
  await getByTestId(page, "summary-book-btn").click();
  await page.waitForURL(/#payment/);
  await page.getByRole("button", { name: /^Pay €/ }).click();
  // The app's page and the provider's page both have a button that starts with "Pay €". This wait
  // makes sure that the second click lands on the provider's page.
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("Your appointment is booked.").waitFor();
  await page.getByRole("listitem").filter({ hasText: "Posture analysis" }).getByText("Paid").waitFor();
  await app.advanceTime(11);
  await page.waitForURL(/#search/);
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
  expect(await getRemainingData(page)).not.toMatch(/Petra|Lenz|1017/);
});

test("a kiosk reports a cancelled payment only to the patient, not to the next user", async () => {
  app.platform.control({ settings: { loginFirst: 1 }, sessionLimits: { idle: 1200, absolute: 3000 } });
  // Starts a payment and cancels it at the provider's page after `seconds`. The time passes on the
  // platform's clock, so the length of the absence decides whether the session is still valid on
  // return.
  const cancelPayment = async (seconds: number) => {
    const page = await app.open("?kiosk=7#payment/pay/7206/userid/1017");
    await app.signIn(page, "petra.lenz");
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
    app.platform.control({ advance: seconds });
    await page.getByRole("button", { name: "Cancel and go back" }).click();
    return page;
  };
  const patientPage = await cancelPayment(0);
  await patientPage.getByText("not paid yet").waitFor();
  await expectAccessibleWithoutOverflow(patientPage);
  // The patient can pay again. The final page ends the session after ten seconds, but not once the patient has left
  // this page.
  await patientPage.getByRole("button", { name: "Pay now" }).click();
  await patientPage.getByRole("button", { name: /^Pay €/ }).waitFor();
  // One second more than the final page waits. The patient is on the payment page again, so the
  // timer of the page before must no longer count.
  await app.advanceTime(11);
  await patientPage.getByRole("button", { name: /^Pay €/ }).click();
  await patientPage.getByRole("button", { name: "Cancel and go back" }).click();
  await patientPage.getByRole("button", { name: "Pay now" }).waitFor();
  await app.advanceTime(11);
  await patientPage.waitForURL(/#search/);
  expect(await getRemainingData(patientPage)).not.toMatch(/Petra|Lenz|1017|7206/);

  // 7200 seconds exceed both limits set above, 1200 idle and 3000 in all, so the return meets an
  // expired session. Whoever signs in now may be somebody else and must not be told of the
  // payment.
  const nextUserPage = await cancelPayment(7200);
  await app.signIn(nextUserPage);
  await nextUserPage.waitForURL(/#search/);
  await app.advanceTime(11);
  // The new session outlives the ten seconds of a final page, so the old payment did not lead this
  // user there.
  expect(await getRemainingData(nextUserPage)).toMatch(sessionPattern);
});

/** Opens the page of a payment provider for Petra, outside the app. */
async function openPaymentProvider(viewport = desktop): Promise<Page> {
  // An hour on the platform outlasts the 240 and 900 seconds that the callers let pass. What ends
  // a session in these tests is thus the kiosk's own rule and not the platform's limit.
  app.platform.control({ sessionLimits: { idle: 3600 } });
  const page = await app.open("?kiosk=7#payment/pay/7206/userid/1017", viewport);
  await app.signIn(page, "petra.lenz");
  await page.getByText("You are signed in as Petra Lenz.").waitFor();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  return page;
}

// All three ways end in the app again, but by different routes: the provider's cancel button, the
// browser's history, and a finished payment.
test.each<[string, (page: Page) => Promise<unknown>]>([
  ["cancels the payment", (page) => page.getByRole("button", { name: "Cancel and go back" }).click()],
  ["goes back", (page) => page.goBack()],
  ["pays", (page) => page.getByRole("button", { name: /^Pay €/ }).click()],
])(
  "when a user %s on a provider's page after some minutes, a kiosk first asks whether it is still the same user",
  async (_, returnToApp) => {
    const page = await openPaymentProvider();
    await app.advanceTime(240);
    await returnToApp(page);
    const presenceDialog = page.getByRole("dialog").filter({ hasText: "You are signed in as Petra Lenz." });
    await presenceDialog.waitFor();
    await expectAccessibleWithoutOverflow(page);
    // Until the question is answered, the main part must stay empty, or a stranger could read the
    // payment behind the dialog.
    expect(await page.getByRole("main").innerText()).toBe("");
    await presenceDialog.getByRole("button", { name: "I am somebody else" }).click();
    await page.getByText("What do you need?").waitFor();
    await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
    expect(await getRemainingData(page)).not.toMatch(/Petra|Lenz|1017|7206/);
  },
);

test("after a kiosk has closed the hidden page, the next person sees neither the previous user's name nor the note", async () => {
  const page = await app.open(`?kiosk=7#availabilities/query/${query}`);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await page.getByRole("button", { name: "Write a note (optional)" }).click();
  await page.getByRole("dialog").getByRole("textbox").fill("My secret allergy");
  await page.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  // 660 seconds are eleven minutes. The page itself is gone in between, so anything of the
  // previous user could come back only from what the browser stored.
  await app.closeHiddenPageAndReturn(page, 660);
  await page.getByText("What do you need?").waitFor();
  expect(await getRemainingData(page)).not.toMatch(/Anna|Rinaldi|secret/);
});

test("a kiosk's patient can continue after a slow payment, but not after a very long time", async () => {
  const page = await openPaymentProvider(phone);
  await app.advanceTime(240);
  await page.getByRole("button", { name: "Cancel and go back" }).click();
  await page.getByRole("button", { name: "I am still here" }).click();
  await page.getByText("not paid yet").waitFor();
  // Going back in the browser also ends the session. Otherwise the next person could use the session, because only the
  // final page ends it automatically.
  await page.goBack();
  await page.getByRole("button", { name: "Cancel and go back" }).waitFor();
  await page.goBack();
  await page.getByText("What do you need?").waitFor();
  expect(await getRemainingData(page)).not.toMatch(sessionPattern);
  expect(await getRemainingData(page)).not.toMatch(/Petra|Lenz|1017|7206/);

  const abandonedPage = await openPaymentProvider(phone);
  // 15 minutes away instead of four: the kiosk no longer asks and goes straight to its start page.
  await app.advanceTime(900);
  await abandonedPage.goBack();
  await abandonedPage.getByText("What do you need?").waitFor();
  await expect.poll(() => getRemainingData(abandonedPage)).not.toMatch(sessionPattern);
  expect(await getRemainingData(abandonedPage)).not.toMatch(/Petra|Lenz|1017|7206/);
});

test("on a kiosk the chosen slot is kept when an external sign-in is cancelled, but not when it takes a quarter of an hour", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open(`?kiosk=7#availabilities/query/${query}`);
  await getByTestId(page, "availabilities-slot-btn").first().click();
  // Goes as far as the provider's page and stops before the sign-in is confirmed, so that each use
  // can end it differently: by going back, or by going on too late.
  const startSignIn = async () => {
    await page.getByRole("button", { name: "Sign in with SPID" }).click();
    await page.getByRole("button", { name: "demo-identity" }).click();
    await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).waitFor();
  };
  await startSignIn();
  await app.advanceTime(240);
  await page.goBack();
  await page.getByRole("button", { name: "I am still here" }).click();
  await app.signIn(page, "petra.lenz");
  // The summary appears without a new choice of slot, so the slot outlived the way to the
  // provider, even though another patient signs in now.
  await getByTestId(page, "summary-book-btn").waitFor();

  await page.getByRole("button", { name: "Sign out" }).click();
  await startSignIn();
  await app.advanceTime(900);
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await page.getByText("What do you need?").waitFor();
  expect(await getRemainingData(page)).not.toMatch(sessionPattern);
});

// The platform can refuse in two ways: with a proper answer that says ERROR under status 200, or
// with a 502 whose body is plain text. The kiosk must clear its own data in both cases.
test.each([
  ["is refused", { status: 200, answer: { result: "ERROR", msg: "Not now" } }],
  ["fails", { status: 502, answer: "Bad gateway" }],
])("a kiosk ends the session although the request for signing out %s", async (_, failure) => {
  const page = await bookAsAnna(phone);
  app.platform.control({ fail: [{ match: "fn=logout", ...failure }] });
  expect(await page.getByRole("button", { name: "Menu" }).count()).toBe(0);
  await app.advanceTime(11);
  await app.advanceTime(6);
  await page.waitForURL(/#search/);
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
});

test("after signing out at a kiosk, the next person's session is not ended by the old timer", async () => {
  const page = await bookAsAnna();
  await page.getByRole("button", { name: "Sign out" }).click();
  await expect.poll(() => getRemainingData(page)).not.toMatch(sessionPattern);
  const userNameField = page.getByRole("main").getByLabel(/^Email or mobile/);
  // The text serves as a marker: a late jump to the start page, or a restart, would empty the
  // field.
  await userNameField.fill("petra.lenz@demo.example");
  await app.advanceTime(11);
  await app.advanceTime(6);
  expect(await userNameField.inputValue()).toBe("petra.lenz@demo.example");
  await app.signIn(page, "petra.lenz");
  await app.advanceTime(11);
  // Here a session id must be found: the ten seconds belonged to the previous person's
  // confirmation.
  expect(await getRemainingData(page)).toMatch(sessionPattern);
});

/** Books a service that must be paid in advance, and opens its payment. */
async function bookPrepaid(criteria = "activityid=104", slotButtonId = "availabilities-slot-btn"): Promise<Page> {
  // Adds the insurance to the criteria before encoding, so the default becomes
  // `activityid=104&insuranceid=1`. Callers who book two appointments also pass the other button,
  // since such slots are offered under a different test id.
  const page = await app.open(`?kiosk=7#availabilities/query/${encodeQuery(`${criteria}&insuranceid=1`)}`);
  await getByTestId(page, slotButtonId).first().click();
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").click();
  await getByTestId(page, "summary-book-dialog-proceed").waitFor();
  // Waits because a click directly after opening the dialog is ignored as part of a double click.
  await page.waitForTimeout(600);
  await getByTestId(page, "summary-book-dialog-proceed").click();
  return page;
}

test("a kiosk says that a booking was received while its advance payment is being confirmed, and then confirms the booking", async () => {
  const page = await bookPrepaid();
  await page.getByRole("button", { name: /^Pay €/ }).click();
  // In this simulated payment the number ending in 0008 leaves the payment undecided at first,
  // while the one ending in 1000, used further down, leads to "Paid".
  await page.getByLabel("Card number").fill("4000 0000 0000 0008");
  // While the payment is being checked, the page must not say that the payment is missing.
  app.platform.control({ delay: 1000 });
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByText("We have received your booking").waitFor();
  expect(await page.getByText(/not paid|will be cancelled/).count()).toBe(0);
  // Takes away the delay and moves the platform a minute on. Nobody touches the page after this,
  // so it has to find out by itself that the payment came through.
  app.platform.control({ delay: 0, advance: 60 });
  await page.getByText("Your appointment is booked.").waitFor();
});

test.each(viewports)(
  "on a kiosk with the screen size of %s, a test result is shown in the page and not in another window",
  async (_, viewport) => {
    const page = await app.open("?kiosk=7&result_code=TT-4821&user_idnumber=RNLNNA84D52L781X#downloads", viewport);
    const clickButton = (name: string) => page.getByRole("button", { name, exact: true }).click();
    await clickButton("Search");
    await page.getByLabel("Password", { exact: true }).fill("quercia-27");
    await clickButton("Show my results");
    await clickButton("Open the result");
    await page.getByText("Page 1 of 1").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.getByRole("button", { name: /^(Back|Test results)$/ }).click();
    await clickButton("Open the result");
    await page.getByText("Page 1 of 1").waitFor();
    // A new window or tab would appear as another page of the same browser context.
    expect(page.context().pages()).toHaveLength(1);
  },
);

test("a kiosk's last page says that an advance payment is still missing", async () => {
  const page = await bookPrepaid();
  // Starts the payment and goes back without paying. The app has then saved that a payment was started.
  await page.getByRole("button", { name: /^Pay €/ }).click();
  await page.getByLabel("Card number").waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "Pay later", exact: true }).click();
  await page.getByText("not paid yet").waitFor();
  // Expects a date and time in a form such as "Monday 2 March, 10:30".
  await page.getByText(/Appointments that are not paid for by \w+ \d+ \w+, \d+:\d+ will be cancelled\./).waitFor();
  await expectAccessibleWithoutOverflow(page);
  await app.advanceTime(11);
  await page.waitForURL(/#search/);
});

test("when one of two appointments is cancelled, a kiosk says which one is still booked", async () => {
  const criteria = "all_typologyids[]=10&all_typologyids[]=30&all_activityids[]=104&all_activityids[]=304";
  const page = await bookPrepaid(criteria, "availabilities-multiple-btn");
  const payButtons = page.getByRole("button", { name: "Pay now", exact: true });
  await expect.poll(() => payButtons.count()).toBe(2);
  // A Map keeps the order of insertion, so the last value is the appointment that was added last,
  // here one of the two just booked.
  const [cancelledAppointment] = [...appointments(app.platform.clinic).values()].slice(-1);
  if (cancelledAppointment) cancelledAppointment.is_pending = appointmentStatus.cancelledByClinic;
  await page.getByText("Part of your booking was cancelled. This is still booked:").waitFor();
  expect(await payButtons.count()).toBe(1);
});

test("when one of two appointments is paid, a kiosk says that the other payment is still missing", async () => {
  const criteria = "all_typologyids[]=10&all_typologyids[]=30&all_activityids[]=104&all_activityids[]=304";
  const page = await bookPrepaid(criteria, "availabilities-multiple-btn");
  const payButtons = page.getByRole("button", { name: "Pay now", exact: true });
  await expect.poll(() => payButtons.count()).toBe(2);
  const payNext = async () => {
    // A paid appointment loses its button, so `first()` picks the one that is still open, and the
    // same steps pay both in turn.
    await payButtons.first().click();
    await page.getByRole("button", { name: /^Pay €/ }).click();
    await page.getByLabel("Card number").fill("4000 0000 0000 1000");
    await page.getByRole("button", { name: /^Pay €/ }).click();
  };
  await payNext();
  await page.getByText("Paid", { exact: true }).waitFor();
  await page.getByText("not paid yet").waitFor();
  expect(await payButtons.count()).toBe(1);
  await payNext();
  await page.getByText("Your appointment is booked.").waitFor();
  expect(await page.getByText("Paid", { exact: true }).count()).toBe(2);
});
