/*
 * Tests the frame around the app's pages in a real browser: the menus of each role, the back bar,
 * the language switch, the clinic's embedded pages, and what stays or changes when the user signs
 * in, goes back or rotates the phone. The tests share `app`, whose hooks reset the platform before
 * each test and close the browser profiles after it, so a test can change settings or sign out
 * without preparing the next one. Settings are sent before the page that needs them is opened.
 * Those hooks also check for page errors and unknown requests, so a test can fail after its last
 * line has passed.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktopMenu, mobileMenu } from "../platform/demo/menu.ts";
import { desktop, expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

/**
 * Must run at the top level, because it registers the hooks of this file. The platform and the
 * browser exist only once `beforeAll` has run, so read `app.platform` inside a test; taking it out
 * of `app` here would give undefined.
 */
const app = setUpBrowserTests();

type UserRole = "visitor" | "patient" | "doctor" | "operator";

/**
 * Each call creates a new browser profile, so two calls in one test do not share a session.
 */
const openAsRole = async (role: UserRole, viewport: typeof phone): Promise<Page> => {
  const page = await app.open(role === "visitor" ? "" : "#login", viewport);
  if (role !== "visitor") await app.signIn(page, role);
  return page;
};

const mainMenu = (page: Page) => page.getByRole("navigation", { name: "Main menu" });
const bottomBar = (page: Page) => page.locator(".qv-bottom-nav-list");
/**
 * Needs `exact`, because Playwright otherwise matches part of a name and ignores case, and "Menu"
 * would also find "Main menu".
 */
const sideMenu = (page: Page) => page.getByRole("navigation", { name: "Menu", exact: true });
const backBar = (page: Page) => page.locator(".qv-page-action-action");

/** Expects the texts of the menu items in this order. */
const expectMenuItems = (menuItems: Locator, expected: string) =>
  expect
    .poll(async () =>
      (await menuItems.allInnerTexts()).map((text) => text.replace(/\s+/g, " ").replace(" ,", ",").trim()).join(", "),
    )
    .toBe(expected);

// Each row holds the role, the items of the bar and the items of the dropdown that the test opens.
// For a visitor that is the "More" menu, for the other roles the user's own menu, so the contents
// of a patient's "More" are not checked here.
test.each<[UserRole, string, string]>([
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
])("a desktop shows the menu items for the role %s", async (role, mainItems, dropdownItems) => {
  const page = await openAsRole(role, desktop);
  await expectMenuItems(mainMenu(page).locator(".qv-navbar-menu-actions > li > *:first-child"), mainItems);
  const toggle =
    role === "visitor" ? mainMenu(page).getByRole("button", { name: "More" }) : getByTestId(page, "logged-user-menu");
  await toggle.click();
  await expectMenuItems(mainMenu(page).getByRole("menuitem"), dropdownItems);
  await expectAccessibleWithoutOverflow(page);

  // Also narrows the type of `role`, because `names` below has no entry for a visitor.
  if (role === "visitor") return;
  const names = { patient: "Anna Rinaldi", doctor: "Elena Marchetti", operator: "Olga Ferri" };
  await page.getByRole("menu", { name: names[role] }).waitFor();
  await getByTestId(page, "logout-button").click();
  // Waits for the signed-out state first, because `count` does not wait and could still see the
  // old menu.
  await getByTestId(page, "goto-login").waitFor();
  expect(await getByTestId(page, "logged-user-menu").count()).toBe(0);
});

// The texts are joined with commas before they are compared, so "Menu, unread messages" does not
// have to be two items.
test.each<[UserRole, string, string]>([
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
])("a phone shows the menu items for the role %s", async (role, barItems, menuItems) => {
  const page = await openAsRole(role, phone);
  // A locator searches again at each use, so this one still works after the menu was closed and
  // after the user signed out.
  const toggle = getByTestId(page, "menu-bottom-bar");
  await expectMenuItems(bottomBar(page).locator("a, button"), barItems);
  await toggle.click();
  await expectMenuItems(sideMenu(page).locator("a, button"), menuItems);
  await expectAccessibleWithoutOverflow(page);
  // No other element covers the first menu item.
  await sideMenu(page).locator("[data-e2eid=side-menu-user-info], a, button").first().click({ trial: true });

  await page.keyboard.press("Escape");
  // Waits until the menu has left the document, so that the next press of the toggle opens it
  // again.
  await sideMenu(page).waitFor({ state: "detached" });
  if (role === "visitor") return;
  await toggle.click();
  await getByTestId(page, "logout-button").click();
  await page.waitForURL(/#login/);
  await toggle.click();
  // Shows that the menu is open again. Without this, a count of 0 below could just mean that the
  // menu had not appeared yet.
  await getByTestId(page, "side-menu-language").waitFor();
  expect(await getByTestId(page, "side-menu-user-info").count()).toBe(0);
});

test("a clinic can hide, rename and reorder the menu items", async () => {
  // Returns copies, so the imported menus stay unchanged for other tests. Both menus get the same
  // three changes: no doctors, no prices and a new title for the search.
  const changeMenu = (menu: typeof desktopMenu) => ({
    ...menu,
    findDoctor: { ...menu.findDoctor, visible: 0 },
    search: { ...menu.search, title: "Book here" },
    price: { ...menu.price, visible: 0 },
  });
  app.platform.control({
    settings: {
      menuConfiguration: changeMenu(mobileMenu),
      desktopMenuConfiguration: changeMenu(desktopMenu),
      kivPatientBottomBar: [
        { page: "findLocation", enabled: 1, icon: "qv-icon-map" },
        { page: "search", enabled: 1, icon: "qv-icon-calendar" },
        { icon: "qv-icon-list" },
      ],
    },
  });
  const phonePage = await openAsRole("visitor", phone);
  // The bar follows the order of `kivPatientBottomBar`, and its entry without a `page` appears as
  // "Menu".
  await expectMenuItems(bottomBar(phonePage).locator("a, button"), "Places, Book here, Menu");
  await getByTestId(phonePage, "menu-bottom-bar").click();
  // Appointments and the health record move here because the bar no longer holds them, while
  // places and the search are left out because it does.
  await expectMenuItems(
    sideMenu(phonePage).locator("a, button"),
    "Appointments, Health record, Talk to a doctor, Blog, Community, Contact us, Sign in, Help, Language",
  );
  const desktopPage = await openAsRole("visitor", desktop);
  // The order of the phone's bar has no effect here: "Book here" still comes first.
  await expectMenuItems(
    mainMenu(desktopPage).locator(".qv-navbar-menu-actions > li > *:first-child"),
    "Book here, Appointments, Health record, Places, More",
  );
});

test("on a phone the back bar replaces the menu and returns to the list", async () => {
  const page = await openAsRole("patient", phone);
  await getByTestId(page, "goto-myReservations").click();
  // A card can match both locators, and a click needs exactly one element, hence the last `first`.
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
])("changing the language %s keeps the current page", async (_name, query, viewport) => {
  // The query must come before the hash, as in `?forceMobileApp=1#login`; after the hash it would
  // be part of the route.
  const page = await app.open(`${query}#login`, viewport);
  await page.getByText("Powered by Velquin").first().waitFor();
  // Compares object identity, which works because the rows pass `phone` itself and not a copy.
  if (viewport === phone) {
    await getByTestId(page, "menu-bottom-bar").click();
    await getByTestId(page, "side-menu-language").click();
    await getByTestId(page, "language-menu-it").waitFor();
    await expectAccessibleWithoutOverflow(page);
  } else {
    await getByTestId(page, "language-menu").click();
  }
  await getByTestId(page, "language-menu-it").click();
  // Checks the content of the page, and the next line the menu, because both must change their
  // language.
  await page.getByRole("main").getByRole("button", { name: "Accedi" }).waitFor();
  await getByTestId(page, "goto-search").getByText("Prenota").waitFor();
  expect(await page.evaluate(() => [document.documentElement.lang, location.hash])).toEqual(["it", "#login"]);
});

test("the clinic's own pages open inside the app, after signing in if the clinic requires it", async () => {
  const page = await openAsRole("visitor", desktop);
  const footer = page.locator("#footer-region");
  const openFromMenu = async (name: string) => {
    await mainMenu(page).getByRole("button", { name: "More" }).click();
    await mainMenu(page).getByRole("menuitem", { name }).click();
  };
  await openFromMenu("Prices");
  // `:focus` also checks that the focus has moved to the heading of the new page.
  await page.locator("h1:focus", { hasText: "Prices" }).waitFor();
  const frame = page.frameLocator(".qv-page-iframe");
  await frame.getByRole("heading", { name: "Prices without insurance" }).waitFor();
  expect(await footer.isVisible()).toBe(false);

  await openFromMenu("Community");
  // The page opens after this without a second click in the menu, so the app has to remember where
  // the user was going.
  await app.signIn(page);
  await frame.getByRole("heading", { name: "Our community" }).waitFor();
  await getByTestId(page, "goto-search").click();
  await page.getByRole("heading", { name: "What do you need?" }).waitFor();
  expect([await footer.isVisible(), await page.locator("iframe").count()]).toEqual([true, 0]);
});

test("a user can open other pages before confirming the contact, unless the clinic requires the confirmation", async () => {
  const unconfirmed = { people: { "1001": { validated: 0 } } };
  app.platform.control({ ...unconfirmed, settings: { validation_required: 0 } });
  const optionalPage = await openAsRole("patient", phone);
  // The app asks for the code after signing in, but the user can open other pages.
  await optionalPage.waitForURL(/login\/vcode/);
  // Only the part after `#` differs, so the browser changes the route without loading the page
  // again.
  await optionalPage.goto(`${optionalPage.url().split("#")[0]}#reservations`);
  await optionalPage.getByRole("article").first().waitFor();

  // Sent without `reset`, so the contact from the first call remains unconfirmed.
  app.platform.control({ settings: { validation_required: 1 } });
  const requiredPage = await openAsRole("patient", phone);
  // Clicks outside the field, because the bar is hidden while a code is typed.
  await requiredPage.getByRole("heading", { name: "Confirm your contact details" }).click();
  await bottomBar(requiredPage).getByRole("button", { name: "Sign out" }).waitFor();
  expect(await getByTestId(requiredPage, "menu-bottom-bar").count()).toBe(0);
  await bottomBar(requiredPage).getByRole("button", { name: "Sign out" }).click();
  await getByTestId(requiredPage, "menu-bottom-bar").click();
  await getByTestId(requiredPage, "side-menu-language").waitFor();
});

test("an outdated URL shows a message or redirects, and the menu stays usable", async () => {
  const page = await app.open("#find_doctor", phone);
  const openRoute = (route: string) =>
    page.evaluate((hash) => {
      // Changes the route inside the running app, as a link would, without a reload.
      location.hash = hash;
    }, route);
  await page.getByRole("heading", { name: "Doctors", exact: true }).waitFor();
  // The route lacks the id of the appointment or document that must be paid.
  await openRoute("#payment");
  await page.getByRole("heading", { name: "This page is not available" }).waitFor();
  // Opens the page for the sign-in code, although no code was requested.
  await openRoute("#login/otp");
  // The `$` matters: without it the pattern would already match `#login/otp`, and the test would
  // pass without a redirect.
  await page.waitForURL(/#login$/);
  await bottomBar(page).getByText("Book an appointment").click();
  await page.waitForURL(/#search/);
});

test("the message about a delay at the clinic has a button that opens the appointments", async () => {
  const page = await app.open("#delay/12", phone);
  await page.getByRole("heading", { name: "The clinic is running late" }).waitFor();
  expect(await page.title()).toMatch(/^Delay at the clinic/);
  await page.getByRole("main").getByRole("button", { name: "Appointments" }).click();
  await app.signIn(page);
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
});

test("an error of a page that the user has left is not shown on the current page", async () => {
  const page = await app.open("#find_location", phone);
  await page.getByRole("heading", { name: "Places" }).first().waitFor();
  // The promise below runs its callback at once, so the real function is in place before anything
  // calls it. `delayRequests` does not fit here, because it passes requests on, while this test
  // must answer with an error.
  let releaseResponse = () => {};
  const pageLeft = new Promise<void>((resolve) => {
    releaseResponse = resolve;
  });
  const response = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "No" };
  await page.route(/\/resources\b/, async (route) => {
    await pageLeft;
    await route.fulfill({ json: response });
  });
  // Starts to listen before the click, because a request sent earlier would be missed.
  const resourceRequest = page.waitForRequest(/\/resources\b/);
  await getByTestId(page, "menu-bottom-bar").click();
  await sideMenu(page).getByRole("link", { name: "Doctors" }).click();
  // Makes sure that the request is pending before the user goes back; otherwise there would be no
  // late error.
  await resourceRequest;
  await page.goBack();
  await page.getByRole("heading", { name: "Places" }).first().waitFor();
  const resourceResponse = page.waitForResponse(/\/resources\b/);
  releaseResponse();
  await (await resourceResponse).finished();
  // Gives the app two frames to handle the response and draw a message. Checked earlier, the
  // region could be empty just because nothing had been drawn yet.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  expect(await page.locator("#alert-region").innerText()).toBe("");
});

test("rotating a phone keeps the current page, and the next one uses the other layout", async () => {
  const page = await app.open("#contactus", phone);
  const message = page.getByLabel("Your message");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await message.fill("I cannot find my bill.");
  // Swaps the sides: 360 x 740 becomes 740 x 360.
  await page.setViewportSize({ width: phone.height, height: phone.width });
  // The window is now 360 pixels high, so the lower edge of the field must lie above 360. Polls,
  // because the layout needs a moment to adapt.
  await expect.poll(() => message.evaluate((field) => field.getBoundingClientRect().bottom)).toBeLessThan(phone.width);
  expect(await message.inputValue()).toBe("I cannot find my bill.");
  // The chosen reason and the typed text survive only if the app does not build the form anew when
  // the width changes.
  await page.getByRole("button", { name: /^Reason: A bill/ }).waitFor();

  // Leaves the field, because the menu is hidden while the phone's keyboard is open.
  await message.blur();
  // The bottom bar is still there at a width of 740, and the main menu replaces it only on the
  // next page.
  await bottomBar(page).getByText("Book an appointment").click();
  await mainMenu(page).waitFor();
  expect(await bottomBar(page).count()).toBe(0);
});
