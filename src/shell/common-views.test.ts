/*
 * Tests the alert, the loading mask and the dialog templates with a fake KIV. Alerts go through
 * `renderAlert`, the loading test calls the factory from `createCommonViews`, and the dialog test
 * renders templates by name without a view class. Each test runs on fake timers, because the
 * alert's fade and the change of advertisements are advanced by hand.
 */
import "./dialogs/index.ts";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadRightTemplate } from "../framework/index.ts";
import { type AlertViewOptions, createCommonViews } from "./common-views.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "./testing.ts";

beforeEach(() => {
  vi.useFakeTimers();
  // Replaces scrolling with a stub, so that a view that scrolls the page when it is shown needs no
  // real window layout.
  window.scrollTo = vi.fn();
});
afterEach(() => void vi.useRealTimers());

function renderAlert(options: AlertViewOptions, state?: FakeKivOptions) {
  const { KIV } = fakeKivWithPageHelpers(state);
  // "Search again" executes this command, and there is no alert region here to handle it.
  KIV.commands.setHandler("KIV:clearAlert", () => {});
  const view = new (createCommonViews(KIV).Alert)(options).render();
  return { KIV, view };
}

// Only a success alert without `ignoreTimeout` closes automatically, so the first row has no close
// button and the second has one. The info row loses its button through `hideCloseAlertButton`. The
// role depends on the type alone: danger gives "alert", success and info give "status".
test.each([
  ["success", {}, { close: false, role: "status" }],
  ["success", { ignoreTimeout: true }, { close: true, role: "status" }],
  ["danger", {}, { close: true, role: "alert" }],
  ["info", { hideCloseAlertButton: true }, { close: false, role: "status" }],
] as const)(
  "an alert of type %s with the options %o shows its text without scripts, and has %o",
  async (type, options, { close, role }) => {
    const msg = '<b>Hello</b><img src="x" onerror="alert(1)">';
    // The options go to both places, because the view reads `ignoreTimeout` only from the model,
    // but accepts `hideCloseAlertButton` from either.
    const { view } = renderAlert({ model: { type, msg, ...options }, ...options });
    const onClose = vi.fn();
    view.on("alert:close", onClose);
    // Must run before the first await: until the sanitizer has been imported, the message is plain
    // text, so the `<b>` tags are missing here and present two checks later.
    expect(view.find(".qv-message")?.innerHTML).toBe("Hello");
    await vi.dynamicImportSettled();
    expect(view.find("[onerror]")).toBeNull();
    expect(view.find(".qv-message b")?.textContent).toBe("Hello");
    expect(view.find(`.qv-alert--${type}`)?.getAttribute("role")).toBe(role);
    expect(view.find(".js-alert-close") !== null).toBe(close);
    expect(view.find("#change_search, #reload_page, #vcodeLink")).toBeNull();
    // Without a close button this clicks nothing, which gives the expected count of 0.
    view.find(".js-alert-close")?.click();
    expect(onClose).toHaveBeenCalledTimes(close ? 1 : 0);
  },
);

test('"search again" in an alert resets a search page, and opens the search from other pages', () => {
  document.body.innerHTML = `<div id="main-region" class="qv-hide"></div>`;
  const changePage = vi.fn();
  // Clicks "search again" on the given page and returns the search events that follow. A call to
  // `changePage` is not in the list, so it is checked separately on the shared mock.
  const searchAgain = (page: string, settings = {}) => {
    const members = { changePage, getCurrentPage: () => page, isSearchPage: (name: string) => name.includes("search") };
    // `showChangeSearch` only has to be defined in the model for the link to appear, so false
    // shows it as well.
    const { KIV, view } = renderAlert({ model: { type: "danger", showChangeSearch: false } }, { members, settings });
    const events: string[] = [];
    KIV.on("search:change", () => events.push("change")).on("search:reset", () => events.push("reset"));
    view.find("#change_search")?.click();
    // Equals the fade time in `common-views.ts`. With a shorter time the events would still be
    // missing.
    vi.advanceTimersByTime(500);
    return events;
  };
  expect(searchAgain("search_area")).toEqual(["change"]);
  expect(searchAgain("search", { enableBetaKivPage: "" })).toEqual(["change"]);
  // Only a search page that is set to its newer version gets the reset event. The empty setting
  // above still leads to the change event.
  expect(searchAgain("search", { enableBetaKivPage: { search: 1 } })).toEqual(["reset"]);
  // The class `qv-hide` is gone, because searching again makes the main region visible.
  expect(document.querySelector("#main-region")?.className).toBe("");
  expect(changePage).not.toHaveBeenCalled();
  expect(searchAgain("payment")).toEqual([]);
  expect(changePage).toHaveBeenCalledWith("search");
});

test("the loading mask shows the advertisements in turn", () => {
  const createViews = (settings = {}) => createCommonViews(fakeKivWithPageHelpers({ settings }).KIV);
  // An advertisement with nothing but an empty title does not count, so the factory returns the
  // plain mask.
  expect(
    createViews({ kivLoadingAdvertising1: { title: "" } })
      .view_functions.loadingFactory()
      .render()
      .find(".js-adv-elem"),
  ).toBeNull();

  // Number 2 is left out on purpose: the mask must go from the first advertisement straight to the
  // third.
  const { view_functions } = createViews({
    kivLoadingAdvertising1: { title: "One" },
    kivLoadingAdvertising3: { text: "Three" },
  });
  const mask = view_functions.loadingFactory().render();
  document.body.replaceChildren(mask.el);
  mask.show();
  const getVisibleTexts = () => mask.findAll(".js-adv-elem:not(.qv-hide)").map((block) => block.textContent?.trim());
  expect(getVisibleTexts()).toEqual(["One"]);
  // Each advertisement stays for 10 seconds. After 10 seconds "Three" is visible, and after 20
  // seconds the turn starts again with "One".
  vi.advanceTimersByTime(10_000);
  expect(getVisibleTexts()).toEqual(["Three"]);
  vi.advanceTimersByTime(10_000);
  expect(getVisibleTexts()).toEqual(["One"]);
  mask.destroy();
  // Destroying the mask must also stop the timer, or it would go on changing elements that are no
  // longer used.
  expect(vi.getTimerCount()).toBe(0);
});

// Each row has a template name, its data, and selectors for elements that the dialog must contain.
// Some names appear twice, because their controls depend on the data.
test.each([
  ["checkin_dialog", { checkin_msg: "<i>At 9</i>" }, ["#checkin_button", "#checkedin_close_button"]],
  ["dialog_privacy", { src: "https://clinic.example/privacy" }, [".js-close-dialog"]],
  ["dialog_survey", { ava_kiv_choice_1: { options: [{ value: "far", title: "Too far" }] } }, ['[survey="far"]']],
  ["dialog_with_input_loader", {}, [".js-input-dossier-manual-update", "#yes_click_modal:disabled"]],
  ["dialog_with_loader", {}, ["#button_container [data-dismiss=modal]", "#loader_container.qv-hide"]],
  ["dialog_with_share_action", { download_sharing_link: "l" }, [".js-copy-button", "#js-tmp-copy-clipboard[value=l]"]],
  ["dialog_with_share_action", { shareActionAvailable: true }, ["#yes_click_modal"]],
  ["dialog-big-icon-info", { icon: "qv-icon-star" }, [".qv-icon-star"]],
  ["genric_yes_no_dialog", { msg: "<b>Sure?</b>" }, ["b", "#yes_click_modal"]],
  ["oblivion_dialog", { showCheckbox: true }, [".js-oblivion-checkbox-parents", ".js-oblivion-dialog-confirm-btn"]],
  ["oblivion_dialog", {}, [":not(:has(input))", ".js-oblivion-dialog-response-error-content"]],
  ["oblivion_dialog_dossier", { showCheckbox: true }, [":not(:has(input))"]],
  [
    "retry_dialog",
    { confirm_btn_label: "Retry" },
    [".modal-footer .qv-dialog-button > :only-child.js-dialog-confirm-btn"],
  ],
])("the dialog %s with the data %o contains the elements %o", (name, data, controls) => {
  const page = document.createElement("div");
  // An unknown template name gives an empty page. Then no dialog is found and the loop below
  // throws, so the row fails instead of passing with nothing checked.
  page.innerHTML = loadRightTemplate(name)?.(data) ?? "";
  const dialog = page.querySelector("dialog[role=dialog]") as Element;
  for (const control of controls)
    expect(dialog.querySelector(control) ?? dialog.matches(control), control).toBeTruthy();
  expect(page.querySelector("i")).toBeNull(); // The data contain markup, which must be shown as text.
});
