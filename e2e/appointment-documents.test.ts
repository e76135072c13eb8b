/*
 * These tests drive the browser through the life of an appointment's documents: uploading, opening
 * and removing them as a patient, adding one as a doctor, and recovering when a request fails.
 * They sign in through the shared app object and then act on the page by visible role and name.
 * Failures come from two sides: app.platform.control makes the clinic answer with an error, while
 * page.route cuts the connection inside the browser. Such a failure has to be in place before the
 * click that should meet it.
 */
import { expect, test } from "vitest";
import { appointments } from "../platform/resources/appointments-store.ts";
import { phone, setUpBrowserTests } from "./setup.ts";

// Uses the full browser, because the headless shell cannot show the documents.
const app = setUpBrowserTests({ clock: "2026-02-06T09:00:10Z", needsFullBrowser: true });

test("a patient uploads a document for an appointment, opens it and removes it", async () => {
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

  const documentLink = page.getByRole("link", { name: "referral.pdf" });
  // The wait for the new tab starts together with the click, because a tab that opens before
  // anyone listens would be missed.
  const [documentPage] = await Promise.all([page.context().waitForEvent("page"), documentLink.click()]);
  await documentPage.waitForURL(/fn=document/);
  await documentPage.close();

  await page.getByRole("button", { name: /Remove.* referral.pdf/ }).click();
  await dialog.getByRole("button", { name: "Remove" }).click();
  await documentLink.waitFor({ state: "detached" });
});

test("a patient sees the document that a doctor has added to an appointment, but cannot remove it", async () => {
  // The visit is looked up in the clinic's own store, as the patient and the doctor must both open
  // the same one. It has to start after the clinic's present time. If none matches, resid is
  // undefined and the later waits time out.
  const appointment = [...appointments(app.platform.clinic).values()].find(
    ({ userid, resourceid, start }) =>
      userid === "1001" && resourceid === "301" && start > app.platform.clinic.wallSeconds(),
  );
  const doctorPage = await app.open("#login");
  await app.signIn(doctorPage, "doctor");
  await doctorPage.evaluate((resid) => window.location.assign(`#agenda/${resid}/summary`), appointment?.resid);
  await doctorPage.getByText("Anna Rinaldi").first().waitFor();
  const therapyPlan = { name: "therapy plan.pdf", mimeType: "application/pdf", buffer: Buffer.from("%PDF-1.4") };
  await doctorPage.locator("input[type=file]").setInputFiles(therapyPlan);
  await doctorPage.getByRole("dialog").getByRole("button", { name: "Save" }).click();
  await doctorPage.getByRole("button", { name: /Remove.* therapy plan.pdf/ }).waitFor();

  const page = await app.open("#login", phone);
  await app.signIn(page);
  await page.evaluate((resid) => window.location.assign(`#reservations/print/${resid}`), appointment?.resid);
  await page.getByRole("link", { name: "therapy plan.pdf" }).waitFor();
  // count() does not wait, so the zero means something only because the document's link has
  // already appeared.
  expect(await page.getByRole("button", { name: /Remove/ }).count()).toBe(0);
});

test("if the session has ended, the retry below an appointment's documents leads to the sign-in", async () => {
  const match = "GET reservations/7003/downloads";
  // The failure is set before the page opens, so that the first request for the documents already
  // meets it and the retry button shows.
  app.platform.control({ fail: [{ match }] });
  const page = await app.open("#reservations/print/7003", phone);
  await app.signIn(page);
  const retryButton = page.getByRole("button", { name: "Try again" });
  await retryButton.waitFor();
  const response = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN", msg: "" } as const;
  // The retry meets a different error, the one for an ended session, and must lead to the sign-in
  // instead of offering another retry.
  app.platform.control({ fail: [{ match, answer: response }] });
  await retryButton.click();
  await page.waitForURL(/#login/);
});

test("the document dialog stays usable after an upload or a removal has failed", async () => {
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
  const abortUpload = (isStored: boolean) =>
    page.route("**/reservations/*/downloads?*", async (route) => {
      // The pattern also fits requests that only read the documents. These pass on untouched, so
      // that just the upload fails.
      if (route.request().method() !== "POST") return route.fallback();
      // route.fetch() delivers the upload to the clinic, and the abort below then hides the answer
      // from the page.
      if (isStored) await route.fetch();
      await route.abort();
    });
  await abortUpload(false);
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.getByText("Your change was not made. Please try again").waitFor();
  await page.unrouteAll();
  // The clinic receives the document, but the response is lost.
  await abortUpload(true);
  // The same Save button is used again in the dialog that stayed open. It must close this time,
  // although the page sees another broken request.
  await dialog.getByRole("button", { name: "Save" }).click();
  await dialog.waitFor({ state: "detached" });

  const response = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Not now" };
  app.platform.control({ fail: [{ match: "DELETE reservations", answer: response }] });
  const removeDocument = async () => {
    await page.getByRole("button", { name: /Remove.* letter.pdf/ }).click();
    await dialog.getByRole("button", { name: "Remove" }).click();
    await dialog.waitFor({ state: "detached" });
  };
  // The first removal meets the error and the second goes through. Both close the dialog, so only
  // the document's name leaving the page proves the removal.
  await removeDocument();
  await removeDocument();
  await page.getByText("letter.pdf").waitFor({ state: "detached" });
});
