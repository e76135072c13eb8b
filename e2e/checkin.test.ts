import type { Route } from "playwright-core";
import { expect, test } from "vitest";
import { appointments } from "../platform/resources/appointments-store.ts";
import { expectAccessibleWithoutOverflow, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

test("the phone app offers the check-in only when the patient is at the clinic", async () => {
  app.platform.control({ settings: { doMobileCheckInByLocation: 1 } });
  // Gives Anna's appointments to her son. He comes to the clinic with her, and she checks him in on her phone.
  for (const appointment of appointments(app.platform.clinic).values())
    if (appointment.userid === "1001") appointment.userid = "1002";
  const page = await app.open("?forceMobileApp=1#login", phone);
  await page.context().grantPermissions(["geolocation"]);
  const setPosition = (latitude: number, longitude: number) => page.context().setGeolocation({ latitude, longitude });
  const checkInButton = page.getByRole("dialog").getByRole("button", { name: "Check in" });
  await setPosition(45.6, 10.9);
  const checkInResponse = page.waitForResponse(/checkinable/);
  await app.signIn(page);
  await checkInResponse;
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  expect(await checkInButton.count()).toBe(0);

  await setPosition(45.4421, 10.9971);
  await page.getByRole("link", { name: "Book an appointment" }).click();
  // The patient is early, so she postpones the check-in.
  await page.getByRole("dialog").getByRole("button", { name: "Not now" }).click();
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await checkInButton.waitFor();
  await page.getByRole("dialog").getByText("Leo Rinaldi has an appointment here").waitFor();
  await expectAccessibleWithoutOverflow(page);
  // The clinic checks the patient in, but the response is lost.
  const loseResponse = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route(/api\/v3\/[^/]+\/checkin/, loseResponse, { times: 1 });
  await checkInButton.click();
  await page.getByText("Thank you, Leo Rinaldi. You are checked in").waitFor();
  await page.getByRole("button", { name: "OK" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
});
