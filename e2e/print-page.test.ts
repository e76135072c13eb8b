import { expect, test } from "vitest";
import { expectNoBarriers, hook, journeys, phone } from "./journey.ts";

const app = journeys();

/** Anna's appointments: of today, and of another day. */
const [soon, later] = ["7001", "7003"];

test("the front desk prints an appointment of the list, and comes back to the patient", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php?userid=1001&permanentAlert=Call+Petra#patients/user/1001`);
  // Only the list's record stands there, as for somebody who prints at once, and its state is written otherwise.
  app.platform.control({ fail: [{ match: `GET reservations/${later}` }] });
  await page
    .locator(`[id="${later}"]`)
    .getByRole("button", { name: /^View|^Open/ })
    .click();
  await page.getByRole("heading", { name: "Anna Rinaldi" }).waitFor();
  await page.getByText("Call Petra").waitFor();
  await expectNoBarriers(page);
  const printed = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        window.print = resolve;
      }),
  );
  await page.getByRole("button", { name: "Print for the patient" }).click();
  await printed;
  await page.emulateMedia({ media: "print" });
  expect(await page.getByRole("button", { name: "Print for the patient" }).isVisible()).toBe(false);
  expect(await page.getByText("Call Petra").isVisible()).toBe(false);
  await page.emulateMedia({ media: "screen" });
  await page.getByRole("link", { name: "Back to the patient" }).click();
  await page.getByText("New appointment").waitFor();
  await page.getByText("Anna Rinaldi").first().waitFor();

  // The name stands above the search for a visit, and nowhere else.
  await page.getByText("New appointment").click();
  await page.getByText("Appointment for").waitFor();
  await page.reload();
  await page.getByText("Appointment for").waitFor();
  await page.goBack();
  await page.getByText("New appointment").waitFor();
  await page.getByText("Appointment for").waitFor({ state: "detached" });
});

test("a payment that is still being confirmed has a number for the desk, and none on the patient's paper", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php#patients/user/1001/print/7009`);
  const payment = page.getByText("PAY-7009");
  await payment.waitFor();
  await page.emulateMedia({ media: "print" });
  await payment.waitFor({ state: "hidden" });
  await page.getByText("Payment being confirmed").waitFor();
});

test("whoever goes back from a link to a patient's appointment is where the link was followed", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  const follow = (link: string) =>
    page.evaluate((hash) => {
      location.hash = hash;
    }, link);
  await follow("#agenda");
  await page.getByRole("heading", { name: "Appointments" }).waitFor();
  await follow(`#patients/user/1001/print/${soon}`);
  await page.getByRole("button", { name: "Print for the patient" }).waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Appointments" }).waitFor();
});

test.each([
  ["older", "", "patients/user/1001/print/9999"],
  ["newer", "?enableNewPatientShow=1", "patients/user/1001/print/9999"],
])(
  "in the %s console a link to a removed appointment leads to the patient's others, which open",
  async (_, query, link) => {
    const page = await app.open(`${query}#login`);
    await app.signIn(page, "operator");
    await page.getByLabel("Find a patient").waitFor();
    await page.evaluate((hash) => {
      location.hash = hash;
    }, link);
    await page.getByText("This appointment could not be found").waitFor();
    const first = hook(page, "patient-appointments").getByRole("listitem").first();
    await first
      .getByRole("button")
      .filter({ hasNotText: /Change|Cancel/ })
      .first()
      .click();
    await page.getByRole("button", { name: "Print for the patient" }).waitFor();
    await page.getByText("Back to the patient").click();
    await first.waitFor();
  },
);

test("staff who stand at the clinic with the patient check the patient in", async () => {
  app.platform.control({ settings: { checkinCodeType: 0 } });
  const page = await app.open("#login", phone);
  await page.context().grantPermissions(["geolocation"]);
  await page.context().setGeolocation({ latitude: 45.4421, longitude: 10.9971 });
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php?userid=1001#patients/user/1001/print/${soon}`);
  const checkIn = page.getByRole("button", { name: "Check in" });
  await checkIn.waitFor();
  await expectNoBarriers(page);
  // The clinic's answer is lost on the way.
  await page.route(/checkin\?/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await checkIn.click();
  await page.getByText("We call this number when the doctor is ready.").waitFor();
  expect(await checkIn.isVisible()).toBe(false);
});
