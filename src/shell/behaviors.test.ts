/*
 * Tests behaviours by rendering a small view that names one of them, clicking its elements and
 * checking the DOM or the events that come out. `renderPage` builds the app double and the view
 * anew for each test. The header's two events are recorded in one list that the whole module
 * shares.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { View } from "../framework/index.ts";
import { fakeKivWithPageHelpers } from "./testing.ts";

const headerCalls: string[] = [];

function renderPage(behavior: string, markup: string, members = {}) {
  const { KIV } = fakeKivWithPageHelpers({ members });
  // Empties the shared list in place, so calls recorded by an earlier test do not count in this
  // one.
  headerCalls.length = 0;
  KIV.on("showBack", () => headerCalls.push("push")).on("popCallback", () => headerCalls.push("pop"));
  const view = new View();
  view.behaviorNames = [behavior];
  view.template = () => markup;
  document.body.replaceChildren(view.render().el);
  const click = (selector: string) => view.find(selector)?.click();
  return { KIV, view, click };
}

beforeEach(() => {
  window.scrollTo = vi.fn();
});

test("a click on an icon triggers the event of the button around it", () => {
  const { KIV, click } = renderPage(
    "CommonBehavior",
    `<button data-trigger="footer:show" data-trigger-option="reload"><i></i></button><b data-trigger="footer:show"></b>`,
  );
  const onFooterShow = vi.fn();
  KIV.on("footer:show", onFooterShow);
  click("i");
  // The first click lands on the inner icon and has to bubble up to the button. The second element
  // has no option, so its handler receives null instead of an object.
  click("b");
  expect(onFooterShow.mock.calls).toEqual([[{ reload: 1 }], [null]]);
});

test("a password can be shown and hidden, and long texts get a smaller font", () => {
  const { view, click } = renderPage(
    "CommonBehavior",
    `<div><input type="password" class="js-toggle-password-visibility-input qv-dynamic-text textbox">
      <button class="js-toggle-password-visibility-btn">Show</button></div>`,
  );
  const input = view.find("input") as HTMLInputElement;
  click("button");
  expect([input.type, view.find("button")?.textContent]).toEqual(["text", "Hide"]);
  click("button");
  expect([input.type, view.find("button")?.textContent]).toEqual(["password", "Show"]);
  for (const [length, className] of [
    [36, "textbox-smaller"],
    [35, "textbox"],
  ] as const) {
    // The 36 characters come first, so the 35 are typed into a field that already has the small
    // font and must get the normal class back.
    input.value = "x".repeat(length);
    input.dispatchEvent(new Event("keyup", { bubbles: true }));
    expect(input.classList.contains(className)).toBe(true);
  }
});

const NESTED_PAGES = `
  <div data-nested-page="first"><a class="nestedPageLink" data-next-nested-page="list">Choose</a><p id="chosen"></p></div>
  <div data-nested-page="list" style="display: none">
    <button value="<Dr House>" class="writeNestedPageSelection nestedPageLinkBack" writeNested-ToId="chosen" addBackColon="1"></button>
    <a class="nestedPageLinkBack"></a>
  </div>`;

test("a selection on a nested page is written as text to the first page, and the header's back button is updated", () => {
  const { view, click } = renderPage("NestedPageBehavior", NESTED_PAGES);
  const getVisiblePages = () =>
    view
      .findAll("[data-nested-page]")
      .filter(({ style }) => style.display !== "none")
      .map(({ dataset }) => dataset.nestedPage);
  click(".nestedPageLink");
  expect(getVisiblePages()).toEqual(["list"]);
  click("button");
  expect(getVisiblePages()).toEqual(["first"]);
  // The colon and space come from `addBackColon`. Parsed as HTML, the value would become an
  // element and its name would be missing from the text.
  expect(view.find("#chosen")?.textContent).toBe(": <Dr House>");
  click(".nestedPageLink");
  click("a.nestedPageLinkBack");
  expect(headerCalls).toEqual(["push", "pop", "push", "pop"]);
  // The first page is already visible here, so one more click on a back link must neither change
  // the page nor send a fifth header event.
  click("a.nestedPageLinkBack");
  expect(getVisiblePages()).toEqual(["first"]);
  expect(headerCalls).toHaveLength(4);
});
