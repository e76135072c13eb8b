import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { demoPassword } from "../platform/demo/people.ts";
import { expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

test.each(sizes)(
  "on %s a patient asks a doctor, reads the answer and closes the conversation",
  async (_name, viewport) => {
    const page = await app.open("#login", viewport);
    await app.signIn(page);
    const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
    await page.evaluate(() => location.assign("#talk_doctor"));
    await press(/Dr. Elena Marchetti/);
    await page.getByLabel("What is it about?").fill("My tablets");
    expect(await page.getByRole("button", { name: "Send", exact: true }).isDisabled()).toBe(true);
    await page.getByLabel("Your message").fill("Before or after dinner?");
    await expectNoBarriers(page);

    // A refused question stays where it was typed; one whose answer gets lost is not asked twice.
    const refused = { result: "ERROR", msg: "Please try again in a minute." };
    app.platform.control({ fail: [{ match: "POST talkToDoctor", status: 200, answer: refused }] });
    await press("Send");
    await page.getByText("Please try again in a minute.").waitFor();
    await page.route(
      /talkToDoctor\/issues/,
      async (route) => {
        await route.fetch();
        await route.abort();
      },
      { times: 1 },
    );
    await press("Send");
    await page.getByText("Conversation open").waitFor();
    await page.getByRole("status").getByText("Sent").waitFor();
    await expectNoBarriers(page);

    await app.pass(10);
    await press(/Dr. Elena Marchetti/);
    await press(/My tablets/);
    await page.getByText("go on as we agreed").waitFor();
    await page.getByRole("heading", { name: "Dr. Elena Marchetti" }).waitFor();
    await page.getByText("My tablets").waitFor();
    await page.getByLabel("Type a message").fill("Thank you");
    await press("Send");
    await page.locator(".chat-me").getByText("Sent").waitFor();
    await expectNoBarriers(page);
    await page.goBack();
    await page.getByRole("button", { name: "Close the conversation" }).waitFor();
    expect(await page.getByRole("article").count()).toBe(1);
    await press("Close the conversation");
    await page.getByRole("dialog").getByText("Dr. Elena Marchetti, My tablets").waitFor();
    await press("Yes");
    await page.getByRole("heading", { name: "Earlier conversations" }).waitFor();
    await page.getByRole("button", { name: "Ask a new question" }).waitFor();
    await expectNoBarriers(page);
  },
);

test("a doctor who answers on a phone sees whom, and finds the list as it stood", async () => {
  const patient = await app.open("#login");
  await app.signIn(patient);
  const asked = patient.waitForRequest(/talkToDoctor\/issues/);
  await patient.evaluate(() => location.assign("#talk_doctor"));
  const request = await asked;
  const headers = {
    authorization: (await request.allHeaders()).authorization ?? "",
    "content-type": "application/json",
  };
  for (let number = 1; number < 10; number++) {
    const question = { resourceid: "301", subject: `Question ${number}`, note: "How much of it? ".repeat(200) };
    await fetch(request.url(), { method: "POST", headers, body: JSON.stringify(question) });
  }
  const page = await app.open("#login", phone);
  await app.signIn(page, "doctor");
  await page.evaluate(() => location.assign("#talk_doctor"));
  const question = page.getByRole("button", { name: /Question 7/ });
  await question.click();
  await page.getByLabel("Type a message").fill("Half the dose");
  expect(await isSeen(page.getByRole("heading", { name: "Anna Rinaldi" }))).toBe(true);
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await question.getByText("Your message has not been sent yet").waitFor();
  await expect.poll(() => isSeen(question)).toBe(true);
  await page.getByRole("article").filter({ has: question }).getByText("Close the conversation").click();
  await page.getByRole("dialog").getByText("Your last message has not been sent yet, and will be deleted.").waitFor();
  await page.getByRole("button", { name: "No", exact: true }).click();

  // Signing out would take the answer along.
  await page.getByRole("button", { name: "Menu" }).click();
  await hook(page, "logout-button").click();
  await page.getByRole("dialog").getByText("Your answer to a patient has not been sent yet").waitFor();
  await page.getByRole("button", { name: "Open the answer" }).click();
  await expect.poll(() => page.getByLabel("Type a message").inputValue()).toBe("Half the dose");

  // The patient closes the conversation meanwhile: what was written stays to be read.
  const close = `${request.url().replace(/issues.*/, "issues/")}${page.url().split("/").at(-1)}/_close`;
  await fetch(close, { method: "PUT", headers, body: JSON.stringify({ resourceid: "301" }) });
  await app.lookAway(page, 120);
  await page.getByText("This conversation is closed. Your message was not sent:").waitFor();
  await page.getByText("Half the dose").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await page.getByRole("heading", { name: "Earlier conversations" }).waitFor();
  expect(await page.getByText("Your message has not been sent yet").count()).toBe(0);
});

/** A patient who has asked a doctor, and is about to write more. Answers with the field. */
async function openConversation(page: Page) {
  await app.signIn(page);
  const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
  await page.evaluate(() => location.assign("#talk_doctor"));
  await press(/Dr. Elena Marchetti/);
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before or after dinner?");
  await press("Send");
  await press(/Dr. Elena Marchetti/);
  await press(/My tablets/);
  return page.getByLabel("Type a message");
}

test("an answer that came meanwhile stands there when the patient looks again, beside what was typed", async () => {
  const page = await app.open("#login", phone);
  const field = await openConversation(page);
  await field.fill("And water?");
  for (let letter = 0; letter < "water?".length; letter++) await field.press("ArrowLeft");
  await app.lookAway(page, 120);
  await page.getByRole("paragraph").getByText("go on as we agreed").waitFor();
  await page.keyboard.type("with ");
  expect(await field.inputValue()).toBe("And with water?");
});

test("a conversation goes on for whoever has written in it and looks away", async () => {
  const page = await app.open("#login");
  const field = await openConversation(page);
  await field.fill("And with water?");
  await field.press("Tab");
  await page.keyboard.press("Enter");
  await page.locator(".chat-me").getByText("Sent").waitFor();
  await field.fill("And one more");
  // Long enough to read a message elsewhere.
  await app.lookAway(page, 20);
  await page.getByText("go on as we agreed").first().waitFor();
  expect(await field.inputValue()).toBe("And one more");
});

test("an answer comes to whoever has the conversation open, while they type and where they read", async () => {
  const page = await app.open("#login", phone);
  const field = await openConversation(page);
  await field.fill("How much of it? ".repeat(200));
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.locator(".chat-me").getByText("Sent").waitFor();
  await field.fill("And with");
  await page.locator("#main-wrapper-content-region").evaluate((region) => region.scrollTo(0, 300));
  const place = async () => Math.round((await page.locator(".chat-me").last().boundingBox())?.y ?? 0);
  const before = await place();
  const answers = page.locator(".chat-not-me");
  expect(await answers.count()).toBe(0);
  await app.pass(31);
  await answers.getByText("go on as we agreed").first().waitFor();
  expect(await place()).toBe(before);
  await page.keyboard.type(" water?");
  expect(await field.inputValue()).toBe("And with water?");
  await page.getByRole("button", { name: "Back to conversations" }).click();
  await page.getByText("Your message has not been sent yet").waitFor();
});

test("whoever has to sign in again finds the question, the message and the support text as they were", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();
  const text = (label: string) => page.getByLabel(label).inputValue();
  const sendAfterTheSession = async (match: string) => {
    const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
    app.platform.control({ fail: [{ match, status: 200, answer }] });
    await press("Send");
    await page.waitForURL(/#login/);
    await app.signIn(page);
  };
  await page.evaluate(() => location.assign("#talk_doctor"));
  await press(/Dr. Elena Marchetti/);
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before dinner?");
  await sendAfterTheSession("POST talkToDoctor");
  expect([await text("What is it about?"), await text("Your message")]).toEqual(["My tablets", "Before dinner?"]);

  // Whoever goes back while it is being sent is not left with a page that waits.
  app.platform.control({ delay: 500 });
  await press("Send");
  await page.evaluate(() => location.assign("#talk_doctor"));
  await page.getByRole("heading", { name: "Talk to a doctor" }).waitFor();
  app.platform.control({ delay: 0 });
  await page.reload();
  await press(/Dr. Elena Marchetti/);
  await press(/My tablets/);
  await page.getByLabel("Type a message").fill("Thank you");
  await sendAfterTheSession("PUT talkToDoctor");
  expect(await text("Type a message")).toBe("Thank you");

  await page.evaluate(() => location.assign("#contactus"));
  await page.getByLabel("Your message").fill("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.evaluate(() => location.assign("#talk_doctor"));
  await page.getByRole("heading", { name: "Talk to a doctor" }).waitFor();
  await page.goBack();
  await page.getByText("A bill", { exact: true }).waitFor();
  await sendAfterTheSession("send_support_mail");
  expect(await text("Your message")).toBe("I cannot find my bill.");
  const stores = await page.evaluate(() => JSON.stringify([{ ...sessionStorage }, { ...localStorage }]));
  expect(stores).not.toMatch(/Before dinner|cannot find my bill/);
});

test.each([
  ["follows a link", (page: Page) => page.evaluate(() => location.assign("#talk_doctor"))],
  [
    "uses the menu",
    async (page: Page) => {
      await page.getByRole("button", { name: "More" }).click();
      await page.getByRole("menuitem", { name: "Talk to a doctor" }).click();
    },
  ],
])("whoever %s while the sign-in is on its way gets there, signed in", async (_name, goOn) => {
  const page = await app.open("#login");
  let letIn = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    letIn = resolve;
  });
  await page.route(/fn=login/, async (route) => {
    await isAnswered;
    await route.continue();
  });
  await page.route(/assets\/talk_doctor/, async (route) => {
    letIn();
    await page.waitForResponse(/fn=login/);
    await route.continue();
  });
  const form = page.getByRole("main");
  await form.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await form.locator("input[type=password]").fill(demoPassword);
  const asked = page.waitForRequest(/fn=login/);
  await form.getByRole("button", { name: "Sign in" }).click();
  await asked;
  await goOn(page);
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).waitFor();
});
