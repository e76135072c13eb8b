/*
 * Tests the header from the outside, through the events it listens to and the elements it renders.
 * `showHeader` builds a fake app around a real user model, registers the header and starts the
 * app. The tests then trigger events, change the user or operate elements, and check the document
 * or the calls to the fakes. Most fakes about the session read the user model, so setting or
 * clearing its fields is enough to sign in, sign out or block the navigation. Timers are faked
 * before each test, so delayed work runs only when a test advances it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { BaseModel } from "../../core/requests/base-records.ts";
import { appRouter, Region } from "../../framework/index.ts";
import { pages } from "../../pages/index.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "../testing.ts";
import { registerHeader } from "./index.ts";

const returnTrue = () => true;
const returnFalse = () => false;

beforeEach(() => {
  vi.useFakeTimers();
  // An inert replacement, so that code can create an observer without any layout being measured.
  // It is set before each test because one test removes all stubbed globals.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
  // Replaces the whole body, so that no header of an earlier test is left. The two inputs differ
  // in that a text field opens a phone's keyboard and a checkbox does not.
  document.body.innerHTML = `
    <div id="mobile-menu-region"></div>
    <div id="main-wrapper-content-region"><div id="header-region"></div><input id="text"><input id="tick" type="checkbox"></div>`;
});

const menuSettings = {
  search: { visible: 1 },
  profile: { visible: 1 },
  logout: { visible: 1 },
  support: { visible: 1 },
};

/** Shows the header of a clinic, for a visitor or a signed-in user. */
function showHeader(user: Record<string, unknown> | undefined, { settings, config, members }: FakeKivOptions = {}) {
  // The options of a test are spread after the defaults and win over them. The merge is shallow: a
  // test that passes its own `menuVisibility` has to give both layouts.
  const { KIV } = fakeKivWithPageHelpers({
    settings: {
      menuVisibility: { mobile: 1, desktop: 1 },
      menuConfiguration: menuSettings,
      desktopMenuConfiguration: menuSettings,
      kivPatientBottomBar: [{ page: "search", enabled: 1, icon: "qv-icon-calendar" }, { icon: "" }],
      ...settings,
    },
    config: {
      isMobile: returnTrue,
      isDesktop: returnFalse,
      isIpad: returnFalse,
      isInternalKiv: returnFalse,
      isLoginFirst: returnFalse,
      isOtuFirst: returnFalse,
      isOtuPost: returnFalse,
      get: () => undefined,
      ...config,
    },
  });
  // A real model instead of a plain object, because the header reacts to the change events that
  // `set` and `clear` fire.
  const loggedUser = new (BaseModel as unknown as new (fields: object, options: object) => Kiv["state"]["loggedUser"])(
    user ?? {},
    { KIV },
  );
  const isSignedIn = () => loggedUser.has("sessionid");
  KIV.commands.setHandler("KIV:banner:show", () => {});
  // Three messages count as read. The fake response below holds five push messages and one text
  // message, and only the push messages count, so 5 - 3 = 2 are unread.
  const storedValues = new Map<string, unknown>([["notificationsRead", 3]]);
  let page = "search";
  Object.assign(KIV, {
    state: { loggedUser },
    querystring: {},
    isLoggedIn: isSignedIn,
    getSessionid: () => loggedUser.get("sessionid"),
    isFromKEZ111: returnFalse,
    isAdminLoggedIn: returnFalse,
    isOneTimeUser: returnFalse,
    isSamlUser: returnFalse,
    isAuthModeEnabled: returnFalse,
    isBaseResourceLoggedIn: returnFalse,
    isResourceLoggedIn: returnFalse,
    isValidationEnabled: returnFalse,
    // Setting `pwd_expired` on the user is how the tests get a header with disabled menus.
    isNavigationBlocked: () => loggedUser.has("pwd_expired"),
    isLoggedUserValidated: returnTrue,
    isOrvessaUser: returnFalse,
    fromBackOffice: () => undefined,
    getLoggedUserData: () => (isSignedIn() ? loggedUser.toJSON() : undefined),
    getLoggedUserDataField: (name: string) => loggedUser.get(name as never),
    getLoggedUserId: () => (isSignedIn() ? loggedUser.get("userid") : undefined),
    // The page and the route share one variable, so in these tests the route always equals the
    // name of the page.
    getCurrentPage: () => page,
    getCurrentRoute: () => page,
    changePage: vi.fn(),
    clearResponseCacheItemsByJsonFn: vi.fn(),
    permanentLocalStorage: {
      get: (key: string) => (key === "sessionid" ? loggedUser.get(key) : storedValues.get(key)),
      has: (key: string) => storedValues.has(key),
    },
    localStorage: { set: (key: string, value: unknown) => storedValues.set(key, value) },
    ajaxRest: vi.fn(async () => ({
      return: { results: [..."12345"].map(() => ({ channel: "push" })).concat({ channel: "sms" }) },
    })),
    headerRegion: new Region("#header-region"),
    mobileMenuRegion: new Region("#mobile-menu-region"),
    pages,
    ...members,
  });
  // Comes after all members are assigned, because the header reads them when it is created.
  registerHeader(KIV);
  KIV.start();
  const openPage = (nextPage: string) => {
    // The page must change before the event, since the header asks for the current page while it
    // handles the event.
    page = nextPage;
    KIV.trigger("subapp:start", nextPage);
  };
  return { KIV, loggedUser, storedValues, openPage };
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const findBackBar = () => find(".qv-page-action-action");
const findBottomBar = () => find(".qv-js-bottom-nav-container");

test("the back bar runs the latest action, and is hidden when no action is left", () => {
  const { KIV, openPage } = showHeader(undefined);
  const [first, second] = [vi.fn(), vi.fn()];
  openPage("search");
  KIV.trigger("showBack", true, first);
  KIV.trigger("showBack", true, second);
  // On a phone, a waiting back action is enough to keep the bottom bar away.
  expect(findBottomBar()).toBeNull();
  findBackBar()?.click();
  // The click removes and runs only the second action. The first is still waiting, so the back bar
  // stays.
  expect([first, second].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
  expect(findBackBar()).not.toBeNull();

  // The home page shows no back bar although an action is waiting. Back on the search page,
  // `popCallback` drops that action without running it, and the bottom bar returns.
  openPage("home");
  expect(findBackBar()).toBeNull();
  openPage("search");
  KIV.trigger("popCallback");
  expect([findBackBar(), findBottomBar() === null]).toEqual([null, false]);
  // With no action left, the callback must do nothing.
  KIV.HeaderApp.showBackCallback?.();
  expect(first).not.toHaveBeenCalled();

  // Without a callback, the back bar uses the browser's history. A mocked length of 2 stands for
  // an existing previous page, and the mocked `back` keeps the test from really navigating.
  const goBack = vi.spyOn(window.history, "back").mockImplementation(() => {});
  const historyLength = vi.spyOn(window.history, "length", "get").mockReturnValue(2);
  KIV.trigger("showBack", true);
  findBackBar()?.click();
  expect(goBack).toHaveBeenCalledOnce();
  // A page that was opened by a link has no previous page.
  historyLength.mockReturnValue(1);
  KIV.getFirstActivePage = () => ({ page: "search", route: "" });
  KIV.trigger("showBack", true);
  findBackBar()?.click();
  expect(goBack).toHaveBeenCalledOnce();
  expect(KIV.changePage).toHaveBeenCalledWith("search", "");
  historyLength.mockRestore();
});

test("the bottom bar is hidden while the keyboard is open, and stays hidden if the page has hidden it", () => {
  const { KIV } = showHeader(undefined);
  // The header looks at the focused element in a timeout, so the timers have to run before the bar
  // is checked.
  const focusAndCheckBar = (selector: string) => {
    find(selector)?.focus();
    vi.runAllTimers();
    return findBottomBar() !== null;
  };
  expect([focusAndCheckBar("#tick"), focusAndCheckBar("#text"), focusAndCheckBar("#tick")]).toEqual([
    true,
    false,
    true,
  ]);
  // Once the page has hidden the bar, leaving the text field must not bring it back.
  KIV.trigger("hideBottomBar", true);
  expect([focusAndCheckBar("#text"), focusAndCheckBar("#tick")]).toEqual([false, false]);
});

test("the bottom bar stays hidden until the page that has hidden it is left", () => {
  const { KIV, loggedUser } = showHeader({ sessionid: "s", userid: 5 });
  KIV.trigger("hideBottomBar", true);
  // Shows and closes a list within the page, which has its own back button.
  KIV.trigger("showBack", true);
  // Opening and closing the list adds and removes one back action. When none is left, the page's
  // own wish still hides the bar.
  KIV.trigger("popCallback");
  expect(findBottomBar()).toBeNull();
  // A change of the user makes the header work out its initial visibility again, which must not
  // undo what the page asked for.
  loggedUser.set({ parents: { 6: "Leo" } });
  KIV.trigger("showBack", false);
  expect(findBottomBar()).toBeNull();
  // Only this event, which marks the change to another page, ends the page's wish.
  KIV.trigger("route:action");
  expect(findBottomBar()).not.toBeNull();
});

test("the bottom bar is shown when the keyboard closes, even if the phone was rotated in the meantime", () => {
  showHeader(undefined);
  const text = find("#text");
  const isShownAt = (innerWidth: number, innerHeight: number) => {
    Object.assign(window, { innerWidth, innerHeight });
    window.dispatchEvent(new Event("resize"));
    return find(".qv-bottom-nav-list") !== null;
  };
  // Kept for the last step, which turns the phone back and also restores the window for the tests
  // that follow.
  const { innerWidth, innerHeight } = window;
  text?.focus();
  vi.runAllTimers();
  // A height of 300 is below the known full height, so the keyboard counts as open. The width 740
  // is new, so 160 is only noted and proves nothing. At 360 the window has grown beyond the noted
  // height, so the keyboard must have closed.
  expect([isShownAt(innerWidth, 300), isShownAt(740, 160), isShownAt(740, 360)]).toEqual([false, false, true]);
  text?.blur();
  text?.focus();
  vi.runAllTimers();
  // By now 360 is the full height for the width 740, so 160 means an open keyboard. The first
  // width still has its own full height from the start.
  expect([isShownAt(740, 160), isShownAt(innerWidth, innerHeight)]).toEqual([false, true]);
});

test("unread messages are shown as a dot on the menu button", async () => {
  const { KIV, storedValues, loggedUser } = showHeader({ sessionid: "s", userid: 5 });
  const hasUnreadDot = () => find("[data-e2eid=menu-bottom-bar]")?.classList.contains("qv-notification");
  // The count arrives only after a dynamic import and a request, so the test has to wait for the
  // dot.
  await vi.waitFor(() => expect(hasUnreadDot()).toBe(true));
  expect(storedValues.get("unreadNotifications")).toBe(2);
  KIV.trigger("clearUnreadNotifications");
  expect(hasUnreadDot()).toBe(false);
  // The number of read messages has not changed, so a new refresh finds the same two unread ones
  // and the dot returns.
  await Promise.all([...KIV.partRefreshes].map((refresh) => refresh(() => true)));
  expect(hasUnreadDot()).toBe(true);

  // Another session counts as a new sign-in, for which the messages are read again. Signing out
  // removes the dot at once, without waiting.
  loggedUser.set({ sessionid: "next" });
  await vi.waitFor(() => expect(hasUnreadDot()).toBe(true));
  loggedUser.clear();
  expect(hasUnreadDot()).toBe(false);

  const authModeHeader = showHeader({ sessionid: "s", userid: 5 }, { members: { isAuthModeEnabled: returnTrue } });
  expect(authModeHeader.KIV.ajaxRest).not.toHaveBeenCalled();
});

test("the phone's back button closes an open menu instead of leaving the page", async () => {
  // Holds the watchers that are still active: the constructor adds one and `destroy` removes it.
  // An empty set at the end proves that the closed menu has released its watcher.
  const closeWatchers = new Set<{ onclose?: () => void }>();
  class CloseWatcher {
    onclose?: () => void;
    constructor() {
      closeWatchers.add(this);
    }
    destroy = () => closeWatchers.delete(this);
  }
  vi.stubGlobal("CloseWatcher", CloseWatcher);
  showHeader(undefined);
  find("[data-e2eid=menu-bottom-bar]")?.click();
  // The side menu is loaded on the first click, so it exists only after this import has finished.
  await vi.dynamicImportSettled();
  expect(find("#qv-side-menu")?.inert).toBe(false);
  // Does what the browser does when the user presses the back button.
  for (const { onclose } of closeWatchers) onclose?.();
  // A menu that has been removed from the document counts as closed too.
  expect(find("#qv-side-menu")?.inert ?? true).toBe(true);
  expect(closeWatchers.size).toBe(0);
  vi.unstubAllGlobals();
});

test("the menus are updated when the user changes, and a changed family does not open another page", async () => {
  const { KIV, loggedUser } = showHeader(undefined);
  const { changePage } = KIV;
  find("[data-e2eid=menu-bottom-bar]")?.click();
  await vi.dynamicImportSettled();
  expect(find("[data-e2eid=side-menu-user-info]")).toBeNull();

  // The menu is already open here, so the name must appear in it without the menu being opened
  // again.
  loggedUser.set({ sessionid: "s", userid: 5, fname: "Ada", lname: "Riva", parents: { 6: "Leo" } });
  expect(find("[data-e2eid=side-menu-user-info]")?.textContent).toContain("Ada Riva");
  // The family first grows and then becomes empty. Both are plain changes of the user and must not
  // lead to another page.
  loggedUser.set({ parents: { 6: "Leo", 7: "Mia" } });
  loggedUser.set({ parents: {} });
  expect(changePage).not.toHaveBeenCalled();

  // An expired password disables the entries of the bottom bar, but the way to sign out must
  // remain.
  loggedUser.set({ pwd_expired: 1 });
  expect(find(".js-logout")).not.toBeNull();
  expect(find(".qv-bottom-nav-list li.disabled")).not.toBeNull();
});

test.each([
  ["a phone", {}, ["goto-search", "menu-bottom-bar"]],
  ["a desktop", { isMobile: returnFalse, isDesktop: returnTrue }, ["logged-user-menu", "logout-button"]],
])(
  "menu items on %s keep their elements when the menu changes, so that no tap is lost or hits another item",
  async (_, config, lastingItems) => {
    const { loggedUser, openPage } = showHeader({ sessionid: "s", userid: 5 }, { config });
    find(".js-menu")?.click();
    await vi.dynamicImportSettled();
    const findItem = (name: string) => find(`[data-e2eid=${name}]`);
    const pressedItems = lastingItems.map(findItem);
    const signOutItem = findItem("logout-button");
    // Without this check, an item that is missing both before and after the change would pass the
    // comparison below as null equal to null.
    expect([...pressedItems, signOutItem]).not.toContain(null);
    openPage("profile");
    await vi.runAllTimersAsync();
    // Compares the elements themselves, because an equal copy would lose a tap that began on the
    // old element.
    expect(lastingItems.every((name, index) => findItem(name) === pressedItems[index])).toBe(true);

    loggedUser.clear();
    // The old sign-out element may leave the document or remain a sign-out button. It must not
    // stay in place as another item, which would then receive the tap.
    expect(signOutItem?.isConnected && signOutItem.dataset.e2eid !== "logout-button").toBe(false);
  },
);

test("an open menu stays open when the app opens a page, and closes when the user goes back", async () => {
  // The test waits for real `hashchange` events and the delayed work after them, so faked timers
  // would get in its way.
  vi.useRealTimers();
  const { KIV } = showHeader(undefined);
  const isMenuOpen = () => find(".js-menu")?.getAttribute("aria-expanded");
  const waitForUrlChange = () =>
    new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  appRouter.start("/");
  find(".js-menu")?.click();
  // Starts to wait before navigating, so that the event cannot be missed.
  const urlChangeByApp = waitForUrlChange();
  appRouter.navigate("reservations", { trigger: true });
  await urlChangeByApp;
  expect(isMenuOpen()).toBe("true");
  const urlChangeByUser = waitForUrlChange();
  // Sets the address without the router, as a followed link does. The router is then behind the
  // address, and that is how the header recognizes a step by the user.
  window.location.hash = "search";
  await urlChangeByUser;
  expect(isMenuOpen()).toBe("false");

  // The menu also closes when a notification opens its page.
  find(".js-menu")?.click();
  expect(isMenuOpen()).toBe("true");
  KIV.trigger("page:opening");
  expect(isMenuOpen()).toBe("false");
  // Stops the router, so that it does not react to address changes in later tests.
  appRouter.stop();
});

test("a new header replaces the previous one and its back actions", () => {
  const { KIV } = showHeader(undefined);
  // The argument creates the new header in a disabled state, which the check of the two disabled
  // entries below relies on.
  KIV.trigger("header:show", true);
  KIV.trigger("showBack", true, vi.fn());
  expect(document.querySelectorAll(".qv-page-action-action")).toHaveLength(1);
  KIV.trigger("showBack", false);
  expect(document.querySelectorAll(".qv-bottom-nav-list li.disabled")).toHaveLength(2);

  const outdatedCallback = vi.fn();
  KIV.trigger("showBack", true, outdatedCallback);
  KIV.trigger("header:show");
  // The replaced header must not leave its callback behind. The callback may be undefined here,
  // which is fine too.
  KIV.HeaderApp.showBackCallback?.();
  expect(outdatedCallback).not.toHaveBeenCalled();
});

test("a phone shows the clinic's banner and the notice from the URL", () => {
  const execute = vi.fn();
  showHeader(undefined, { members: { querystring: { permanentAlert: "Closed" }, execute } });
  expect(execute.mock.calls).toEqual([["KIV:banner:show"], ["KIV:permanentAlert:show", "Closed"]]);
});

test("on a desktop, a user with an expired password can sign out", () => {
  const { KIV } = showHeader(
    { sessionid: "1", pwd_expired: 1 },
    {
      config: { isMobile: returnFalse, isDesktop: returnTrue, get: () => undefined },
      members: { LM: { doLogout: vi.fn() } },
    },
  );
  // Only signing out needs this member, so it is added before the click and not to the shared
  // fake.
  Object.assign(KIV, { setLastPage: vi.fn() });
  const signOutButton = find("[data-e2eid=logout-button]");
  // The expired password disables the menus, but the user is not a one-time user, so the button
  // must be neither disabled itself nor inside a disabled area.
  expect([signOutButton?.closest(".qv-pointer-disabled"), signOutButton?.hasAttribute("disabled")]).toEqual([
    null,
    false,
  ]);
  signOutButton?.click();
  expect(KIV.LM.doLogout).toHaveBeenCalled();
});

test("a desktop shows the notice from the URL as plain text, and its menus work with the keyboard", () => {
  const execute = vi.fn();
  const { KIV } = showHeader(undefined, {
    config: { isMobile: returnFalse, isDesktop: returnTrue, get: () => ({ en: "English", it: "<i>Italiano</i>" }) },
    members: { querystring: { permanentAlert: "<img src=x>" }, execute },
  });
  // The notice comes from the URL, so its special characters must be escaped before it is passed
  // on. Otherwise the text would become an image element.
  expect(execute.mock.calls).toEqual([["KIV:banner:show"], ["KIV:permanentAlert:show", "&lt;img src&#x3D;x&gt;"]]);

  // Sends the key to the focused element and lets it bubble, so each press depends on where the
  // previous one has moved the focus.
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  const languageMenuButton = find("[data-e2eid=language-menu]");
  languageMenuButton?.focus();
  // ArrowDown on the button opens the menu and focuses the first language. ArrowUp from there
  // wraps around to the last one, Italian.
  press("ArrowDown");
  press("ArrowUp");
  expect(document.activeElement?.getAttribute("value")).toBe("it");
  press("Escape");
  expect([document.activeElement === languageMenuButton, languageMenuButton?.getAttribute("aria-expanded")]).toEqual([
    true,
    "false",
  ]);

  // An open menu stays open when a page has finished loading.
  languageMenuButton?.click();
  // Any change of the store rewrites the menu list. This one happens while the language menu is
  // open, which must survive it.
  KIV.trigger("hideHeader", true);
  expect(find("[data-e2eid=language-menu]")?.getAttribute("aria-expanded")).toBe("true");

  find("[data-e2eid=language-menu-it]")?.click();
  expect(KIV.changePage).toHaveBeenCalledWith("search", "search", { language: "it", replace: true });
  // While a page is loading, the language change applies to that page and not to the previous one.
  Object.assign(KIV, { isPageOpening: true, openedPage: { page: "profile", route: "profile/details" } });
  find("[data-e2eid=language-menu-it]")?.click();
  expect(KIV.changePage).toHaveBeenLastCalledWith("profile", "profile/details", { language: "it", replace: true });
});

test("the certified rating is shown if the clinic has enabled it for the layout", async () => {
  const score = { url: "https://seal.example", stars: 4.5, certificate_value: 91, total_opinion_count: 12 };
  const settings = { kivShowHaldenCertificationWidget: { mobile: { enabled: "1" } }, defaultPrefix: "+34" };
  const config = { getKivImageBaseUrl: () => "/img" };
  const members = { ajaxRest: vi.fn(async () => ({ result: "OK", return: score })) };
  showHeader(undefined, { settings, members, config: { ...config, isMobileApp: returnTrue } });
  // Has to be checked before the second header is shown, because both headers use the same mock.
  // Inside the mobile app, the rating is not even requested.
  expect(members.ajaxRest).not.toHaveBeenCalled();

  showHeader(undefined, { settings, members, config });
  // Loading the code can take some time on a busy machine.
  await vi.waitFor(() => expect(find(".qv-certification__strip")?.textContent).toContain("4.5"), 5000);
  expect(find(".qv-certification [role=img]")?.getAttribute("aria-label")).toBeTruthy();
  expect(find(".qv-certification img")?.getAttribute("src")).toBe("/img/certification-widget/default.svg");
});
