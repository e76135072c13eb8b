/*
 * Drives the appointment print page in a browser as a member of staff: how the page is reached,
 * what remains on it in print, and where going back leads. The tests sign in as the operator, move
 * by changing the URL's hash or loading a full address, and share two appointment ids. Printing is
 * checked by emulating the print medium, so no paper or file is produced. Some tests make a
 * request fail or lose its response first, and then expect the page to stay usable.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/** Ids of Anna's appointments: one that is today and a later one. */
const [todayResid, laterResid] = ["7001", "7003"];

test("the front desk prints an appointment from the list and returns to the patient", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php?userid=1001&permanentAlert=Call+Petra#patients/user/1001`);
  // Selects by attribute because a CSS id selector must not start with a digit, so `#7003` would
  // be invalid.
  const openButton = page.locator(`[id="${laterResid}"]`).getByRole("button", { name: /^View|^Open/ });
  // The list has to be there before the failure below is set up. Otherwise the failure could hit
  // the request that fills the list instead of the one that the click causes.
  await openButton.waitFor();
  // The request that refreshes the appointment fails, so the page uses the data from the list. The same happens when
  // staff print before the response has arrived.
  app.platform.control({ fail: [{ match: "GET reservations" }] });
  await openButton.click();
  await page.getByRole("heading", { name: "Anna Rinaldi" }).waitFor();
  await page.getByText("Call Petra").waitFor();
  await expectAccessibleWithoutOverflow(page);
  // Replaces the browser's print function with the promise's `resolve`, so no print dialog blocks
  // the browser and the call can be awaited. The promise must be created before the click and
  // awaited after it.
  const printCalled = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        window.print = resolve;
      }),
  );
  await page.getByRole("button", { name: "Print for the patient" }).click();
  await printCalled;
  // From here the print styles apply. The alert text came from the URL, where `Call+Petra` stands
  // for "Call Petra", and must not reach the paper.
  await page.emulateMedia({ media: "print" });
  expect(await page.getByRole("button", { name: "Print for the patient" }).isVisible()).toBe(false);
  expect(await page.getByText("Call Petra").isVisible()).toBe(false);
  // Playwright waits for an element to be visible before clicking it, so the screen styles have to
  // be back first.
  await page.emulateMedia({ media: "screen" });
  await page.getByRole("link", { name: "Back to the patient" }).click();
  await page.getByText("New appointment").waitFor();
  await page.getByText("Anna Rinaldi").first().waitFor();

  // The patient's name is shown during the search for an appointment, but not on the patient's page.
  await page.getByText("New appointment").click();
  await page.getByText("Appointment for").waitFor();
  await page.reload();
  await page.getByText("Appointment for").waitFor();
  await page.goBack();
  await page.getByText("New appointment").waitFor();
  await page.getByText("Appointment for").waitFor({ state: "detached" });
});

test("the payment's number is visible to staff, but not on the printed page", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php#patients/user/1001/print/7009`);
  const paymentNumber = page.getByText("PAY-7009");
  await paymentNumber.waitFor();
  await page.emulateMedia({ media: "print" });
  await paymentNumber.waitFor({ state: "hidden" });
  // The hidden state above would also be reached on an empty page. This text shows that the
  // printed page still has its content.
  await page.getByText("Payment being confirmed").waitFor();
});

test("going back from a link to an appointment returns to the previous page", async () => {
  const page = await app.open("#login");
  await app.signIn(page, "operator");
  const openRoute = (link: string) =>
    page.evaluate((hash) => {
      // Changing the hash adds a history entry without loading the document again, which is what
      // gives `goBack` the agenda to return to.
      location.hash = hash;
    }, link);
  await openRoute("#agenda");
  await page.getByRole("heading", { name: "Appointments" }).waitFor();
  await openRoute(`#patients/user/1001/print/${todayResid}`);
  await page.getByRole("button", { name: "Print for the patient" }).waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Appointments" }).waitFor();
});

test.each([
  ["older", "", "patients/user/1001/print/9999"],
  ["newer", "?enableNewPatientShow=1", "patients/user/1001/print/9999"],
])(
  "in the %s patient page a link to a removed appointment shows the patient's other appointments",
  async (_, query, link) => {
    const page = await app.open(`${query}#login`);
    await app.signIn(page, "operator");
    await page.getByLabel("Find a patient").waitFor();
    await page.evaluate((hash) => {
      location.hash = hash;
    }, link);
    await page.getByText("This appointment could not be found").waitFor();
    const firstAppointment = getByTestId(page, "patient-appointments").getByRole("listitem").first();
    // Leaves out the buttons that change or cancel the appointment, so the first one that remains
    // opens it.
    await firstAppointment
      .getByRole("button")
      .filter({ hasNotText: /Change|Cancel/ })
      .first()
      .click();
    await page.getByRole("button", { name: "Print for the patient" }).waitFor();
    await page.getByText("Back to the patient").click();
    await firstAppointment.waitFor();
  },
);

test("staff at the clinic can check a patient in", async () => {
  app.platform.control({ settings: { checkinCodeType: 0 } });
  const page = await app.open("#login", phone);
  await page.context().grantPermissions(["geolocation"]);
  await page.context().setGeolocation({ latitude: 45.4421, longitude: 10.9971 });
  await app.signIn(page, "operator");
  await page.goto(`${app.platform.url}/kiv/index.php?userid=1001#patients/user/1001/print/${todayResid}`);
  const checkInButton = page.getByRole("button", { name: "Check in" });
  await checkInButton.waitFor();
  await expectAccessibleWithoutOverflow(page);
  // The platform's response is lost.
  await page.route(/checkin\?/, async (route) => {
    // The platform handles the check-in before the browser's request is aborted. With the abort
    // alone nothing would be recorded, and the page could not be expected to show the patient as
    // checked in.
    await route.fetch();
    await route.abort();
  });
  await checkInButton.click();
  await page.getByText("We call this number when the doctor is ready.").waitFor();
  expect(await checkInButton.isVisible()).toBe(false);
});
