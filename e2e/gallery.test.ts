/*
 * Checks the component gallery in a real browser, served by a Vite server that is started just for
 * these tests. The server and the browser are started once and shared, while each test opens a
 * page of its own through one helper and closes it at the end. The first tests look at the whole
 * gallery in several widths and colours, and the others operate long and slowly loading lists with
 * the keyboard alone.
 */
import type { Browser, Page } from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { launchBrowser } from "./browser.ts";
import { expectAccessibleWithoutOverflow } from "./setup.ts";

let server: ViteDevServer;
let browser: Browser;
let galleryUrl: string;

beforeAll(async () => {
  server = await createServer({
    server: { port: 0, host: "127.0.0.1", hmr: false },
    // Uses its own cache, because a development server may run at the same time.
    cacheDir: "node_modules/.vite-gallery",
    optimizeDeps: { entries: ["gallery.html"] },
    logLevel: "error",
  });
  await server.listen();
  // The address is known only after `listen`, because port 0 lets the system choose a free port.
  // Until then `resolvedUrls` is null.
  galleryUrl = new URL("gallery.html", server.resolvedUrls?.local[0]).href;
  browser = await launchBrowser();
});

afterAll(async () => {
  // The optional calls matter when `beforeAll` fails halfway: a variable that was never assigned
  // must not cause a second error here.
  await browser?.close();
  await server?.close();
});

async function openGallery(width: number, query = ""): Promise<Page> {
  const page = await browser.newPage({ viewport: { width, height: 800 } });
  // `query` is appended unchanged, so it has to bring its own question mark, as in
  // "?accent=8a1538".
  await page.goto(galleryUrl + query);
  await page.getByRole("heading", { name: "Component gallery" }).waitFor();
  return page;
}

test.each([
  ["a phone", 360, ""],
  ["a desktop", 1280, ""],
  ["a phone, in a clinic's dark red", 360, "?accent=8a1538"],
  ["a desktop, in a clinic's pale yellow", 1280, "?accent=ffe680"],
])("all components are accessible on %s", async (_, width, query) => {
  const page = await openGallery(width, query);
  await expectAccessibleWithoutOverflow(page);
  await page.close();
});

test("a user chooses from 5,000 options with the keyboard, and only visible options are rendered", async () => {
  const page = await openGallery(360);
  const field = page.getByRole("button", { name: /Place of birth/ });
  await field.focus();
  const dialog = page.getByRole("dialog", { name: /Place of birth/ });
  await page.keyboard.press("Enter");
  // `count` does not wait, so without this line the next check could count zero options and pass.
  await dialog.getByRole("option").first().waitFor();
  // Only visible options are rendered, because 5,000 would take seconds on a phone.
  expect(await dialog.getByRole("option").count()).toBeLessThan(100);
  await expectAccessibleWithoutOverflow(page);

  await dialog.getByRole("textbox").fill("4321");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await dialog.waitFor({ state: "detached" });
  expect(await field.textContent()).toContain("Town number 4321");
  // Closing the dialog must return the focus to the button, otherwise a keyboard user would lose
  // their place.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(true);
  await page.close();
});

test("a select with a long list and one that loads its options can be used with the keyboard", async () => {
  const page = await openGallery(360);
  const longSelect = page.getByRole("button", { name: /Town \(5,000 entries\)/ });
  await longSelect.focus();
  await page.keyboard.press("Enter");
  await page.getByRole("option", { name: "Town number 42" }).waitFor();
  await expectAccessibleWithoutOverflow(page);
  // The keys go to whatever has the focus, so this also proves that the open list accepts typing
  // without a click.
  await page.keyboard.type("4321");
  await page.getByRole("option", { name: "Town number 4321" }).waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("option", { name: "Town number 4321" }).waitFor({ state: "detached" });
  expect(await longSelect.textContent()).toContain("Town number 4321");

  const lazySelect = page.getByRole("button", { name: /Loads when you open it/ });
  await lazySelect.focus();
  await page.keyboard.press("Enter");
  await page
    .getByRole("listbox")
    .getByText(/^Loading/)
    .waitFor();
  await page.getByRole("option", { name: "I am better" }).waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("option", { name: "I am better" }).waitFor({ state: "detached" });
  // Either option is accepted, because the test is about loading and choosing, not about which
  // entry the arrow key reaches.
  expect(await lazySelect.textContent()).toMatch(/I am better|I found another date/);
  await page.close();
});
