import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { expectNoBarriers, hook, journeys, sizes } from "./journey.ts";

const app = journeys({ clock: "2026-02-06T09:00:10Z" });

const limits = { sessionLimits: { idle: 600 } };
const warning = (page: Page) => page.getByRole("dialog").filter({ hasText: "Are you still there?" });
const signInForm = (page: Page) => page.locator("input[type=password]");

async function becomeIdle(...windows: Page[]): Promise<void> {
  await app.pass(580);
  await Promise.all(windows.map((page) => warning(page).waitFor()));
}

/** Two windows of a patient who has been idle nearly too long. */
async function openIdleWindows(): Promise<[Page, Page]> {
  app.platform.control(limits);
  const first = await app.open("#login");
  await app.signIn(first);
  const second = await app.openBeside(first);
  await second.locator("[data-e2eid=logged-user-menu]").waitFor();
  await becomeIdle(first, second);
  return [first, second];
}

async function stay(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Keep me signed in" }).click();
  await page.getByText("You stay signed in.").last().waitFor();
}

test("two windows share one session: both stay alive, both end, and the next session starts afresh", async () => {
  const [first, second] = await openIdleWindows();
  await stay(first);
  await warning(second).waitFor({ state: "detached" });
  // Far beyond the end that both windows began with.
  await becomeIdle(first, second);
  await stay(second);
  await warning(first).waitFor({ state: "detached" });

  await first.locator("[data-e2eid=logged-user-menu]").click();
  await first.locator("[data-e2eid=logout-button]").click();
  await Promise.all([first, second].map((page) => signInForm(page).waitFor()));
  await second.getByText("You have signed out in another window.").waitFor();

  app.platform.control({ sessionLimits: { idle: 29 } });
  await app.signIn(second);
  await first.locator("[data-e2eid=logged-user-menu]").waitFor();
  await warning(second)
    .getByText(/^[12]\d seconds$/)
    .waitFor();
});

test.each(sizes)(
  "on %s the warning takes nothing that is being typed, nor is it answered by it",
  async (_, viewport) => {
    app.platform.control(limits);
    const page = await app.open("#login", viewport);
    await app.signIn(page);
    await page.evaluate(() => location.assign("#contactus"));
    const message = page.getByLabel("Your message");
    await message.click();
    await app.pass(575);
    await warning(page).waitFor();
    await page.keyboard.type("It still hurts ");
    await page.keyboard.press("Enter");
    await expectNoBarriers(page);
    expect(await message.inputValue()).toBe("It still hurts \n");
    // The keyboard leaves the last field of the form, and the question comes to meet it.
    const isIn = (part: Locator) => part.evaluate((element) => element.contains(document.activeElement));
    const isAsked = () => isIn(warning(page));
    expect(await isAsked()).toBe(false);
    await page.keyboard.press("Tab");
    await expect.poll(isAsked).toBe(true);
    // Nor does a second Escape take it away.
    for (const _press of [1, 2, 3]) await page.keyboard.press("Escape");
    await stay(page);
    await warning(page).waitFor({ state: "detached" });
    expect(await isIn(page.getByRole("main"))).toBe(true);

    // By mouse or finger nobody leaves the field for it.
    await message.click();
    await app.pass(575);
    await stay(page);
    await warning(page).waitFor({ state: "detached" });
    await page.keyboard.type("!");
    expect(await message.inputValue()).toMatch(/^It still hurts .*!/s);
  },
);

test("a session that nobody extends ends in both windows", async () => {
  const [first, second] = await openIdleWindows();
  await app.pass(30);
  await Promise.all([first, second].map((page) => signInForm(page).waitFor()));
  await first.getByText("You were signed out").waitFor();
  expect(await warning(first).count()).toBe(0);
});

test("when somebody else signs in in another window, nothing of the person before stays in this one", async () => {
  const first = await app.open("#login");
  const second = await app.openBeside(first, "#login");
  // Whoever has begun to type is not signed in as somebody else.
  const name = second.getByLabel(/^Email or mobile/);
  await name.pressSequentially("patient@");
  await app.signIn(first, "petra.lenz");
  const route = "availabilities/query/activityid%3D102%26insuranceid%3D1";
  await first.evaluate((to) => location.assign(`#${to}`), route);
  await hook(first, "availabilities-slot-btn").first().click();
  await hook(first, "summary-book-btn").waitFor();

  expect(await name.inputValue()).toBe("patient@");
  await app.signIn(second);
  await first.getByText("Somebody else has signed in").waitFor();
  await hook(first, "logged-user-menu").waitFor();
  expect(
    await first.evaluate(() => JSON.stringify([location.href, sessionStorage, document.body.textContent])),
  ).not.toMatch(/Petra|Lenz|1017|summary/);
  await hook(second, "logged-user-menu").click();
  await hook(second, "logout-button").click();
  await signInForm(first).waitFor();
  await app.signIn(second, "petra.lenz");
  await hook(first, "logged-user-menu").waitFor();
  await expect.poll(() => new URL(first.url()).hash).toBe(new URL(second.url()).hash);
});

test("the centres of a clinic share the session: all their windows stay alive, end and change hands together", async () => {
  app.platform.control(limits);
  const verona = await app.open("#login");
  await app.signIn(verona);
  const padova = await app.openBeside(verona, "?dbName=demo-padova#reservations");
  const title = padova.getByRole("heading", { name: "Appointments", exact: true });
  await title.waitFor();
  await becomeIdle(verona, padova);
  await stay(verona);
  await warning(padova).waitFor({ state: "detached" });
  await app.pass(60);
  await title.waitFor();

  await hook(verona, "logged-user-menu").click();
  await hook(verona, "logout-button").click();
  await padova.getByText("You have signed out in another window.").waitFor();
  await app.signIn(padova, "petra.lenz");
  await verona.reload();
  await hook(verona, "logged-user-menu").waitFor();
  await hook(padova, "logged-user-menu").click();
  await hook(padova, "logout-button").click();
  await verona.getByText("You have signed out in another window.").waitFor();
});

test.each([
  ["its person goes on where they were", "patient", true],
  ["somebody else starts afresh", "petra.lenz", false],
])("after a night the window tells nobody what was open in it: %s", async (_, who, isTheirs) => {
  const page = await app.open("#login");
  await app.signIn(page);
  await page.evaluate(() => location.assign("#availabilities/query/activityid%3D102%26insuranceid%3D1"));
  await hook(page, "availabilities-slot-btn").first().click();
  await hook(page, "summary-book-btn").waitFor();
  const service = page.getByRole("main").getByText("Follow-up visit").first();
  await page.context().clearCookies();
  app.platform.control({ advance: 9 * 3600 });
  await page.reload();
  await signInForm(page).waitFor();
  expect([await service.count(), new URL(page.url()).hash]).toEqual([0, "#login"]);
  await app.signIn(page, who);
  await page.waitForURL(({ hash }) => !hash.startsWith("#login"));
  expect(page.url().includes("/summary/")).toBe(isTheirs);
});

test("an old window goes on once its person has signed in beside it", async () => {
  const old = await app.open("#login");
  await app.signIn(old);
  await old.evaluate(() => location.assign("#reservations"));
  await old.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await old.context().clearCookies();
  app.platform.control({ advance: 9 * 3600 });
  await old.reload();
  await signInForm(old).waitFor();
  const fromMail = await app.openBeside(old, "#notifications");
  await app.signIn(fromMail);
  await old.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
});

test("what was being typed is found again by whoever looks elsewhere first and signs on with a public identity", async () => {
  const spid = { enabled: 2, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} };
  app.platform.control({ settings: { singleSignOn: { serviceProvider: { spid } } } });
  const page = await app.open("#login");
  await app.signIn(page);
  const open = (route: string) => page.evaluate((to) => location.assign(to), route);
  const name = page.getByLabel(/^First name/);
  const question = page.getByRole("main").getByRole("textbox").last();
  await open("#profile/family/new");
  await name.fill("Nora");
  await open("#talk_doctor/issues/resource/301");
  await page.getByText("Ask a new question").first().click();
  await question.fill("It still hurts.");

  app.platform.control({ advance: 9 * 3600 });
  await open("#notifications");
  await signInForm(page).waitFor();
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("button", { name: "Sign in with SPID" }).click();
  await page.getByRole("button", { name: "demo-identity" }).click();
  await page.getByRole("button", { name: "Go on as Anna Rinaldi" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await open("#profile/family/new");
  await expect.poll(() => name.inputValue()).toBe("Nora");
  await open("#talk_doctor/issues/resource/301");
  await page.getByText("Ask a new question").first().click();
  await expect.poll(() => question.inputValue()).toBe("It still hurts.");
});
