/*
 * Follows a patient through the list of appointments and the single appointment: cancelling with a
 * refund, confirming, looking at a relative's list and opening links. Each test signs in through
 * openAppointments and finds entries with card, while the demo platform supplies the data, the
 * clock and a log of requests. The clock starts at a fixed moment, and some tests move it. Where
 * that is done, the demo appointments must exist first, or their dates would follow the new day.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { desktopMenu, mobileMenu } from "../platform/demo/menu.ts";
import { appointments } from "../platform/resources/appointments-store.ts";
import {
  desktop,
  expectAccessibleWithoutOverflow,
  isVisibleOnScreen,
  phone,
  setUpBrowserTests,
  viewports,
} from "./setup.ts";

// The date is a Friday.
const app = setUpBrowserTests({ clock: "2026-02-06T09:00:10Z" });

/**
 * The route is opened before signing in, so the app has to lead to it afterwards.
 */
async function openAppointments(viewport = desktop, route = "reservations"): Promise<Page> {
  const page = await app.open(`#${route}`, viewport);
  await app.signIn(page);
  return page;
}

/**
 * Filters by any text in the card, so the name of a patient works as well as that of a service.
 */
const card = (page: Page, service: string) => page.getByRole("article").filter({ hasText: service });
const dialog = (page: Page) => page.getByRole("dialog");

test.each(viewports)("a patient on %s sees the refund before cancelling a paid appointment", async (_, viewport) => {
  // Creates the demo appointments before the clock moves, because their dates depend on the day of the first request.
  appointments(app.platform.clinic);
  // Two days before the visit of 23 February. At this distance half is paid back: € 54 of € 108.
  app.platform.control({ clock: "2026-02-21T09:00:10Z" });
  const page = await openAppointments(viewport);
  await page.getByRole("heading", { name: "Past appointments" }).waitFor();
  await expectAccessibleWithoutOverflow(page);

  // The date is needed as well, so that another visit of the same service is not opened.
  await card(page, "Cardiology visit").filter({ hasText: "23 February" }).click();
  await page.getByText("Change this appointment").waitFor();
  await expectAccessibleWithoutOverflow(page);
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await dialog(page)
    .getByText(/you get €\s54 back \(50% of what you paid\)/)
    .waitFor();
  await dialog(page)
    .getByRole("button", { name: /Why do you want to cancel/ })
    .dblclick();
  // The second tap of a double tap does not close the list.
  await page.getByRole("option", { name: "I am ill" }).click();
  await expectAccessibleWithoutOverflow(page);
  // The button is visible on a low screen with large text, so that choosing the reason is not mistaken for the
  // confirmation.
  await page.addStyleTag({ content: "html { font-size: 24px }" });
  // Keeps the width of the device and lowers the height, which together with the larger text
  // leaves little room in the dialog.
  await page.setViewportSize({ ...viewport, height: 560 });
  const confirmButton = dialog(page).getByRole("button", { name: "Cancel appointment" });
  // Polled, because the layout may still be settling after the change of size.
  await expect.poll(() => isVisibleOnScreen(confirmButton)).toBe(true);
  await confirmButton.click();

  await page.getByText("Your appointment is cancelled.").waitFor();
  await page.getByText("Payment refunded").waitFor();
  expect(await page.getByText("Change this appointment").count()).toBe(0);
  const cancelRequest = app.platform.log().find(({ call }) => call.startsWith("DELETE reservations/"));
  expect(cancelRequest?.query).toContain("reason=1");
});

test("a patient at the clinic finds today's appointment first and can call the clinic", async () => {
  // Moves the clock to half an hour before the next appointment.
  appointments(app.platform.clinic);
  // Advances by 3000 seconds, from 09:00:10 to 09:50:10 UTC.
  app.platform.control({ advance: 50 * 60 });
  const page = await openAppointments(phone);
  const nextAppointment = page.getByRole("article").first();
  await nextAppointment.getByText("General check-up").waitFor();
  // The visit is still ahead, so it must not be offered for booking again as a past one would be.
  expect(await nextAppointment.getByRole("button", { name: "Book again" }).count()).toBe(0);
  await nextAppointment.click();
  await page.getByText("Show this number at the front desk").waitFor();
  const phoneLink = page.getByRole("link", { name: "+39 045 555 0100" });
  expect(await phoneLink.first().getAttribute("href")).toBe("tel:+39 045 555 0100");
  // On paper the way back is of no use, so the print styles must hide it.
  await page.emulateMedia({ media: "print" });
  expect(await page.getByText("Back to appointments").isVisible()).toBe(false);
});

test.each(viewports)("on %s a patient finds a relative's cancelled appointments", async (_, viewport) => {
  // Returns a copy with one more entry, so the imported menus stay unchanged for the other tests.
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
  const leosAppointment = card(page, "Leo Rinaldi").first();
  // Checks both sides: Leo's card is there and none of Anna's is. Without the second check a list
  // of the whole family would pass.
  const expectLeosList = async () => {
    await leosAppointment.waitFor();
    expect(await card(page, "Anna Rinaldi").count()).toBe(0);
  };
  await expectLeosList();
  await expectAccessibleWithoutOverflow(page);
  await leosAppointment.click();
  await page.waitForURL(/\/print\//);
  const appointmentUrl = page.url();
  // The way back has a different name on a phone. It is matched exactly, since "Appointments"
  // would otherwise also match the button "Appointments of".
  const name = viewport === phone ? "Appointments" : "Back to my appointments";
  const backButton = page.getByRole("button", { name, exact: true });
  await backButton.click();
  await expectLeosList();
  await page.reload();
  await expectLeosList();

  // A link may contain only the appointment's id.
  await page.goto("about:blank");
  // Takes out a part such as /userid/1002, so the app must find out for itself whose appointment
  // it is. The blank page before it forces a full load, so nothing can come from the app's memory.
  await page.goto(appointmentUrl.replace(/\/userid\/\d+/, ""));
  await page.getByRole("main").getByText("Leo Rinaldi").first().waitFor();
  await backButton.click();
  await expectLeosList();
  await page.reload();
  await expectLeosList();
});

test("after confirming an appointment, going back shows the updated list without another request", async () => {
  const page = await openAppointments();
  // Waits for the documents and the user's record, which load last, so that later requests can be counted.
  const waitForDocuments = () => page.waitForResponse(/\/downloads\?/);
  // Starts waiting before the click, because the answer could arrive before a later wait.
  const documentsLoaded = waitForDocuments();
  const ownAppointment = card(page, "Follow-up visit").filter({ hasText: "Anna Rinaldi" });
  await ownAppointment.click();
  await documentsLoaded;
  // Confirming loads the documents and the user's record again. Both answers are awaited before
  // the requests are counted, or a late one would be taken for a request of the list.
  const documentsReloaded = Promise.all([waitForDocuments(), page.waitForResponse(/\/users\/1001\?/)]);
  await page.getByRole("button", { name: "I am coming" }).click();
  await page.getByText("Thank you, we look forward to seeing you.").waitFor();
  await page.getByRole("button", { name: "I am coming" }).waitFor({ state: "detached" });
  await documentsReloaded;
  const previousRequestCount = app.platform.log().length;
  await page.getByRole("button", { name: "Back to my appointments" }).click();
  await ownAppointment.getByText("Confirmed by you").waitFor();
  // The keyboard focus must be back on the card that was opened.
  await ownAppointment.locator("button:focus").waitFor();
  expect(app.platform.log().length).toBe(previousRequestCount);
});

test("a URL with another patient's id shows a message and the user's own appointments", async () => {
  // The id belongs to somebody else, so the app drops it from the address and shows the user's own
  // list.
  const page = await openAppointments(desktop, "reservations/userid/1017");
  await card(page, "Follow-up visit").first().waitFor();
  expect(new URL(page.url()).hash).toBe("#reservations");
  await page.getByText("This link may be for another account.").waitFor();
});
