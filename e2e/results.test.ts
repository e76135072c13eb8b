/*
 * Looks up a test result with a code, an identity number and a password, both from the form and
 * from a link on a slip. The first test checks what the form keeps for the next search. The second
 * goes on to open the file and send it by email, and meanwhile collects the addresses of all
 * requests, to check that nothing confidential typed on the way appears in them.
 */
import { expect, test } from "vitest";
import { expectAccessibleWithoutOverflow, setUpBrowserTests, viewports } from "./setup.ts";

/** The result opens in a new window, which needs the full browser. */
const app = setUpBrowserTests({ needsFullBrowser: true });

test.each([
  ["a signed-in patient", "RNLNNA84D52L781X"],
  ["a visitor", ""],
])("the form for the next result of %s has the identity number '%s'", async (user, expectedIdNumber) => {
  // The visitor starts on the page without a hash, and the patient at the sign-in. Both then move
  // to the results by the hash, without loading the app again.
  const page = await app.open(user === "a visitor" ? "" : "#login");
  if (user !== "a visitor") await app.signIn(page);
  await page.evaluate(() => window.location.assign("#downloads"));
  const [code, idNumber] = [page.locator("#description"), page.locator("#user-idnumber")];
  await code.fill("TT-4821");
  await idNumber.fill("RNLNNA84D52L781X");
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.getByLabel("Password", { exact: true }).fill("quercia-27");
  await page.getByRole("button", { name: "Show my results" }).click();
  await page.getByRole("button", { name: "Open the result" }).waitFor();
  await page.getByText("Find another result").click();
  await idNumber.waitFor();
  // The code is emptied for both. The identity number returns for the patient, whose own it is,
  // but not for the visitor, who had typed the same one.
  expect([await code.inputValue(), await idNumber.inputValue()]).toEqual(["", expectedIdNumber]);
});

test.each(viewports)(
  "on %s a visitor opens a test result with the code from a printed slip",
  async (_name, viewport) => {
    const page = await app.open("?result_code=TT-4821&user_idnumber=RNLNNA84D52L781X#downloads", viewport);
    const requestUrls: string[] = [];
    // Listens on the context and not on the page, so that requests of the window with the result
    // are included. It starts after the first load, whose address did contain the code.
    page.context().on("request", (request) => requestUrls.push(request.url()));
    const clickButton = (name: string) => page.getByRole("button", { name, exact: true }).click();
    await page.getByRole("heading", { name: "Test results" }).waitFor();
    expect(page.url()).not.toContain("TT-4821");
    await expectAccessibleWithoutOverflow(page);
    await clickButton("Search");

    const password = page.getByLabel("Password", { exact: true });
    await password.waitFor();
    // Going back from the password must leave the form filled in, so that the search can simply be
    // repeated.
    await page.goBack();
    await clickButton("Search");
    await password.fill("quercia-99");
    await clickButton("Show my results");
    await page.getByText("This password is not right").waitFor();
    await expectAccessibleWithoutOverflow(page);
    await password.fill("quercia-27");
    await clickButton("Show my results");
    // Waits for the window and clicks together, because the window could open before a wait that
    // starts later.
    const [file] = await Promise.all([page.context().waitForEvent("page"), clickButton("Open the result")]);
    // Reading the address inside the window can fail, and then the one that Playwright knows is
    // used.
    const fileResponse = await fetch(await file.evaluate(() => location.href).catch(() => file.url()));
    expect(fileResponse.headers.get("content-type")).toBe("application/pdf");
    await file.close();

    // The text of an email that could not be sent is kept.
    app.platform.control({ fail: [{ match: "share_downloads" }] });
    await clickButton("Send by email");
    await page.getByLabel("Email address").fill("practice@family-doctor.org");
    await page.getByLabel("Your message").fill("My latest values");
    await expectAccessibleWithoutOverflow(page);
    await clickButton("Send");
    // Passes over an alert about the password, so that it is not mistaken for the failure of the
    // email.
    await page.getByRole("alert").filter({ hasNotText: "password" }).waitFor();
    await clickButton("Send by email");
    expect(await page.getByLabel("Your message").inputValue()).toBe("My latest values");
    await clickButton("Send");
    await page.getByText("The email is on its way.").waitFor();
    expect(requestUrls.filter((url) => /quercia|family-doctor|latest/.test(url))).toEqual([]);
  },
);
