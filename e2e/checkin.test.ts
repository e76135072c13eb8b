import type { Route } from "playwright-core";
import { expect, test } from "vitest";
import { appointments } from "../platform/resources/appointments-store.ts";
import { expectNoBarriers, journeys, phone } from "./journey.ts";

const run = journeys();

test("the phone app offers the check-in once the patient has come to the clinic", async () => {
  run.platform.control({ settings: { doMobileCheckInByLocation: 1 } });
  // The visit is a child's, who comes with the mother and her phone.
  for (const one of appointments(run.platform.clinic).values()) if (one.userid === "1001") one.userid = "1002";
  const page = await run.open("?forceMobileApp=1#login", phone);
  await page.context().grantPermissions(["geolocation"]);
  const standAt = (latitude: number, longitude: number) => page.context().setGeolocation({ latitude, longitude });
  const offer = page.getByRole("dialog").getByRole("button", { name: "Check in" });
  await standAt(45.6, 10.9);
  const asked = page.waitForResponse(/checkinable/);
  await run.signIn(page);
  await asked;
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  expect(await offer.count()).toBe(0);

  await standAt(45.4421, 10.9971);
  await page.getByRole("link", { name: "Book an appointment" }).click();
  // He is early: she puts it off.
  await page.getByRole("dialog").getByRole("button", { name: "Not now" }).click();
  await page.getByRole("link", { name: "Appointments" }).click();
  await page.getByRole("heading", { name: "Appointments", exact: true }).waitFor();
  await page.getByRole("link", { name: "Book an appointment" }).click();
  await offer.waitFor();
  await page.getByRole("dialog").getByText("Leo Rinaldi has an appointment here").waitFor();
  await expectNoBarriers(page);
  // The clinic expects him inside, whatever becomes of its answer.
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route(/api\/v3\/[^/]+\/checkin/, loseAnswer, { times: 1 });
  await offer.click();
  await page.getByText("Thank you, Leo Rinaldi. You are checked in").waitFor();
  await page.getByRole("button", { name: "OK" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
});
