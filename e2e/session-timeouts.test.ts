/*
 * Checks what happens in one or several browser windows when a session nears its time limit, is
 * extended, ends or passes to another user. Windows opened from one another share a session, so a
 * step in one is followed by a wait for its effect in the other. Tests first set the time limit on
 * the platform, then sign in, then move the clock instead of waiting. Later tests let the session
 * expire completely and check what is shown before and after the next sign-in.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, getByTestId, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests({ clock: "2026-02-06T09:00:10Z" });

/**
 * The limit is in seconds. The steps of 575 and 580 seconds below leave 25 and 20 seconds, which
 * is inside the period of the warning but before the end of the session.
 */
const idleLimit = { sessionLimits: { idle: 600 } };
const warning = (page: Page) => page.getByRole("dialog").filter({ hasText: "Are you still there?" });
const getPasswordField = (page: Page) => page.locator("input[type=password]");

/**
 * Moves the clock once for all windows and then waits for them together, so the time that passes
 * while waiting is not added up window by window.
 */
async function waitForWarning(...windows: Page[]): Promise<void> {
  await app.advanceTime(580);
  await Promise.all(windows.map((page) => warning(page).waitFor()));
}

/** Opens two windows of a patient and waits until both show the warning before the session expires. */
async function openIdleWindows(): Promise<[Page, Page]> {
  app.platform.control(idleLimit);
  const firstWindow = await app.open("#login");
  await app.signIn(firstWindow);
  const secondWindow = await app.openAnotherWindow(firstWindow);
  // The second window must have taken over the session before the clock moves. Otherwise it would
  // have no session to warn about.
  await secondWindow.locator("[data-e2eid=logged-user-menu]").waitFor();
  await waitForWarning(firstWindow, secondWindow);
  return [firstWindow, secondWindow];
}

async function extendSession(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Keep me signed in" }).click();
  // Takes the last message, because one from an earlier extension may still be in the page.
  await page.getByText("You stay signed in.").last().waitFor();
}

test("two windows share a session: it is extended and ended in both, and the next session has its own time limit", async () => {
  const [firstWindow, secondWindow] = await openIdleWindows();
  await extendSession(firstWindow);
  // Nobody has clicked in this window, so the warning can disappear just because the extension in
  // the other window has reached it.
  await warning(secondWindow).waitFor({ state: "detached" });
  // After this wait the session would have expired if the first window had not extended it.
  await waitForWarning(firstWindow, secondWindow);
  // Repeats the extension with the roles exchanged, so it is proved in both directions.
  await extendSession(secondWindow);
  await warning(firstWindow).waitFor({ state: "detached" });

  await firstWindow.locator("[data-e2eid=logged-user-menu]").click();
  await firstWindow.locator("[data-e2eid=logout-button]").click();
  await Promise.all([firstWindow, secondWindow].map((page) => getPasswordField(page).waitFor()));
  await secondWindow.getByText("You have signed out in another window.").waitFor();

  // Set after signing out, so it applies to the next session. With 29 seconds the warning appears
  // without moving the clock, and the pattern accepts 10 to 29 seconds. A window that still used
  // the old limit of 600 would show no warning.
  app.platform.control({ sessionLimits: { idle: 29 } });
  await app.signIn(secondWindow);
  await firstWindow.locator("[data-e2eid=logged-user-menu]").waitFor();
  await warning(secondWindow)
    .getByText(/^[12]\d seconds$/)
    .waitFor();
});

test.each(viewports)(
  "on %s the warning before the session expires does not interrupt typing, and typing does not close the warning",
  async (_, viewport) => {
    app.platform.control(idleLimit);
    const page = await app.open("#login", viewport);
    await app.signIn(page);
    await page.evaluate(() => location.assign("#contactus"));
    const message = page.getByLabel("Your message");
    await message.click();
    await app.advanceTime(575);
    await warning(page).waitFor();
    // Types through the keyboard and not into a given field, so the text goes wherever the focus
    // is. If the warning had taken the focus, Enter could press its button and the text would be
    // missing from the field.
    await page.keyboard.type("It still hurts ");
    await page.keyboard.press("Enter");
    await expectAccessibleWithoutOverflow(page);
    expect(await message.inputValue()).toBe("It still hurts \n");
    // Tabbing out of the last field of the form moves the focus to the warning.
    const containsFocus = (locator: Locator) => locator.evaluate((element) => element.contains(document.activeElement));
    const hasDialogFocus = () => containsFocus(warning(page));
    expect(await hasDialogFocus()).toBe(false);
    await page.keyboard.press("Tab");
    await expect.poll(hasDialogFocus).toBe(true);
    // Pressing Escape again does not close the warning.
    for (const _press of [1, 2, 3]) await page.keyboard.press("Escape");
    await extendSession(page);
    await warning(page).waitFor({ state: "detached" });
    // The warning held the focus when it closed. The focus must return to the main part, so that a
    // keyboard user can go on from there.
    expect(await containsFocus(page.getByRole("main"))).toBe(true);

    // Extending the session by click keeps the focus in the field.
    await message.click();
    await app.advanceTime(575);
    await extendSession(page);
    await warning(page).waitFor({ state: "detached" });
    await page.keyboard.type("!");
    // The click may place the cursor anywhere in the text, so the position of the exclamation mark
    // is left open. The s flag lets the dot also match the line break that was typed before.
    expect(await message.inputValue()).toMatch(/^It still hurts .*!/s);
  },
);

test("a session that is not extended expires in both windows", async () => {
  const [first, second] = await openIdleWindows();
  // Together with the 580 seconds from openIdleWindows this makes 610, which is past the limit of
  // 600.
  await app.advanceTime(30);
  await Promise.all([first, second].map((page) => getPasswordField(page).waitFor()));
  await first.getByText("You were signed out").waitFor();
  expect(await warning(first).count()).toBe(0);
});

test("when another user signs in in a second window, the first one shows no data of the previous user", async () => {
  const first = await app.open("#login");
  const second = await app.openAnotherWindow(first, "#login");
  // A window in which a user name was typed is not signed in by another window.
  const userNameField = second.getByLabel(/^Email or mobile/);
  await userNameField.pressSequentially("patient@");
  await app.signIn(first, "petra.lenz");
  const route = "availabilities/query/activityid%3D102%26insuranceid%3D1";
  // The function runs in the page and cannot see variables of the test, so the route is passed as
  // an argument.
  await first.evaluate((to) => location.assign(`#${to}`), route);
  await getByTestId(first, "availabilities-slot-btn").first().click();
  await getByTestId(first, "summary-book-btn").waitFor();

  // The other window is signed in by now, but the typed name is still here. Signing in from this
  // window as a different user is what replaces the session.
  expect(await userNameField.inputValue()).toBe("patient@");
  await app.signIn(second);
  await first.getByText("Somebody else has signed in").waitFor();
  await getByTestId(first, "logged-user-menu").waitFor();
  // Joins the address, the session storage and the visible text into one string, so a single
  // pattern covers the places where data of the previous user could remain. The menu is awaited
  // first, so the new user's page is already shown.
  expect(
    await first.evaluate(() => JSON.stringify([location.href, sessionStorage, document.body.textContent])),
  ).not.toMatch(/Petra|Lenz|1017|summary/);
  await getByTestId(second, "logged-user-menu").click();
  await getByTestId(second, "logout-button").click();
  await getPasswordField(first).waitFor();
  await app.signIn(second, "petra.lenz");
  await getByTestId(first, "logged-user-menu").waitFor();
  // After the same person has signed in again, both windows must arrive at the same route. Just
  // the hash is compared.
  await expect.poll(() => new URL(first.url()).hash).toBe(new URL(second.url()).hash);
});

test("windows of several centres share a session: it is extended, ended and replaced in all of them", async () => {
  app.platform.control(idleLimit);
  const veronaWindow = await app.open("#login");
  await app.signIn(veronaWindow);
  const padovaWindow = await app.openAnotherWindow(veronaWindow, "?dbName=demo-padova#reservations");
  const title = padovaWindow.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  await waitForWarning(veronaWindow, padovaWindow);
  await extendSession(veronaWindow);
  await warning(padovaWindow).waitFor({ state: "detached" });
  // Without the extension, 580 + 60 = 640 seconds would exceed the limit. The page must still be
  // there, although the extension was made in the window of the other centre.
  await app.advanceTime(60);
  await title.waitFor();

  await getByTestId(veronaWindow, "logged-user-menu").click();
  await getByTestId(veronaWindow, "logout-button").click();
  await padovaWindow.getByText("You have signed out in another window.").waitFor();
  await app.signIn(padovaWindow, "petra.lenz");
  await veronaWindow.reload();
  await getByTestId(veronaWindow, "logged-user-menu").waitFor();
  await getByTestId(padovaWindow, "logged-user-menu").click();
  await getByTestId(padovaWindow, "logout-button").click();
  await veronaWindow.getByText("You have signed out in another window.").waitFor();
});

test.each([
  ["the same user returns to the previous page", "patient", true],
  ["another user does not see the previous page", "petra.lenz", false],
])("the next day the window shows only the login page, and after the sign-in %s", async (_, userName, isSameUser) => {
  const page = await app.open("#login");
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await getByTestId(page, "availabilities-slot-btn").first().click();
  await getByTestId(page, "summary-book-btn").waitFor();
  const service = page.getByRole("main").getByText("Follow-up visit").first();
  // Removes the cookies and moves the platform's clock by nine hours, so the reload finds no valid
  // session.
  await page.context().clearCookies();
  app.platform.control({ advance: 9 * 3600 });
  await page.reload();
  await getPasswordField(page).waitFor();
  // Checks both values in one comparison, after the password field has appeared. Nothing of the
  // booking may be visible before it is known who signs in.
  expect([await service.count(), new URL(page.url()).hash]).toEqual([0, "#login"]);
  await app.signIn(page, userName);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  // The address with the summary must return for the same user and must be absent for another one,
  // so one line covers both rows.
  expect(page.url().includes("/summary/")).toBe(isSameUser);
});

test("a window whose session has expired shows its page again after the user has signed in in another window", async () => {
  const expiredWindow = await app.open("#login");
  await app.signIn(expiredWindow);
  await expiredWindow.evaluate(() => location.assign("#reservations"));
  await expiredWindow.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await expiredWindow.context().clearCookies();
  app.platform.control({ advance: 9 * 3600 });
  await expiredWindow.reload();
  await getPasswordField(expiredWindow).waitFor();
  const otherWindow = await app.openAnotherWindow(expiredWindow, "#notifications");
  // The sign-in happens just in the new window. The expired one is not touched again and must
  // leave its login page for the appointments by itself.
  await app.signIn(otherWindow);
  await expiredWindow.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
});

test("unsaved text is restored after an external sign-in, even if the user has opened other pages before", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open("#login");
  await app.signIn(page);
  // Changes the hash without loading the page, so the typed text meets an ordinary change of route
  // first and the external sign-in later.
  const openRoute = (route: string) => page.evaluate((to) => location.assign(to), route);
  const name = page.getByLabel(/^First name/);
  const question = page.getByRole("main").getByRole("textbox").last();
  await openRoute("#profile/family/new");
  await name.fill("Nora");
  await openRoute("#talk_doctor/issues/resource/301");
  await page.getByText("Ask a new question").first().click();
  await question.fill("It still hurts.");

  app.platform.control({ advance: 9 * 3600 });
  // The session is already over, so opening another page leads to the login. The two unsaved texts
  // belong to pages that were left before this point.
  await openRoute("#notifications");
  await getPasswordField(page).waitFor();
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await openRoute("#profile/family/new");
  // Polls the value, because the field may appear before the saved text is put back into it.
  await expect.poll(() => name.inputValue()).toBe("Nora");
  await openRoute("#talk_doctor/issues/resource/301");
  await page.getByText("Ask a new question").first().click();
  await expect.poll(() => question.inputValue()).toBe("It still hurts.");
});
