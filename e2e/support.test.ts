import { expect, test } from "vitest";
import { expectNoBarriers, hook, journeys, sizes } from "./journey.ts";

const app = journeys();

test.each(sizes)(
  "on %s a message to the clinic waits on the page until the device is online",
  async (_name, viewport) => {
    const page = await app.open("#contactus", viewport);
    const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
    const message = page.getByLabel("Your message");
    await message.fill("I cannot find my bill.");
    // A phone's bar, which comes back once nobody types, doesn't come under the pointer.
    await page.getByRole("button", { name: "Send", exact: true }).click({ delay: 100 });
    await page.getByText("Please fill this in.").first().waitFor();
    await expectNoBarriers(page);
    // A second tap neither closes what the first has opened nor chooses what has come up under the finger.
    await page.getByRole("button", { name: /^Reason/ }).dblclick({ delay: 60 });
    await page.getByRole("dialog").waitFor();
    await expectNoBarriers(page);
    await page.getByText("A bill", { exact: true }).click();
    await page.getByLabel("Name").fill("Rosa Marin");

    await page.context().setOffline(true);
    await press("Send");
    await page
      .getByText(/offline|connection|internet/i)
      .first()
      .waitFor();
    expect(await message.inputValue()).toBe("I cannot find my bill.");
    await page.context().setOffline(false);
    await press("Send");
    await page.getByRole("heading", { name: /We have your message/ }).waitFor();
    await expectNoBarriers(page);
    expect(app.platform.log().filter(({ call }) => call.includes("send_support_mail"))).toHaveLength(1);
  },
);

test("a visitor who signs in takes a message along from its own page only", async () => {
  const page = await app.open("#contactus");
  const message = page.getByLabel("Your message");
  await message.fill("Please call me, I may be pregnant.");
  await hook(page, "goto-login").click();
  await app.signIn(page);
  await expect.poll(() => message.inputValue()).toBe("Please call me, I may be pregnant.");
  // What the clinic knows need not be typed.
  expect(await page.getByLabel("Name").inputValue()).toBe("Anna Rinaldi");

  const other = await app.open("#contactus");
  await other.getByLabel("Your message").fill("Please call me, I may be pregnant.");
  await other.getByRole("link", { name: "Doctors" }).click();
  await other.getByRole("heading", { name: "Doctors", exact: true }).waitFor();
  await hook(other, "goto-login").click();
  await app.signIn(other, "petra.lenz");
  await other.getByRole("link", { name: "Help" }).click();
  await expect.poll(() => other.getByLabel("Name").inputValue()).toBe("Petra Lenz");
  expect(await other.getByLabel("Your message").inputValue()).toBe("");

  await other.getByLabel("Your message").fill("I cannot find my bill.");
  await other.getByRole("button", { name: /^Reason/ }).click();
  await other.getByText("A bill", { exact: true }).click();
  await other.getByRole("button", { name: "Send", exact: true }).click();
  await other.getByRole("heading", { name: /We have your message/ }).waitFor();
  // From the thanks the menu leads to another message.
  await other.getByRole("link", { name: "Help" }).click();
  await expect.poll(() => other.getByLabel("Your message").inputValue()).toBe("");
  // A reason alone is nothing that a sign-out would lose.
  await other.getByRole("button", { name: /^Reason/ }).click();
  await other.getByText("A bill", { exact: true }).click();
  await hook(other, "logged-user-menu").click();
  await hook(other, "logout-button").click();
  await hook(other, "goto-login").waitFor();
});

test("a message waits for its writer who signs out in another window, also while somebody else is there", async () => {
  const page = await app.open("#login");
  page.on("dialog", (question) => question.accept());
  const message = page.getByLabel("Your message");
  const openHelp = () => page.getByRole("link", { name: "Help" }).click();
  const signOut = async (where = page) => {
    await hook(where, "logged-user-menu").click();
    await hook(where, "logout-button").click();
  };
  await app.signIn(page);
  await openHelp();
  await message.fill("I may be pregnant.");
  const other = await app.openBeside(page, "#reservations");
  await signOut(other);
  await page.getByText("You have signed out in another window.").waitFor();

  await app.signIn(other, "petra.lenz");
  await hook(page, "logged-user-menu").waitFor();
  await openHelp();
  await expect.poll(() => page.getByLabel("Name").inputValue()).toBe("Petra Lenz");
  expect(await message.inputValue()).toBe("");
  await signOut(other);
  await page.getByText("left something unsaved here").waitFor();

  // What she begins before she signs in is another message.
  await openHelp();
  await message.fill("I cannot find my bill.");
  await hook(page, "goto-login").click();
  await app.signIn(page);
  await expect.poll(() => message.inputValue()).toBe("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByRole("heading", { name: /We have your message/ }).waitFor();
  await openHelp();
  await expect.poll(() => message.inputValue()).toBe("I may be pregnant.");
  await page.getByRole("link", { name: "Doctors" }).click();
  await signOut();
  await page.getByRole("dialog").getByText("Your message has not been sent yet").waitFor();
  await expectNoBarriers(page);
  await page.getByRole("button", { name: "Open the message" }).click();
  await expect.poll(() => message.inputValue()).toBe("I may be pregnant.");
});

test("whoever loads the page anew while a message is on its way reads that it may have arrived", async () => {
  const page = await app.open("#contactus");
  await page.getByLabel("Your message").fill("I cannot find my bill.");
  await page.getByRole("button", { name: /^Reason/ }).click();
  await page.getByText("A bill", { exact: true }).click();
  await page.getByLabel("Name").fill("Rosa Marin");
  await page.route(/send_support_mail/, () => {});
  const isSent = page.waitForRequest(/send_support_mail/);
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await isSent;
  await page.reload();
  await page.getByText("We do not know if your message has been sent").waitFor();
});

test("a half-written message waits through a night for its person, and the browser asks before it is lost", async () => {
  const page = await app.open("#login");
  await app.signIn(page);
  const help = () => page.getByRole("link", { name: "Help" }).click();
  await help();
  const message = page.getByLabel("Your message");
  await message.pressSequentially("I cannot find my bill.");
  const question = page.waitForEvent("dialog");
  const reload = page.evaluate(() => window.location.reload());
  expect((await question).type()).toBe("beforeunload");
  await (await question).dismiss();
  await reload;
  await app.pass(9 * 3600);
  await app.signIn(page);
  await expect.poll(() => message.inputValue()).toBe("I cannot find my bill.");
});
