import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { BaseModel } from "../../core/requests/base-records.ts";
import { pages } from "../../pages/index.ts";
import { history, Region } from "../../screen/index.ts";
import { type ShellState, shellKiv } from "../testing.ts";
import { registerHeader } from "./index.ts";

const yes = () => true;
const no = () => false;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
  document.body.innerHTML = `
    <div id="mobile-menu-region"></div>
    <div id="main-wrapper-content-region"><div id="header-region"></div><input id="text"><input id="tick" type="checkbox"></div>`;
});

const menu = { search: { visible: 1 }, profile: { visible: 1 }, logout: { visible: 1 }, support: { visible: 1 } };

/** The header of a clinic, shown to somebody signed in or not. */
function show(user: Record<string, unknown> | undefined, { settings, config, members }: ShellState = {}) {
  const { KIV } = shellKiv({
    settings: {
      menuVisibility: { mobile: 1, desktop: 1 },
      menuConfiguration: menu,
      desktopMenuConfiguration: menu,
      kivPatientBottomBar: [{ page: "search", enabled: 1, icon: "qv-icon-calendar" }, { icon: "" }],
      ...settings,
    },
    config: {
      isMobile: yes,
      isDesktop: no,
      isIpad: no,
      isInternalKiv: no,
      isLoginFirst: no,
      isOtuFirst: no,
      isOtuPost: no,
      get: () => undefined,
      ...config,
    },
  });
  const loggedUser = new (BaseModel as unknown as new (fields: object, options: object) => Kiv["state"]["loggedUser"])(
    user ?? {},
    { KIV },
  );
  const isSignedIn = () => loggedUser.has("sessionid");
  KIV.commands.setHandler("KIV:banner:show", () => {});
  const stored = new Map<string, unknown>([["notificationsRead", 3]]);
  let page = "search";
  Object.assign(KIV, {
    state: { loggedUser },
    querystring: {},
    isLoggedIn: isSignedIn,
    getSessionid: () => loggedUser.get("sessionid"),
    isFromKEZ111: no,
    isAdminLoggedIn: no,
    isOneTimeUser: no,
    isSamlUser: no,
    isAuthModeEnabled: no,
    isBaseResourceLoggedIn: no,
    isResourceLoggedIn: no,
    isValidationEnabled: no,
    isUserHeld: () => loggedUser.has("pwd_expired"),
    isLoggedUserValidated: yes,
    isOrvessaUser: no,
    fromBackOffice: () => undefined,
    getLoggedUserData: () => (isSignedIn() ? loggedUser.toJSON() : undefined),
    getLoggedUserDataField: (name: string) => loggedUser.get(name as never),
    getLoggedUserId: () => (isSignedIn() ? loggedUser.get("userid") : undefined),
    getCurrentPage: () => page,
    getCurrentRoute: () => page,
    changePage: vi.fn(),
    clearResponseCacheItemsByJsonFn: vi.fn(),
    permanentLocalStorage: {
      get: (key: string) => (key === "sessionid" ? loggedUser.get(key) : stored.get(key)),
      has: (key: string) => stored.has(key),
    },
    localStorage: { set: (key: string, value: unknown) => stored.set(key, value) },
    ajaxRest: vi.fn(async () => ({
      return: { results: [..."12345"].map(() => ({ channel: "push" })).concat({ channel: "sms" }) },
    })),
    headerRegion: new Region("#header-region"),
    mobileMenuRegion: new Region("#mobile-menu-region"),
    pages,
    ...members,
  });
  registerHeader(KIV);
  KIV.start();
  const goTo = (next: string) => {
    page = next;
    KIV.trigger("subapp:start", next);
  };
  return { KIV, loggedUser, stored, goTo };
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const backBar = () => find(".qv-page-action-action");
const bottomBar = () => find(".qv-js-bottom-nav-container");

test("the back bar runs the last action and goes when none is left", () => {
  const { KIV, goTo } = show(undefined);
  const [first, second] = [vi.fn(), vi.fn()];
  goTo("search");
  KIV.trigger("showBack", true, first);
  KIV.trigger("showBack", true, second);
  expect(bottomBar()).toBeNull();
  backBar()?.click();
  expect([first, second].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
  expect(backBar()).not.toBeNull();

  goTo("home");
  expect(backBar()).toBeNull();
  goTo("search");
  KIV.trigger("popCallback");
  expect([backBar(), bottomBar() === null]).toEqual([null, false]);
  KIV.HeaderApp.showBackCallback?.();
  expect(first).not.toHaveBeenCalled();

  const goBack = vi.spyOn(window.history, "back").mockImplementation(() => {});
  const steps = vi.spyOn(window.history, "length", "get").mockReturnValue(2);
  KIV.trigger("showBack", true);
  backBar()?.click();
  expect(goBack).toHaveBeenCalledOnce();
  // A page that a link has opened has none before it.
  steps.mockReturnValue(1);
  KIV.getFirstActivePage = () => ({ page: "search", route: "" });
  KIV.trigger("showBack", true);
  backBar()?.click();
  expect(goBack).toHaveBeenCalledOnce();
  expect(KIV.changePage).toHaveBeenCalledWith("search", "");
  steps.mockRestore();
});

test("the bottom bar makes room for the keyboard, unless a page has hidden it", () => {
  const { KIV } = show(undefined);
  const focus = (selector: string) => {
    find(selector)?.focus();
    vi.runAllTimers();
    return bottomBar() !== null;
  };
  expect([focus("#tick"), focus("#text"), focus("#tick")]).toEqual([true, false, true]);
  KIV.trigger("hideBottomBar", true);
  expect([focus("#text"), focus("#tick")]).toEqual([false, false]);
});

test("the bottom bar stays away as long as a page wants it so, whatever else changes", () => {
  const { KIV, loggedUser } = show({ sessionid: "s", userid: 5 });
  KIV.trigger("hideBottomBar", true);
  // A list within the page, such as that of the regions, has a way back of its own.
  KIV.trigger("showBack", true);
  KIV.trigger("popCallback");
  expect(bottomBar()).toBeNull();
  loggedUser.set({ parents: { 6: "Leo" } });
  KIV.trigger("showBack", false);
  expect(bottomBar()).toBeNull();
  KIV.trigger("route:action");
  expect(bottomBar()).not.toBeNull();
});

test("a keyboard that closes brings the bar back, also on a phone that was turned over it", () => {
  show(undefined);
  const text = find("#text");
  const isShownAt = (innerWidth: number, innerHeight: number) => {
    Object.assign(window, { innerWidth, innerHeight });
    window.dispatchEvent(new Event("resize"));
    return find(".qv-bottom-nav-list") !== null;
  };
  const { innerWidth, innerHeight } = window;
  text?.focus();
  vi.runAllTimers();
  expect([isShownAt(innerWidth, 300), isShownAt(740, 160), isShownAt(740, 360)]).toEqual([false, false, true]);
  text?.blur();
  text?.focus();
  vi.runAllTimers();
  expect([isShownAt(740, 160), isShownAt(innerWidth, innerHeight)]).toEqual([false, true]);
});

test("unread messages put a dot on the menu that leads to the profile", async () => {
  const { KIV, stored, loggedUser } = show({ sessionid: "s", userid: 5 });
  const dot = () => find("[data-e2eid=menu-bottom-bar]")?.classList.contains("qv-notification");
  await vi.waitFor(() => expect(dot()).toBe(true));
  expect(stored.get("unreadNotifications")).toBe(2);
  KIV.trigger("clearUnreadNotifications");
  expect(dot()).toBe(false);
  await Promise.all([...KIV.readings].map((reading) => reading(() => true)));
  expect(dot()).toBe(true);

  loggedUser.set({ sessionid: "next" });
  await vi.waitFor(() => expect(dot()).toBe(true));
  loggedUser.clear();
  expect(dot()).toBe(false);

  const refused = show({ sessionid: "s", userid: 5 }, { members: { isAuthModeEnabled: yes } });
  expect(refused.KIV.ajaxRest).not.toHaveBeenCalled();
});

test("a phone's way back closes the menu, and leaves the page only when it is closed", async () => {
  const watchers = new Set<{ onclose?: () => void }>();
  class CloseWatcher {
    onclose?: () => void;
    constructor() {
      watchers.add(this);
    }
    destroy = () => watchers.delete(this);
  }
  vi.stubGlobal("CloseWatcher", CloseWatcher);
  show(undefined);
  find("[data-e2eid=menu-bottom-bar]")?.click();
  await vi.dynamicImportSettled();
  expect(find("#qv-side-menu")?.inert).toBe(false);
  for (const { onclose } of watchers) onclose?.();
  expect(find("#qv-side-menu")?.inert ?? true).toBe(true);
  expect(watchers.size).toBe(0);
  vi.unstubAllGlobals();
});

test("the menus follow whoever is signed in, and a changed family leads nobody away", async () => {
  const { KIV, loggedUser } = show(undefined);
  const { changePage } = KIV;
  find("[data-e2eid=menu-bottom-bar]")?.click();
  await vi.dynamicImportSettled();
  expect(find("[data-e2eid=side-menu-user-info]")).toBeNull();

  loggedUser.set({ sessionid: "s", userid: 5, fname: "Ada", lname: "Riva", parents: { 6: "Leo" } });
  expect(find("[data-e2eid=side-menu-user-info]")?.textContent).toContain("Ada Riva");
  loggedUser.set({ parents: { 6: "Leo", 7: "Mia" } });
  loggedUser.set({ parents: {} });
  expect(changePage).not.toHaveBeenCalled();

  loggedUser.set({ pwd_expired: 1 });
  expect(find(".js-logout")).not.toBeNull();
  expect(find(".qv-bottom-nav-list li.disabled")).not.toBeNull();
});

test.each([
  ["a phone", {}, ["goto-search", "menu-bottom-bar"]],
  ["a desktop", { isMobile: no, isDesktop: yes }, ["logged-user-menu", "logout-button"]],
])("a press on %s is not lost when the menu changes under it, nor meets another entry", async (_, config, lasting) => {
  const { loggedUser, goTo } = show({ sessionid: "s", userid: 5 }, { config });
  find(".js-menu")?.click();
  await vi.dynamicImportSettled();
  const named = (name: string) => find(`[data-e2eid=${name}]`);
  const pressed = lasting.map(named);
  const signOut = named("logout-button");
  expect([...pressed, signOut]).not.toContain(null);
  goTo("profile");
  await vi.runAllTimersAsync();
  expect(lasting.every((name, index) => named(name) === pressed[index])).toBe(true);

  loggedUser.clear();
  expect(signOut?.isConnected && signOut.dataset.e2eid !== "logout-button").toBe(false);
});

test("an opened menu outlasts the page that was on its way, and goes when the person goes back", async () => {
  vi.useRealTimers();
  const { KIV } = show(undefined);
  const isOpen = () => find(".js-menu")?.getAttribute("aria-expanded");
  const moved = () => new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  history.start("/");
  find(".js-menu")?.click();
  const byApp = moved();
  history.navigate("reservations", { trigger: true });
  await byApp;
  expect(isOpen()).toBe("true");
  const byPerson = moved();
  window.location.hash = "search";
  await byPerson;
  expect(isOpen()).toBe("false");

  // A tapped notification asks for its page.
  find(".js-menu")?.click();
  expect(isOpen()).toBe("true");
  KIV.trigger("page:opening");
  expect(isOpen()).toBe("false");
  history.stop();
});

test("a header that is shown anew takes over from the former one", () => {
  const { KIV } = show(undefined);
  KIV.trigger("header:show", true);
  KIV.trigger("showBack", true, vi.fn());
  expect(document.querySelectorAll(".qv-page-action-action")).toHaveLength(1);
  KIV.trigger("showBack", false);
  expect(document.querySelectorAll(".qv-bottom-nav-list li.disabled")).toHaveLength(2);

  const outdated = vi.fn();
  KIV.trigger("showBack", true, outdated);
  KIV.trigger("header:show");
  KIV.HeaderApp.showBackCallback?.();
  expect(outdated).not.toHaveBeenCalled();
});

test("a phone shows the clinic's banner and the address's notice too", () => {
  const notice = vi.fn();
  show(undefined, { members: { querystring: { permanentAlert: "Closed" }, execute: notice } });
  expect(notice.mock.calls).toEqual([["KIV:banner:show"], ["KIV:permanentAlert:show", "Closed"]]);
});

test("whoever has to choose a new password first can sign out on a desktop", () => {
  const { KIV } = show(
    { sessionid: "1", pwd_expired: 1 },
    { config: { isMobile: no, isDesktop: yes, get: () => undefined }, members: { LM: { doLogout: vi.fn() } } },
  );
  Object.assign(KIV, { setLastPage: vi.fn() });
  const leave = find("[data-e2eid=logout-button]");
  expect([leave?.closest(".qv-pointer-disabled"), leave?.hasAttribute("disabled")]).toEqual([null, false]);
  leave?.click();
  expect(KIV.LM.doLogout).toHaveBeenCalled();
});

test("a desktop shows the address's notice as plain text, and its menus work by keyboard", () => {
  const notice = vi.fn();
  const { KIV } = show(undefined, {
    config: { isMobile: no, isDesktop: yes, get: () => ({ en: "English", it: "<i>Italiano</i>" }) },
    members: { querystring: { permanentAlert: "<img src=x>" }, execute: notice },
  });
  expect(notice.mock.calls).toEqual([["KIV:banner:show"], ["KIV:permanentAlert:show", "&lt;img src&#x3D;x&gt;"]]);

  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  const toggle = find("[data-e2eid=language-menu]");
  toggle?.focus();
  press("ArrowDown");
  press("ArrowUp");
  expect(document.activeElement?.getAttribute("value")).toBe("it");
  press("Escape");
  expect([document.activeElement === toggle, toggle?.getAttribute("aria-expanded")]).toEqual([true, "false"]);

  // A page that arrives meanwhile leaves an opened menu open.
  toggle?.click();
  KIV.trigger("hideHeader", true);
  expect(find("[data-e2eid=language-menu]")?.getAttribute("aria-expanded")).toBe("true");

  find("[data-e2eid=language-menu-it]")?.click();
  expect(KIV.changePage).toHaveBeenCalledWith("search", "search", { language: "it", replace: true });
  // The address may name the next page already, which still loads.
  Object.assign(KIV, { isPageOpening: true, openedPage: { page: "profile", route: "profile/details" } });
  find("[data-e2eid=language-menu-it]")?.click();
  expect(KIV.changePage).toHaveBeenLastCalledWith("profile", "profile/details", { language: "it", replace: true });
});

test("the certified reviews appear where the clinic shows them", async () => {
  const score = { url: "https://seal.example", stars: 4.5, certificate_value: 91, total_opinion_count: 12 };
  const settings = { kivShowHaldenCertificationWidget: { mobile: { enabled: "1" } }, defaultPrefix: "+34" };
  const config = { getKivImageBaseUrl: () => "/img" };
  const members = { ajaxRest: vi.fn(async () => ({ result: "OK", return: score })) };
  show(undefined, { settings, members, config: { ...config, isMobileApp: yes } });
  expect(members.ajaxRest).not.toHaveBeenCalled();

  show(undefined, { settings, members, config });
  // Its code takes its time on a busy machine.
  await vi.waitFor(() => expect(find(".qv-certification__strip")?.textContent).toContain("4.5"), 5000);
  expect(find(".qv-certification [role=img]")?.getAttribute("aria-label")).toBeTruthy();
  expect(find(".qv-certification img")?.getAttribute("src")).toBe("/img/certification-widget/default.svg");
});
