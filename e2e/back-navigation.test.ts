/*
 * Checks where the browser's back step and the page's own back buttons lead after redirects,
 * conversations, rescheduling and a sign-out. The tests move through the pages by changing the
 * hash, which adds entries to the history as a link would, and then compare the route or the
 * visible page after going back. Pages are awaited between steps, because a step back during a
 * redirect could start from the wrong entry.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { getByTestId, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

const getRoute = (page: Page) => page.evaluate(() => location.hash);
/**
 * The browser adds a missing "#" itself, so routes may be given with or without it. Start routes
 * need it, because they are compared with `location.hash`.
 */
const openRoute = (page: Page, route: string) =>
  page.evaluate((hash) => {
    location.hash = hash;
  }, route);

/** Routes that redirect to another page: old routes, missing records and pages of other users. */
const redirectsByUser: Record<string, [from: string, to: Record<string, RegExp>]> = {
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

test.each(Object.entries(redirectsByUser))(
  "a %s who goes back after a redirect is not redirected again",
  async (userName, [startRoute, targetsByRoute]) => {
    const page = await app.open("#login");
    await app.signIn(page, userName);
    for (const [route, target] of Object.entries(targetsByRoute)) {
      // From the second round on, the page is already at this route after going back, and setting
      // the same hash adds no history entry.
      await openRoute(page, startRoute);
      await page.locator("#main-region h1").first().waitFor();
      await openRoute(page, route);
      await expect.poll(() => getRoute(page), { message: route }).toMatch(target);
      await page.locator("#main-region h1").first().waitFor();
      // The redirect must replace its own entry. If it added one, the step back would reach the
      // old route, which would redirect forward again, and the start route would not come back.
      await page.goBack();
      await expect.poll(() => getRoute(page), { message: `back from ${route}` }).toBe(startRoute);
    }
  },
);

test("going back from a conversation that was opened by a link shows the list, and otherwise the previous page", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  await openRoute(page, "#contactus");
  await page.getByLabel("Your message").waitFor();
  await openRoute(page, "#talk_doctor");
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).click();
  await page.getByLabel("What is it about?").fill("My tablets");
  await page.getByLabel("Your message").fill("Before or after dinner?");
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByText("Conversation open").waitFor();
  await page.getByRole("button", { name: /Dr. Elena Marchetti/ }).click();
  await page.getByRole("button", { name: /My tablets/ }).click();
  await page.getByLabel("Type a message").waitFor();
  // Read only after the message field is visible, so that the route is that of the conversation.
  const conversationRoute = await getRoute(page);

  // This window has no earlier page of the site in its history, so the button has to open the list
  // instead of going back.
  const otherWindow = await app.openAnotherWindow(page, conversationRoute);
  await otherWindow.getByRole("button", { name: "Back to conversations" }).click();
  await otherWindow.getByRole("heading", { name: "Talk to a doctor" }).waitFor();

  // The number of entries in between is not fixed, so this steps back until the contact page
  // appears. The limit of five ends the loop if it does not, and the next line then fails.
  for (let stepsBack = 0; stepsBack < 5 && (await getRoute(page)) !== "#contactus"; stepsBack += 1) await page.goBack();
  await page.getByRole("button", { name: /^Reason/ }).waitFor();
});

test("going back after rescheduling shows the list of appointments, not the slots", async () => {
  const page = await app.open("#reservations");
  await app.signIn(page);
  const main = page.getByRole("main");
  await getByTestId(page, "res-7003").getByRole("button").first().click();
  await main.getByRole("button", { name: "Change date" }).click();
  // The focused heading shows that the slots have replaced the appointment's details before one is
  // chosen.
  await main.locator("h1:focus", { hasText: "Choose a new time" }).waitFor();
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Move to/ })
    .click();
  await page.getByText("Your appointment has been moved.").waitFor();
  await page.waitForURL(/print\/7003/);
  // A single step back must reach the list, so the page with the slots may not remain in the
  // history before the confirmation.
  await page.goBack();
  await getByTestId(page, "res-7003").waitFor();
});

test("after a sign-out the next user is not taken to the slot that the previous one had chosen", async () => {
  const page = await app.open("#availabilities/query/activityid%3D102");
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await page.waitForURL(/#login/);
  // Leaves the sign-in page and opens it again, to check that the chosen slot is still remembered
  // for the same visitor.
  await openRoute(page, "#contactus");
  await page.getByLabel("Your message").waitFor();
  await openRoute(page, "#login");
  await app.signIn(page);
  await getByTestId(page, "summary-book-btn").waitFor();
  await getByTestId(page, "logged-user-menu").click();
  await getByTestId(page, "logout-button").click();
  await page.locator("#inputUserPassword").waitFor();
  // The browser keeps a state with each history entry, so an old sign-in entry can still hold the
  // return route after the sign-out. This looks for such an entry within four steps.
  for (let stepsBack = 0; stepsBack < 4 && !(await page.evaluate(() => history.state?.returnRoute)); stepsBack += 1) {
    await page.goBack();
    await page.locator("#main-region h1").first().waitFor();
  }
  await page.waitForURL(/#login/);
  // Another user signs in from that entry and must land on the search, not on the summary of the
  // first user's slot.
  await app.signIn(page, "petra.lenz");
  await page.waitForURL(/#search/);
});
