import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { hook, journeys, phone } from "./journey.ts";

const app = journeys();

beforeEach(() => app.platform.control({ settings: { isPortal: 1, portal2privacy: 1 } }));

const bookButton = (page: Page) => hook(page, "summary-book-btn");

test("a booking whose answer is lost is found", async () => {
  const page = await app.open("#availabilities/query/activityid%3D102", phone);
  await hook(page, "availabilities-slot-btn").first().click();
  await app.signIn(page);
  await hook(page, "summary-privacy").click();
  await page.route("**/reservations?*", async (route) => {
    if (route.request().method() !== "POST") return route.fallback();
    await route.fetch();
    await route.abort();
  });
  await bookButton(page).click();
  await page.waitForURL(/print\/\d+/);
  expect(app.platform.log().filter(({ call }) => call === "POST reservations")).toHaveLength(1);
});
