import { expect, test } from "vitest";
import { appointments } from "../platform/resources/appointments-store.ts";
import { journeys, phone } from "./journey.ts";

// A Friday. The document opens in a window of its own.
const app = journeys({ clock: "2026-02-06T09:00:10Z", isWindowed: true });

test("a patient sends a document for a visit, opens it and takes it back", async () => {
  const page = await app.open("#reservations", phone);
  await app.signIn(page);
  await page
    .getByRole("article")
    .filter({ hasText: /Follow-up visit.*Anna Rinaldi/s })
    .click();
  const dialog = page.getByRole("dialog");
  const content = Buffer.from("%PDF-1.4\n%%EOF\n");
  await page
    .locator("input[type=file]")
    .setInputFiles({ name: "referral.pdf", mimeType: "application/pdf", buffer: content });
  await dialog.getByRole("checkbox").click();
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });

  const document = page.getByRole("link", { name: "referral.pdf" });
  const [opened] = await Promise.all([page.context().waitForEvent("page"), document.click()]);
  await opened.waitForURL(/fn=document/);
  await opened.close();

  await page.getByRole("button", { name: /Remove.* referral.pdf/ }).click();
  await dialog.getByRole("button", { name: "Remove" }).click();
  await document.waitFor({ state: "detached" });
});

test("a patient reads what the doctor has added to a visit, and cannot remove it", async () => {
  const visit = [...appointments(app.platform.clinic).values()].find(
    ({ userid, resourceid, start }) => userid === "1001" && resourceid === "301" && start > app.platform.clinic.wall(),
  );
  const doctor = await app.open("#login");
  await app.signIn(doctor, "doctor");
  await doctor.evaluate((resid) => window.location.assign(`#agenda/${resid}/summary`), visit?.resid);
  await doctor.getByText("Anna Rinaldi").first().waitFor();
  const plan = { name: "therapy plan.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
  await doctor.locator("input[type=file]").setInputFiles(plan);
  await doctor.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await doctor.getByRole("button", { name: /Remove.* therapy plan.pdf/ }).waitFor();

  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate((resid) => window.location.assign(`#reservations/print/${resid}`), visit?.resid);
  await page.getByRole("link", { name: "therapy plan.pdf" }).waitFor();
  expect(await page.getByRole("button", { name: /Remove/ }).count()).toBe(0);
});

test("a document that cannot be sent or removed leaves its dialog usable", async () => {
  const page = await app.open("#reservations", phone);
  await app.signIn(page);
  await page
    .getByRole("article")
    .filter({ hasText: /Follow-up visit.*Anna Rinaldi/s })
    .click();
  const dialog = page.getByRole("dialog");
  await page
    .locator("input[type=file]")
    .setInputFiles({ name: "letter.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") });
  await dialog.getByRole("checkbox").click();
  const breakLine = (isStored: boolean) =>
    page.route("**/reservations/*/downloads?*", async (route) => {
      if (route.request().method() !== "POST") return route.fallback();
      if (isStored) await route.fetch();
      await route.abort();
    });
  await breakLine(false);
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.getByText("Your change was not made. Please try again").waitFor();
  await page.unrouteAll();
  // The clinic has it now, though its answer gets lost.
  await breakLine(true);
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });

  const answer = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Not now" };
  app.platform.control({ fail: [{ match: "DELETE reservations", answer }] });
  const remove = async () => {
    await page.getByRole("button", { name: /Remove.* letter.pdf/ }).click();
    await dialog.getByRole("button", { name: "Remove" }).click();
    await dialog.waitFor({ state: "detached" });
  };
  await remove();
  await remove();
  await page.getByText("letter.pdf").waitFor({ state: "detached" });
});
