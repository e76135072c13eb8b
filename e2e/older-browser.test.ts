/*
 * Runs the app in a current browser from which newer features have been taken away. Each test
 * opens a page first, because the scripts that remove features are attached to an existing page or
 * its context, and then loads the app again so that they take effect. Before or after the actual
 * steps, the tests also check that the removal or the preloading really happened.
 */
import { expect, test } from "vitest";
import { unsupportedMembers } from "../build/unsupported-features.ts";
import { getByTestId, phone, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

/** Matches the built-in objects whose newer members are removed. Others keep them, because the test tools need them. */
const testedObjectsPattern =
  /^(Array|Object|Promise|Map|Set|String|RegExp|\w+Array|URL|URLSearchParams|AbortSignal|Response|Element|HTML\w*Element)$/;

type Members = typeof unsupportedMembers;

/** Removes members of built-in objects. Runs in the page and in its workers. */
const removeMembers = (members: Members) => {
  // This function is sent to the browser as source text, so it may use only its parameter and
  // globals, no imports or outer variables. An owner that does not exist, such as `Element` in a
  // worker, is skipped.
  const globalObjects = globalThis as unknown as Record<string, (object & { prototype?: object }) | undefined>;
  for (const { owner, name, isStatic } of members) {
    const globalObject = globalObjects[owner];
    // `Reflect.deleteProperty` returns false for a member that cannot be removed, where `delete`
    // would throw in strict code and stop the loop.
    if (globalObject) Reflect.deleteProperty(globalObject, name);
    if (globalObject?.prototype && !isStatic) Reflect.deleteProperty(globalObject.prototype, name);
  }
};
const removedMembers = unsupportedMembers.filter(({ owner }) => testedObjectsPattern.test(owner));

test("an appointment, a dialog and the receipt work with only the features of the oldest supported browsers", async () => {
  const page = await app.open("#reservations/print/7008");
  // An init script affects only documents that load later, hence the reload. The same holds in the
  // tests below.
  await page.context().addInitScript(removeMembers, removedMembers);
  await page.reload();
  // One static member and one prototype member stand for both kinds of removal. If either were
  // left, the test would prove nothing about older browsers.
  expect(await page.evaluate(() => "canParse" in URL || "toSorted" in Array.prototype)).toBe(false);
  await app.signIn(page);
  await getByTestId(page, "reservation-print-page").waitFor();
  await page.evaluate(() => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false }));
  // The wait starts before the click, so a fast download is not missed.
  const download = page.waitForEvent("download");
  await getByTestId(page, "reservation-receipt").click();
  await download;
  await page.getByRole("button", { name: "Cancel appointment" }).click();
  await page.getByRole("dialog").waitFor();
});

test("a document opens with only the features of the oldest supported browsers", async () => {
  app.platform.control({
    settings: { dossierOTPVerification: 0 },
    people: { 1001: { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await app.open("#dossier/user/1001/documents/9201/viewer");
  await page.context().addInitScript(removeMembers, removedMembers);
  let isWorkerChanged = false;
  // Init scripts do not run in workers. The worker's real script is therefore fetched and sent on
  // with the source of `removeMembers` and a call to it in front, so the members are gone before
  // the script's own code runs.
  await page.context().route(/pdf\.worker/, async (route) => {
    const script = await (await route.fetch()).text();
    isWorkerChanged = true;
    await route.fulfill({
      contentType: "text/javascript",
      body: `(${removeMembers})(${JSON.stringify(removedMembers)});${script}`,
    });
  });
  await page.reload();
  await app.signIn(page);
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  await page.locator("canvas.document-viewer__whole").waitFor();
  expect(isWorkerChanged).toBe(true);
});

test("in browsers without `inert`, the keyboard focus stays in a phone's open menu", async () => {
  const page = await app.open("#login", phone);
  await page.context().addInitScript(removeMembers, removedMembers);
  await page.reload();
  await app.signIn(page);
  expect(await page.evaluate(() => "inert" in HTMLElement.prototype)).toBe(false);
  await getByTestId(page, "menu-bottom-bar").click();
  await getByTestId(page, "mobile-side-menu").waitFor();
  for (const key of [...Array(25).fill("Tab"), ...Array(25).fill("Shift+Tab")]) {
    await page.keyboard.press(key);
    // Checked after each of the 50 key presses, forwards and backwards, so a single step into the
    // page behind the menu is noticed.
    expect(await page.evaluate(() => document.activeElement?.closest("#main-wrapper-content-region"))).toBeNull();
  }
});

/** Makes the browser ignore `modulepreload`, as older browsers do. Runs in the page. */
const disableModulePreload = () => {
  const { supports } = DOMTokenList.prototype;
  DOMTokenList.prototype.supports = function (token) {
    return token !== "modulepreload" && supports.call(this, token);
  };
  // Assigning "modulepreload" stores "unknown", which starts no preload; other values are stored
  // as given. Only `set` is named, so the existing getter stays.
  Object.defineProperty(HTMLLinkElement.prototype, "rel", {
    set(value) {
      this.setAttribute("rel", value === "modulepreload" ? "unknown" : value);
    },
  });
};

test("the page's code is preloaded only once in browsers without `modulepreload`", async () => {
  const page = await app.open("", phone);
  await page.addInitScript(disableModulePreload);
  // Leaving the app first keeps requests of the earlier page out of the list.
  await page.goto("about:blank");
  const requestedPaths: string[] = [];
  page.on("request", (request) => requestedPaths.push(new URL(request.url()).pathname));
  await page.goto(`${app.platform.url}/kiv/index.php#availabilities/query/activityid%3D201`);
  await getByTestId(page, "availabilities-slot-btn").first().waitFor();
  // What was requested before the first data call counts as preloaded, and the `kit-` script has
  // to be part of it.
  const preloadedPaths = requestedPaths.slice(0, requestedPaths.indexOf("/json.php")).join(" ");
  expect(preloadedPaths).toMatch(/\/kit-\S+\.js/);
  const scriptPaths = requestedPaths.filter((path) => path.endsWith(".js"));
  // The set drops repeated paths and keeps their order, so the lists are equal only if no script
  // was requested twice.
  expect(scriptPaths).toEqual([...new Set(scriptPaths)]);
});
