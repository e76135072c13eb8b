import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { fileURLToPath } from "node:url";
import type { Browser, BrowserContext, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { desktopMenu, mobileMenu } from "../platform/demo/menu.ts";
import { demoPassword } from "../platform/demo/people.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { type Platform, startPlatform } from "../platform/server.ts";
import { launchBrowser } from "./browser.ts";

const axe = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

let platform: Platform;
let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  const dist = process.env.APP_DIST ?? fileURLToPath(new URL("../dist", import.meta.url));
  platform = await startPlatform({ port: 0, dist });
  browser = await launchBrowser();
});
beforeEach(() => {
  // A Friday
  platform.control({ reset: true, clock: "2026-02-06T09:00:00Z" });
  // The demo clinic makes its appointments, around the day on which they are first asked for.
  appointments(platform.clinic);
});
afterEach(async () => {
  expect(platform.log().filter(({ mistake }) => mistake)).toEqual([]);
  await context.close();
});
afterAll(async () => {
  await browser?.close();
  await platform?.close();
});

async function openAppointments(width: number, route = "reservations"): Promise<Page> {
  context = await browser.newContext({ viewport: { width, height: 800 }, timezoneId: "Europe/Rome" });
  await context.clock.install({ time: platform.clinic.now() });
  const page = await context.newPage();
  page.setDefaultTimeout(10_000);
  await page.goto(`${platform.url}/kiv/index.php#${route}`);
  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill(demoPassword);
  await page.keyboard.press("Enter");
  return page;
}

/** What a person with a disability would stumble over, and whether the page has to be moved sideways. */
async function expectNoBarriers(page: Page): Promise<void> {
  // Colours are judged as they are once everything has faded in.
  await page.waitForTimeout(600);
  await page.evaluate(axe);
  const barriers = await page.evaluate(async () => {
    const { axe } = window as unknown as { axe: typeof import("axe-core") };
    const { violations } = await axe.run();
    const serious = violations.filter(({ impact }) => impact === "serious" || impact === "critical");
    return serious.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`),
    );
  });
  expect(barriers).toEqual([]);
  expect(await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth)).toBeLessThanOrEqual(0);
}

const card = (page: Page, service: string) => page.getByRole("article").filter({ hasText: service });
const dialog = (page: Page) => page.getByRole("dialog");

const cases: [string, number][] = [
  ["a phone", 360],
  ["a desktop", 1280],
];

test.each(cases)("a patient cancels a paid visit on %s and knows before what comes back", async (_, width) => {
  platform.control({ clock: "2026-02-21T09:00:00Z" });
  const page = await openAppointments(width);
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
  await expectNoBarriers(page);

  await card(page, "Cardiology visit").filter({ hasText: "23 February" }).click();
  await page.getByText("Change this appointment").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await dialog(page)
    .getByText(/you get €\s54 back \(50 % of the price\)/)
    .waitFor();
  await dialog(page)
    .getByRole("button", { name: /Why do you want to cancel/ })
    .click();
  await page.getByRole("option", { name: "I am ill" }).click();
  await expectNoBarriers(page);
  await dialog(page).getByRole("button", { name: "Cancel appointment" }).click();

  await page.getByText("Your appointment is cancelled.").waitFor();
  await page.getByText("Payment refunded").waitFor();
  expect(await page.getByText("Change this appointment").count()).toBe(0);
  const asked = platform.log().find(({ call }) => call.startsWith("DELETE reservations/"));
  expect(asked?.query).toContain("reason=1");
});

test.each(cases)("a patient finds cancelled visits and a relative's on %s", async (_, width) => {
  const withCancelList = (menu: object) => ({ ...menu, cancelReservations: { visible: 1, login_required: 1 } });
  platform.control({
    settings: {
      isPortal: 1,
      menuConfiguration: withCancelList(mobileMenu),
      desktopMenuConfiguration: withCancelList(desktopMenu),
    },
  });
  const page = await openAppointments(width, "reservations/cancel");
  await page.getByRole("heading", { name: "Cancelled appointments" }).waitFor();
  await page.getByRole("button", { name: /Appointments of/ }).click();
  await page.getByRole("option", { name: /^Leo/ }).click();
  await card(page, "Leo Rinaldi").first().waitFor();
  expect(await card(page, "Anna Rinaldi").count()).toBe(0);
  await expectNoBarriers(page);
});

test("a patient confirms a visit, and the way back leads to the list without another request", async () => {
  const page = await openAppointments(1280);
  await card(page, "Follow-up visit").click();
  await page.getByRole("button", { name: "I am coming" }).click();
  await page.getByText("Thank you, we look forward to seeing you.").waitFor();
  await page.getByRole("button", { name: "I am coming" }).waitFor({ state: "detached" });
  const before = platform.log().length;
  await page.getByRole("button", { name: "Back to my appointments" }).click();
  await card(page, "Follow-up visit").getByText("Confirmed by you").waitFor();
  expect(platform.log().length).toBe(before);
});

test("a patient sends a document for a visit, opens it and takes it back", async () => {
  const page = await openAppointments(360);
  await card(page, "Follow-up visit").click();
  const content = Buffer.from("%PDF-1.4\n%%EOF\n");
  await page
    .locator("input[type=file]")
    .setInputFiles({ name: "referral.pdf", mimeType: "application/pdf", buffer: content });
  await dialog(page).getByRole("checkbox").click();
  await dialog(page).getByRole("button", { name: "Save" }).click();
  await dialog(page).waitFor({ state: "detached" });

  const document = page.getByRole("link", { name: "referral.pdf" });
  const [opened] = await Promise.all([context.waitForEvent("page"), document.click()]);
  await opened.waitForURL(/fn=document/);
  await opened.close();

  await page.getByRole("button", { name: /Remove.* referral.pdf/ }).click();
  await dialog(page).getByRole("button", { name: "Remove" }).click();
  await document.waitFor({ state: "detached" });
});
