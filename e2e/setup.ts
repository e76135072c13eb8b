import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Browser, BrowserContext, FrameLocator, Locator, Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect } from "vitest";
import { type Platform, startPlatform } from "../platform/start-platform.ts";
import { type BrowserOptions, builtAppFolder, launchBrowser, signIn } from "./browser.ts";

export const phone = { width: 360, height: 740 };
export const desktop = { width: 1280, height: 860 };
/** Phone and desktop viewports for `test.each`. Patients use the app on both. */
export const viewports: [name: string, viewport: typeof phone][] = [
  ["a phone", phone],
  ["a desktop", desktop],
];

/** Finds an element by its `data-e2eid` attribute. */
export const getByTestId = (page: Page | FrameLocator, name: string): Locator => page.locator(`[data-e2eid="${name}"]`);

/** Time limit of each step. The app needs much less time, and a step that never finishes is still reported soon. */
const STEP_TIMEOUT_MS = 20_000;

const axeSource = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/**
 * Logs the text of the open pages and the latest requests to the platform, because a failure on another machine is hard
 * to understand without them.
 */
async function logFailureDetails(contexts: BrowserContext[], platform: Platform): Promise<void> {
  for (const page of contexts.flatMap((context) => context.pages())) {
    const text = await page.innerText("body", { timeout: 2000 }).catch(String);
    console.error(`${page.url()}\n${text.replace(/\s*\n\s*/g, " | ").slice(0, 1500)}`);
  }
  const requests = platform.log().map(({ call }) => call);
  console.error(`Latest requests: ${requests.slice(-15).join(", ")}`);
}

/**
 * Blocks new windows that are not opened directly by a press, as Safari on an iPhone does. The phone app has no such
 * limit, so tests that simulate the phone app are excluded.
 */
function allowPopupsOnlyOnPress(): void {
  if (window.location.search.includes("forceMobileApp")) return;
  let isPressed = false;
  const { port1, port2 } = new MessageChannel();
  // This message arrives after the handlers of the press have run.
  port1.onmessage = () => {
    isPressed = false;
  };
  const recordPress = ({ isTrusted }: Event) => {
    if (!isTrusted) return;
    isPressed = true;
    port2.postMessage(undefined);
  };
  for (const eventType of ["pointerup", "click", "keydown", "keyup"])
    window.addEventListener(eventType, recordPress, true);
  const originalOpen = window.open.bind(window);
  window.open = (...openArguments) => (isPressed ? originalOpen(...openArguments) : null);
  const originalClick = HTMLAnchorElement.prototype.click;
  HTMLAnchorElement.prototype.click = function () {
    if (isPressed || this.target !== "_blank") originalClick.call(this);
  };
}

/**
 * Raises an error if React removes or changes a text node, or inserts a node before one. A browser that translates the
 * page replaces the text nodes. React would then change the previous node, which is no longer visible, or fail and
 * remove the whole page. React replaces the content of an element instead if the element contains one string and
 * nothing else.
 */
function reportTextsWithoutOwnElement(): void {
  const checkText = (node: Node | null) => {
    if (node instanceof Text && document.contains(node) && node.data.trim() !== "")
      reportError(new Error(`"${node.data}" needs an element of its own in ${node.parentElement?.outerHTML}`));
  };
  const { removeChild, insertBefore } = Node.prototype;
  Node.prototype.removeChild = function <Child extends Node>(child: Child) {
    checkText(child);
    return removeChild.call(this, child) as Child;
  };
  Node.prototype.insertBefore = function <Child extends Node>(child: Child, nextNode: Node | null) {
    checkText(nextNode);
    return insertBefore.call(this, child, nextNode) as Child;
  };
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, "nodeValue");
  Object.defineProperty(Node.prototype, "nodeValue", {
    ...nodeValue,
    set(this: Node, value: string) {
      // React adds a property to each text node that it changes itself, even if the node has no siblings at the moment.
      if (this.previousSibling || this.nextSibling || Object.keys(this).length > 0) checkText(this);
      nodeValue?.set?.call(this, value);
    },
  });
}

/**
 * Prepares a new clinic and a new browser profile for each test of a file. Each test also fails if the app has sent an
 * unknown request or a page has raised an error. The clinic and the browser start at the time `clock` instead of the
 * real time, because the results would change shortly before a slot begins, or on a holiday. `advanceTime` moves both
 * clocks forward. The default time is some seconds after a full minute, so that the first requests fall into the same
 * minute.
 */
export function setUpBrowserTests({
  clock = "2026-02-04T09:00:10Z",
  ...browserOptions
}: { clock?: string } & BrowserOptions = {}) {
  let browser: Browser;
  let platform: Platform;
  const contexts: BrowserContext[] = [];
  let errors: string[] = [];

  beforeAll(async () => {
    platform = await startPlatform({ port: 0, dist: builtAppFolder });
    browser = await launchBrowser(browserOptions);
  });
  beforeEach(() => {
    platform.control({ reset: true, clock });
    errors = [];
  });
  afterEach(async ({ task }) => {
    if (task.result?.state === "fail") await logFailureDetails(contexts, platform);
    await Promise.all(contexts.splice(0).map((context) => context.close()));
    expect(errors).toEqual([]);
    expect(platform.log().filter(({ mistake }) => mistake)).toEqual([]);
  });
  afterAll(async () => {
    await browser?.close();
    await platform?.close();
  });

  const openIn = async (context: BrowserContext, url: string) => {
    const page = await context.newPage();
    await page.goto(`${platform.url}/kiv/index.php${url}`);
    return page;
  };

  const advanceTime = async (seconds: number): Promise<void> => {
    platform.control({ advance: seconds });
    await Promise.all(contexts.map((context) => context.clock.fastForward(seconds * 1000)));
  };

  const setVisibility = (page: Page, state: DocumentVisibilityState) =>
    page.evaluate((value) => {
      Object.defineProperty(document, "visibilityState", { configurable: true, value });
      document.dispatchEvent(new Event("visibilitychange"));
    }, state);

  return {
    get platform() {
      return platform;
    },

    /** Opens the app in a new browser profile. `url` contains the query and the route. */
    async open(url = "", viewport = desktop): Promise<Page> {
      const context = await browser.newContext({ viewport });
      contexts.push(context);
      context.setDefaultTimeout(STEP_TIMEOUT_MS);
      await context.addInitScript(allowPopupsOnlyOnPress);
      await context.addInitScript(reportTextsWithoutOwnElement);
      // Turns on the interception of requests, with a pattern that matches no URL. If a test turned it on later, a busy
      // page could already have sent the request that the test wants to intercept.
      await context.route(/^never:/, () => {});
      context.on("weberror", (event) => errors.push(String(event.error().stack ?? event.error())));
      await context.clock.install({ time: platform.clinic.now() });
      return openIn(context, url);
    },

    /** Opens another window in the same browser profile. */
    openAnotherWindow: (page: Page, url = ""): Promise<Page> => openIn(page.context(), url),

    advanceTime,

    /** Hides the page, lets the seconds pass and shows the page again, like a phone that was in a pocket. */
    async hideAndReturn(page: Page, seconds: number): Promise<void> {
      await setVisibility(page, "hidden");
      await advanceTime(seconds);
      await setVisibility(page, "visible");
    },

    /**
     * Hides the page, closes it, lets the seconds pass and loads the page again, like a phone that has closed the page
     * without an event because it needed memory.
     */
    async closeHiddenPageAndReturn(page: Page, seconds = 0): Promise<void> {
      await setVisibility(page, "hidden");
      // Lets the app store nothing more, because the browser still fires events before it opens another page.
      await page.evaluate(() => {
        Storage.prototype.setItem = () => {};
      });
      await page.goto("about:blank");
      await advanceTime(seconds);
      await page.goBack();
    },

    signIn,
  };
}

/** Delays matching requests, or only those with this method. Returns a function that releases them. */
export async function delayRequests(page: Page, url: string | RegExp, method?: string): Promise<() => void> {
  let releaseRequests = () => {};
  const requestsReleased = new Promise<void>((resolve) => {
    releaseRequests = resolve;
  });
  await page.route(url, async (route) => {
    if (!method || route.request().method() === method) await requestsReleased;
    await route.fallback();
  });
  return releaseRequests;
}

/** Waits until all animations have ended, except endless ones such as spinners. */
export const waitForAnimations = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    const isMoving = ({ playState, effect }: Animation) =>
      playState === "running" && effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
    for (let stillFrames = 0; stillFrames < 2; ) {
      await new Promise(requestAnimationFrame);
      stillFrames = document.getAnimations().some(isMoving) ? 0 : stillFrames + 1;
    }
  });

/** Returns the accessibility problems that axe rates as serious or critical. */
async function findAccessibilityProblems(page: Page): Promise<string[]> {
  // Waits for the animations, because axe would measure colours that are still changing.
  await waitForAnimations(page);
  // Passes axe as the same text to each page, so that the browser compiles it only once for all pages of a profile.
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axeSource);
  const runAxe = () =>
    page.evaluate(async () => {
      const { axe } = window as unknown as { axe: typeof import("axe-core") };
      const { violations } = await axe.run();
      return violations
        .filter(({ impact }) => impact === "serious" || impact === "critical")
        .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html} ${failureSummary}`));
    });
  const problems = await runAxe();
  if (problems.length === 0) return [];
  // Checks again, because the first check may have measured the pale colours of a message that was fading out.
  await waitForAnimations(page);
  return runAxe();
}

/** Expects no serious accessibility problem, and no content beyond the right edge of the screen. */
export async function expectAccessibleWithoutOverflow(page: Page): Promise<void> {
  expect(await findAccessibilityProblems(page)).toEqual([]);
  const overflowPixels = await page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth);
  expect(overflowPixels, "pixels beyond the edge").toBeLessThanOrEqual(0);
}

/** Returns whether the middle of an element is inside the window and not covered by another element. */
export const isVisibleOnScreen = (locator: Locator): Promise<boolean> =>
  locator.evaluate((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });

/**
 * Enters each text into the field, and returns the average processor time in milliseconds that the page needs for a
 * text. Other programs on this machine do not affect the result.
 */
export async function measureTypingCpuTime(page: Page, field: Locator, texts: string[]): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const getCpuTime = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  };
  const previousTime = await getCpuTime();
  await field.evaluate(async (input, typedTexts) => {
    const value = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value");
    for (const text of typedTexts) {
      value?.set?.call(input, text);
      input.dispatchEvent(new Event("input", { bubbles: true }));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    }
  }, texts);
  return ((await getCpuTime()) - previousTime) / texts.length;
}
