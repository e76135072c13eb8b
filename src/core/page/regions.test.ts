/*
 * Tests the page's regions against a small jsdom document that is rebuilt before each test. Each
 * test shows stub views through `createRegions` and reads back the element's text, the view's
 * `isDestroyed` or the region's `currentView`. Time is driven by fake timers, and the tests that
 * need an animation or a modal dialog put stubs on the DOM prototypes, because the regions take
 * another path when no animation is returned.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { appRouter, View } from "../../framework/index.ts";
import { fakeKiv } from "../testing.ts";
import type { AlertOptions } from "./commands.ts";
import { createRegions } from "./regions.ts";

class Page extends View {
  constructor(text: string) {
    super();
    this.template = () => text;
  }
}

/**
 * `AlertRegion` reads `type` and `ignoreTimeout` from the view's `model`, so a plain `Page` would
 * never close by itself.
 */
class Alert extends Page {
  constructor(readonly model: AlertOptions) {
    super(model.msg ?? "");
  }
}

const getText = (id: string) => document.getElementById(id)?.textContent;

/**
 * `scrollTo` must exist, because the alert region scrolls to the top whenever it shows an alert.
 */
function setUp() {
  return createRegions(fakeKiv({ TM: { scrollTo: vi.fn() } }));
}

beforeEach(() => {
  document.body.innerHTML = `<div id="alert-region"></div><main id="main-region"></main><div id="dialog-region"></div>`;
  vi.useFakeTimers();
  // Vitest runs the returned function after each test, which gives the next file or test real
  // timers again.
  return () => vi.useRealTimers();
});

test("a success alert closes automatically, any other stays until the user closes it", () => {
  const { alertRegion } = setUp();
  alertRegion.show(new Alert({ type: "success", msg: "Booked" }));
  vi.advanceTimersByTime(3000);
  // The first alert's timer ends two seconds later and must not close the second alert.
  alertRegion.show(new Alert({ type: "danger", msg: "Not paid" }));
  vi.advanceTimersByTime(60_000);
  expect(getText("alert-region")).toBe("Not paid");

  alertRegion.show(new Alert({ type: "success", msg: "Kept", ignoreTimeout: true }));
  vi.advanceTimersByTime(60_000);
  expect(getText("alert-region")).toBe("Kept");

  alertRegion.show(new Alert({ type: "success", msg: "Paid" }));
  // Exactly the duration of a success alert. Without an animation to wait for, `closeAlert` resets
  // the region in the same timer callback, so the text is already gone here.
  vi.advanceTimersByTime(5000);
  expect(getText("alert-region")).toBe("");
});

test("a fading alert is removed at the page change, so that the next page does not move later", () => {
  const KIV = fakeKiv({ TM: { scrollTo: vi.fn() } });
  const { alertRegion } = createRegions(KIV);
  // This animation never calls `onfinish`, so the fade stays unfinished until something else ends
  // it. `cancel` is needed because `reset` cancels a running fade.
  Element.prototype.animate = vi.fn(() => ({ cancel() {} })) as unknown as Element["animate"];
  alertRegion.show(new Alert({ type: "success", msg: "Booked" }));
  alertRegion.closeAlert();
  expect(getText("alert-region")).toBe("Booked");
  KIV.trigger("route:action");
  expect(getText("alert-region")).toBe("");
  // A page change only removes fading alerts, because the next page may have shown a new one.
  alertRegion.show(new Alert({ type: "success", msg: "Paid" }));
  KIV.trigger("route:action");
  expect(getText("alert-region")).toBe("Paid");
  Reflect.deleteProperty(Element.prototype, "animate");
});

test("a view in one of the two main regions replaces the view in the other", () => {
  const { mainRegion, mainTransitionRegion } = setUp();
  const [first, second, third] = [new Page("one"), new Page("two"), new Page("three")];
  mainRegion.show(first, "never ages");
  mainTransitionRegion.show(second, "never ages");
  expect([first.isDestroyed, getText("main-region")]).toEqual([true, "two"]);
  mainRegion.show(third, "never ages");
  expect([second.isDestroyed, getText("main-region")]).toEqual([true, "three"]);
  // The third view stands in `mainRegion`, but resetting either region also resets the other one.
  mainTransitionRegion.reset();
  expect([third.isDestroyed, getText("main-region")]).toEqual([true, ""]);
});

test("a page slides in from the left after going back, otherwise from the right", () => {
  const { mainTransitionRegion } = setUp();
  const startTransforms: unknown[] = [];
  // Records only the first keyframe and returns no animation, so `attach` stops before it sets
  // `overflow-x`.
  const animate = vi.fn((frames: Keyframe[]) => void startTransforms.push(frames[0]?.transform));
  Element.prototype.animate = animate as unknown as Element["animate"];
  // The first `show` uses up this flag and sets it back to false, which is why the second page
  // comes from the right without any further step.
  window.KIV_regionDirectionReverse = true;
  mainTransitionRegion.show(new Page("back"), "never ages");
  mainTransitionRegion.show(new Page("on"), "never ages");
  Reflect.deleteProperty(Element.prototype, "animate");
  expect(startTransforms).toEqual(["translateX(-100%)", "translateX(100%)"]);
});

test("a dialog closes by its dismiss button, a click on the backdrop and a page change, but a static dialog ignores the backdrop", async () => {
  // jsdom has the element but not its modal methods.
  HTMLDialogElement.prototype.showModal = function show() {
    this.open = true;
  };
  HTMLDialogElement.prototype.close = function close() {
    this.open = false;
  };
  const { dialogRegion } = setUp();
  const showDialog = (attributes: string) => {
    dialogRegion.show(new Page(`<dialog role="dialog" ${attributes}><i data-dismiss="modal"></i></dialog>`));
    return document.querySelector("dialog");
  };
  // Sends the mouse press before the click, because a click on the backdrop only counts if the
  // press also hit the dialog element itself. Returns true while the dialog's view is still shown.
  const clickAndCheckOpen = (element: Element | null | undefined) => {
    element?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
    element?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
    return dialogRegion.currentView !== undefined;
  };

  expect(clickAndCheckOpen(showDialog(""))).toBe(false);
  const staticDialog = showDialog(`data-backdrop="static"`);
  // Must be cancelable, otherwise `preventDefault` would have no effect and `defaultPrevented`
  // would stay false.
  const escapeKey = new KeyboardEvent("keydown", { key: "Escape", cancelable: true, bubbles: true });
  staticDialog?.dispatchEvent(escapeKey);
  expect([clickAndCheckOpen(staticDialog), escapeKey.defaultPrevented, staticDialog?.open]).toEqual([true, true, true]);
  expect(clickAndCheckOpen(staticDialog?.querySelector("i"))).toBe(false);

  // The browser's Back button closes the dialog, because it changes the page. The dialog stays open if the page only
  // saves its state in the URL.
  const firePopState = async () => void window.dispatchEvent(new PopStateEvent("popstate"));
  appRouter.start("/");
  showDialog(`data-backdrop="static"`);
  appRouter.navigate("search/query/a%3D1", {});
  // The region decides in a microtask after `popstate`. Awaiting lets that microtask run before
  // the expectation.
  await firePopState();
  expect(dialogRegion.currentView).toBeDefined();
  // Changes the URL without going through `navigate`, so the router has not handled it and the
  // dialog must close.
  window.location.hash = "home";
  await firePopState();
  expect(dialogRegion.currentView).toBeUndefined();
  appRouter.stop();
});
