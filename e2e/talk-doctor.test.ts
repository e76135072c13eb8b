import { expect, test } from "vitest";
import { expectNoBarriers, journeys, sizes } from "./journey.ts";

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
    await expectNoBarriers(page);

    await app.pass(10);
    await press(/Dr. Elena Marchetti/);
    await press(/My tablets/);
    await page.getByText("go on as we agreed").waitFor();
    await page.getByLabel("Type a message").fill("Thank you");
    await press("Send");
    await page.locator(".chat-me").getByText("Sent").waitFor();
    await expectNoBarriers(page);
    await page.goBack();
    await page.getByRole("button", { name: "Close the conversation" }).waitFor();
    expect(await page.getByRole("article").count()).toBe(1);
    await press("Close the conversation");
    await press("Yes");
    await page.getByRole("heading", { name: "Earlier conversations" }).waitFor();
    await page.getByRole("button", { name: "Ask a new question" }).waitFor();
    await expectNoBarriers(page);
  },
);
