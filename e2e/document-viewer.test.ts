import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { journeys, phone, sizes } from "./journey.ts";

const app = journeys();

/** All canvases of the page together, in millions of pixels. iPhones stop drawing at 64. */
const drawn = (page: Page) =>
  page.evaluate(() => {
    const sizes = [...document.querySelectorAll("canvas")].map(({ width, height }) => width * height);
    return sizes.reduce((sum, size) => sum + size, 0) / 1e6;
  });
const scrollTo = (page: Page, part: number) =>
  page.locator(".document-viewer__content").evaluate((element, at) => {
    element.scrollTop = at * element.scrollHeight;
  }, part);
const pageText = (page: Page, number: number) => page.getByRole("group", { name: `Page ${number}`, exact: true });

/** A document that is fetched as a whole stops on its way; its parts can be had. Answers how to let the rest come. */
async function stopsHalfway(page: Page): Promise<() => void> {
  let letRestCome = () => {};
  const isFree = new Promise<void>((resolve) => {
    letRestCome = resolve;
  });
  const line = createServer(async ({ url = "", headers }, response) => {
    const answer = await fetch(`${app.platform.url}${url}`, { headers: { cookie: headers.cookie ?? "" } });
    const file = new Uint8Array(await answer.arrayBuffer());
    response.writeHead(answer.status, Object.fromEntries(answer.headers));
    response.write(file.subarray(0, file.length / 3));
    await isFree;
    response.end(file.subarray(file.length / 3));
    line.close();
  });
  await new Promise<void>((resolve) => line.listen(0, "localhost", resolve));
  const { port } = line.address() as AddressInfo;
  await page.route(/readonly=1/, (route) => {
    const { pathname, search } = new URL(route.request().url());
    const isWhole = !route.request().headers().range;
    return isWhole ? route.continue({ url: `http://localhost:${port}${pathname}${search}` }) : route.continue();
  });
  return letRestCome;
}

/** Anna's record opens without its usual steps. */
async function openViewer(downloadid: string, viewport = phone): Promise<Page> {
  app.platform.control({
    settings: { dossierOTPVerification: 0 },
    people: { 1001: { dossier_privacy: 1, dossier_strong_auth: 1 } },
  });
  const page = await app.open(`#dossier/user/1001/documents/${downloadid}/viewer`, viewport);
  await app.signIn(page);
  await page.locator(".document-viewer__paging").waitFor();
  return page;
}

test("300 pages open before they have all come, and take no more memory than a few", async () => {
  const page = await openViewer("9201");
  await pageText(page, 1).locator("canvas").waitFor();
  await page.emulateMedia({ media: "print" });
  // All of it is on the paper, and on a single sheet.
  const isCut = (element: Element) => element.scrollHeight > element.clientHeight;
  expect(await page.locator(".document-viewer__content").evaluate(isCut)).toBe(false);
  expect((await page.pdf({ format: "A4" })).toString("latin1").match(/\/Type \/Page\b/g)).toHaveLength(1);
  await page.emulateMedia({ media: "screen" });

  const letRestCome = await stopsHalfway(page);
  await page.evaluate(() => {
    location.hash = "dossier/user/1001/documents/9203/viewer";
  });
  await pageText(page, 1).locator("canvas").waitFor();
  letRestCome();
  await page.emulateMedia({ media: "print" });
  await page.getByText("To print all 300 pages, choose “Download”").waitFor();
  expect(await pageText(page, 1).isVisible()).toBe(false);
  await page.emulateMedia({ media: "screen" });

  const atFirst = await drawn(page);
  for (const part of [0.2, 0.4, 0.6, 0.8]) await scrollTo(page, part);
  // A page in use stays when the phone is turned.
  await page.locator(".document-viewer__content").hover();
  await page.mouse.wheel(0, 1);
  await scrollTo(page, 0.5);
  await page.setViewportSize({ width: phone.height, height: phone.width });
  /** How far down the person reads, once the pages are as wide as the phone. */
  const place = () =>
    page.locator(".document-viewer__content").evaluate((element) => {
      const isWide = (element.querySelector("[data-page]")?.clientWidth ?? 0) > element.clientHeight;
      return isWide ? element.scrollTop / element.scrollHeight : Number.NaN;
    });
  await expect.poll(place).toBeCloseTo(0.5, 2);
  await page.setViewportSize(phone);
  await scrollTo(page, 1);
  await page.locator(".document-viewer__paging", { hasText: "Page 300 of 300" }).waitFor();
  await pageText(page, 300).getByText("beats a minute").first().waitFor({ state: "attached" });
  expect(await pageText(page, 1).locator("canvas").count()).toBe(0);
  expect(await drawn(page)).toBeLessThan(atFirst + 1);

  // As a touch pad tells of two fingers
  await page.locator(".document-viewer__content").hover();
  await page.keyboard.down("Control");
  await page.mouse.wheel(0, -400);
  await page.keyboard.up("Control");
  // What the person sees is drawn once more, and sharp.
  await page.locator("canvas.document-viewer__detail").first().waitFor();
  expect(await drawn(page)).toBeLessThan(16);
});

test.each(sizes)("a download leaves a long document at its page on %s", async (_, viewport) => {
  const page = await openViewer("9203", viewport);
  await scrollTo(page, 0.5);
  await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("button", { name: "Download", exact: true }).click(),
  ]);
  const place = () =>
    page.locator(".document-viewer__content").evaluate((element) => element.scrollTop / element.scrollHeight);
  await expect.poll(place).toBeCloseTo(0.5, 2);
  await pageText(page, 151).locator("canvas").waitFor();
});
