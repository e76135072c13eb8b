import type { Page, Route } from "playwright-core";
import { expect, test } from "vitest";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone, sizes } from "./journey.ts";

const run = journeys();

/** By a link, as from a message or a bookmark. */
const follow = (page: Page, route: string) => page.goto(page.url().replace(/#.*/, `#${route}`));

/** Opens a route of the app as somebody, who comes to it through the sign-in. */
async function openAs(user: string, route: string, viewport = desktop): Promise<Page> {
  const page = await run.open(`#${route}`, viewport);
  await run.signIn(page, user);
  return page;
}

const sent = (call: string) =>
  run.platform
    .log()
    .filter((one) => one.call === call)
    .map(({ body }) => Object.fromEntries(new URLSearchParams(body)));

const alert = (page: Page, text: RegExp) => hook(page, "alert-message").getByText(text).waitFor();

test.each(sizes)("a changed address is kept, and nothing else is sent, on %s", async (_, viewport) => {
  const page = await openAs("patient", "profile/details", viewport);
  const street = page.getByLabel("Street");
  await street.fill("Via Cappello");
  // Typed and not saved: a reload must not cost it.
  await page.reload();
  await expect.poll(() => street.inputValue()).toBe("Via Cappello");
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await alert(page, /have been saved/);
  expect(sent("PUT users/1001")).toEqual([{ address: "Via Cappello", userid: "1001" }]);
  // What has been saved leads back to the overview.
  await hook(page, "profile-details").click();
  await expect.poll(() => street.inputValue()).toBe("Via Cappello");
});

test.each([
  ["no answer", "no JSON", /Your change was not made/],
  ["an exception", { result: "EXCEPTION", exception: "VELQUIN_EXCEPTION", msg: "Not now" }, /Not now/],
])("%s to a save leaves the form as it was, and the next one works", async (_, answer, text) => {
  const page = await openAs("patient", "profile/details");
  run.platform.control({ fail: [{ match: "PUT users/1001", answer }] });
  await page.getByLabel("Street").fill("Via Cappello");
  const save = page.getByRole("button", { name: "Save", exact: true });
  await save.click();
  await alert(page, text);
  expect(await page.getByLabel("Street").inputValue()).toBe("Via Cappello");
  await save.click();
  await alert(page, /have been saved/);
});

test("a clinic in Brazil has its profile, and every page with dates, numbers and calendars", async () => {
  run.platform.control({
    newSearch: true,
    settings: { defaultLanguage: "pt_BR", dossierOTPVerification: 0, kivSecondConfigurationTemplate: "" },
    people: { "1001": { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await openAs("patient", "reservations", phone);
  const texts: [route: string, text: string | RegExp][] = [
    ["profile", "Leo Rinaldi, Teresa Rinaldi"],
    ["home", "Hello, Anna"],
    ["reservations", /Mon 9 February/],
    ["reservations/print/7003", /Mon 9 February/],
    ["notifications", /Wed 4 February/],
    ["dossier", "Cholesterol test"],
    ["first_availability/typologyid/20", "today"],
    ["find_doctor", "Your favourites"],
    ["profile/family/new", "Date of birth"],
    ["availabilities/query/activityid%3D301%26insuranceid%3D1", "4–10 February"],
  ];
  for (const [route, text] of texts) {
    await follow(page, route);
    await page.getByRole("main").getByText(text).first().waitFor();
  }
  await follow(page, "search/query/activityid%3D201%26areaid%3D1");
  await hook(page, "criterion-dates").click();
  await page.getByRole("button", { name: /\b15\b/ }).click();
  await hook(page, "criterion-dates").getByText("15 February").waitFor();
});

test("somebody whose profile lacks a document gives it and comes to where the way led", async () => {
  const page = await openAs("diego.fabbri", "reservations", phone);
  await page.getByRole("heading", { name: "A few details are missing" }).waitFor();
  await expectNoBarriers(page);
  const proceed = page.getByRole("button", { name: "Continue" });
  await proceed.click();
  await page.getByText("Please fill this in.").last().waitFor();
  await page.getByLabel(/^Tax code/).fill("FBBDGI66L30G224X");
  run.platform.control({ fail: [{ match: "PUT users", answer: { result: "ERROR", msg: "Not now" } }] });
  await proceed.click();
  await alert(page, /Not now/);
  await proceed.click();
  await alert(page, /your details are complete/);
  await expect.poll(() => page.url()).toMatch(/#reservations/);
});

test("what a relative's profile lacks is asked on the way through a booking, which then goes on", async () => {
  // Children may be booked for, whoever may register.
  run.platform.control({
    people: { 1002: { gender: "", birthday: "" } },
    settings: { kivRegistrationAgeLimits: { min: 18 } },
  });
  const page = await run.open("#availabilities/query/activityid%3D102", phone);
  await hook(page, "availabilities-slot-btn").first().click();
  await run.signIn(page);
  await page.getByRole("option", { name: "Leo Rinaldi" }).click();
  await hook(page, "summary-book-btn").click();
  await page.getByText("To book for Leo Rinaldi").waitFor();
  await expectNoBarriers(page);
  await page.getByLabel("Male", { exact: true }).check();
  await page.getByLabel(/^Date of birth/).pressSequentially("04052018");
  await page.getByRole("button", { name: "Continue" }).click();
  await page.waitForURL(/reservations\/userid\/1002\/print/);
});

test("a relative is added, once also when the line breaks and stays down; then changed and removed", async () => {
  const page = await openAs("patient", "profile/family/new", phone);
  await page.getByLabel(/^First name/).fill("Nora");
  await page.getByLabel(/^Last name/).fill("Rinaldi");
  await page.getByLabel(/^Date of birth/).pressSequentially("04052020");
  await page.getByLabel("Female").check();
  const save = page.getByRole("button", { name: "Save", exact: true });
  await page.route("**/users/1001/children*", async (route) => {
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort();
  });
  await save.click();
  await alert(page, /We are still checking/);
  await page.context().setOffline(false);
  await alert(page, /Nora Rinaldi: .* has been added/);
  // Nobody is led away from the form, and what is added there is about the same child.
  await hook(page, "profile-add-more").click();
  await page.getByLabel("Place of birth").fill("Padova");
  await save.click();
  await page.waitForURL(/family\/list/);
  // Nobody has looked at the address, which would be the holder's.
  expect(sent("POST users/1001/children")).toMatchObject([{ address: "" }]);

  await page.getByRole("button", { name: "Nora Rinaldi" }).click();
  await page.getByRole("button", { name: "Remove", exact: true }).click();
  await page.getByRole("button", { name: "Yes, remove" }).click();
  await alert(page, /has been removed/);
  await page.getByRole("button", { name: "Leo Rinaldi" }).waitFor();
  expect(await page.getByRole("button", { name: "Nora Rinaldi" }).count()).toBe(0);
  await expectNoBarriers(page);
});

test("consents are saved as they are given, and the account goes for good", async () => {
  run.platform.control({ settings: { kivPrivacyPromotionOnUpdate: 1 } });
  const page = await openAs("patient", "profile/edit", phone);
  await expectNoBarriers(page);
  await page.getByRole("button", { name: /deletion of my data/ }).click();
  const news = page.getByLabel(/offers and news/);
  run.platform.control({ fail: [{ match: "PUT users/1001", answer: { result: "ERROR", msg: "Not now" } }] });
  await news.click();
  await alert(page, /Not now/);
  await expect.poll(() => news.isChecked()).toBe(false);
  await news.click();
  await expect.poll(() => sent("PUT users/1001").length).toBe(2);
  await page.getByText("Not now").waitFor({ state: "detached" });
  await page.reload();
  await expect.poll(() => news.isChecked()).toBe(true);
  await expectNoBarriers(page);
  await page.context().setOffline(true);
  await news.click();
  await alert(page, /You are offline/);
  await page.context().setOffline(false);
  const notMade = page.getByText("Your change was not made");
  await notMade.waitFor();
  await news.click();
  await notMade.waitFor({ state: "detached" });

  await page.getByRole("button", { name: "Delete my account" }).click();
  run.platform.control({ fail: [{ match: "fn=logout", status: 500 }] });
  await page.getByRole("dialog").getByRole("button", { name: "Delete my account" }).click();
  await alert(page, /Your account is being deleted/);
  await page.getByLabel(/^Email or mobile/).waitFor();
});

test("a changed privacy policy is accepted once", async () => {
  const page = await openAs("patient", "reservations", phone);
  const minDate = Math.floor(run.platform.clinic.now().getTime() / 1000) - 60;
  run.platform.control({ settings: { keepPrivacyUpToDate: { enabled: 1, minDate } } });
  await page.reload();
  await page.getByRole("heading", { name: "Our privacy policy has changed" }).waitFor();
  await expectNoBarriers(page);
  await page.getByRole("checkbox").click();
  await page.getByRole("button", { name: "Accept and continue" }).click();
  await page.getByRole("heading", { name: "Our privacy policy has changed" }).waitFor({ state: "detached" });
  await expect.poll(() => page.url()).toMatch(/#reservations/);
});

test("the front desk registers a patient in spite of a likeness, and changes another", async () => {
  const page = await openAs("operator", "login");
  await page.locator("#main-region").getByRole("heading").first().waitFor();
  await follow(page, "profile/admin/profile/new");
  await page.getByLabel(/^First name/).fill("Paola");
  await page.getByLabel(/^Last name/).fill("Rinaldi");
  await page.getByLabel("Mobile number").fill("+39 320 5551001");
  const save = page.getByRole("button", { name: "Save", exact: true });
  await save.click();
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("What do you want to do?").selectOption("Add as a family member of");
  await dialog.getByLabel(/Anna Rinaldi/).waitFor();
  await expectNoBarriers(page);
  await dialog.getByLabel("What do you want to do?").selectOption("Save anyway");
  await dialog.getByRole("button", { name: "Continue" }).click();
  await alert(page, /The patient has been saved/);
  await expect.poll(() => page.url()).toMatch(/#patients\/query\/.*userid/);

  await follow(page, "profile/admin/profile/1012");
  await page.getByLabel("Email address").fill("patient@demo.example");
  await save.click();
  await page.getByRole("dialog").getByText("patient@demo.example").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Save anyway" }).click();
  await alert(page, /The patient has been saved/);
  expect(sent("PUT users/1012").map(({ email, fname }) => [email, fname])).toEqual([
    ["patient@demo.example", undefined],
    ["patient@demo.example", undefined],
  ]);
});

test("a new telephone number is confirmed with a code", async () => {
  const page = await openAs("patient", "profile/details", phone);
  await page.getByLabel(/^Mobile number/).fill("+393209990000");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await alert(page, /sent a code to your new contact/);
  await expect.poll(() => page.url()).toMatch(/login\/vcode/);
  await follow(page, "profile/details");
  await expect.poll(() => page.getByLabel(/^Mobile number/).inputValue()).toBe("+393209990000");
});

test("a new e-mail address whose answer was lost is confirmed with the code that went there", async () => {
  const page = await openAs("patient", "profile/details", phone);
  await page.route("**/users/1001?*", async (route) => {
    if (route.request().method() !== "PUT") return route.continue();
    await route.fetch();
    await route.abort();
  });
  await page.getByLabel("Email address").fill("new.anna@demo.example");
  await page.getByRole("button", { name: "Save", exact: true }).click();
  await page.waitForURL(/login\/vcode/);
  await page.getByText("new.anna@demo.example").waitFor();
});

test("staff without a telephone number give one before anything else", async () => {
  run.platform.control({
    settings: { backofficeUsersVcodeEnabled: 1 },
    people: { 201: { phone: "", validated: "" } },
  });
  const page = await openAs("operator", "login", phone);
  const proceed = page.getByRole("button", { name: "Continue" });
  await proceed.click();
  // The reason is heard with the field, which takes the focus.
  const number = page.getByLabel(/^Mobile number/).and(page.locator(":focus[aria-describedby]"));
  await number.waitFor();
  await expectNoBarriers(page);
  await page.getByLabel(/^Mobile number/).fill("+393209990000");
  // The number arrives, and the answer does not.
  const lose = async (route: Route) => {
    if (route.request().method() !== "PUT") return route.fallback();
    await route.fetch();
    return route.abort();
  };
  await page.route("**/users/201*", lose);
  await proceed.click();
  await expect.poll(() => page.url()).toMatch(/login\/vcode/);
  expect(sent("PUT users/201")).toEqual([{ phone: "+393209990000" }]);
  await page.locator("#vcode_phone", { hasText: "+393209990000" }).waitFor();
  expect(sent("PUT users/201/_vcode")).toHaveLength(1);
  await page.getByLabel(/code/i).fill("123456");
  await page.keyboard.press("Enter");
  await page.getByLabel("Find a patient").waitFor();
});

test("whoever opens the profile by the menu can go back, and a part of it leads back to its row", async () => {
  const page = await run.open("#reservations", { ...phone, height: 480 });
  await run.signIn(page);
  await page.getByRole("article").first().waitFor();
  await hook(page, "menu-bottom-bar").click();
  await page.getByText("My profile").filter({ visible: true }).click();
  await page.waitForURL(/#profile\/edit/);
  await page.getByRole("heading", { name: "My profile" }).waitFor();
  const row = page.getByRole("button", { name: "Change my password" });
  for (const goBack of [() => page.goBack(), () => page.getByRole("button", { name: "Back to profile" }).click()]) {
    await row.click();
    await page.waitForURL(/#profile\/password/);
    await goBack();
    await page.waitForURL(/#profile\/edit/);
    await expect.poll(() => isSeen(row)).toBe(true);
  }
  await page.goBack();
  await page.getByRole("article").first().waitFor();
});

test("a double tap on 'Family Members' opens them, and nothing that comes up there", async () => {
  const page = await openAs("patient", "profile/edit", phone);
  await page.getByRole("button", { name: "Family Members" }).dblclick();
  await page.getByRole("heading", { name: "My family" }).waitFor();
  await page.getByRole("button", { name: "Add a family member" }).waitFor();
  expect(await page.evaluate(() => location.hash)).toBe("#profile/family/list");
});
