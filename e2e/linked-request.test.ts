import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { hook, journeys } from "./journey.ts";

const app = journeys();

/** It names a service that asks what the request has answered. */
const REQUEST = "booking_requestid=demo-request&activityid=203&areaid=1";
const SERVICE = "Cardiology visit with electrocardiogram";

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const question = (page: Page) => page.getByRole("dialog", { name: "Is this for the request from the website?" });
const asked = (page: Page) => new URL(page.url()).searchParams;

async function openFor(page: Page, name: string): Promise<void> {
  await page.getByRole("link", { name: "Patients", exact: true }).click();
  await hook(page, "patient-bar").waitFor({ state: "detached" });
  await page.getByLabel("Find a patient").fill(name);
  await page.locator(".ui-search__result").filter({ hasText: name }).first().click();
  await hook(page, "patient-bar").getByText(name).waitFor();
}

const strip = (page: Page) => page.locator(".qv-staff-booked-for");

async function newAppointment(page: Page, name: string, answer?: RegExp): Promise<void> {
  await openFor(page, name);
  await button(page, "New appointment").click();
  if (answer) await question(page).getByRole("button", { name: answer }).click();
  await strip(page).getByText(name).waitFor();
}

const chooseSlot = (page: Page, place = 0) =>
  hook(page, "availabilities-slot-btn").filter({ visible: true }).nth(place).click();

async function chooseTime(page: Page): Promise<void> {
  await button(page, "See free times").click();
  await chooseSlot(page);
}

/** What the bookings have answered. */
const answered = () =>
  app.platform
    .log()
    .filter(({ call }) => /^POST reserv(ations|ed)$/.test(call))
    .map(({ body }) => /(booking_requestid|lead_id)=[\w-]+/.exec(String(body))?.[0]);

async function book(page: Page): Promise<void> {
  await hook(page, "summary-book-btn").click();
  await page.waitForURL(/(print|pay)\/\d+/);
}

test.each([
  ["older", false, ""],
  ["newer", true, "&enableNewPatientShow=1"],
])("with the %s pages a request from the website is booked for whoever has sent it", async (_, newSearch, skin) => {
  app.platform.control({ newSearch });
  const page = await app.open(`?${REQUEST}${skin}#login`);
  await app.signIn(page, "operator");

  // The telephone rings first.
  await openFor(page, "Anna Rinaldi");
  // The older console has but one of them.
  await button(page, /^(Book again|New appointment)/)
    .last()
    .click();
  await question(page).waitFor();
  await page.keyboard.press("Escape");
  await question(page).waitFor({ state: "detached" });
  await newAppointment(page, "Anna Rinaldi", /^No/);
  expect(asked(page).has("booking_requestid") || asked(page).has("areaid")).toBe(false);
  await expect.poll(() => page.getByRole("main").getByText(SERVICE).count()).toBe(0);
  await page.goBack();
  await hook(page, "patient-bar").getByText("Anna Rinaldi").waitFor();
  expect(asked(page).get("activityid")).toBe("203");

  await newAppointment(page, "Petra Lenz", /^Yes/);
  await page.getByRole("main").getByText(SERVICE).first().waitFor();

  await newAppointment(page, "Anna Rinaldi");
  expect(asked(page).has("booking_requestid")).toBe(false);

  await newAppointment(page, "Petra Lenz", /^Yes/);
  await page.getByRole("main").getByText(SERVICE).first().waitFor();
  await page.reload();
  await page.getByRole("main").getByText(SERVICE).first().waitFor();
  await chooseTime(page);
  await page.getByText("This booking answers the request from the website.").waitFor();
  await page
    .getByText(/penicillin/)
    .first()
    .waitFor();
  await book(page);
  expect(answered()).toEqual(["booking_requestid=demo-request"]);

  const isOver = () => ["booking_requestid", "activityid", "areaid"].every((name) => !asked(page).has(name));
  expect(isOver()).toBe(true);
  // Neither a reload nor the way back brings it into force again.
  await page.reload();
  await page.goBack();
  await page.waitForURL(({ hash }) => !hash.includes("print"));
  expect(isOver()).toBe(true);
  await newAppointment(page, "Petra Lenz");
  expect(isOver()).toBe(true);
});

test("what staff have said of a request by mistake can be taken back", async () => {
  const page = await app.open(`?${REQUEST}#login`);
  await app.signIn(page, "operator");
  const answers = page.getByText("This booking answers the request from the website.");
  const isOpen = page.getByText("A request from the website is still open.");
  const told = (what: RegExp) => page.getByRole("main").getByText(what);
  await newAppointment(page, "Jacopo Villa", /^Yes/);
  await chooseTime(page);
  await told(/penicillin/).waitFor();
  await button(page, "It is for something else").click();
  await isOpen.waitFor();
  expect([await told(/penicillin/).count(), asked(page).size]).toEqual([0, 0]);
  // So it stays for another time.
  await page.goBack();
  await chooseSlot(page, 1);
  await isOpen.waitFor();
  expect(await told(/penicillin/).count()).toBe(0);

  // Another patient's comes in between.
  await page.goto(page.url().replace(/\?.*|#.*/, "?booking_requestid=demo-request-2&activityid=203&areaid=1#patients"));
  await newAppointment(page, "Petra Lenz", /^No/);
  await page.goBack();
  await newAppointment(page, "Jacopo Villa", /^Yes/);
  await newAppointment(page, "Petra Lenz");
  await button(page, /^Which service/).click();
  for (const name of ["Cardiology", SERVICE]) await page.getByRole("option", { name }).first().click();
  await chooseTime(page);
  await isOpen.waitFor();
  await button(page, "This booking answers it").click();
  await answers.waitFor();
  await told(/penicillin/).waitFor();
  await page.reload();
  await answers.waitFor();
  await book(page);
  await newAppointment(page, "Jacopo Villa", /^Yes/);
  await chooseTime(page);
  await told(/blood thinners/).waitFor();
  await book(page);
  expect(answered()).toEqual(["booking_requestid=demo-request", "booking_requestid=demo-request-2"]);
  // Back leads through the pages of the visit, none of which asks for it again.
  for (const place of ["patients", "availabilities", "search"]) {
    await page.goBack();
    await page.waitForURL(({ hash }) => hash.startsWith(`#${place}`));
  }
  await button(page, "See free times").waitFor();
  expect(asked(page).size).toBe(0);
});

test("who called is asked for at the end only, and the next caller has nothing of it", async () => {
  const page = await app.open("?lead_id=77&lead_contact_id=1017&activityid=102&areaid=1#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book a visit" }).click();
  await question(page).getByRole("button", { name: /^Yes/ }).click();
  await chooseTime(page);
  await page.getByText("This booking answers the request from the website.").waitFor();
  await hook(page, "summary-patient").getByText("Petra Lenz").waitFor();

  // Nobody is asked about the one who has called.
  await newAppointment(page, "Petra Lenz");
  expect(asked(page).get("lead_id")).toBe("77");
  await page.getByRole("link", { name: "Book a visit" }).click();
  await question(page).getByRole("button", { name: /^Yes/ }).click();
  await strip(page).getByText("Petra Lenz").waitFor();
  await page.getByRole("link", { name: "Book a visit" }).click();
  await question(page).getByRole("button", { name: /^No/ }).click();
  await strip(page).waitFor({ state: "detached" });
  expect(asked(page).size).toBe(0);
  await page.goBack();
  await strip(page).getByText("Petra Lenz").waitFor();
  await chooseTime(page);
  await book(page);
  expect(answered()).toEqual(["lead_id=77"]);
});

test("nobody is asked again once the clinic has been asked to arrange it", async () => {
  app.platform.control({ newSearch: true });
  const page = await app.open("?booking_requestid=demo-request&activityid=704#login");
  await app.signIn(page, "operator");
  await page.getByRole("link", { name: "Book a visit" }).click();
  await question(page).getByRole("button", { name: /^Yes/ }).click();
  await button(page, /^Ask the clinic/).click();
  await page.getByLabel("Find a patient").fill("Petra Lenz");
  await page.locator(".ui-search__result").first().click();
  await button(page, "Send the request").click();
  await page.getByText("The request has been sent.").waitFor();
  await newAppointment(page, "Petra Lenz");
  expect(asked(page).size).toBe(0);
});

test("the clinic's system opens the app for one patient after the other in the same window", async () => {
  const page = await app.open("?userid=1001#login");
  await app.signIn(page, "operator");
  await page.evaluate(() => window.location.assign("#prescriptions"));
  await page.getByLabel("Prescription code").fill("050A00123456789");
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByText("Cardiology visit").first().waitFor();
  await page.goto(page.url().replace(/\?.*/, "?userid=1017#prescriptions"));
  await page.getByLabel("Prescription code").waitFor();
  expect(await page.getByText("Cardiology visit").count()).toBe(0);
  await page.goBack();
  await page.getByText("Cardiology visit").first().waitFor();
});

test("a patient whose session ends on the summary books the request all the same", async () => {
  const page = await app.open(`?${REQUEST}#search`);
  await chooseTime(page);
  await app.signIn(page);
  const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" };
  app.platform.control({ fail: [{ match: "POST reservations", status: 200, answer }] });
  await hook(page, "summary-book-btn").click();
  await app.signIn(page);
  await page.getByText("Nothing has been booked").waitFor();
  await book(page);
  expect(answered().at(-1)).toBe("booking_requestid=demo-request");
  expect(asked(page).size).toBe(0);
});
