import { expect, test } from "vitest";
import { newerMembers } from "../build/newer-features.ts";
import { hook, journeys, phone } from "./journey.ts";

const run = journeys();

/** What scripts lean on most. The tests' own tools need some of the rest. */
const owners =
  /^(Array|Object|Promise|Map|Set|String|RegExp|\w+Array|URL|URLSearchParams|AbortSignal|Response|Element|HTML\w*Element)$/;

type Members = typeof newerMembers;

/** Runs in the page and in its workers. */
const forget = (members: Members) => {
  const world = globalThis as unknown as Record<string, (object & { prototype?: object }) | undefined>;
  for (const { owner, name, isStatic } of members) {
    const object = world[owner];
    if (object) Reflect.deleteProperty(object, name);
    if (object?.prototype && !isStatic) Reflect.deleteProperty(object.prototype, name);
  }
};
const forgotten = newerMembers.filter(({ owner }) => owners.test(owner));

test("an appointment opens, with a dialog and its receipt, where the browser has no more than the oldest ones", async () => {
  const page = await run.open("#reservations/print/7008");
  await page.context().addInitScript(forget, forgotten);
  await page.reload();
  expect(await page.evaluate(() => "canParse" in URL || "toSorted" in Array.prototype)).toBe(false);
  await run.signIn(page);
  await hook(page, "reservation-print-page").waitFor();
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  const saving = page.waitForEvent("download");
  await hook(page, "reservation-receipt").click();
  await saving;
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("dialog").waitFor();
});

test("a document opens there too", async () => {
  run.platform.control({
    settings: { dossierOTPVerification: 0 },
    people: { 1001: { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await run.open("#dossier/user/1001/documents/9201/viewer");
  await page.context().addInitScript(forget, forgotten);
  let isWorkerOld = false;
  await page.context().route(/pdf\.worker/, async (route) => {
    const script = await (await route.fetch()).text();
    isWorkerOld = true;
    await route.fulfill({
      contentType: "text/javascript",
      body: `(${forget})(${JSON.stringify(forgotten)});${script}`,
    });
  });
  await page.reload();
  await run.signIn(page);
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  await page.locator("canvas.document-viewer__whole").waitFor();
  expect(isWorkerOld).toBe(true);
});

test("and the keyboard stays in a phone's open menu", async () => {
  const page = await run.open("#login", phone);
  await page.context().addInitScript(forget, forgotten);
  await page.reload();
  await run.signIn(page);
  expect(await page.evaluate(() => "inert" in HTMLElement.prototype)).toBe(false);
  await hook(page, "menu-bottom-bar").click();
  await hook(page, "mobile-side-menu").waitFor();
  for (const key of [...Array(25).fill("Tab"), ...Array(25).fill("Shift+Tab")]) {
    await page.keyboard.press(key);
    expect(await page.evaluate(() => document.activeElement?.closest("#main-wrapper-content-region"))).toBeNull();
  }
});

/** Runs in the page. */
const forgetModulePreload = () => {
  const { supports } = DOMTokenList.prototype;
  DOMTokenList.prototype.supports = function (token) {
    return token !== "modulepreload" && supports.call(this, token);
  };
  Object.defineProperty(HTMLLinkElement.prototype, "rel", {
    set(value) {
      this.setAttribute("rel", value === "modulepreload" ? "unknown" : value);
    },
  });
};

test("a page's code is fetched ahead, and once, where the browser knows no way of its own for modules", async () => {
  const page = await run.open("", phone);
  await page.addInitScript(forgetModulePreload);
  const asked: string[] = [];
  page.on("request", (request) => asked.push(new URL(request.url()).pathname));
  await page.goto("about:blank");
  await page.goto(`${run.platform.url}/kiv/index.php#availabilities/query/activityid%3D201`);
  await hook(page, "availabilities-slot-btn").first().waitFor();
  const ahead = asked.slice(0, asked.indexOf("/json.php")).join(" ");
  expect(ahead).toMatch(/\/kit-\S+\.js/);
  const code = asked.filter((address) => address.endsWith(".js"));
  expect(code).toEqual([...new Set(code)]);
});
