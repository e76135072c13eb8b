import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { phone, setUpBrowserTests, viewports } from "./setup.ts";

const app = setUpBrowserTests();

/** Returns the size of all canvases in millions of pixels. iPhones stop drawing at 64. */
const getCanvasMegapixels = (page: Page) =>
  page.evaluate(() => {
    const sizes = [...document.querySelectorAll("canvas")].map(({ width, height }) => width * height);
    return sizes.reduce((sum, size) => sum + size, 0) / 1e6;
  });
const scrollTo = (page: Page, fraction: number) =>
  page.locator(".document-viewer__content").evaluate((element, scrollFraction) => {
    element.scrollTop = scrollFraction * element.scrollHeight;
  }, fraction);
const getPageElement = (page: Page, number: number) => page.getByRole("group", { name: `Page ${number}`, exact: true });

/**
 * Sends a third of a complete document and delays the rest. Byte ranges are not delayed. Returns a function that
 * releases the rest.
 */
async function delayDownload(page: Page): Promise<() => void> {
  let releaseDownload = () => {};
  const downloadReleased = new Promise<void>((resolve) => {
    releaseDownload = resolve;
  });
  const proxyServer = createServer(async ({ url = "", headers }, response) => {
    const platformResponse = await fetch(`${app.platform.url}${url}`, { headers: { cookie: headers.cookie ?? "" } });
    const file = new Uint8Array(await platformResponse.arrayBuffer());
    response.writeHead(platformResponse.status, Object.fromEntries(platformResponse.headers));
    response.write(file.subarray(0, file.length / 3));
    await downloadReleased;
    response.end(file.subarray(file.length / 3));
    proxyServer.close();
  });
  await new Promise<void>((resolve) => proxyServer.listen(0, "localhost", resolve));
  const { port } = proxyServer.address() as AddressInfo;
  await page.route(/readonly=1/, (route) => {
    const { pathname, search } = new URL(route.request().url());
    const isWhole = !route.request().headers().range;
    return isWhole ? route.continue({ url: `http://localhost:${port}${pathname}${search}` }) : route.continue();
  });
  return releaseDownload;
}

/** Opens a document of Anna's health record, without the verification that is usually required. */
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

test("a document of 300 pages is shown before it has loaded completely, and needs no more memory than a few pages", async () => {
  const page = await openViewer("9201");
  await getPageElement(page, 1).locator("canvas").waitFor();
  await page.emulateMedia({ media: "print" });
  // The whole document is printed, on a single page.
  const isClipped = (element: Element) => element.scrollHeight > element.clientHeight;
  expect(await page.locator(".document-viewer__content").evaluate(isClipped)).toBe(false);
  expect((await page.pdf({ format: "A4" })).toString("latin1").match(/\/Type \/Page\b/g)).toHaveLength(1);
  await page.emulateMedia({ media: "screen" });

  const releaseDownload = await delayDownload(page);
  await page.evaluate(() => {
    location.hash = "dossier/user/1001/documents/9203/viewer";
  });
  await getPageElement(page, 1).locator("canvas").waitFor();
  releaseDownload();
  await page.emulateMedia({ media: "print" });
  await page.getByText("To print all 300 pages, choose “Download”").waitFor();
  expect(await getPageElement(page, 1).isVisible()).toBe(false);
  await page.emulateMedia({ media: "screen" });

  const initialMegapixels = await getCanvasMegapixels(page);
  for (const fraction of [0.2, 0.4, 0.6, 0.8]) await scrollTo(page, fraction);
  // Turning the phone keeps the page that is being read.
  await page.locator(".document-viewer__content").hover();
  await page.mouse.wheel(0, 1);
  await scrollTo(page, 0.5);
  await page.setViewportSize({ width: phone.height, height: phone.width });
  /** Returns the scroll position as a fraction of the document, or NaN until the pages have the phone's new width. */
  const getScrollFraction = () =>
    page.locator(".document-viewer__content").evaluate((element) => {
      const isWide = (element.querySelector("[data-page]")?.clientWidth ?? 0) > element.clientHeight;
      return isWide ? element.scrollTop / element.scrollHeight : Number.NaN;
    });
  await expect.poll(getScrollFraction).toBeCloseTo(0.5, 2);
  await page.setViewportSize(phone);
  await scrollTo(page, 1);
  await page.locator(".document-viewer__paging", { hasText: "Page 300 of 300" }).waitFor();
  await getPageElement(page, 300).getByText("beats a minute").first().waitFor({ state: "attached" });
  expect(await getPageElement(page, 1).locator("canvas").count()).toBe(0);
  expect(await getCanvasMegapixels(page)).toBeLessThan(initialMegapixels + 1);

  // Browsers report a pinch on a touch pad as a wheel event with Control.
  await page.locator(".document-viewer__content").hover();
  await page.keyboard.down("Control");
  await page.mouse.wheel(0, -400);
  await page.keyboard.up("Control");
  // The visible part is rendered again in a higher resolution.
  await page.locator("canvas.document-viewer__detail").first().waitFor();
  expect(await getCanvasMegapixels(page)).toBeLessThan(16);
});

test.each(viewports)(
  "on %s downloading a long document does not change the page that is shown",
  async (_, viewport) => {
    const page = await openViewer("9203", viewport);
    await scrollTo(page, 0.5);
    await Promise.all([
      page.waitForEvent("download"),
      page.getByRole("button", { name: "Download", exact: true }).click(),
    ]);
    const getScrollFraction = () =>
      page.locator(".document-viewer__content").evaluate((element) => element.scrollTop / element.scrollHeight);
    await expect.poll(getScrollFraction).toBeCloseTo(0.5, 2);
    await getPageElement(page, 151).locator("canvas").waitFor();
  },
);
