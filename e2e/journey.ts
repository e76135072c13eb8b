import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Browser, BrowserContext, FrameLocator, Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect } from "vitest";
import { type Platform, startPlatform } from "../platform/server.ts";
import { type BrowserNeeds, builtApp, launchBrowser, signIn } from "./browser.ts";

export const phone = { width: 360, height: 740 };
export const desktop = { width: 1280, height: 860 };
/** For `test.each`: what a patient does works on both. */
export const sizes: [name: string, viewport: typeof phone][] = [
  ["a phone", phone],
  ["a desktop", desktop],
];

/** A part of the app by the name that it carries for tests. */
export const hook = (page: Page | FrameLocator, name: string): Locator => page.locator(`[data-e2eid="${name}"]`);

/** Milliseconds for one step. Far more than the app takes, yet a step that never comes is reported soon. */
const patience = 20_000;

const axe = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** A failure far away, on a busy machine, is understood only by what the person saw and what was asked last. */
async function tellWhatStands(contexts: BrowserContext[], platform: Platform): Promise<void> {
  for (const page of contexts.flatMap((context) => context.pages())) {
    const text = await page.innerText("body", { timeout: 2000 }).catch(String);
    console.error(`${page.url()}\n${text.replace(/\s*\n\s*/g, " | ").slice(0, 1500)}`);
  }
  const calls = platform.log().map(({ call }) => call);
  console.error(`Last calls: ${calls.slice(-15).join(", ")}`);
}

/**
 * The browser of an iPhone opens a window only in the very task of a press, not once an answer has come. The phone app,
 * which some journeys play in a browser, has no such limit.
 */
function openWindowsWhenPressed(): void {
  if (window.location.search.includes("forceMobileApp")) return;
  let isPressed = false;
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    isPressed = false;
  };
  const press = ({ isTrusted }: Event) => {
    if (!isTrusted) return;
    isPressed = true;
    port2.postMessage(undefined);
  };
  for (const kind of ["pointerup", "click", "keydown", "keyup"]) window.addEventListener(kind, press, true);
  const open = window.open.bind(window);
  window.open = (...place) => (isPressed ? open(...place) : null);
  const click = HTMLAnchorElement.prototype.click;
  HTMLAnchorElement.prototype.click = function () {
    if (isPressed || this.target !== "_blank") click.call(this);
  };
}

/**
 * A fresh clinic and a fresh browser profile for each test of a file. Afterwards the app must have sent nothing that
 * the platform does not know, and no page may have raised an error. Clinic and browser begin each test at the moment of
 * the `clock`, since a free time that starts within minutes, or a day off, would change what a journey meets; `pass`
 * lets time go by. They begin some seconds past the full minute, so that nothing hangs on how soon the first call comes.
 */
export function journeys({ clock = "2026-02-04T09:00:10Z", ...needs }: { clock?: string } & BrowserNeeds = {}) {
  let browser: Browser;
  let platform: Platform;
  const contexts: BrowserContext[] = [];
  let errors: string[] = [];

  beforeAll(async () => {
    platform = await startPlatform({ port: 0, dist: builtApp });
    browser = await launchBrowser(needs);
  });
  beforeEach(() => {
    platform.control({ reset: true, clock });
    errors = [];
  });
  afterEach(async ({ task }) => {
    if (task.result?.state === "fail") await tellWhatStands(contexts, platform);
    await Promise.all(contexts.splice(0).map((context) => context.close()));
    expect(errors).toEqual([]);
    expect(platform.log().filter(({ mistake }) => mistake)).toEqual([]);
  });
  afterAll(async () => {
    await browser?.close();
    await platform?.close();
  });

  const openIn = async (context: BrowserContext, address: string) => {
    const page = await context.newPage();
    await page.goto(`${platform.url}/kiv/index.php${address}`);
    return page;
  };

  const pass = async (seconds: number): Promise<void> => {
    platform.control({ advance: seconds });
    await Promise.all(contexts.map((context) => context.clock.fastForward(seconds * 1000)));
  };

  const turn = (page: Page, state: DocumentVisibilityState) =>
    page.evaluate((value) => {
      Object.defineProperty(document, "visibilityState", { configurable: true, value });
      document.dispatchEvent(new Event("visibilitychange"));
    }, state);

  return {
    get platform() {
      return platform;
    },

    /** Opens the app in a new profile; `address` is its query and route. */
    async open(address = "", viewport = desktop): Promise<Page> {
      const context = await browser.newContext({ viewport });
      contexts.push(context);
      context.setDefaultTimeout(patience);
      await context.addInitScript(openWindowsWhenPressed);
      // A page that is busy hears late that its requests are to be held up, and the next one slips through. So it knows
      // from the start, and a journey that loses an answer only says which.
      await context.route(/^never:/, () => {});
      context.on("weberror", (event) => errors.push(String(event.error().stack ?? event.error())));
      await context.clock.install({ time: platform.clinic.now() });
      return openIn(context, address);
    },

    /** Another window of the same person. */
    openBeside: (page: Page, address = ""): Promise<Page> => openIn(page.context(), address),

    pass,

    /** The phone goes into a pocket, and is looked at again after so many seconds. */
    async lookAway(page: Page, seconds: number): Promise<void> {
      await turn(page, "hidden");
      await pass(seconds);
      await turn(page, "visible");
    },

    signIn,
  };
}

/** Waits until everything has faded in and slid to its place. What turns for ever, such as a spinner, may go on. */
export const comeToRest = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    const isMoving = ({ playState, effect }: Animation) =>
      playState === "running" && effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    for (let still = 0; still < 2; ) {
      await new Promise(requestAnimationFrame);
      still = document.getAnimations().some(isMoving) ? 0 : still + 1;
    }
  });

/** What a blind, motor-impaired or colour-blind person would stumble over. */
async function accessibilityFaults(page: Page): Promise<string[]> {
  // Colours are judged as they are in the end.
  await comeToRest(page);
  // As the very same text, it is compiled only once for all the pages of a person.
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe);
  const examine = () =>
    page.evaluate(async () => {
      const { axe } = window as unknown as { axe: typeof import("axe-core") };
      const { violations } = await axe.run();
      return violations
        .filter(({ impact }) => impact === "serious" || impact === "critical")
        .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`));
    });
  const faults = await examine();
  if (faults.length === 0) return [];
  // A message that began to fade away in the meantime was pale only for a moment.
  await comeToRest(page);
  return examine();
}

/** Nothing in anybody's way, and nothing beyond the edge of the screen. */
export async function expectNoBarriers(page: Page): Promise<void> {
  expect(await accessibilityFaults(page)).toEqual([]);
  const beyond = await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth);
  expect(beyond, "pixels beyond the edge").toBeLessThanOrEqual(0);
}

/** Whether a person sees it: neither beyond the window's edge nor behind what stands there. */
export const isSeen = (part: Locator): Promise<boolean> =>
  part.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });

/** Milliseconds that the page itself works for each text in a field, however busy the machine is with other things. */
export async function workPerText(page: Page, field: Locator, texts: string[]): Promise<number> {
  const browser = await page.context().newCDPSession(page);
  await browser.send("Performance.enable", { timeDomain: "threadTicks" });
  const worked = async () => {
    const { metrics } = await browser.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  };
  const before = await worked();
  await field.evaluate(async (box, typed) => {
    const value = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value");
    for (const text of typed) {
      value?.set?.call(box, text);
      box.dispatchEvent(new Event("input", { bubbles: true }));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    }
  }, texts);
  return ((await worked()) - before) / texts.length;
}
