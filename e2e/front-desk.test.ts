import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { people } from "../platform/demo/people.ts";
import { pending } from "../platform/resources/appointment.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, expectNoBarriers, hook, isSeen, journeys, phone } from "./journey.ts";

const app = journeys();

const NEWER = "?enableNewPatientShow=1";
const skins: [name: string, query: string][] = [
  ["older", ""],
  ["newer", NEWER],
];

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const times = (page: Page) => hook(page, "availabilities-slot-btn").filter({ visible: true });
const patientBar = (page: Page) => hook(page, "patient-bar");
/** What is told of it to whoever comes by keyboard. */
const description = (part: Locator) =>
  part.evaluate((element) => {
    const ids = element.getAttribute("aria-describedby")?.split(" ") ?? [];
    return ids.map((id) => document.getElementById(id)?.textContent ?? "").join(" ");
  });
const rows = (page: Page) => hook(page, "patient-appointments").getByRole("listitem");

async function openConsole(query = "", who = "operator", viewport = desktop): Promise<Page> {
  const page = await app.open(`${query}#login`, viewport);
  await app.signIn(page, who);
  await page.getByLabel("Find a patient").waitFor();
  return page;
}

/** By keyboard alone, as with somebody waiting at the desk. */
async function findPatient(page: Page, typed: string, name: RegExp): Promise<void> {
  const field = page.getByLabel("Find a patient");
  await field.fill("");
  await field.pressSequentially(typed);
  const found = page.locator(".ui-search__result");
  await found.filter({ hasText: name }).waitFor();
  for (const text of await found.allInnerTexts()) {
    await page.keyboard.press("ArrowDown");
    if (name.test(text)) break;
  }
  await page.keyboard.press("Enter");
}

test("the clinic's own system opens the app for its patient, whoever has that number here", async () => {
  const patients = [...people(app.platform.clinic).values()];
  const number = String(patients.find(({ id }) => id === "1001")?.legacyid);
  const namesake = patients.find(({ id }) => id === number);
  app.platform.control({
    settings: { forceKivPatientSearchOnLegacy: 1 },
    fail: [{ match: "_legacy_n_upsert", drop: true, times: 0 }],
  });
  const page = await app.open(`?userid=${number}#login`);
  await app.signIn(page, "operator");
  await page.getByText("details could not be loaded").waitFor();
  app.platform.control({ reset: true, clock: "2026-02-04T09:00:10Z", settings: { forceKivPatientSearchOnLegacy: 1 } });
  await page.reload();
  await app.signIn(page, "operator");
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await page.getByText("born 12/04/1984").waitFor();
  await times(page).first().click();
  await hook(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await hook(page, "summary-book-btn").click();
  await page.getByText("Anna Rinaldi (12/04/1984): The appointment is booked.").waitFor();
  expect([...appointments(app.platform.clinic).values()].at(-1)?.userid).toBe("1001");
  expect(await page.getByText(String(namesake?.lname)).count()).toBe(0);
  await page.getByText("Back to the patient").click();
  await page.getByRole("heading", { name: "Past", exact: true }).waitFor();
});

test("the front desk books, moves and opens an appointment for a patient who stays in sight", async () => {
  const page = await openConsole();
  await findPatient(page, "Sartori", /14\/02\/1983/);
  await patientBar(page).getByText("born 14/02/1983").waitFor();
  await page.getByText("This patient has no appointments to show.").waitFor();
  await expectNoBarriers(page);

  await button(page, "New appointment").click();
  await button(page, /^Which service/).click();
  await page.getByRole("option", { name: "General medicine" }).click();
  await page.getByRole("option", { name: /Follow-up visit$/ }).click();
  await button(page, "See available times").click();
  await times(page).first().waitFor();
  // A screen reader begins each step with the patient's name.
  expect(await description(page.locator("h1:focus"))).toContain("Ugo Sartori");
  // There are two of that name: whoever had to look for him again might take the other one.
  app.platform.control({ fail: [{ match: "GET users/" }] });
  await times(page).first().click();
  await button(page, "Try again").waitFor();
  await expectNoBarriers(page);
  expect(await hook(page, "summary-book-btn").isEnabled()).toBe(false);
  expect(await description(hook(page, "summary-book-btn"))).toMatch(/Dr\. .*Follow-up visit.*February.*Tre Tigli/);
  await button(page, "Try again").click();
  await hook(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await button(page, /^Note \(the patient can read it\)/).waitFor();
  // On a low screen, too, and however far the page has scrolled.
  await page.setViewportSize({ width: 1280, height: 600 });
  await page.mouse.wheel(0, 2000);
  await expect.poll(() => isSeen(page.locator(".qv-summary__book").getByText("born 14/02/1983"))).toBe(true);
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);
  await page.getByText("The appointment is booked.").waitFor();
  // Each way back shows another page.
  for (const place of [/#patients/, /#availabilities/, /#search/]) {
    await page.goBack();
    await page.waitForURL(place);
    await expect.poll(() => page.getByText("Ugo Sartori").first().isVisible()).toBe(true);
    await expect.poll(() => page.title()).toMatch(place.source === "#patients" ? /^Patients/ : /^Book an appointment/);
  }
  await page.goBack();
  await patientBar(page).getByText("Ugo Sartori").waitFor();
  await expect.poll(() => rows(page).count()).toBe(1);
  const before = await rows(page).first().innerText();

  await button(page, /^Change date/).click();
  const day = page.getByRole("group", { name: /^\w+ \d+ February, Dr\. .*, Tre Tigli/ });
  await day.getByRole("button", { name: /^\d/ }).nth(1).click();
  const question = page.getByRole("dialog");
  expect(await description(question)).toMatch(/Ugo Sartori.*Dr\. .*Tre Tigli/);
  await question.getByRole("button", { name: /^Move to/ }).click();
  await page.waitForURL(/print\/\d+/);
  // Not "your": it is his.
  await page.getByText(/^Ugo Sartori.*: The appointment has been moved\./).waitFor();
  await page.getByText("Back to the patient").click();
  await expect.poll(() => rows(page).count()).toBe(1);
  expect(await rows(page).first().innerText()).not.toBe(before);
});

test.each(skins)("in the %s console a cancellation names the patient and what comes back", async (_, query) => {
  const page = await openConsole(query);
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  // Paid, and more than three days ahead.
  const row = rows(page).filter({ hasText: "Cardiology visit" }).filter({ hasText: /Paid/ }).first();
  // Each of many such buttons says which appointment it is about.
  await row.getByRole("button", { name: /^Cancel appointment,? \w+ \d+ February/ }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByText("Anna Rinaldi").waitFor();
  await dialog.getByText("born 12/04/1984").waitFor();
  await dialog.getByText(/gets €\s108 back \(100% of what was paid\)/).waitFor();
  await expectNoBarriers(page);
  expect(await description(dialog.getByRole("button", { name: "Cancel appointment" }))).toBe("Choose a reason first.");
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (route.request().method() !== "DELETE") return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  const place = await page.evaluate(() => window.scrollY);
  expect(place).toBeGreaterThan(0);
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  const message = page.getByText(/^Anna Rinaldi \(12.04.1984\), Cardiology visit, .*: The appointment is cancelled\.$/);
  await message.waitFor();
  expect(await isSeen(patientBar(page))).toBe(true);
  await row.waitFor({ state: "detached" });
  expect(await page.evaluate(() => window.scrollY)).toBe(place);

  // The next patient's list does not move under the hand for it.
  let letGo = () => {};
  await page.route(/reservations\/\d+\?/, async (route) => {
    if (route.request().method() !== "DELETE") return route.fallback();
    await new Promise<void>((resolve) => {
      letGo = resolve;
    });
    await route.continue();
  });
  const isSent = page.waitForRequest((request) => request.method() === "DELETE");
  await rows(page)
    .filter({ hasText: "Dermatology visit" })
    .first()
    .getByRole("button", { name: /^Cancel appointment/ })
    .click();
  await dialog.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await dialog.getByRole("button", { name: "Cancel appointment" }).click();
  await isSent;
  await findPatient(page, "Petra", /Petra Lenz/);
  await patientBar(page).getByText("Petra Lenz").waitFor();
  letGo();
  await page
    .locator(".qv-late-alerts")
    .getByText(/Dermatology visit.*: The appointment is cancelled\./)
    .waitFor();
});

test.each(skins)(
  "in the %s console the list stands where it was after a question, an appointment and other times for it",
  async (_, query) => {
    const page = await openConsole(query);
    await findPatient(page, "Anna Rin", /12\/04\/1984/);
    const row = rows(page).nth(8);
    await row.scrollIntoViewIfNeeded();
    const before = await page.evaluate(() => window.scrollY);
    expect(before).toBeGreaterThan(0);
    const cancel = row.getByRole("button", { name: /^Cancel appointment/ });
    await cancel.click();
    await button(page, "Keep appointment").click();
    await expect.poll(() => cancel.evaluate((one) => one === document.activeElement)).toBe(true);
    expect(await page.evaluate(() => window.scrollY)).toBe(before);
    await row
      .getByRole("button")
      .filter({ hasNotText: /Change|Cancel/ })
      .first()
      .click();
    await page.getByText("Back to the patient").click();
    await rows(page).first().waitFor();
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(before);

    const move = button(page, /^Change date/).last();
    await move.scrollIntoViewIfNeeded();
    const place = await page.evaluate(() => window.scrollY);
    expect(place).toBeGreaterThan(0);
    await move.click();
    await times(page).first().waitFor();
    await button(page, /^Back$/).click();
    await rows(page).first().waitFor();
    await expect.poll(() => page.evaluate(() => window.scrollY)).toBe(place);
  },
);

test.each(skins)("in the %s console a late answer never stands under the next patient", async (_, query) => {
  const page = await openConsole(query);
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(/reservations\?.*userid=1001/, async (route) => {
    const response = await route.fetch();
    await held;
    await route.fulfill({ response });
  });
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
  await findPatient(page, "Petra", /Petra Lenz/);
  await patientBar(page).getByText("Petra Lenz").waitFor();
  await rows(page).first().waitFor();
  const shown = await rows(page).allInnerTexts();
  const late = page.waitForResponse(/reservations\?.*userid=1001/);
  letGo();
  await late;
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await rows(page).allInnerTexts()).toEqual(shown);
  expect(await patientBar(page).innerText()).toContain("Petra Lenz");
});

test("what kept the front desk from cancelling is no longer said once the appointment is cancelled", async () => {
  const page = await openConsole();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  const row = rows(page).filter({ hasText: "Cardiology visit" }).filter({ hasText: /Paid/ }).first();
  const cancel = row.getByRole("button", { name: /^Cancel appointment/ });
  const json = { result: "ERROR", msg: "Closed for a moment." };
  await page.route(/reservations\/\d+\?/, (route) => route.fulfill({ json }), { times: 1 });
  await cancel.click();
  await page.getByText(json.msg).waitFor();
  await cancel.click();
  await page.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  await row.waitFor({ state: "detached" });
  await page.getByText(json.msg).waitFor({ state: "detached" });
});

test("a patient whose new appointment is cancelled is no longer said to have to pay for it", async () => {
  const page = await openConsole();
  const forHugo = `#availabilities/query/${encodeURIComponent("activityid=104&userid=1010")}`;
  await page.evaluate((route) => window.location.assign(route), forHugo);
  // Today's can no longer be cancelled.
  await times(page).last().click();
  await hook(page, "summary-book-btn").click();
  const isDue = page.getByText(/^Hugo Bianchi.*has to pay for it online/);
  await isDue.waitFor();
  await page.getByText("Back to the patient").click();
  const row = rows(page).filter({ hasText: "Video consultation" });
  await row.getByRole("button", { name: /^Cancel appointment/ }).click();
  expect(await isDue.count()).toBe(1);
  await page.getByLabel("Why is the appointment being cancelled?").selectOption("I am ill");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel appointment" }).click();
  await row.waitFor({ state: "detached" });
  await isDue.waitFor({ state: "detached" });
});

test("a list that has been open for hours cancels nothing unseen", async () => {
  const page = await openConsole();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  const row = rows(page).filter({ hasText: "Follow-up visit" }).first();
  const one = appointments(app.platform.clinic).get((await row.getAttribute("id")) ?? "");
  if (!one) throw new Error("The clinic does not know the appointment");
  one.start += 2 * 3600;
  const cancel = row.getByRole("button", { name: /^Cancel appointment/ });
  await cancel.click();
  await page.getByRole("dialog").getByText("Mon 9 February, 11:00").waitFor();
  await button(page, "Keep appointment").click();
  one.is_pending = pending.cancelledByPatient;
  await cancel.click();
  await page
    .getByText(/^Anna Rinaldi .*, General medicine: Follow-up visit, .*: This appointment has already been cancelled/)
    .waitFor();
  await row.filter({ hasText: "11:00" }).waitFor({ state: "detached" });
  expect(await page.getByRole("dialog").count()).toBe(0);
  // It was said to this caller, and does not stand above the next one.
  const refusal = page.getByText("has already been cancelled");
  await refusal.waitFor();
  await findPatient(page, "Petra", /Petra Lenz/);
  await patientBar(page).getByText("Petra Lenz").waitFor();
  await refusal.waitFor({ state: "detached" });
});

test("the next caller's form is empty; what was left unfinished says so", async () => {
  const page = await openConsole();
  const firstName = page.getByLabel("First name");
  await button(page, "Register a new patient").click();
  // What is typed at once goes into the form.
  await expect.poll(() => firstName.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type("Lucia");
  await page.reload();
  await page.getByText("Not saved yet").waitFor();
  expect(await firstName.inputValue()).toBe("Lucia");
  await page.goBack();
  await button(page, "Register a new patient").click();
  await expect.poll(() => firstName.inputValue()).toBe("");
  // Staff may only have looked whether the clinic knows her.
  await page.getByText("Not saved yet: Lucia").waitFor();
  await expectNoBarriers(page);
  await button(page, "Continue").click();
  await expect.poll(() => firstName.inputValue()).toBe("Lucia");

  await page.goBack();
  await page.getByLabel("Find a patient").fill("Rinaldi Anna");
  await page.keyboard.press("Enter");
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
  // Whoever types on looks for the next patient.
  await page.getByLabel("Find a patient").click();
  await page.keyboard.type("Petra");
  await page.locator(".ui-search__result").first().click();
  await patientBar(page).getByText("Petra Lenz").waitFor();
  // The next name is typed, and what is pressed at once is not for the patient before.
  await page.getByLabel("Find a patient").fill("Karin Moser");
  app.platform.control({ delay: 1500 });
  await page.keyboard.press("Enter");
  await button(page, "New appointment").and(page.locator("[aria-disabled]")).waitFor();
  await patientBar(page).getByText("Karin Moser").waitFor();
  app.platform.control({ delay: 0 });
  await findPatient(page, "Petra", /Petra Lenz/);
  await patientBar(page).getByText("Petra Lenz").waitFor();
  await button(page, "Edit details").click();
  await page.getByLabel("Town").fill("Padova");
  app.platform.control({ delay: 1500 });
  await page.keyboard.press("Enter");
  await page.evaluate(() => window.location.assign("#patients/user/1001"));
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
  await page.getByText(/^Petra Lenz \(.*1.*\): The patient has been saved\.$/).waitFor();
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
});

test.each(skins)(
  "in the %s console nothing is done for the caller before while the next one is looked for",
  async (_, query) => {
    const page = await openConsole(query);
    const field = page.getByLabel("Find a patient");
    const register = async (fname: string, lname: string) => {
      await button(page, "Register a new patient").click();
      await page.getByLabel("First name").fill(fname);
      await page.getByLabel("Last name").fill(lname);
    };
    await register("Karin", "Moser");
    await page.goBack();
    await field.fill("Karin Moser");
    await page.keyboard.press("Enter");
    await patientBar(page).getByText("Karin Moser").waitFor();
    await rows(page).first().waitFor();
    // She was found: nobody has to go on with her.
    await register("Marta", "Gallo");
    expect(await page.getByText("Not saved yet").count()).toBe(0);
    await page.goBack();
    await patientBar(page).getByText("Karin Moser").waitFor();

    // Chosen with a click, left, and clicked again for the next caller.
    await field.click();
    await rows(page)
      .first()
      .click({ position: { x: 5, y: 5 } });
    await field.click();
    await page.keyboard.type("lenzz");
    expect(await field.inputValue()).toBe("lenzz");
    await page.getByText(/^No patient found|^Nobody found/).waitFor();
    for (const name of [/^New appointment/, /^Edit details/, /^Cancel appointment/]) {
      const resting = button(page, name).first();
      expect(await resting.isDisabled(), String(name)).toBe(true);
    }
    // It was a slip: the caller is still the same.
    await field.fill("");
    await expect.poll(() => button(page, /^New appointment/).isDisabled()).toBe(false);
    await page.getByRole("link", { name: "Patients", exact: true }).click();
    await patientBar(page).waitFor({ state: "detached" });
    await expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);
    await page.keyboard.type("lenzz");
    await page.getByText(/^No patient found|^Nobody found/).waitFor();
    await page.getByRole("link", { name: "Patients", exact: true }).click();
    await expect.poll(() => field.inputValue()).toBe("");
    await expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);

    // Another Karin Moser, who is new, is only looked for.
    await register("Karin", "Moser");
    await page.getByLabel("Mobile number").fill("333 111 2223");
    await page.goBack();
    await findPatient(page, "Karin", /Karin Moser/);
    await patientBar(page).getByText("Karin Moser").waitFor();
    await button(page, "Register a new patient").click();
    await page.getByText("Not saved yet: Karin Moser").waitFor();
  },
);

test("a patient who was chosen in place of another stays chosen on the way back", async () => {
  // The older search cannot ask for the patient first, and says nothing against another one.
  app.platform.control({ settings: { kivSelectPatientBeforeSearchCriteria: 1 } });
  const page = await openConsole();
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await times(page).first().click();
  await page.getByLabel("Find a patient").waitFor();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  // Nobody has said who pays, and with her own insurance it is cheaper.
  await page.getByText("Payment: “I pay myself”").waitFor();

  const forAnna = `#availabilities/query/${encodeURIComponent("activityid=102&insuranceid=2&userid=1001")}`;
  await page.evaluate((route) => window.location.assign(route), forAnna);
  await times(page).first().click();
  await hook(page, "summary-patient").getByText("Anna Rinaldi").waitFor();
  await hook(page, "summary-change-user").click();
  // The next name can be typed at once.
  await page.keyboard.type("Sartori");
  await page.locator(".ui-search__result").filter({ hasText: "14/02/1983" }).click();
  await hook(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await page.getByText("Payment: “Salus Mutua”").waitFor();
  await page.goBack();
  await page.locator(".qv-staff-booked-for").getByText("born 14/02/1983").waitFor();
  await times(page).nth(60).click();
  await hook(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await page.reload();
  await hook(page, "summary-patient").getByText("born 14/02/1983").waitFor();
  await page.goBack();
  // The list stands where it was left, though its code has to come anew.
  await expect.poll(() => isSeen(times(page).nth(60))).toBe(true);
});

test("data that were being entered when the session ended are saved after the sign-in, and the patient stands there", async () => {
  const page = await openConsole();
  await findPatient(page, "Anna Rin", /12\/04\/1984/);
  await button(page, "Edit details").click();
  await page.getByLabel("Town").fill("Padova");
  const over = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" };
  app.platform.control({ fail: [{ match: "PUT users", answer: over }] });
  await button(page, "Save").click();
  await page.waitForURL(/#login/);
  // The session may be gone again before the patient's data are there.
  app.platform.control({ fail: [{ match: "GET users/1001", answer: over }] });
  await app.signIn(page, "operator");
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  await expect.poll(() => page.getByLabel("Town").inputValue()).toBe("Padova");
  await button(page, "Save").click();
  await page.getByText("The patient has been saved.").waitFor();
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
});

test("staff whose session has ended on the free times for a caller find them again after the sign-in", async () => {
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await openConsole();
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102%26userid%3D1017"));
  await times(page).first().waitFor();
  await app.pass(3600);
  await page.waitForURL(/#login/);
  await app.signIn(page, "operator");
  await times(page).first().waitFor();
  await page.locator(".qv-staff-booked-for").getByText("Petra Lenz").waitFor();
});

test("an operator with few rights sees patients and changes nothing; a patient gets nowhere", async () => {
  // The session has ended on a patient's page, which comes back.
  const page = await app.open("#patients/user/1001");
  await app.signIn(page, "trainee");
  await patientBar(page).getByText("Anna Rinaldi").waitFor();
  await rows(page).first().waitFor();
  for (const name of [/^Edit details/, /^Register/, /^Change date/, /^Cancel appointment/, /^Call now/]) {
    expect(await button(page, name).count(), String(name)).toBe(0);
  }
  expect(await page.getByText("Report of all appointments").count()).toBe(0);
  await page.getByLabel("Find a patient").fill("Nobody");
  await page.getByRole("status").getByText("A colleague at the front desk can register new patients.").waitFor();

  // A link to a past appointment finds it, though the list begins with what is to come.
  const all = [...appointments(app.platform.clinic).values()];
  const past = all.find(({ userid, is_pending }) => userid === "1001" && is_pending === pending.completed);
  await page.evaluate((to) => window.location.assign(`#${to}`), `patients/user/1001/print/${past?.resid}`);
  await button(page, "Print for the patient").waitFor();
  const whoCan = page.getByText("A colleague at the front desk can");
  expect(await whoCan.count()).toBe(0);
  await page.evaluate(() => window.location.assign("#patients/user/1001/print/7001"));
  await whoCan.waitFor();

  const other = await app.open("#login", phone);
  await app.signIn(other);
  for (const route of ["patients/user/1012", "agenda/query", "agenda/7001/summary"]) {
    await other.evaluate((to) => window.location.assign(`#${to}`), route);
    await other.waitForURL((url) => !/#(patients|agenda)/.test(url.hash));
  }
  const asked = app.platform.log().filter(({ call }) => call === "GET users/1012");
  expect(asked).toEqual([]);
});

test.each([
  ["a phone", phone],
  ["a desktop", desktop],
])("on %s a doctor sees who is next, looks into another day and finds a patient", async (_, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page, "doctor");
  const visits = hook(page, "agenda-appointment");
  const next = visits.filter({ hasText: "Next" }).getByText("Ines Costa");
  await next.waitFor();
  expect((await next.boundingBox())?.y).toBeLessThan(0.8 * viewport.height);
  await expectNoBarriers(page);
  await button(page, /Choose another day/).click();
  await page.getByRole("button", { name: /^6\b/ }).click();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  await page.reload();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  // He is a patient, though one without an appointment.
  await page.getByLabel("Find a patient").fill("Sartori");
  await page.getByText("finds only patients with an upcoming appointment").waitFor();
  const known = appointments(app.platform.clinic);
  const visit = [...known.values()].find(({ userid }) => userid === "1013");
  for (let weeks = 2; visit && weeks < 20; weeks++) {
    known.set(`old-${weeks}`, { ...visit, resid: `old-${weeks}`, start: visit.start - weeks * 7 * 86_400 });
  }
  await findPatient(page, "Karin", /Karin Moser/);
  await expect.poll(() => visits.count()).toBeGreaterThan(18);
  // Her history stands above, and says so.
  const first = page.getByRole("heading", { level: 2 }).filter({ hasNotText: "Past" }).first();
  await expect.poll(() => isSeen(first)).toBe(true);
  for (const text of await visits.allInnerTexts()) expect(text).toContain("Karin Moser");
  await expectNoBarriers(page);
  await button(page, "Back to Fri 6 February").click();
  await page.getByRole("heading", { name: /^Friday 6 February/ }).waitFor();
  await findPatient(page, "Karin", /Karin Moser/);
  await visits.filter({ hasText: "Karin Moser" }).first().click();
  await page.getByRole("heading", { name: "Karin Moser" }).waitFor();
  if (viewport === phone) return;
  await button(page, "Back to the agenda").click();
  await visits.first().waitFor();
  for (const text of await visits.allInnerTexts()) expect(text).toContain("Karin Moser");
  await button(page, "Back to Fri 6 February").waitFor();

  const day = await page.getByRole("heading", { level: 2 }).last().innerText();
  await visits.last().click();
  await page.getByRole("heading", { name: "Karin Moser" }).waitFor();
  await page.reload();
  await button(page, "Back to the agenda").click();
  await page.getByRole("heading", { name: day.split("\n")[0] }).waitFor();
});

test("an agenda that stays open names nobody as next whom the desk has cancelled meanwhile", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "doctor");
  const visits = hook(page, "agenda-appointment");
  const next = visits.filter({ hasText: "Next" });
  await next.getByText("Ines Costa").waitFor();
  const cancel = (lname: string) => {
    const patient = [...people(app.platform.clinic).values()].find((one) => one.lname === lname);
    for (const one of appointments(app.platform.clinic).values()) {
      if (one.userid === patient?.id) one.is_pending = pending.cancelledByPatient;
    }
  };
  cancel("Costa");
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await next.getByText("Jacopo Villa").waitFor();
  cancel("Villa");
  app.platform.control({ fail: [{ match: "GET reservations" }] });
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await expect.poll(() => app.platform.log().at(-1)?.status).toBe(500);
  expect(await next.innerText()).toContain("Jacopo Villa");
  await app.pass(45 * 60);
  await next.getByText("Karin Moser").waitFor();
});

test("a call that finds the line busy is tried again, goes on from page to page, and makes room for the next", async () => {
  const page = await openConsole(NEWER);
  await findPatient(page, "Jacopo", /Jacopo Villa/);
  await button(page, "Call now").click();
  await page.getByText("The line is busy").waitFor();
  await expectNoBarriers(page);
  const widget = page.locator("#qv-voip-widget-region");
  await widget.getByRole("button", { name: "Call again" }).click();
  await widget.getByText("On the phone with Jacopo Villa").waitFor();
  await widget.getByRole("button", { name: "Mute" }).click();
  await button(page, "New appointment").click();
  await page.waitForURL(/search/);
  await expect.poll(() => widget.getByRole("button", { name: "Mute" }).getAttribute("aria-pressed")).toBe("true");
  await page.goBack();
  await patientBar(page).waitFor();
  expect(await hook(page, "call-patient").getAttribute("aria-disabled")).toBe("true");
  await widget.getByRole("button", { name: "Hang up" }).click();
  await widget.getByText("The call has ended").waitFor();
  await findPatient(page, "Petra", /Petra Lenz/);
  await patientBar(page).getByText("Petra Lenz").waitFor();
  await button(page, "Call now").click();
  await widget.getByText("Calling Petra Lenz").waitFor();
  await widget.getByRole("button", { name: "Hang up" }).click();
  await widget.getByText("Petra Lenz: Nobody answered").waitFor();
  await widget.getByRole("button", { name: "Close" }).click();
  await expect.poll(() => hook(page, "call-patient").getAttribute("aria-disabled")).toBe(null);

  await page.route(/voice-call\.js/, (route) => route.abort());
  await page.reload();
  await button(page, "Call now").click();
  await widget.getByText("The call has failed").waitFor();
  await widget.getByRole("button", { name: "Close" }).click();
  await expect.poll(() => hook(page, "call-patient").getAttribute("aria-disabled")).toBe(null);
});

test("a sign-out asks about a half-registered patient and a half-made booking, and leads back to both", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  const patients = () => page.getByRole("link", { name: "Patients", exact: true }).click();
  const question = page.getByRole("dialog");
  const signOut = async () => {
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
  };
  await page.getByRole("button", { name: "Register a new patient" }).click();
  await page.getByLabel(/^First name/).fill("Zeno");
  await patients();
  await signOut();
  await question.getByText("What you typed in a form has not been saved yet").waitFor();
  await question.getByRole("button", { name: "Back to the form" }).click();
  const name = page.getByLabel(/^First name/);
  await expect.poll(() => name.inputValue()).toBe("Zeno");
  await page.getByRole("button", { name: "Discard" }).click();

  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102%26userid%3D1017"));
  await hook(page, "availabilities-slot-btn").filter({ visible: true }).first().click();
  await hook(page, "summary-book-btn").waitFor();
  await signOut();
  await question.getByRole("button", { name: "Back to the booking" }).click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  await question.getByRole("textbox").fill("Comes with her son");
  await question.getByRole("button", { name: "Save" }).click();
  await patients();
  await signOut();
  await question.getByText("The time that you chose has not been booked yet").waitFor();
  await question.getByRole("button", { name: "Back to the booking" }).click();
  await page.getByText("Comes with her son").waitFor();
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/print\/\d+/);

  // Nothing is left that could be lost.
  await signOut();
  await page.waitForURL(/#login/);
});

test("a sign-out leads back to what was typed for an earlier caller, unless the session ends meanwhile", async () => {
  app.platform.control({ sessionLimits: { idle: 3000 } });
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page.evaluate(() => window.location.assign("#availabilities/query/activityid%3D102"));
  await hook(page, "availabilities-slot-btn").filter({ visible: true }).first().click();
  await page.getByRole("button", { name: /Write a note/ }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("textbox").fill("Comes with her son");
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await page.getByText("Which service?").waitFor();

  const signOut = async () => {
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
    await dialog.getByText("The time that you chose has not been booked yet").waitFor();
  };
  await signOut();
  await dialog.getByRole("button", { name: "Back to the booking" }).click();
  await page.getByRole("button", { name: /Comes with her son/ }).waitFor();

  await signOut();
  await app.pass(3200);
  await page.waitForURL(/#login/);
  await dialog.waitFor({ state: "detached" });
  await app.signIn(page, "operator");
  await page.getByRole("button", { name: /Comes with her son/ }).waitFor();
});
