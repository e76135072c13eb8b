/*
 * Tests the conversations between patients and doctors at #talk_doctor, from the first question to
 * the reply and the closing. A patient's question goes through the form, or straight to the
 * platform where a test needs many of them, and the replies of the doctor come from the platform
 * after its time has moved on. Several tests make a request fail, hold it back or lose its
 * response, and then check that the text is still there and was not sent twice. openConversation
 * prepares an open conversation for the tests about refreshing and typing.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { demoPassword } from "../platform/demo/people.ts";
import {
  expectAccessibleWithoutOverflow,
  getByTestId,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

const app = setUpBrowserTests();

test.each(viewports)(
  "on %s a patient asks a doctor a question, reads the reply and closes the conversation",
  async (_name, viewport) => {
    const page = await app.open("#login", viewport);
    await app.signIn(page);
    // Playwright ignores the exact option for a regular expression, so a pattern such as /My
    // tablets/ also finds a button with a longer name.
    const clickButton = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
    // Changing the hash moves to another page of the app without loading the document again, so
    // the signed-in state in memory is kept.
    await page.evaluate(() => location.assign("#talk_doctor"));
    await clickButton(/Dr. Elena Marchetti/);
    await page.getByLabel("What is it about?").fill("My tablets");
    // A subject alone is not enough. The button stays disabled until the message has a text too.
    expect(await page.getByRole("button", { name: "Send", exact: true }).isDisabled()).toBe(true);
    await page.getByLabel("Your message").fill("Before or after dinner?");
    await expectAccessibleWithoutOverflow(page);

    // A refused question stays in the form. A question whose response is lost is not sent twice.
    const refusal = { result: "ERROR", msg: "Please try again in a minute." };
    // The refusal arrives with status 200, so the app must recognise it by the result in the body.
    // Nothing removes the failure before the next press, so the test relies on it being used up by
    // one request.
    app.platform.control({ fail: [{ match: "POST talkToDoctor", status: 200, answer: refusal }] });
    await clickButton("Send");
    await page.getByText("Please try again in a minute.").waitFor();
    await page.route(
      /talkToDoctor\/issues/,
      async (route) => {
        // Passes the request on to the platform, which therefore stores the question. The abort
        // that follows lets the page see a broken connection instead of the response.
        await route.fetch();
        await route.abort();
      },
      { times: 1 },
    );
    await clickButton("Send");
    // The page must find out that the question has arrived, although it never received the
    // response to it.
    await page.getByText("Conversation open").waitFor();
    await page.getByRole("status").getByText("Sent").waitFor();
    await expectAccessibleWithoutOverflow(page);

    // No doctor signs in during this test. The platform supplies the reply once ten seconds have
    // passed.
    await app.advanceTime(10);
    await clickButton(/Dr. Elena Marchetti/);
    await clickButton(/My tablets/);
    await page.getByText("go on as we agreed").waitFor();
    await page.getByRole("heading", { name: "Dr. Elena Marchetti" }).waitFor();
    await page.getByText("My tablets").waitFor();
    await page.getByLabel("Type a message").fill("Thank you");
    await clickButton("Send");
    await page.locator(".chat-me").getByText("Sent").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await page.goBack();
    await page.getByRole("button", { name: "Close the conversation" }).waitFor();
    // Exactly one conversation proves that the question with the lost response was not sent a
    // second time.
    expect(await page.getByRole("article").count()).toBe(1);
    await clickButton("Close the conversation");
    // The dialog names both the doctor and the subject, so that the patient can see which
    // conversation is about to be closed.
    await page.getByRole("dialog").getByText("Dr. Elena Marchetti, My tablets").waitFor();
    await clickButton("Yes");
    await page.getByRole("heading", { name: "Earlier conversations" }).waitFor();
    await page.getByRole("button", { name: "Ask a new question" }).waitFor();
    await expectAccessibleWithoutOverflow(page);
  },
);

test("a doctor on a phone sees the patient's name while replying, and returns to the same position in the list", async () => {
  const patientPage = await app.open("#login");
  await app.signIn(patientPage);
  // The app's own request provides the address and the authorization that the direct calls below
  // need. The wait starts before the page change, so that the request is not missed.
  const conversationRequest = patientPage.waitForRequest(/talkToDoctor\/issues/);
  await patientPage.evaluate(() => location.assign("#talk_doctor"));
  const request = await conversationRequest;
  const headers = {
    authorization: (await request.allHeaders()).authorization ?? "",
    "content-type": "application/json",
  };
  // Sends nine questions of 3200 characters each (16 characters, repeated 200 times), which makes
  // the list much longer than a phone screen. Each call is awaited, so the questions arrive in the
  // order of their numbers.
  for (let number = 1; number < 10; number++) {
    const question = { resourceid: "301", subject: `Question ${number}`, note: "How much of it? ".repeat(200) };
    await fetch(request.url(), { method: "POST", headers, body: JSON.stringify(question) });
  }
  const page = await app.open("#login", phone);
  await app.signIn(page, "doctor");
  await page.evaluate(() => location.assign("#talk_doctor"));
  const questionButton = page.getByRole("button", { name: /Question 7/ });
  await questionButton.click();
  await page.getByLabel("Type a message").fill("Half the dose");
  // Checked while the field still has the focus, because that is when the name could be scrolled
  // out of sight.
  expect(await isVisibleOnScreen(page.getByRole("heading", { name: "Anna Rinaldi" }))).toBe(true);
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await questionButton.getByText("Your message has not been sent yet").waitFor();
  // Being in the document is not enough here. The button must lie within the visible part of the
  // screen, which shows that the list has returned to its earlier position.
  await expect.poll(() => isVisibleOnScreen(questionButton)).toBe(true);
  // Every conversation may have its own closing button, so the search is limited to the article
  // that contains question 7.
  await page.getByRole("article").filter({ has: questionButton }).getByText("Close the conversation").click();
  await page.getByRole("dialog").getByText("If you close the conversation, it will be deleted.").waitFor();
  // The conversation has to stay open, because the following steps return to its unsent answer.
  await page.getByRole("button", { name: "No", exact: true }).click();

  // The app asks before signing out, because the unsent message would be lost.
  await page.getByRole("button", { name: "Menu" }).click();
  await getByTestId(page, "logout-button").click();
  await page.getByRole("dialog").getByText("Your answer to a patient has not been sent yet").waitFor();
  await page.getByRole("button", { name: "Open the answer" }).click();
  await expect.poll(() => page.getByLabel("Type a message").inputValue()).toBe("Half the dose");

  // The patient closes the conversation meanwhile. The doctor can still read the unsent text.
  const closeUrl = `${request.url().replace(/issues.*/, "issues/")}${page.url().split("/").at(-1)}/_close`;
  // Uses the patient's authorization and bypasses the doctor's page, which therefore does not know
  // yet that the conversation is closed.
  await fetch(closeUrl, { method: "PUT", headers, body: JSON.stringify({ resourceid: "301" }) });
  // The page learns of the closing when the doctor comes back to it after two minutes.
  await app.hideAndReturn(page, 120);
  await page.getByText("This conversation is closed. Your message was not sent:").waitFor();
  await page.getByText("Half the dose").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await page.getByRole("heading", { name: "Earlier conversations" }).waitFor();
  // The heading above shows that the list is there, so a count of zero means that the closed
  // conversation no longer carries the mark of an unsent answer.
  expect(await page.getByText("Your message has not been sent yet").count()).toBe(0);
});

/** Asks a doctor a question as a patient, opens the conversation, and returns its message field. */
async function openConversation(page: Page) {
  // Expects the sign-in page to be open, as every caller opens #login first.
  await app.signIn(page);
  const clickButton = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
  await page.evaluate(() => location.assign("#talk_doctor"));
  await clickButton(/Dr. Elena Marchetti/);
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before or after dinner?");
  await clickButton("Send");
  // A click in Playwright waits for its target, so no separate wait is needed while the question
  // is being sent and the list is being updated.
  await clickButton(/Dr. Elena Marchetti/);
  await clickButton(/My tablets/);
  // A locator looks for its element again at each use, so callers can keep it even if the page
  // replaces the field during a refresh.
  return page.getByLabel("Type a message");
}

test("a new reply appears when the patient returns, and the unsent text is kept", async () => {
  const page = await app.open("#login", phone);
  const field = await openConversation(page);
  await field.fill("And water?");
  // "water?" has six letters and signs, so six steps to the left put the cursor between "And " and
  // "water?".
  for (let letter = 0; letter < "water?".length; letter++) await field.press("ArrowLeft");
  await app.hideAndReturn(page, 120);
  await page.getByRole("paragraph").getByText("go on as we agreed").waitFor();
  // Types into whatever has the focus, without clicking the field again. "And with water?" can
  // only result if both the focus and the cursor position survived the refresh.
  await page.keyboard.type("with ");
  expect(await field.inputValue()).toBe("And with water?");
});

test("a conversation refreshes when the patient returns after sending a message", async () => {
  const page = await app.open("#login");
  const field = await openConversation(page);
  await field.fill("And with water?");
  // Tab moves from the field to the next control and Enter presses it, so the message is sent by
  // keyboard and the focus is no longer in the field.
  await field.press("Tab");
  await page.keyboard.press("Enter");
  await page.locator(".chat-me").getByText("Sent").waitFor();
  await field.fill("And one more");
  // Leaves the app for 20 seconds, as for reading a message.
  await app.hideAndReturn(page, 20);
  await page.getByText("go on as we agreed").first().waitFor();
  expect(await field.inputValue()).toBe("And one more");
});

test("a reply appears in an open conversation without moving the page or interrupting the typing", async () => {
  const page = await app.open("#login", phone);
  const field = await openConversation(page);
  // 3200 characters make the conversation taller than the phone screen, so that there is something
  // to scroll.
  await field.fill("How much of it? ".repeat(200));
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.locator(".chat-me").getByText("Sent").waitFor();
  await field.fill("And with");
  // The content scrolls inside this element and not in the window, so scrolling the window would
  // have no effect on the messages.
  await page.locator("#main-wrapper-content-region").evaluate((region) => region.scrollTo(0, 300));
  // Measures the distance of the last own message from the top of the screen. Rounding ignores
  // differences of a fraction of a pixel, and a message without a box counts as 0.
  const getMessagePosition = async () => Math.round((await page.locator(".chat-me").last().boundingBox())?.y ?? 0);
  const previousPosition = await getMessagePosition();
  const doctorMessages = page.locator(".chat-not-me");
  // Makes sure that the reply found below is new and was not already in the conversation.
  expect(await doctorMessages.count()).toBe(0);
  // The page stays visible this time, so it has to fetch the reply by itself while the patient is
  // typing.
  await app.advanceTime(31);
  await doctorMessages.getByText("go on as we agreed").first().waitFor();
  expect(await getMessagePosition()).toBe(previousPosition);
  // The field is not focused again, so the reply must not have taken the focus away. "And with"
  // plus " water?" gives the expected text.
  await page.keyboard.type(" water?");
  expect(await field.inputValue()).toBe("And with water?");
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await page.getByText("Your message has not been sent yet").waitFor();
});

test("unsent messages are kept when the user has to sign in again", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  const clickButton = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
  const getFieldText = (label: string) => page.getByLabel(label).inputValue();
  // Ends the session on the request that matches, presses Send, and signs in again on the page to
  // which the app has led. Callers then check that the form has its text back. The match must name
  // the request that this form sends: POST for a new question, PUT for a message in a
  // conversation.
  const sendWithExpiredSession = async (match: string) => {
    // The expired session is reported in the body of a response with status 200, so the HTTP
    // status alone would not reveal it.
    const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
    app.platform.control({ fail: [{ match, status: 200, answer: response }] });
    await clickButton("Send");
    await page.waitForURL(/#login/);
    await app.signIn(page);
  };
  await page.evaluate(() => location.assign("#talk_doctor"));
  await clickButton(/Dr. Elena Marchetti/);
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before dinner?");
  await sendWithExpiredSession("POST talkToDoctor");
  expect([await getFieldText("What is it about?"), await getFieldText("Your message")]).toEqual([
    "My tablets",
    "Before dinner?",
  ]);

  // Going back while the question is being sent does not leave a loading page.
  app.platform.control({ delay: 500 });
  // The click does not wait for the delayed response, so the next line leaves the form while the
  // question is still on its way.
  await clickButton("Send");
  await page.evaluate(() => location.assign("#talk_doctor"));
  await page.getByRole("heading", { name: "Talk to a doctor" }).waitFor();
  // Removes the delay again, because the setting would also slow down the steps below.
  app.platform.control({ delay: 0 });
  await page.reload();
  await clickButton(/Dr. Elena Marchetti/);
  // The question was sent although the page had been left, so its conversation is found after the
  // reload.
  await clickButton(/My tablets/);
  await page.getByLabel("Type a message").fill("Thank you");
  await sendWithExpiredSession("PUT talkToDoctor");
  expect(await getFieldText("Type a message")).toBe("Thank you");

  await page.evaluate(() => location.assign("#contactus"));
  await page.getByLabel("Your message").fill("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.evaluate(() => location.assign("#talk_doctor"));
  await page.getByRole("heading", { name: "Talk to a doctor" }).waitFor();
  await page.goBack();
  // The reason is still chosen after a visit to another page and back. It is needed for the next
  // press to get as far as the request.
  await page.getByText("A bill", { exact: true }).waitFor();
  await sendWithExpiredSession("send_support_mail");
  expect(await getFieldText("Your message")).toBe("I cannot find my bill.");
  // Puts the entries of both storages into one string, so that a text is found under whatever key
  // it is stored.
  const storedData = await page.evaluate(() => JSON.stringify([{ ...sessionStorage }, { ...localStorage }]));
  // The texts outlast a sign-in, but they must not be readable in the browser's storage.
  expect(storedData).not.toMatch(/Before dinner|cannot find my bill/);
});

// Each row holds the words for the title and the way in which the user leaves the sign-in page.
test.each([
  ["follows a link", (page: Page) => page.evaluate(() => location.assign("#talk_doctor"))],
  [
    "uses the menu",
    async (page: Page) => {
      await page.getByRole("button", { name: "More" }).click();
      await page.getByRole("menuitem", { name: "Talk to a doctor" }).click();
    },
  ],
])("a user who %s during the sign-in is also signed in on the page that opens", async (_name, openConversations) => {
  const page = await app.open("#login");
  // The executor of a promise runs at once, so the real function has replaced this empty one
  // before any request is intercepted.
  let releaseSignIn = () => {};
  const signInReleased = new Promise<void>((resolve) => {
    releaseSignIn = resolve;
  });
  // Holds the sign-in request back until the next page asks for its files. This fixes an order
  // that would otherwise depend on chance: the user leaves first, then the response arrives, then
  // the new page starts.
  await page.route(/fn=login/, async (route) => {
    await signInReleased;
    await route.continue();
  });
  // Delays the script and the style sheet of the page until the response to the sign-in has arrived. The wait begins
  // here, because the response may arrive before the second file is requested.
  const signInResponse = page.waitForResponse(/fn=login/);
  await page.route(/assets\/talk_doctor/, async (route) => {
    // Runs for each file of the page. Resolving a promise again has no effect, and the second file
    // does not wait if the response is already there.
    releaseSignIn();
    await signInResponse;
    await route.continue();
  });
  const form = page.getByRole("main");
  // Fills in the form by hand instead of calling app.signIn, because the test has to act between
  // the press and the response.
  await form.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await form.locator("input[type=password]").fill(demoPassword);
  const signInRequest = page.waitForRequest(/fn=login/);
  await form.getByRole("button", { name: "Sign in" }).click();
  // The sign-in must be under way before the user leaves, otherwise the test would only open the
  // page as a visitor.
  await signInRequest;
  await openConversations(page);
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).waitFor();
});
