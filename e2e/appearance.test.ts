import { expect, test } from "vitest";
import { demoPassword } from "../platform/demo/people.ts";
import { contrast } from "../src/kit/theme/contrast.ts";
import { expectNoBarriers, hook, isSeen, journeys, phone } from "./journey.ts";

const app = journeys();

test("a patient finds and books in Italian, and sees every control of a clinic with a pale colour", async () => {
  app.platform.control({ settings: { kiv_buttonBckgnd: "fff3a0" } });
  const page = await app.open("?lang=it#availabilities/query/activityid%3D102", phone);
  const time = hook(page, "availabilities-slot-btn").first();
  await time.waitFor();
  await page.getByText("mercoledì 4 febbraio", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Altri orari" }).first().waitFor();
  const colors = await time.evaluate((button) => getComputedStyle(button).borderTopColor.match(/\d+/g) ?? []);
  const outline = `#${colors.map((part) => Number(part).toString(16).padStart(2, "0")).join("")}`;
  expect(contrast(outline, "#ffffff")).toBeGreaterThanOrEqual(3);
  await expectNoBarriers(page);

  await time.click();
  const form = page.getByRole("main");
  await form.getByRole("textbox").first().fill("patient@demo.example");
  await form.locator("input[type=password]").fill(demoPassword);
  await form.locator("input[type=password]").press("Enter");
  await hook(page, "summary-book-btn").click();
  await page.getByText("Il suo appuntamento è prenotato.").waitFor();
  await page.getByRole("heading", { name: "mer 4 febbraio, 14:00" }).waitFor();
  // Who has chosen the time a moment ago is not asked about it, and can still change it without scrolling.
  expect(await page.getByRole("button", { name: "Conferma la presenza" }).count()).toBe(0);
  const { y = 0, height = 0 } = (await hook(page, "reservation-cancel").boundingBox()) ?? {};
  expect(y + height).toBeLessThanOrEqual(phone.height);
  await expectNoBarriers(page);
});

test("on a phone the clinic's own text below the app can be read, and its chat stays in the window", async () => {
  const kivCustomBody = `<p>In an emergency call <a href="tel:118">118</a></p><div class="chat">Chat</div><div class="chat"></div>`;
  const kivCustomHeader = "<style>.chat { position: fixed }</style>";
  app.platform.control({ settings: { kivCustomBody, kivCustomHeader } });
  const page = await app.open("#search", phone);
  const number = page.getByRole("link", { name: "118" });
  await number.scrollIntoViewIfNeeded();
  expect(await isSeen(number)).toBe(true);
  expect(await page.locator("body > .chat").count()).toBe(2);
});

test("what a clinic words itself stands also where the app has a more exact text", async () => {
  app.platform.control({ wording: { Search: "To the calendar", "Pay Now": "To the till" } });
  const page = await app.open("#search/activity/query/activityid%3D102");
  await page.getByRole("button", { name: "To the calendar", exact: true }).waitFor();
  await page.goto(page.url().replace(/#.*/, "#login"));
  await app.signIn(page, "petra.lenz");
  await page.goto(page.url().replace(/#.*/, "#payment/pay/7201"));
  await page.getByRole("button", { name: "To the till", exact: true }).waitFor();
});
