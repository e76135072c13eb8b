import { expect, test } from "vitest";
import { expectNoBarriers, journeys, sizes } from "./journey.ts";

/** The result opens in a window of its own. */
const app = journeys({ isWindowed: true });

test.each(sizes)("on %s a visitor opens a result with the code on a slip of paper", async (_name, viewport) => {
  const page = await app.open("?result_code=TT-4821&user_idnumber=RNLNNA84D52L781X#downloads", viewport);
  const addresses: string[] = [];
  page.context().on("request", (request) => addresses.push(request.url()));
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await page.getByRole("heading", { name: "Test results" }).waitFor();
  expect(page.url()).not.toContain("TT-4821");
  await expectNoBarriers(page);
  await press("Search");

  const password = page.getByLabel("Password", { exact: true });
  await password.waitFor();
  await page.goBack();
  await press("Search");
  await password.fill("quercia-99");
  await press("Show my results");
  await page.getByText("This password is not right").waitFor();
  await expectNoBarriers(page);
  await password.fill("quercia-27");
  await press("Show my results");
  const [file] = await Promise.all([page.context().waitForEvent("page"), press("Open the result")]);
  const opened = await fetch(await file.evaluate(() => location.href).catch(() => file.url()));
  expect(opened.headers.get("content-type")).toBe("application/pdf");
  await file.close();

  // What could not be sent is still there for another try.
  app.platform.control({ fail: [{ match: "share_downloads" }] });
  await press("Send by email");
  await page.getByLabel("Email address").fill("practice@family-doctor.org");
  await page.getByLabel("Your message").fill("My latest values");
  await expectNoBarriers(page);
  await press("Send");
  await page.getByRole("alert").filter({ hasNotText: "password" }).waitFor();
  await press("Send by email");
  expect(await page.getByLabel("Your message").inputValue()).toBe("My latest values");
  await press("Send");
  await page.getByText("The email is on its way.").waitFor();
  expect(addresses.filter((address) => /quercia|family-doctor|latest/.test(address))).toEqual([]);
});
