import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { addRoutes, history, Region, View } from "../../screen/index.ts";
import { accessorMembers } from "../accessors.ts";
import type { Kiv } from "../kiv.ts";
import { keepDraft, UNWRITTEN } from "../memory/drafts.ts";
import { StorageModel } from "../memory/storage.ts";
import { answerCheckMembers } from "../requests/answer-check.ts";
import { pageGlobals } from "../start/globals.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { watchLayout } from "./layout-watch.ts";
import { leavePageFor, leaveTo, reloadPage } from "./leave-page.ts";
import { navigationMembers } from "./navigation.ts";
import { kivPageUrl } from "./page-address.ts";
import { pageChangeMembers } from "./page-change.ts";
import { pageLoaderMembers, retryLoad } from "./page-loader.ts";
import type { PageSource } from "./page-table.ts";
import { commonViewModule, shortcutMembers } from "./shortcuts.ts";

vi.mock("./leave-page.ts", () => ({ leavePageFor: vi.fn(), leaveTo: vi.fn(), reloadPage: vi.fn() }));

const root = window.location.href;
let shown: string[] = [];
const pages: Record<string, { load: PageSource }> = {};

/** A page with the routes "<name>", "<name>/x" and "<name>/y/…", which notes what it shows. */
const page = (name: string) => async () => ({
  register: (KIV: Kiv) => {
    const show = (text: string) => () =>
      KIV.executeAction(name, () => {
        shown.push(text);
        KIV.mainRegion.show(new View(), "never ages");
      });
    KIV.registerSubApp({ name, page: name });
    addRoutes({
      [name]: show(name),
      [`${name}/x`]: show(`${name}/x`),
      [`${name}/y/:id`]: (id) => show(`${name}/y ${id}`)(),
    });
  },
});

interface Situation {
  settings?: Record<string, unknown>;
  querystring?: Record<string, string>;
  isLoggedIn?: boolean;
  members?: { [Name in keyof Kiv]?: unknown };
}

function app({ settings = {}, querystring = {}, isLoggedIn = false, members = {} }: Situation = {}): Kiv {
  const no = () => false;
  const KIV = fakeKiv({
    pages,
    querystring,
    config: {
      get: (name: string) => ({ dbName: "demo", hostname: "clinic.example", lang: "en" })[name],
      getInstanceConfig: (name: string) => settings[name],
      isMobileApp: no,
      isNewLauncher: no,
      isInIFrame: no,
      isSecureConnection: () => true,
      areCookiesEnabled: () => true,
    },
    state: { networkReachability: true },
    localStorage: windowStore(),
    permanentLocalStorage: new StorageModel({ id: "KIV.permanent.demo", type: "localStorage" }),
    SessionStorage: { removeItem: vi.fn() },
    TM: {
      blockLoading: vi.fn(),
      unblockLoading: vi.fn(),
      scrollTo: () => {},
      isMenuPageVisibileForUserRole: () => true,
    },
    mainRegion: new Region("#main-region"),
    alertRegion: new Region("#alert-region"),
  });
  KIV.commands.setHandlers({ "KIV:alert": vi.fn(), "KIV:clearAlert": vi.fn() });
  return Object.assign(
    KIV,
    accessorMembers(KIV),
    navigationMembers(KIV),
    pageLoaderMembers(KIV),
    pageChangeMembers(KIV),
    shortcutMembers(KIV),
    {
      log: () => {},
      isLoggedIn: () => isLoggedIn,
      routeGuard: () => true,
      getFirstActivePage: () => ({ page: "search", route: "" }),
      getMessageFromParentFrame: () => {},
      getKivPageUrl: kivPageUrl(KIV),
      ...members,
    },
  );
}

/** Keeps an event from the app for a while, as a busy browser does. */
function heldBack(type: string) {
  const hold = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener(type, hold, true);
  return {
    release() {
      window.removeEventListener(type, hold, true);
      window.dispatchEvent(new Event(type));
    },
  };
}

/** The code of the page "slow" arrives when the answered function is called. */
function slowPage(): () => void {
  let arrive = () => {};
  pages.slow = {
    load: async () => {
      await new Promise<void>((resolve) => (arrive = resolve));
      return page("slow")();
    },
  };
  return () => arrive();
}

const problem = () => document.querySelector("[data-e2eid='page-problem'] h1")?.textContent;
const press = (label: string) =>
  [...document.querySelectorAll("button")].find(({ textContent }) => textContent === label)?.click();
const showing = (text: string) => vi.waitFor(() => expect(shown.at(-1)).toBe(text));

beforeEach(() => {
  shown = [];
  window.scrollTo = () => {};
  // The texts that come with a page.
  vi.stubGlobal("fetch", async () => new Response("{}"));
  window.KIV_globals = {};
  window.history.replaceState(null, "", root);
  document.body.innerHTML = "<main id='main-region'></main>";
  sessionStorage.clear();
  Object.assign(pages, { search: { load: page("search") }, login: { load: page("login") } });
});
afterEach(() => {
  for (const name of Object.keys(pages)) delete pages[name];
  history.stop();
});

describe("at the start", () => {
  test("a plain address opens the first active page, with nothing to go back to", async () => {
    const entries = window.history.length;
    const KIV = app();
    KIV.startRouter(KIV);
    await showing("search");
    expect(window.history.length).toBe(entries);
  });

  test("a page that asks for a sign-in first is no place to go back to, which would only ask again", async () => {
    const KIV: Kiv = app({
      members: {
        routeGuard: (name: string) => {
          if (name === "private") KIV.changePage("login");
          return name !== "private";
        },
      },
    });
    pages.private = { load: page("private") };
    KIV.startRouter(KIV);
    await showing("search");
    const entries = window.history.length;
    KIV.changePage("private");
    await showing("login");
    expect(window.history.length).toBe(entries + 1);
  });

  test("a link that is followed while the first page's code loads is not overruled", async () => {
    let arrive: (() => void) | undefined;
    const search = page("search");
    pages.search = {
      load: async () => {
        await new Promise<void>((resolve) => (arrive = resolve));
        return search();
      },
    };
    const KIV = app();
    KIV.startRouter(KIV);
    await vi.waitFor(() => expect(arrive).toBeDefined());
    window.location.hash = "login/x";
    arrive?.();
    await showing("login/x");
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shown).toEqual(["login/x"]);
  });

  test("a page change from before the routing, such as a sign-in's, is where the routing begins", async () => {
    const KIV = app();
    KIV.changePage("login", "x");
    await vi.waitFor(() => expect(window.location.hash).toBe("#login/x"));
    KIV.startRouter(KIV);
    await showing("login/x");
  });

  test("a tapped message that is still loading its page is not overruled by the first page", async () => {
    const arrive = slowPage();
    const KIV = app();
    KIV.startRouter(KIV);
    KIV.changePage("slow", "x");
    await new Promise((resolve) => setTimeout(resolve, 20));
    arrive();
    await showing("slow/x");
    expect(shown).toEqual(["slow/x"]);
  });

  test("the route in the address is shown as it is", async () => {
    window.location.hash = "login/y/5";
    const KIV = app();
    KIV.startRouter(KIV);
    await showing("login/y 5");
    expect([shown.length, KIV.getCurrentPage()]).toEqual([1, "login"]);
  });

  test.each(["login/nowhere", "nonsense", "constructor/x", "login/%zz/x"])(
    "%s says that there is no such page",
    async (hash) => {
      window.location.hash = hash;
      const KIV = app();
      KIV.startRouter(KIV);
      await vi.waitFor(() => expect(problem()).toBe("Page Unknown Title"));
      press("Page Problem To Start");
      await showing("search");
    },
  );

  test.each<[Record<string, string>, string, string | undefined, string?]>([
    [{ tab: "2", print: "5" }, "reservations", "print/5"],
    [{ tab: "5" }, "cancel", undefined],
    [{ tab: "constructor" }, "search", ""],
    [{ forcePage: "search_area", forceRoute: "search_area/query/a" }, "search", "search/area/query/a"],
    [{ forcePage: "search_area", forceRoute: "search_area/query/a", enableNewSearch: "1" }, "search", "search/query/a"],
    [{ forcePage: "profile", forceRoute: "sharedDocuments/1" }, "login", undefined, "profile"],
    [{ forcePage: "dossier", forceRoute: "sharedDocuments/1" }, "dossier", "sharedDocuments/1"],
    [{ forcePage: "profile", doLogin: "true" }, "login", undefined, "profile"],
  ])("the query %o leads to %s", (querystring, expected, route, anchorPage) => {
    const KIV = app({ querystring });
    expect(KIV.startIndex(KIV)).toMatchObject({ page: expected, route, ...(anchorPage && { anchorPage }) });
  });
});

test("the app that takes its clinic page's place remembers that page's whole address", async () => {
  const parent_location = "https://clinic.example/?page_id=12&lang=it";
  const goTo = vi.fn();
  const settings = { letKivIframeBecomeParentOnMobile: 1 };
  const KIV = app({ settings, querystring: { parent_location, dbName: "demo" }, members: { embeddingPage: { goTo } } });
  Object.assign(KIV.config, {
    isInIFrame: () => true,
    isOldLauncher: () => false,
    isMobile: () => true,
    getRightProtocol: () => "https",
  });
  KIV.startIndex(KIV);
  await vi.waitFor(() => expect(goTo).toHaveBeenCalled());
  const query = new URL(goTo.mock.lastCall?.[0]).searchParams;
  expect([query.get("kivIframeReturnPage"), query.get("lang")]).toEqual([parent_location, null]);
});

describe("a phone that is turned", () => {
  const turnable = () => {
    const KIV = app();
    let isNarrow = true;
    Object.assign(KIV.config, { from_mobile: true, keepsLayout: false, isMobile: () => isNarrow });
    const [restart, redraw] = [vi.fn(), vi.fn()];
    KIV.vent.on("view:desktop", restart);
    KIV.on("header:show", redraw);
    watchLayout(KIV);
    KIV.trigger("subapp:start", "search");
    const turn = () => {
      isNarrow = !isNarrow;
      window.dispatchEvent(new Event("resize"));
    };
    return { KIV, restart, redraw, turn };
  };

  test("starts the app anew on a page that nobody has used yet", () => {
    const { KIV, restart, redraw, turn } = turnable();
    turn();
    KIV.trigger("route:action");
    expect([restart.mock.calls.length, redraw.mock.calls.length]).toEqual([1, 0]);
  });

  test.each<[string, (KIV: Kiv) => void]>([
    ["typed text", () => document.dispatchEvent(new Event("input"))],
    ["a choice or a place in a list", () => document.body.dispatchEvent(new Event("pointerdown", { bubbles: true }))],
    ["a bank's form", () => document.body.appendChild(document.createElement("iframe")).focus()],
    ["what has been told", ({ alertRegion }) => Object.assign(alertRegion, { currentView: new View() })],
    ["a call", (KIV) => Object.assign(KIV, { VoipWidget: {} })],
  ])("keeps %s, and has the new layout from the next step on", (_, use) => {
    const { KIV, restart, redraw, turn } = turnable();
    use(KIV);
    turn();
    expect([KIV.config.keepsLayout, redraw.mock.calls.length]).toEqual([true, 0]);
    KIV.trigger("route:action");
    expect([KIV.config.keepsLayout, redraw.mock.calls.length]).toEqual([false, 1]);
    expect(restart).not.toHaveBeenCalled();
    document.querySelector("iframe")?.remove();
  });
});

describe("changing the page", () => {
  const started = async (situation?: Situation) => {
    const KIV = app(situation);
    KIV.startRouter(KIV);
    await showing("search");
    return KIV;
  };

  test("remembers where the person was and shows the waiting alert on arrival", async () => {
    const KIV = await started();
    KIV.changePage("login", "x", "search", "x", { type: "info", msg: "Hello" });
    await showing("login/x");
    expect(KIV.localStorage.attributes).toMatchObject({
      lastPage: "search",
      lastPageRoute: "search",
      anchorPage: "search",
    });
    expect(KIV.localStorage.has("alert")).toBe(false);
    KIV.goToAnchorPage();
    await showing("search/x");
    expect(KIV.localStorage.has("anchorPage")).toBe(false);
  });

  test("does nothing for the current route, unless it is forced", async () => {
    const KIV = await started();
    KIV.changePage("search", null, null, null, { type: "info" });
    expect(KIV.localStorage.has("alert")).toBe(true);
    KIV.changePage("search", null, null, null, null, null, null, null, false, false, true);
    await vi.waitFor(() => expect(shown).toEqual(["search", "search"]));
  });

  test("a later change wins over one whose code is still on its way", async () => {
    const KIV = await started();
    const arrive = slowPage();
    KIV.changePage("slow");
    KIV.changePage("login");
    await showing("login");
    arrive();
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shown).toEqual(["search", "login"]);
  });

  test("an exception keeps the page that stands, and offers another try where there is none yet", async () => {
    const KIV = await started();
    Object.assign(KIV, answerCheckMembers(KIV));
    const fail = () => expect(() => KIV.checkAjaxResponse({ result: "EXCEPTION", msg: "Broken" })).toThrow();
    KIV.mainRegion.show(new View(), "never ages");
    fail();
    expect(problem()).toBeUndefined();

    const mask = new View();
    mask.standsFor = "a page to come";
    KIV.mainRegion.show(mask, "never ages");
    fail();
    expect(problem()).toBe("Page Failed Title");
    press("Retry");
    await vi.waitFor(() => expect(shown).toEqual(["search", "search"]));
    // The page's own entry in the menu helps too.
    KIV.mainRegion.reset();
    KIV.changePage("search");
    await vi.waitFor(() => expect(shown).toEqual(["search", "search", "search"]));
  });

  test("going back while a page's code is on its way is not overruled", async () => {
    const KIV = await started();
    KIV.changePage("login");
    await showing("login");
    const arrive = slowPage();
    KIV.changePage("slow");
    window.location.hash = "search/x";
    await showing("search/x");
    arrive();
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shown.at(-1)).toBe("search/x");
  });

  test("a link followed this moment is overruled neither by an arriving page nor by what the page before notes", async () => {
    const KIV = await started();
    await KIV.pageLoader(KIV, "login");
    KIV.changePage("login", "x");
    // The page opens 1 ms later; the browser's own event comes after that.
    const events = heldBack("hashchange");
    window.location.hash = "login/y/5";
    KIV.navigate("search/x", { replace: true });
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(window.location.hash).toBe("#login/y/5");
    events.release();
    await showing("login/y 5");
    expect(shown).toEqual(["search", "login/y 5"]);
  });

  test("whoever goes elsewhere while a page's code is on its way does not wait for it any more", async () => {
    const KIV = await started();
    slowPage();
    KIV.changePage("slow");
    expect(KIV.isPageOpening).toBe(true);
    window.location.hash = "search/x";
    await showing("search/x");
    expect(KIV.isPageOpening).toBe(false);
  });

  test("what a page notes in its address does not undo a link whose page is still loading", async () => {
    const KIV = await started();
    const arrive = slowPage();
    window.location.hash = "slow/x";
    await vi.waitFor(() => expect(KIV.isPageOpening).toBe(true));
    KIV.navigate("search/x", { replace: true });
    arrive();
    await showing("slow/x");
  });

  test.each<[string, (KIV: Kiv) => unknown]>([
    ["at once", (KIV) => KIV.navigate("search/x", { trigger: true })],
    ["at once to another page", (KIV) => KIV.changePage("search", "x")],
    [
      "after an answer",
      async (KIV) => {
        KIV.mainRegion.show(Object.assign(new View(), { standsFor: "a page to come" }), "never ages");
        await new Promise((resolve) => setTimeout(resolve, 5));
        KIV.changePage("search", "x");
      },
    ],
  ])("an address that leads on %s leaves no entry in the history", async (_when, leadOn) => {
    const KIV = await started();
    addRoutes({ "search/old": () => KIV.executeAction("search", () => leadOn(KIV)) });
    const entries = window.history.length;
    window.location.hash = "search/old";
    await showing("search/x");
    expect(window.history.length).toBe(entries + 1);
    // One that a person has seen keeps its own.
    KIV.changePage("search", "y/5", { force: true });
    await showing("search/y 5");
    expect(window.history.length).toBe(entries + 2);
  });

  test("the steps of a sign-in are not where it leads back to", async () => {
    const KIV = await started();
    KIV.changePage("login");
    await showing("login");
    KIV.changePage("login", "x");
    await showing("login/x");
    KIV.changePage("login");
    await showing("login");
    expect(KIV.getLastPage()).toBe("search");
  });

  test("a page that cannot be loaded offers another try, which loses neither a message nor good news", async () => {
    const KIV = await started();
    const alert = { type: "success", msg: "Booked" } as const;
    keepDraft(KIV, `${UNWRITTEN}support`, { message: "It hurts" });
    pages.home = { load: () => Promise.reject(new Error("offline")) };
    vi.useFakeTimers();
    KIV.changePage("home", null, { alert });
    await vi.advanceTimersByTimeAsync(4000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(problem()).toBe("Page Failed Title"));
    expect(KIV.localStorage.get("alert")).toEqual(alert);
    press("Retry");
    await vi.waitFor(() => expect(reloadPage).toHaveBeenCalledOnce());
    expect(window.location.hash).toBe("#home");
    expect(JSON.stringify({ ...sessionStorage })).toContain("It hurts");
  });

  test("a phone without connection stays on its page, unless the person there has just signed out", async () => {
    const KIV = await started();
    pages.home = { load: page("home") };
    const confirm = vi.fn(async () => 1);
    KIV.config.isMobileApp = () => true;
    KIV.state.networkReachability = false;
    Object.assign(KIV, { bridge: { dialogs: { confirm } } });
    KIV.changePage("home");
    await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
    expect(shown).not.toContain("home");
    KIV.vent.trigger("session:reset");
    KIV.changePage("home");
    await vi.waitFor(() => expect(shown).toContain("home"));
  });

  test("a page that is done leaves no entry, also when the next one does not come", async () => {
    const KIV = await started();
    const entries = window.history.length;
    KIV.changePage("prices", null, { replace: true });
    await vi.waitFor(() => expect(problem()).toBe("Page Unknown Title"));
    expect(window.history.length).toBe(entries);
  });

  test("a page without code says so, and the way back is open", async () => {
    const KIV = await started();
    KIV.changePage("prices", "list");
    await vi.waitFor(() => expect(problem()).toBe("Page Unknown Title"));
    expect(window.location.hash).toBe("#prices/list");
    KIV.changePage("search");
    await vi.waitFor(() => expect(shown).toEqual(["search", "search"]));
  });

  test("a typed route loads the page that it names", async () => {
    const KIV = await started();
    window.location.hash = "login/x";
    await showing("login/x");
    expect([KIV.getLastPage(), KIV.getLastPageRoute()]).toEqual(["search", ""]);
    window.location.hash = "login/nowhere";
    await vi.waitFor(() => expect(problem()).toBe("Page Unknown Title"));
  });

  test.each<[string, Situation, Parameters<Kiv["changePage"]>, string]>([
    [
      "another language restarts the app",
      { isLoggedIn: true },
      ["login", "x", null, null, null, "it"],
      "https://clinic.example/kiv/index.php?lang=it#login/x",
    ],
    [
      "another clinic starts afresh",
      {},
      ["search", null, null, null, null, null, { dbName: "other" }, null, false, true],
      "https://clinic.example/kiv/index.php?dbName=other#search",
    ],
    [
      "the clinic's own sign-in page",
      { settings: { kivLoginLandingPage: "https://sso.example/" } },
      ["login"],
      "https://sso.example/",
    ],
  ])("%s", async (_case, situation, change, expected) => {
    const KIV = await started(situation);
    KIV.changePage(...change);
    await vi.waitFor(() => expect(vi.mocked(leaveTo).mock.lastCall).toEqual([expected]));
  });

  test("whoever signs in and has another language keeps what was typed, and does not come back to the sign-in", async () => {
    const KIV = await started({ isLoggedIn: true });
    KIV.changePage("login", "x");
    await showing("login/x");
    KIV.changePage("search", null, { language: "it" });
    const address = "https://clinic.example/kiv/index.php?lang=it#search";
    keepDraft(KIV, `${UNWRITTEN}support`, { message: "It hurts" });
    await vi.waitFor(() => expect(leavePageFor).toHaveBeenCalledWith(address));
    expect(JSON.stringify({ ...sessionStorage })).toContain("It hurts");
  });

  test("what is to be said after another language's start is not said, and lost, on the way out", async () => {
    const KIV = await started();
    const shown = vi.fn();
    KIV.on("page:opening", shown);
    KIV.changePage("search", null, { language: "it" });
    const alert = { type: "info", msg: "You were signed out" } as const;
    KIV.changePage("login", null, { alert });
    await vi.waitFor(() => expect(leaveTo).toHaveBeenCalled());
    expect(shown).not.toHaveBeenCalled();
    expect(KIV.localStorage.get("alert")).toEqual(alert);
  });

  test("a page that opens in another browser leaves this one usable", async () => {
    const openInSystem = vi.fn();
    const KIV = await started({ members: { bridge: { openInSystem } } });
    KIV.changePage("login", "x", null, null, null, null, { a: "50%" }, null, true);
    expect(openInSystem).toHaveBeenCalledWith("https://clinic.example/kiv/index.php?a=50%25#login/x");
    const [block, unblock] = [KIV.TM.blockLoading, KIV.TM.unblockLoading].map((mask) => vi.mocked(mask).mock);
    expect(unblock?.invocationCallOrder.at(-1)).toBeGreaterThan(block?.invocationCallOrder.at(-1) ?? 0);
  });

  test("a person who owes a code stays in the app although the clinic has a sign-in page of its own", async () => {
    vi.mocked(leaveTo).mockClear();
    const KIV = await started({ isLoggedIn: true, settings: { kivLoginLandingPage: "https://sso.example/" } });
    KIV.changePage("login", "otp");
    await vi.waitFor(() => expect(KIV.getCurrentRoute()).toBe("login/otp"));
    expect(leaveTo).not.toHaveBeenCalled();
  });
});

test("the router's guard comes after the route guard, and a page is started once", () => {
  const KIV = app();
  const events: string[] = [];
  KIV.on("subapp:start", (name) => events.push(`start ${name}`)).on("subapp:stop", (name) =>
    events.push(`stop ${name}`),
  );
  KIV.registerSubApp({ name: "HomeApp", page: "home" });
  KIV.registerSubApp({ name: "BlogApp", page: "blog" });
  const action = vi.fn();
  KIV.executeAction("HomeApp", action, ["a"]);
  KIV.executeAction("HomeApp", action, ["b"]);
  KIV.executeAction("BlogApp", action, ["c"], () => false);
  KIV.executeAction("BlogApp", action, ["d"], () => true);
  expect(action.mock.calls).toEqual([["a"], ["b"], ["d"]]);
  expect(events).toEqual(["start home", "stop home", "start blog"]);
  expect(pageGlobals().page).toBe("blog");
  // What the page before was waiting for covers none of them.
  expect(KIV.TM.unblockLoading).toHaveBeenCalledTimes(3);
});

describe("shortcuts", () => {
  test.each<[string, Situation["members"], Record<string, unknown>, string, string]>([
    ["a patient", {}, {}, "userid/7/print/5/force/true/fromPage/home", "cancel/userid/7/force/true"],
    ["an operator", { isAdminLoggedIn: () => true }, {}, "query/%26userid%3D7/print/5", "query/%26userid%3D7"],
    [
      "an operator with the newer console",
      { isAdminLoggedIn: () => true },
      { enableBetaKivPage: { patients: 1 } },
      "user/7/print/5",
      "user/7",
    ],
  ])("lead %s to an appointment and to the list", (_case, members, settings, detail, list) => {
    const changePage = vi.fn();
    const KIV = app({ settings, members: { ...members, changePage } });
    KIV.goToPrintReservation(5, 7, null, true, "home");
    KIV.goToMyReservations(7, null, 1, true);
    expect(changePage.mock.calls.map(([, route]) => route)).toEqual([detail, list]);
  });

  test.each([
    ["the view for cancelling", ["myReservations"], ["reservations", "userid/7"]],
    ["the ordinary list", ["cancelReservations"], ["reservations", "cancel/userid/7"]],
    ["both", [], ["search", ""]],
  ])("a clinic that hides %s has the next best page in its place, with what there is to say", (_, seen, expected) => {
    const changePage = vi.fn();
    const isMenuPageVisibileForUserRole = (key: string) => seen.includes(key);
    const getFirstActivePage = () => ({ page: "search", route: "" });
    const KIV = app({ members: { changePage, TM: { isMenuPageVisibileForUserRole }, getFirstActivePage } });
    const alert = { type: "success", msg: "Booked" } as const;
    KIV.goToMyReservations(7, alert, seen.length === 1 && seen[0] === "myReservations");
    expect(changePage.mock.calls).toEqual([[...expected, { alert, force: false }]]);
  });

  test("an id from a link cannot lead to another route", () => {
    const changePage = vi.fn();
    const KIV = app({ members: { changePage } });
    KIV.goToPrintReservation("5@clinic/force", "../7");
    expect(changePage.mock.calls[0]?.[1]).toBe("userid/..%2F7/print/5@clinic%2Fforce");
  });

  test("a link to the search starts the shown search afresh", () => {
    const changePage = vi.fn();
    const KIV = app({ members: { changePage, getCurrentPage: () => "search" } });
    const restart = vi.fn();
    KIV.on("search:change", restart);
    document.body.innerHTML =
      "<a data-page-linked='search'></a><p data-page-linked='home' data-page-route='a'><i></i></p>";
    const { goToPage } = commonViewModule(KIV);
    const click = new Event("click");
    for (const link of document.querySelectorAll<HTMLElement>("a, i")) goToPage(click, link);
    expect(restart).toHaveBeenCalledOnce();
    expect(changePage.mock.calls).toEqual([["home", "a"]]);
  });
});

test("loading is tried three times, a second apart", async () => {
  vi.useFakeTimers();
  const load = vi.fn().mockRejectedValueOnce(0).mockRejectedValueOnce(0).mockResolvedValue("code");
  const loading = retryLoad(load);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await loading).toBe("code");

  const broken = retryLoad(() => Promise.reject(new Error("gone")));
  const outcome = expect(broken).rejects.toThrow("gone");
  await vi.advanceTimersByTimeAsync(3000);
  await outcome;
  vi.useRealTimers();
});
