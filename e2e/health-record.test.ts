import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { demoCode } from "../platform/demo/people.ts";
import { desktop, expectNoBarriers, hook, journeys, phone, sizes } from "./journey.ts";

const app = journeys();

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const waitForRoute = (page: Page, route: string) => page.waitForURL((url) => url.hash === `#${route}`);

/** Without the steps that are made once in a life. */
const activate = (...people: string[]) => {
  const done = { dossier_privacy: 1, dossier_strong_auth: 1 };
  app.platform.control({ people: Object.fromEntries(people.map((id) => [id, done])) });
};

async function enterCode(page: Page): Promise<void> {
  await page.getByLabel("Code", { exact: true }).fill(demoCode);
  await button(page, "Continue").click();
}

/** Anna's record, or the place in it that `route` names, with its code entered. */
async function openRecord(route = "dossier", viewport = desktop): Promise<Page> {
  activate("1001", "1002", "1003", "1012");
  const page = await app.open(`#${route}`, viewport);
  await app.signIn(page);
  await enterCode(page);
  return page;
}

test.each(sizes)("a patient reads a result on %s, from the menu on", async (_, viewport) => {
  const page = await app.open("#login", viewport);
  await app.signIn(page);
  await page.getByRole("link", { name: "Health record" }).or(button(page, "Health record")).first().click();
  await page.getByLabel(/I have read the terms/).check();
  await expectNoBarriers(page);
  await button(page, "Accept").click();
  await page.getByLabel("Medical result ID").fill("9201");
  await page.getByLabel("ID number").fill("wrong");
  await button(page, "Continue").click();
  await page.getByText("This does not match what we know").waitFor();
  await page.getByLabel("ID number").fill("RNLNNA84D52L781X");
  await expectNoBarriers(page);
  await button(page, "Continue").click();
  await enterCode(page);

  await waitForRoute(page, "dossier/user/1001/timeline");
  await page.getByText("Cholesterol test").waitFor();
  await expectNoBarriers(page);
  await page.getByText("Cholesterol test").click();
  await page.getByText("Cholesterol test result").click();
  await expectNoBarriers(page);
  await button(page, "Open").click();
  await page.getByText("Total cholesterol 182 mg/dl").waitFor({ state: "attached" });
  await expectNoBarriers(page);

  // Back leads through the pages as they were, and never to the code again.
  for (const route of ["documents/9201", "episodes/8302", "timeline"]) {
    await page.goBack();
    await waitForRoute(page, `dossier/user/1001/${route}`);
  }
  await page.getByText("Cholesterol test").waitFor();
});

test("each page is the same after a reload", async () => {
  const page = await openRecord();
  await page.getByText("Cholesterol test").waitFor();
  const texts: Record<string, string> = {
    timeline: "Cholesterol test",
    "timeline/tag/Lungs": "Chest X-ray",
    "episodes/8304": "Copy of your file",
    "documents/9201": "All values are as they should be.",
    "documents/9201/viewer": "Page 1 of 1",
    "sendByEmail/9201": "Who should get it?",
  };
  for (const [route, text] of Object.entries(texts)) {
    await page.goto(`${app.platform.url}/kiv/index.php#dossier/user/1001/${route}`);
    await page.getByText(text).first().waitFor();
    await page.reload();
    await page.getByText(text).first().waitFor();
    await waitForRoute(page, `dossier/user/1001/${route}`);
  }
});

test.each(sizes)("a document is paid for and opens on %s", async (_, viewport) => {
  const page = await openRecord("dossier/user/1001/episodes/8304", viewport);
  await page.getByText("No longer available").waitFor();
  await expectNoBarriers(page);
  await button(page, "Ask for it").click();
  await page.getByText("You have asked for this document").waitFor();
  await page.getByRole("button", { name: "Pay to open" }).click();
  await page.waitForURL(/#payment\/document\/9208/);
  await button(page, "Add a card").click();
  await page.getByLabel("Card number").fill("4000 0000 0000 1000");
  await page.getByLabel("Name on the card").fill("Anna Rinaldi");
  await page.getByLabel("Expiry date").pressSequentially("0931");
  await page.getByLabel("Security code").fill("123");
  await button(page, "Continue").click();
  await button(page, "Pay now").click();
  await waitForRoute(page, "dossier/user/1001/documents/9208");
  await button(page, "Open").click();
  await page.getByText("Restful sleep").waitFor({ state: "attached" });
});

test("a document that is on its way appears by itself, and a lost one can be asked for again", async () => {
  const page = await openRecord("dossier/user/1001/documents/9206");
  await page.getByText("We are fetching this document").waitFor();
  await app.pass(15);
  await app.pass(15);
  await button(page, "Open").waitFor();
  await page.goto(`${app.platform.url}/kiv/index.php#dossier/user/1001/documents/9207`);
  await page.getByText("We are fetching this document").waitFor();
  await app.pass(60);
  await button(page, "Try again").click();
  await page.getByText("We are fetching this document").waitFor();
});

describe("a shared document", () => {
  test.each(sizes)("is opened by a stranger on %s", async (_, viewport) => {
    const page = await openRecord("dossier/user/1001/documents/9201", viewport);
    await page.getByRole("link", { name: "Share" }).click();
    await expectNoBarriers(page);
    await page.getByRole("tab", { name: "By link" }).click();
    await page.getByLabel("Passcode").last().fill("2468");
    await button(page, "Create a link").click();
    const link = await page.getByRole("dialog").getByRole("textbox").inputValue();

    const stranger = await app.open(`${new URL(link).search}${new URL(link).hash}`, viewport);
    await stranger.getByLabel("Passcode").fill("1111");
    await button(stranger, "Open").click();
    await stranger.getByText("This passcode is not right.").waitFor();
    await expectNoBarriers(stranger);
    await stranger.getByLabel("Passcode").fill("2468");
    await button(stranger, "Open").click();
    await stranger.getByText("Cholesterol test result").waitFor();
    await expectNoBarriers(stranger);
    const file = stranger.waitForEvent("popup");
    await button(stranger, "Open").click();
    expect((await file).url()).toContain("fn=file");
    // The passcode is asked for again, and nothing of the document is there before.
    await stranger.reload();
    await stranger.getByLabel("Passcode").waitFor();
    expect(await stranger.getByText("Cholesterol").count()).toBe(0);
  });

  test("is closed once its link has expired", async () => {
    const page = await app.open("?token=demo-share-7003#dossier/sharedDocuments/9201/shares/7003", phone);
    await page.getByText("This link has expired").waitFor();
    await expectNoBarriers(page);
  });
});

describe("nobody sees another person's papers", () => {
  /** Remembers every text that the page has shown, however short. */
  const watch = (page: Page) =>
    page.evaluate(() => {
      const seen = new Set<string>();
      const read = () => seen.add(document.querySelector("#main-region")?.textContent ?? "");
      new MutationObserver(read).observe(document.body, { childList: true, subtree: true, characterData: true });
      Object.assign(window, { seenTexts: seen });
    });
  const seen = (page: Page): Promise<string[]> =>
    page.evaluate(() => [...(window as unknown as { seenTexts: Set<string> }).seenTexts]);

  test("after a change of person", async () => {
    const page = await openRecord();
    await page.getByText("Cholesterol test").waitFor();
    await watch(page);
    await page.getByRole("button", { name: /^Anna Rinaldi/ }).click();
    await page.getByRole("button", { name: /^Leo Rinaldi/ }).click();
    await page.getByText("Vaccination").waitFor();
    await page.goBack();
    await page.getByText("Cholesterol test").waitFor();
    // The page names first whose record it shows.
    const isOfAnna = (text: string) => text.indexOf("Anna Rinaldi") < text.indexOf("Leo Rinaldi");
    const texts = (await seen(page)).filter((text) => /Anna Rinaldi|Leo Rinaldi/.test(text));
    const ofAnna = texts.filter(isOfAnna).join();
    const ofLeo = texts.filter((text) => !isOfAnna(text)).join();
    expect([ofAnna.includes("Cholesterol"), ofAnna.includes("Vaccination")]).toEqual([true, false]);
    expect([ofLeo.includes("Cholesterol"), ofLeo.includes("Vaccination")]).toEqual([false, true]);
  });

  test("by a guessed id, and after a sign-out", async () => {
    const page = await openRecord("dossier/user/1001/documents/9201");
    await button(page, "Open").waitFor();
    await page.goto(`${app.platform.url}/kiv/index.php#dossier/user/1012/documents/9231`);
    await waitForRoute(page, "dossier/user/1001/timeline");
    expect(await page.getByText("Knee").count()).toBe(0);

    await page.goto(`${app.platform.url}/kiv/index.php#dossier/user/1001/documents/9201`);
    await button(page, "Open").waitFor();
    await hook(page, "logged-user-menu").click();
    await hook(page, "logout-button").click();
    await page.waitForURL((url) => !url.hash.startsWith("#dossier"));
    await watch(page);
    await page.goBack();
    await page.locator("input[type=password]").waitFor();
    expect((await seen(page)).join()).not.toContain("Cholesterol");
    await app.signIn(page, "jacopo.villa");
    await page.getByLabel("Code", { exact: true }).waitFor();
    await enterCode(page);
    await page.getByText("Knee examination").waitFor();
    expect((await seen(page)).join()).not.toContain("Cholesterol");
  });
});
