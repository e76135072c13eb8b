import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktopMenu, mobileMenu } from "../platform/demo/menu.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import { desktop, expectNoBarriers, isSeen, journeys, phone, sizes } from "./journey.ts";

// A Friday
const app = journeys({ clock: "2026-02-06T09:00:10Z" });

async function openAppointments(viewport = desktop, route = "reservations"): Promise<Page> {
  const page = await app.open(`#${route}`, viewport);
  await app.signIn(page);
  return page;
}

const card = (page: Page, service: string) => page.getByRole("article").filter({ hasText: service });
const dialog = (page: Page) => page.getByRole("dialog");

test.each(sizes)("a patient cancels a paid visit on %s and knows before what comes back", async (_, viewport) => {
  // The demo clinic makes its appointments around the day on which they are first asked for.
  appointments(app.platform.clinic);
  app.platform.control({ clock: "2026-02-21T09:00:10Z" });
  const page = await openAppointments(viewport);
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
  await expectNoBarriers(page);

  await card(page, "Cardiology visit").filter({ hasText: "23 February" }).click();
  await page.getByText("Change this appointment").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await dialog(page)
    .getByText(/you get €\s54 back \(50% of what you paid\)/)
    .waitFor();
  await dialog(page)
    .getByRole("button", { name: /Why do you want to cancel/ })
    .dblclick();
  // The second tap of a trembling finger doesn't close the list.
  await page.getByRole("option", { name: "I am ill" }).click();
  await expectNoBarriers(page);
  // Whoever reads large letters on a low screen does not take the reason for the answer.
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  await page.setViewportSize({ ...viewport, height: 560 });
  const answer = dialog(page).getByRole("button", { name: "Cancel appointment" });
  await expect.poll(() => isSeen(answer)).toBe(true);
  await answer.click();

  await page.getByText("Your appointment is cancelled.").waitFor();
  await page.getByText("Payment refunded").waitFor();
  expect(await page.getByText("Change this appointment").count()).toBe(0);
  const asked = app.platform.log().find(({ call }) => call.startsWith("DELETE reservations/"));
  expect(asked?.query).toContain("reason=1");
});

test("a patient who waits at the clinic finds the visit on top, and can call", async () => {
  // The next visit begins in half an hour.
  appointments(app.platform.clinic);
  app.platform.control({ advance: 50 * 60 });
  const page = await openAppointments(phone);
  const visit = page.getByRole("article").first();
  await visit.getByText("General check-up").waitFor();
  expect(await visit.getByRole("button", { name: "Book again" }).count()).toBe(0);
  await visit.click();
  await page.getByText("Show this number at the front desk").waitFor();
  const call = page.getByRole("link", { name: "+39 045 555 0100" });
  expect(await call.first().getAttribute("href")).toBe("tel:+39 045 555 0100");
  await page.emulateMedia({ media: "print" });
  expect(await page.getByText("Back to appointments").isVisible()).toBe(false);
});

test.each(sizes)("a patient finds cancelled visits and a relative's on %s", async (_, viewport) => {
  const withCancelList = (menu: object) => ({ ...menu, cancelReservations: { visible: 1, login_required: 1 } });
  app.platform.control({
    settings: {
      isPortal: 1,
      menuConfiguration: withCancelList(mobileMenu),
      desktopMenuConfiguration: withCancelList(desktopMenu),
    },
  });
  const page = await openAppointments(viewport, "reservations/cancel");
  await page.getByRole("heading", { name: "Cancelled appointments" }).waitFor();
  await page.getByRole("button", { name: /Appointments of/ }).click();
  await page.getByRole("option", { name: /^Leo/ }).click();
  const leos = card(page, "Leo Rinaldi").first();
  const isLeosList = async () => {
    await leos.waitFor();
    expect(await card(page, "Anna Rinaldi").count()).toBe(0);
  };
  await isLeosList();
  await expectNoBarriers(page);
  await leos.click();
  await page.waitForURL(/\/print\//);
  const visit = page.url();
  const name = viewport === phone ? "Appointments" : "Back to my appointments";
  const back = page.getByRole("button", { name, exact: true });
  await back.click();
  await isLeosList();
  await page.reload();
  await isLeosList();

  // A link may name the appointment alone.
  await page.goto("about:blank");
  await page.goto(visit.replace(/\/userid\/\d+/, ""));
  await page.getByRole("main").getByText("Leo Rinaldi").first().waitFor();
  await back.click();
  await isLeosList();
  await page.reload();
  await isLeosList();
});

test("a patient confirms a visit, and the way back leads to the list without another request", async () => {
  const page = await openAppointments();
  // The visit's documents arrive last, at first and again after the change, with which the own details are read anew.
  const documents = () => page.waitForResponse(/\/downloads\?/);
  const shown = documents();
  const own = card(page, "Follow-up visit").filter({ hasText: "Anna Rinaldi" });
  await own.click();
  await shown;
  const shownAgain = Promise.all([documents(), page.waitForResponse(/\/users\/1001\?/)]);
  await page.getByRole("button", { name: "I am coming" }).click();
  await page.getByText("Thank you, we look forward to seeing you.").waitFor();
  await page.getByRole("button", { name: "I am coming" }).waitFor({ state: "detached" });
  await shownAgain;
  const before = app.platform.log().length;
  await page.getByRole("button", { name: "Back to my appointments" }).click();
  await own.getByText("Confirmed by you").waitFor();
  await own.locator("button:focus").waitFor();
  expect(app.platform.log().length).toBe(before);
});

test("an address that names another patient says so, and shows one's own appointments", async () => {
  const page = await openAppointments(desktop, "reservations/userid/1017");
  await card(page, "Follow-up visit").first().waitFor();
  expect(new URL(page.url()).hash).toBe("#reservations");
  await page.getByText("This link may be for another account.").waitFor();
});
