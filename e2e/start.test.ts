import { expect, test } from "vitest";
import { accessibilityFaults, desktop, journeys, phone } from "./journey.ts";

const run = journeys();

test.each([
  ["phone", phone],
  ["desktop", desktop],
])("a patient signs in on a %s, and a reload keeps the session", async (_, viewport) => {
  const page = await run.open("#login", viewport);
  await page.getByRole("main").getByRole("button", { name: "Sign in" }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  expect(await page.evaluate(() => document.documentElement.scrollWidth <= window.innerWidth)).toBe(true);

  await page.getByLabel(/^Email or mobile/).fill("patient@demo.example");
  await page.locator("input[type=password]").fill("wrong");
  await page.keyboard.press("Enter");
  await page.getByText("These sign-in details are not right").waitFor();
  await run.signIn(page);

  await page.goto(`${run.platform.url}/kiv/index.php`);
  await page.getByRole("main").getByRole("heading").first().waitFor();
  const signedIn = () => page.evaluate(() => document.cookie.includes("sessionid="));
  expect(await signedIn()).toBe(true);
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await page.getByRole("main").getByRole("heading").first().waitFor();
  expect(await page.locator("input[type=password]").count()).toBe(0);
});

test.each([
  ["a lost connection", { drop: true }, "cannot be reached"],
  ["an answer that is not JSON", { answer: "<html>", status: 502 }, "cannot be reached"],
  ["a refusal", { answer: { result: "EXCEPTION", exception: "VELQUIN_SERVICE_UNAVAILABLE", msg: "Closed" } }, "Closed"],
] as const)("%s at the start is told, and trying again helps", async (_, failure, text) => {
  run.platform.control({ fail: [{ match: "fn=start_new_kiv", times: 0, ...failure }] });
  const page = await run.open("#login");
  await page.getByText(text).waitFor();
  run.platform.control({ reset: true });
  await page.getByText("Try again now").click();
  await page.locator("input[type=password]").waitFor();
});

test("what the address says can neither break the start nor choose whom the app talks to", async () => {
  const page = await run.open("?a=100%&x=%E0%A4&hostname=evil.example&ajax=x&restapi=x&unknown=%3Cb%3E#login");
  const hosts = new Set<string>();
  page.on("request", (request) => hosts.add(new URL(request.url()).host));
  await page.reload();
  await run.signIn(page);
  expect([...hosts]).toEqual([new URL(run.platform.url).host]);
});

test.each(["#nowhere/at/all", "#login/nowhere", "#reservations/%E0%A4"])("%s leads on", async (route) => {
  const page = await run.open(route);
  await page.getByRole("main").getByRole("button").first().waitFor();
});

test("a broken store entry does not keep the app from starting, and other entries stay", async () => {
  const page = await run.open("#login");
  await page.evaluate(() => {
    localStorage.setItem("KIV.permanent.demo", "{broken");
    localStorage.setItem("selectedInstance", "{broken");
    localStorage.setItem("of another page", "kept");
  });
  await page.reload();
  await run.signIn(page);
  expect(await page.evaluate(() => localStorage.getItem("of another page"))).toBe("kept");
});

test("the phone app's logic runs in a browser", async () => {
  const page = await run.open("?forceMobileApp=1#login", phone);
  await run.signIn(page);
  const starts = run.platform.log().filter(({ call }) => call.includes("start_new_kiv"));
  expect(starts.at(-1)?.query).toContain("client=app");
});
