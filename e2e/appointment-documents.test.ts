import { test } from "vitest";
import { journeys, phone } from "./journey.ts";

// A Friday. The document opens in a window of its own.
const app = journeys({ clock: "2026-02-06T09:00:00Z", isWindowed: true });

test("a patient sends a document for a visit, opens it and takes it back", async () => {
  const page = await app.open("#reservations", phone);
  await app.signIn(page);
  await page.getByRole("article").filter({ hasText: "Follow-up visit" }).click();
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
