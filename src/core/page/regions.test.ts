import { beforeEach, expect, test, vi } from "vitest";
import { history, View } from "../../screen/index.ts";
import { fakeKiv } from "../testing.ts";
import type { AlertOptions } from "./commands.ts";
import { createRegions } from "./regions.ts";

class Page extends View {
  constructor(text: string) {
    super();
    this.template = () => text;
  }
}

class Alert extends Page {
  constructor(readonly model: AlertOptions) {
    super(model.msg ?? "");
  }
}

const textOf = (id: string) => document.getElementById(id)?.textContent;

function setUp() {
  return createRegions(fakeKiv({ TM: { scrollTo: vi.fn() } }));
}

beforeEach(() => {
  document.body.innerHTML = `<div id="alert-region"></div><main id="main-region"></main><div id="dialog-region"></div>`;
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("a success alert closes by itself, any other stays until it is closed", () => {
  const { alertRegion } = setUp();
  alertRegion.show(new Alert({ type: "success", msg: "Booked" }));
  vi.advanceTimersByTime(3000);
  // The first alert's time is up two seconds later, which must not take the second one away.
  alertRegion.show(new Alert({ type: "danger", msg: "Not paid" }));
  vi.advanceTimersByTime(60_000);
  expect(textOf("alert-region")).toBe("Not paid");

  alertRegion.show(new Alert({ type: "success", msg: "Kept", ignoreTimeout: true }));
  vi.advanceTimersByTime(60_000);
  expect(textOf("alert-region")).toBe("Kept");

  alertRegion.show(new Alert({ type: "success", msg: "Paid" }));
  vi.advanceTimersByTime(5000);
  expect(textOf("alert-region")).toBe("");
});

test("an alert that fades away makes room when the next page begins, not under the finger later", () => {
  const KIV = fakeKiv({ TM: { scrollTo: vi.fn() } });
  const { alertRegion } = createRegions(KIV);
  Element.prototype.animate = vi.fn(() => ({ cancel() {} })) as unknown as Element["animate"];
  alertRegion.show(new Alert({ type: "success", msg: "Booked" }));
  alertRegion.closeAlert();
  expect(textOf("alert-region")).toBe("Booked");
  KIV.trigger("route:action");
  expect(textOf("alert-region")).toBe("");
  // What the next page itself has to say stays.
  alertRegion.show(new Alert({ type: "success", msg: "Paid" }));
  KIV.trigger("route:action");
  expect(textOf("alert-region")).toBe("Paid");
  Reflect.deleteProperty(Element.prototype, "animate");
});

test("a page leaves the main element whole, whichever of its two regions showed it", () => {
  const { mainRegion, mainTransitionRegion } = setUp();
  const [first, second, third] = [new Page("one"), new Page("two"), new Page("three")];
  mainRegion.show(first, "never ages");
  mainTransitionRegion.show(second, "never ages");
  expect([first.isDestroyed, textOf("main-region")]).toEqual([true, "two"]);
  mainRegion.show(third, "never ages");
  expect([second.isDestroyed, textOf("main-region")]).toEqual([true, "three"]);
  mainTransitionRegion.reset();
  expect([third.isDestroyed, textOf("main-region")]).toEqual([true, ""]);
});

test("the page after a step back slides in from the left, the next one from the right again", () => {
  const { mainTransitionRegion } = setUp();
  const starts: unknown[] = [];
  const animate = vi.fn((frames: Keyframe[]) => void starts.push(frames[0]?.transform));
  Element.prototype.animate = animate as unknown as Element["animate"];
  window.KIV_regionDirectionReverse = true;
  mainTransitionRegion.show(new Page("back"), "never ages");
  mainTransitionRegion.show(new Page("on"), "never ages");
  Reflect.deleteProperty(Element.prototype, "animate");
  expect(starts).toEqual(["translateX(-100%)", "translateX(100%)"]);
});

test("a dialog closes by its dismiss button, beside it and with its page, a static one not beside it", async () => {
  // jsdom knows the element but not its modal form.
  HTMLDialogElement.prototype.showModal = function show() {
    this.open = true;
  };
  HTMLDialogElement.prototype.close = function close() {
    this.open = false;
  };
  const { dialogRegion } = setUp();
  const show = (attributes: string) => {
    dialogRegion.show(new Page(`<dialog role="dialog" ${attributes}><i data-dismiss="modal"></i></dialog>`));
    return document.querySelector("dialog");
  };
  const press = (element: Element | null | undefined) => {
    element?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
    element?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
    return dialogRegion.currentView !== undefined;
  };

  expect(press(show(""))).toBe(false);
  const fixed = show(`data-backdrop="static"`);
  const escapeKey = new KeyboardEvent("keydown", { key: "Escape", cancelable: true, bubbles: true });
  fixed?.dispatchEvent(escapeKey);
  expect([press(fixed), escapeKey.defaultPrevented, fixed?.open]).toEqual([true, true, true]);
  expect(press(fixed?.querySelector("i"))).toBe(false);

  // What it asks belongs to the page that the browser's Back leaves, and not to what that page notes in its address.
  const moved = async () => void window.dispatchEvent(new PopStateEvent("popstate"));
  history.start("/");
  show(`data-backdrop="static"`);
  history.navigate("search/query/a%3D1", {});
  await moved();
  expect(dialogRegion.currentView).toBeDefined();
  window.location.hash = "home";
  await moved();
  expect(dialogRegion.currentView).toBeUndefined();
  history.stop();
});
