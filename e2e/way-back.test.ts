/*
 * Checks where the browser's way back leads after the app has moved somebody on: after a redirect,
 * a conversation, a moved appointment or a sign-out. The tests build up a history by setting the
 * hash, then go back and compare the hash or wait for content of the expected page. An address
 * that redirects must not stay in the history, because going back to it would only lead forward
 * again.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { hook, journeys } from "./journey.ts";

const app = journeys();

const place = (page: Page) => page.evaluate(() => location.hash);
/**
 * Setting the hash adds a history entry without loading the document again, so signed-in pages
 * keep their state. Setting the hash that is already there adds nothing.
 */
const type = (page: Page, route: string) =>
  page.evaluate((typed) => {
    location.hash = typed;
  }, route);

/** Pages of earlier years, records that are not there, and what belongs to somebody else: each leads on by itself. */
const leadOn: Record<string, [from: string, to: Record<string, RegExp>]> = {
  patient: [
    "#contactus",
    {
      "talk_doctor/start": /^#talk_doctor$/,
      "talk_doctor/issues/resource/999": /^#talk_doctor$/,
      "talk_doctor/issue/999": /^#talk_doctor$/,
      "reservations/query/x": /^#reservations$/,
      "profile/family/1017": /^#profile\/family\/list/,
      "profile/invitation": /^#reservations/,
      cancel: /^#reservations$/,
      patients: /^#search/,
    },
  ],
  doctor: ["#profile/edit", { talk_doctor: /^#talk_doctor\/issues/, agenda: /^#agenda\/query/, patients: /^#agenda/ }],
};

test.each(Object.entries(leadOn))(
  "a %s who goes back from where an address led is not led there again",
  async (who, [from, addresses]) => {
    const page = await app.open("#login");
    await app.signIn(page, who);
    for (const [address, target] of Object.entries(addresses)) {
      // Only the first round really moves here. Later rounds already stand on `from`, because the
      // previous one ended by going back to it.
      await type(page, from);
      await page.locator("#main-region h1").first().waitFor();
      await type(page, address);
      await expect.poll(() => place(page), { message: address }).toMatch(target);
      await page.locator("#main-region h1").first().waitFor();
      await page.goBack();
      // One step must be enough. For example, `#contactus` followed by `profile/family/1017` ends
      // on the family list, and going back must give `#contactus` again, not the address with
      // 1017.
      await expect.poll(() => place(page), { message: `back from ${address}` }).toBe(from);
    }
  },
);

test("whoever has asked a doctor leaves the conversations by going back, and finds them from a link's", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  await type(page, "#contactus");
  await page.getByLabel("Your message").waitFor();
  await type(page, "#talk_doctor");
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).click();
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before or after dinner?");
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByText("Conversation open").waitFor();
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).click();
  await page.getByRole("button", { name: /My tablets/ }).click();
  await page.getByLabel("Type a message").waitFor();
  const conversation = await place(page);

  const linked = await app.openBeside(page, conversation);
  await linked.getByRole("button", { name: "Back to conversations" }).click();
  await linked.getByRole("heading", { name: "Talk to a doctor" }).waitFor();

  // Checks the place before each step and gives up after five. If the contact page was not reached
  // by then, the wait for its button below fails.
  for (let steps = 0; steps < 5 && (await place(page)) !== "#contactus"; steps += 1) await page.goBack();
  await page.getByRole("button", { name: /^Reason/ }).waitFor();
});

test("whoever has moved an appointment goes back to all of them, not to the times for moving it again", async () => {
  const page = await app.open("#reservations");
  await app.signIn(page);
  const main = page.getByRole("main");
  await hook(page, "res-7003").getByRole("button").first().click();
  await main.getByRole("button", { name: "Change date" }).click();
  await main.locator("h1:focus", { hasText: "Choose a new time" }).waitFor();
  await hook(page, "availabilities-slot-btn").first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  await page.getByText("Your appointment has been moved.").waitFor();
  await page.waitForURL(/print\/7003/);
  await page.goBack();
  await hook(page, "res-7003").waitFor();
});

test("whoever signs in after a sign-out is not led to the time that the person before had chosen", async () => {
  const page = await app.open("#availabilities/query/activityid%3D102");
  await hook(page, "availabilities-slot-btn").first().click();
  await page.waitForURL(/#login/);
  await type(page, "#contactus");
  await page.getByLabel("Your message").waitFor();
  await type(page, "#login");
  await app.signIn(page);
  // The slot chosen before signing in survives the detour to the contact page, so signing in leads
  // to the summary.
  await hook(page, "summary-book-btn").waitFor();
  await hook(page, "logged-user-menu").click();
  await hook(page, "logout-button").click();
  await page.locator("#inputUserPassword").waitFor();
  // `history.state` is null for entries without a state, hence the optional chaining. Waiting for
  // the heading lets each page settle before its state is read.
  for (let steps = 0; steps < 4 && !(await page.evaluate(() => history.state?.wayBack)); steps += 1) {
    await page.goBack();
    await page.locator("#main-region h1").first().waitFor();
  }
  await page.waitForURL(/#login/);
  await app.signIn(page, "petra.lenz");
  // The second person starts at the search. Arriving at the summary would mean that the first
  // person's slot was kept.
  await page.waitForURL(/#search/);
});
