import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktopMenu, mobileMenu } from "../platform/demo/menu.ts";
import { desktop, expectNoBarriers, hook, journeys, phone } from "./journey.ts";

const app = journeys();

type Person = "visitor" | "patient" | "doctor" | "operator";

const openAs = async (person: Person, viewport: typeof phone): Promise<Page> => {
  const page = await app.open(person === "visitor" ? "" : "#login", viewport);
  if (person !== "visitor") await app.signIn(page, person);
  return page;
};

const mainMenu = (page: Page) => page.getByRole("navigation", { name: "Main menu" });
const bottomBar = (page: Page) => page.locator(".qv-bottom-nav-list");
const sideMenu = (page: Page) => page.getByRole("navigation", { name: "Menu", exact: true });
const backBar = (page: Page) => page.locator(".qv-page-action-action");

/** The entries' words in their order. */
const expectEntries = (entries: Locator, expected: string) =>
  expect
    .poll(async () =>
      (await entries.allInnerTexts()).map((text) => text.replace(/\s+/g, " ").replace(" ,", ",").trim()).join(", "),
    )
    .toBe(expected);

test.each<[Person, string, string]>([
  [
    "visitor",
    "Book an appointment, Appointments, Health record, Doctors, Places, More",
    "Talk to a doctor, Blog, Prices, Community",
  ],
  [
    "patient",
    "Book an appointment, Appointments, Health record, Doctors, Places, More",
    "My profile, Messages, Family members, Privacy, Sign out",
  ],
  ["doctor", "Book an appointment, Appointments, Messages from patients", "My profile, Messages, Sign out"],
  ["operator", "Book an appointment, Appointments, Patients", "My profile, Messages, Sign out"],
])("a desktop shows a %s a menu of their own", async (person, pages, dropdown) => {
  const page = await openAs(person, desktop);
  await expectEntries(mainMenu(page).locator(".qv-navbar-menu-actions > li > *:first-child"), pages);
  const toggle =
    person === "visitor" ? mainMenu(page).getByRole("button", { name: "More" }) : hook(page, "logged-user-menu");
  await toggle.click();
  await expectEntries(mainMenu(page).getByRole("menuitem"), dropdown);
  await expectNoBarriers(page);

  if (person === "visitor") return;
  const names = { patient: "Anna Rinaldi", doctor: "Elena Marchetti", operator: "Olga Ferri" };
  await page.getByRole("menu", { name: names[person] }).waitFor();
  await hook(page, "logout-button").click();
  await hook(page, "goto-login").waitFor();
  expect(await hook(page, "logged-user-menu").count()).toBe(0);
});

test.each<[Person, string, string]>([
  [
    "visitor",
    "Book an appointment, Appointments, Health record, Menu",
    "Talk to a doctor, Blog, Prices, Community, Doctors, Places, Contact us, Sign in, Help, Language",
  ],
  [
    "patient",
    "Book an appointment, Appointments, Health record, Menu, unread messages",
    "Talk to a doctor, Blog, Prices, Community, Doctors, Places, Contact us, My profile, unread messages, Help, Language, Sign out",
  ],
  [
    "doctor",
    "Book an appointment, Appointments, Menu",
    "Messages from patients, Contact us, My profile, Language, Sign out",
  ],
  ["operator", "Book an appointment, Appointments, Menu", "Patients, Contact us, My profile, Language, Sign out"],
])("a phone shows a %s a menu of their own", async (person, bar, menu) => {
  const page = await openAs(person, phone);
  const toggle = hook(page, "menu-bottom-bar");
  await expectEntries(bottomBar(page).locator("a, button"), bar);
  await toggle.click();
  await expectEntries(sideMenu(page).locator("a, button"), menu);
  await expectNoBarriers(page);
  // Nothing covers the menu's beginning.
  await sideMenu(page).locator("[data-e2eid=side-menu-user-info], a, button").first().click({ trial: true });

  await page.keyboard.press("Escape");
  await sideMenu(page).waitFor({ state: "detached" });
  if (person === "visitor") return;
  await toggle.click();
  await hook(page, "logout-button").click();
  await page.waitForURL(/#login/);
  await toggle.click();
  await hook(page, "side-menu-language").waitFor();
  expect(await hook(page, "side-menu-user-info").count()).toBe(0);
});

test("a clinic hides, renames and reorders the entries", async () => {
  const change = (menu: typeof desktopMenu) => ({
    ...menu,
    findDoctor: { ...menu.findDoctor, visible: 0 },
    search: { ...menu.search, title: "Book here" },
    price: { ...menu.price, visible: 0 },
  });
  app.platform.control({
    settings: {
      menuConfiguration: change(mobileMenu),
      desktopMenuConfiguration: change(desktopMenu),
      kivPatientBottomBar: [
        { page: "findLocation", enabled: 1, icon: "qv-icon-map" },
        { page: "search", enabled: 1, icon: "qv-icon-calendar" },
        { icon: "qv-icon-list" },
      ],
    },
  });
  const onPhone = await openAs("visitor", phone);
  await expectEntries(bottomBar(onPhone).locator("a, button"), "Places, Book here, Menu");
  await hook(onPhone, "menu-bottom-bar").click();
  await expectEntries(
    sideMenu(onPhone).locator("a, button"),
    "Appointments, Health record, Talk to a doctor, Blog, Community, Contact us, Sign in, Help, Language",
  );
  const onDesktop = await openAs("visitor", desktop);
  await expectEntries(
    mainMenu(onDesktop).locator(".qv-navbar-menu-actions > li > *:first-child"),
    "Book here, Appointments, Health record, Places, More",
  );
});

test("on a phone the back bar takes the place of the menu and leads back", async () => {
  const page = await openAs("patient", phone);
  await hook(page, "goto-myReservations").click();
  await page.getByRole("article").first().getByRole("button").or(page.getByRole("article").first()).first().click();
  await backBar(page).waitFor();
  expect([await backBar(page).innerText(), await bottomBar(page).count()]).toEqual(["Back to appointments", 0]);
  await backBar(page).click();
  await bottomBar(page).waitFor();
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
  expect(await backBar(page).count()).toBe(0);
});

test.each([
  ["on a desktop", "", desktop],
  ["on a phone", "", phone],
  ["in the phone app", "?forceMobileApp=1", phone],
])("the language changes %s, and the person stays on the page", async (_name, query, viewport) => {
  const page = await app.open(`${query}#login`, viewport);
  await page.getByText("Powered by Velquin").first().waitFor();
  if (viewport === phone) {
    await hook(page, "menu-bottom-bar").click();
    await hook(page, "side-menu-language").click();
    await hook(page, "language-menu-it").waitFor();
    await expectNoBarriers(page);
  } else {
    await hook(page, "language-menu").click();
  }
  await hook(page, "language-menu-it").click();
  await page.getByRole("main").getByRole("button", { name: "Accedi" }).waitFor();
  await hook(page, "goto-search").getByText("Prenota").waitFor();
  expect(await page.evaluate(() => [document.documentElement.lang, location.hash])).toEqual(["it", "#login"]);
});

test("the clinic's own pages fill the app, after signing in where the clinic wants it", async () => {
  const page = await openAs("visitor", desktop);
  const footer = page.locator("#footer-region");
  const openFromMenu = async (name: string) => {
    await mainMenu(page).getByRole("button", { name: "More" }).click();
    await mainMenu(page).getByRole("menuitem", { name }).click();
  };
  await openFromMenu("Prices");
  await page.locator("h1:focus", { hasText: "Prices" }).waitFor();
  const frame = page.frameLocator(".qv-page-iframe");
  await frame.getByRole("heading", { name: "Prices without insurance" }).waitFor();
  expect(await footer.isVisible()).toBe(false);

  await openFromMenu("Community");
  await app.signIn(page);
  await frame.getByRole("heading", { name: "Our community" }).waitFor();
  await hook(page, "goto-search").click();
  await page.getByRole("heading", { name: "What do you need?" }).waitFor();
  expect([await footer.isVisible(), await page.locator("iframe").count()]).toEqual([true, 0]);
});

test("a contact that need not be confirmed holds nobody back; one that must be leaves only the way out", async () => {
  const unconfirmed = { people: { "1001": { validated: 0 } } };
  app.platform.control({ ...unconfirmed, settings: { validation_required: 0 } });
  const free = await openAs("patient", phone);
  // The sign-in asks for the code first; whoever goes elsewhere may.
  await free.waitForURL(/login\/vcode/);
  await free.goto(`${free.url().split("#")[0]}#reservations`);
  await free.getByRole("article").first().waitFor();

  app.platform.control({ settings: { validation_required: 1 } });
  const held = await openAs("patient", phone);
  // While a code is typed, the keyboard takes the place of the bar.
  await held.getByRole("heading", { name: "Confirm your contact details" }).click();
  await bottomBar(held).getByRole("button", { name: "Sign out" }).waitFor();
  expect(await hook(held, "menu-bottom-bar").count()).toBe(0);
  await bottomBar(held).getByRole("button", { name: "Sign out" }).click();
  await hook(held, "menu-bottom-bar").click();
  await hook(held, "side-menu-language").waitFor();
});

test("an address that is no longer of use says so or leads on, and leaves the menu in use", async () => {
  const page = await app.open("#find_doctor", phone);
  const go = (route: string) =>
    page.evaluate((typed) => {
      location.hash = typed;
    }, route);
  await page.getByRole("heading", { name: "Doctors", exact: true }).waitFor();
  // Without what is to be paid.
  await go("#payment");
  await page.getByRole("heading", { name: "This page is not available" }).waitFor();
  // The page for a code, of which nobody has been asked.
  await go("#login/otp");
  await page.waitForURL(/#login$/);
  await bottomBar(page).getByText("Book an appointment").click();
  await page.waitForURL(/#search/);
});

test("the message that the clinic runs late leads to the appointment", async () => {
  const page = await app.open("#delay/12", phone);
  await page.getByRole("heading", { name: "The clinic is running late" }).waitFor();
  expect(await page.title()).toMatch(/^Waiting times/);
  await page.getByRole("main").getByRole("button", { name: "Appointments" }).click();
  await app.signIn(page);
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
});

test("what the page before could not load is no message of the page that the person went back to", async () => {
  const page = await app.open("#find_location", phone);
  await page.getByRole("heading", { name: "Places" }).first().waitFor();
  let refuse = () => {};
  const isLeft = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  const answer = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "No" };
  await page.route(/\/resources\b/, async (route) => {
    await isLeft;
    await route.fulfill({ json: answer });
  });
  const asked = page.waitForRequest(/\/resources\b/);
  await hook(page, "menu-bottom-bar").click();
  await sideMenu(page).getByRole("link", { name: "Doctors" }).click();
  await asked;
  await page.goBack();
  await page.getByRole("heading", { name: "Places" }).first().waitFor();
  const refused = page.waitForResponse(/\/resources\b/);
  refuse();
  await (await refused).finished();
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  expect(await page.locator("#alert-region").innerText()).toBe("");
});

test("a phone that is turned keeps the page in use, and the next one has the other layout", async () => {
  const page = await app.open("#contactus", phone);
  const message = page.getByLabel("Your message");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await message.fill("I cannot find my bill.");
  await page.setViewportSize({ width: phone.height, height: phone.width });
  await expect.poll(() => message.evaluate((field) => field.getBoundingClientRect().bottom)).toBeLessThan(phone.width);
  expect(await message.inputValue()).toBe("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason: A bill/ }).waitFor();

  // The keyboard had taken the menu's place.
  await message.blur();
  await bottomBar(page).getByText("Book an appointment").click();
  await mainMenu(page).waitFor();
  expect(await bottomBar(page).count()).toBe(0);
});
