/*
 * Follows page changes from `changePage` or a changed hash to the route that is finally shown,
 * with the app's own navigation modules assembled on a fake KIV. Pages come from the table
 * `pages`; their routes write to `shownRoutes` when their action runs, and most tests wait for an
 * entry there because loading code and hash events are asynchronous. The router, the page table,
 * the URL and the browser's history are shared by the tests, so the hooks reset what can be reset.
 * Leaving the app is mocked, so a restart shows up as a recorded URL.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { addRoutes, appRouter, Region, View } from "../../framework/index.ts";
import type { Kiv } from "../kiv.ts";
import { createResponseCheckMembers } from "../requests/response-check.ts";
import { getPageGlobals } from "../start/globals.ts";
import { MEMORY_ONLY_DRAFT_PREFIX, saveDraft } from "../storage/drafts.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createUserAccessorMembers } from "../user-accessors.ts";
import { commonViewModule, createAppointmentNavigationMembers } from "./go-to-page.ts";
import { restartOnLayoutChange } from "./layout-change.ts";
import { openUrlInThisWindow, reloadPage, replaceWithUrl } from "./leave-page.ts";
import { createNavigationMembers } from "./navigation.ts";
import { createPageChangeMembers } from "./page-change.ts";
import { createPageLoaderMembers, retryLoad } from "./page-loader.ts";
import type { PageImport } from "./page-table.ts";
import { createPageUrlBuilder } from "./page-url.ts";

// Vitest moves this call above the imports, so the modules under test receive the mocks too. The
// test window is therefore never really left or reloaded.
vi.mock("./leave-page.ts", () => ({ replaceWithUrl: vi.fn(), openUrlInThisWindow: vi.fn(), reloadPage: vi.fn() }));

const initialUrl = window.location.href;
let shownRoutes: string[] = [];
/**
 * `createApp` hands over this very object, and tests add pages to it even after the app has
 * started. That is why it is emptied key by key and not replaced.
 */
const pages: Record<string, { load: PageImport }> = {};

/**
 * Creates the import function of a page with the routes "<name>", "<name>/x" and "<name>/y/…". The page adds each route
 * that it shows to `shownRoutes`.
 */
const createPageImport = (name: string) => async () => ({
  register: (KIV: Kiv) => {
    // Returns a route handler. The text is recorded inside the action, so a route that the guard
    // refuses leaves no trace in `shownRoutes`.
    const show = (text: string) => () =>
      KIV.executeAction(name, () => {
        shownRoutes.push(text);
        KIV.mainRegion.show(new View(), "never ages");
      });
    KIV.registerSubApp({ name, page: name });
    addRoutes({
      [name]: show(name),
      [`${name}/x`]: show(`${name}/x`),
      // `show` only returns a handler, hence the second pair of parentheses. "login/y/5" is
      // recorded as "login/y 5", which proves that the id was taken out of the route.
      [`${name}/y/:id`]: (id) => show(`${name}/y ${id}`)(),
    });
  },
});

interface AppOptions {
  settings?: Record<string, unknown>;
  querystring?: Record<string, string>;
  isLoggedIn?: boolean;
  /**
   * The values are `unknown` so that a test can pass a partial fake, such as a `TM` with a single
   * function.
   */
  members?: { [Name in keyof Kiv]?: unknown };
}

function createApp({ settings = {}, querystring = {}, isLoggedIn = false, members = {} }: AppOptions = {}): Kiv {
  const returnFalse = () => false;
  const KIV = fakeKiv({
    pages,
    querystring,
    config: {
      // Other names give undefined. The language is "en", so a change to "it" in the tests counts
      // as another language.
      get: (name: string) => ({ dbName: "demo", hostname: "clinic.example", lang: "en" })[name],
      getInstanceConfig: (name: string) => settings[name],
      isMobileApp: returnFalse,
      isNewLauncher: returnFalse,
      isInIFrame: returnFalse,
      // With a secure connection and cookies the page URLs carry no session, which is why the
      // expected addresses below have none, even for a signed-in user.
      isSecureConnection: () => true,
      areCookiesEnabled: () => true,
    },
    state: { networkReachability: true },
    localStorage: createTestWindowStore(),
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
  // Later sources win: the stubs replace members of the real modules, and `members` from the test
  // replaces both. The merge is shallow, so passing `TM` discards the whole `TM` from above.
  return Object.assign(
    KIV,
    createUserAccessorMembers(KIV),
    createNavigationMembers(KIV),
    createPageLoaderMembers(KIV),
    createPageChangeMembers(KIV),
    createAppointmentNavigationMembers(KIV),
    {
      log: () => {},
      isLoggedIn: () => isLoggedIn,
      routeGuard: () => true,
      getFirstActivePage: () => ({ page: "search", route: "" }),
      getMessageFromParentFrame: () => {},
      getKivPageUrl: createPageUrlBuilder(KIV),
      ...members,
    },
  );
}

/** Delays an event, as a busy browser does. `release` fires it. */
function delayEvent(type: string) {
  // A capturing listener on the window runs before the ordinary ones there, so stopping the event
  // at this point keeps it from them.
  const stopEvent = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener(type, stopEvent, true);
  return {
    release() {
      // Must come before the dispatch, otherwise the listener would swallow the released event as
      // well.
      window.removeEventListener(type, stopEvent, true);
      window.dispatchEvent(new Event(type));
    },
  };
}

/** Adds the page "slow". Its code is loaded when the returned function is called. */
function addSlowPage(): () => void {
  // Does nothing until the page's `load` has run and stored its resolver here.
  let finishLoading = () => {};
  pages.slow = {
    load: async () => {
      await new Promise<void>((resolve) => (finishLoading = resolve));
      return createPageImport("slow")();
    },
  };
  // Reads the variable when called. Returning `finishLoading` itself would hand out the initial
  // empty function.
  return () => finishLoading();
}

const getProblemTitle = () => document.querySelector("[data-e2eid='page-problem'] h1")?.textContent;
/**
 * Clicks nothing if there is no such button, so a missing button shows up in the expectation that
 * follows.
 */
const clickButton = (label: string) =>
  [...document.querySelectorAll("button")].find(({ textContent }) => textContent === label)?.click();
/**
 * Looks at the last entry only and succeeds at once if the route is already there. Tests that open
 * the same route again compare the whole list instead.
 */
const waitForRoute = (text: string) => vi.waitFor(() => expect(shownRoutes.at(-1)).toBe(text));

beforeEach(() => {
  shownRoutes = [];
  window.scrollTo = () => {};
  // Replaces the request for the page's translations.
  vi.stubGlobal("fetch", async () => new Response("{}"));
  window.KIV_globals = {};
  // Also removes the hash that the previous test has left, so that a start without a route really
  // has none.
  window.history.replaceState(null, "", initialUrl);
  document.body.innerHTML = "<main id='main-region'></main>";
  // Tests of a restart look for drafts here, so those of an earlier test must be gone.
  sessionStorage.clear();
  Object.assign(pages, { search: { load: createPageImport("search") }, login: { load: createPageImport("login") } });
});
afterEach(() => {
  for (const name of Object.keys(pages)) delete pages[name];
  appRouter.stop();
});

describe("at the start", () => {
  test("a URL without a route opens the first active page, without a new history entry", async () => {
    // The history cannot be emptied between tests, so its length is compared with the value before
    // the action.
    const initialHistoryLength = window.history.length;
    const KIV = createApp();
    KIV.startRouter(KIV);
    await waitForRoute("search");
    expect(window.history.length).toBe(initialHistoryLength);
  });

  test("a page that redirects to the sign-in leaves no history entry", async () => {
    const KIV: Kiv = createApp({
      members: {
        // The guard changes the page itself and then refuses the route, so the redirect happens
        // while "private" is still being handled.
        routeGuard: (name: string) => {
          if (name === "private") KIV.changePage("login");
          return name !== "private";
        },
      },
    });
    pages.private = { load: createPageImport("private") };
    KIV.startRouter(KIV);
    await waitForRoute("search");
    const initialHistoryLength = window.history.length;
    KIV.changePage("private");
    await waitForRoute("login");
    // One entry for two routes: "login" has taken the place of "private". With an entry for both,
    // going back would redirect again.
    expect(window.history.length).toBe(initialHistoryLength + 1);
  });

  test("a link that is clicked while the first page is loading has priority", async () => {
    let finishLoading: (() => void) | undefined;
    const search = createPageImport("search");
    pages.search = {
      load: async () => {
        await new Promise<void>((resolve) => (finishLoading = resolve));
        return search();
      },
    };
    const KIV = createApp();
    KIV.startRouter(KIV);
    // The resolver exists only once loading has begun, and the link has to be clicked during the
    // loading.
    await vi.waitFor(() => expect(finishLoading).toBeDefined());
    window.location.hash = "login/x";
    finishLoading?.();
    await waitForRoute("login/x");
    // Gives the overtaken page time to appear by mistake; without the pause the list would be
    // checked too early to notice.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shownRoutes).toEqual(["login/x"]);
  });

  test("the router opens the page that was requested before its start", async () => {
    const KIV = createApp();
    // The router is not running yet, so the route is only written into the hash, and `startRouter`
    // finds it there.
    KIV.changePage("login", "x");
    await vi.waitFor(() => expect(window.location.hash).toBe("#login/x"));
    KIV.startRouter(KIV);
    await waitForRoute("login/x");
  });

  test("the first page does not replace the page of a tapped notification", async () => {
    const finishLoading = addSlowPage();
    const KIV = createApp();
    KIV.startRouter(KIV);
    KIV.changePage("slow", "x");
    // Long enough for the code of "search" to arrive, while "slow" is still waiting. The first
    // page must not use this gap to show itself.
    await new Promise((resolve) => setTimeout(resolve, 20));
    finishLoading();
    await waitForRoute("slow/x");
    expect(shownRoutes).toEqual(["slow/x"]);
  });

  test("the app opens the route in the URL", async () => {
    window.location.hash = "login/y/5";
    const KIV = createApp();
    KIV.startRouter(KIV);
    await waitForRoute("login/y 5");
    // A list of length one shows that the route was opened once, not once by the start and again
    // by the router.
    expect([shownRoutes.length, KIV.getCurrentPage()]).toEqual([1, "login"]);
  });

  // "constructor" is a name that plain objects inherit, so a bare lookup in a table would find
  // something. "%zz" is no valid percent-encoding, and decoding it throws.
  test.each(["login/nowhere", "nonsense", "constructor/x", "login/%zz/x"])(
    "%s shows that there is no such page",
    async (hash) => {
      window.location.hash = hash;
      const KIV = createApp();
      KIV.startRouter(KIV);
      await vi.waitFor(() => expect(getProblemTitle()).toBe("Page Unknown Title"));
      clickButton("Page Problem To Start");
      await waitForRoute("search");
    },
  );

  // The columns are the query, the page, its route and, where a sign-in comes first, the page to
  // return to. The same shared document leads to the sign-in under "profile" but opens directly
  // under "dossier". "search_area/query/a" becomes "search/area/query/a", or "search/query/a" with
  // `enableNewSearch`.
  test.each<[Record<string, string>, string, string | undefined, string?]>([
    [{ tab: "2", print: "5" }, "reservations", "print/5"],
    [{ tab: "5" }, "cancel", undefined],
    [{ tab: "constructor" }, "search", ""],
    [{ forcePage: "search_area", forceRoute: "search_area/query/a" }, "search", "search/area/query/a"],
    [{ forcePage: "search_area", forceRoute: "search_area/query/a", enableNewSearch: "1" }, "search", "search/query/a"],
    [{ forcePage: "profile", forceRoute: "sharedDocuments/1" }, "login", undefined, "profile"],
    [{ forcePage: "dossier", forceRoute: "sharedDocuments/1" }, "dossier", "sharedDocuments/1"],
    [{ forcePage: "profile", doLogin: "true" }, "login", undefined, "profile"],
  ])("the query %o opens the page %s", (querystring, expected, route, anchorPage) => {
    const KIV = createApp({ querystring });
    // `anchorPage` is compared only in the rows that name one; other properties of the result are
    // ignored.
    expect(KIV.startIndex(KIV)).toMatchObject({ page: expected, route, ...(anchorPage && { anchorPage }) });
  });
});

test("an app that replaces its parent page keeps the parent page's full URL", async () => {
  // The address has a query of its own. If it were inserted without encoding, "&lang=it" would
  // become a parameter of the new URL.
  const parent_location = "https://clinic.example/?page_id=12&lang=it";
  const goTo = vi.fn();
  const settings = { letKivIframeBecomeParentOnMobile: 1 };
  const KIV = createApp({
    settings,
    querystring: { parent_location, dbName: "demo" },
    members: { parentPage: { goTo } },
  });
  Object.assign(KIV.config, {
    isInIFrame: () => true,
    isOldLauncher: () => false,
    isMobile: () => true,
    getRightProtocol: () => "https",
  });
  KIV.startIndex(KIV);
  await vi.waitFor(() => expect(goTo).toHaveBeenCalled());
  const query = new URL(goTo.mock.lastCall?.[0]).searchParams;
  // Null for `lang` proves that it stayed inside the return address.
  expect([query.get("kivIframeReturnPage"), query.get("lang")]).toEqual([parent_location, null]);
});

describe("turning a phone", () => {
  const createTurnablePhone = () => {
    const KIV = createApp();
    let isNarrow = true;
    // `isMobile` reads `isNarrow` at each call, so the width can change after the app has been set
    // up.
    Object.assign(KIV.config, { from_mobile: true, isLayoutLocked: false, isMobile: () => isNarrow });
    const [restart, redraw] = [vi.fn(), vi.fn()];
    KIV.vent.on("view:desktop", restart);
    KIV.on("header:show", redraw);
    restartOnLayoutChange(KIV);
    KIV.trigger("subapp:start", "search");
    const turn = () => {
      // Changes before the event, so that a listener that asks for the width gets the new one.
      isNarrow = !isNarrow;
      window.dispatchEvent(new Event("resize"));
    };
    return { KIV, restart, redraw, turn };
  };

  test("restarts the app on a page that was not used yet", () => {
    const { KIV, restart, redraw, turn } = createTurnablePhone();
    turn();
    KIV.trigger("route:action");
    // The route after the turn causes no second restart, and no redrawing of the header either.
    expect([restart.mock.calls.length, redraw.mock.calls.length]).toEqual([1, 0]);
  });

  // Each row simulates something that a restart would destroy. What is typed in a frame raises no
  // events in this document, so for the bank's form the focus on the frame is what can be noticed.
  test.each<[string, (KIV: Kiv) => void]>([
    ["typed text", () => document.dispatchEvent(new Event("input"))],
    ["a choice or a scroll position", () => document.body.dispatchEvent(new Event("pointerdown", { bubbles: true }))],
    ["a bank's form", () => document.body.appendChild(document.createElement("iframe")).focus()],
    ["an alert", ({ alertRegion }) => Object.assign(alertRegion, { currentView: new View() })],
    ["a call", (KIV) => Object.assign(KIV, { VoipWidget: {} })],
  ])("keeps %s, and changes the layout at the next page change", (_, interact) => {
    const { KIV, restart, redraw, turn } = createTurnablePhone();
    interact(KIV);
    turn();
    // Turning alone leaves the page as it is and locks the layout.
    expect([KIV.config.isLayoutLocked, redraw.mock.calls.length]).toEqual([true, 0]);
    KIV.trigger("route:action");
    // The next route releases the lock and redraws the header once, in place of a restart.
    expect([KIV.config.isLayoutLocked, redraw.mock.calls.length]).toEqual([false, 1]);
    expect(restart).not.toHaveBeenCalled();
    document.querySelector("iframe")?.remove();
  });
});

describe("changing the page", () => {
  // Waits for the first page, so in these tests `shownRoutes` begins with "search".
  const startApp = async (appOptions?: AppOptions) => {
    const KIV = createApp(appOptions);
    KIV.startRouter(KIV);
    await waitForRoute("search");
    return KIV;
  };

  test("saves the previous page and shows the alert on the new page", async () => {
    const KIV = await startApp();
    const showAlert = vi.fn();
    KIV.commands.setHandler("KIV:alert", showAlert);
    // The third and fourth arguments are the return route. They are independent of the last page,
    // which is saved from the current one: `goToAnchorPage` below opens "search/x", although the
    // last route is "search".
    KIV.changePage("login", "x", "search", "x", { type: "info", msg: "Hello" });
    await waitForRoute("login/x");
    expect(showAlert.mock.calls).toEqual([[{ type: "info", msg: "Hello" }]]);
    expect(KIV.localStorage.attributes).toMatchObject({
      lastPage: "search",
      lastPageRoute: "search",
      anchorPage: "search",
    });
    // The alert is taken out of the storage once it is shown, otherwise the next page would show
    // it again.
    expect(KIV.localStorage.has("alert")).toBe(false);
    KIV.goToAnchorPage();
    await waitForRoute("search/x");
    expect(KIV.localStorage.has("anchorPage")).toBe(false);
  });

  test("does nothing for the current route, unless it is forced", async () => {
    const KIV = await startApp();
    KIV.changePage("search", null, null, null, { type: "info" });
    // The page was not opened again, so the alert is still waiting in the storage.
    expect(KIV.localStorage.has("alert")).toBe(true);
    // The last argument forces the page to open although its route is the current one.
    KIV.changePage("search", null, null, null, null, null, null, null, false, false, true);
    await vi.waitFor(() => expect(shownRoutes).toEqual(["search", "search"]));
  });

  test("a later page change has priority over one that is still loading", async () => {
    const KIV = await startApp();
    const finishLoading = addSlowPage();
    KIV.changePage("slow");
    KIV.changePage("login");
    await waitForRoute("login");
    // The code of the overtaken page arrives after "login" is shown, and must not replace it.
    finishLoading();
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shownRoutes).toEqual(["search", "login"]);
  });

  test("an exception keeps the shown page, or offers to try again if there is none", async () => {
    const KIV = await startApp();
    Object.assign(KIV, createResponseCheckMembers(KIV));
    // The check throws so that its caller stops. What the user sees is decided before that, by the
    // view in the main region.
    const throwException = () => expect(() => KIV.checkAjaxResponse({ result: "EXCEPTION", msg: "Broken" })).toThrow();
    KIV.mainRegion.show(new View(), "never ages");
    throwException();
    expect(getProblemTitle()).toBeUndefined();

    const mask = new View();
    // A view with this mark is a loading mask and not a page, so there is nothing worth keeping
    // and the error may take its place.
    mask.placeholderKind = "loading";
    KIV.mainRegion.show(mask, "never ages");
    throwException();
    expect(getProblemTitle()).toBe("Page Failed Title");
    clickButton("Retry");
    await vi.waitFor(() => expect(shownRoutes).toEqual(["search", "search"]));
    // The menu also opens a failed page again, although the URL still contains its route.
    KIV.mainRegion.reset();
    // For the current route `changePage` normally does nothing. The empty region is what makes it
    // open the page here.
    KIV.changePage("search");
    await vi.waitFor(() => expect(shownRoutes).toEqual(["search", "search", "search"]));
  });

  test("going back while a page is loading has priority over that page", async () => {
    const KIV = await startApp();
    KIV.changePage("login");
    await waitForRoute("login");
    const finishLoading = addSlowPage();
    KIV.changePage("slow");
    // Changing the hash stands for the browser's back button: the URL changes without a call of
    // `changePage`.
    window.location.hash = "search/x";
    await waitForRoute("search/x");
    finishLoading();
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(shownRoutes.at(-1)).toBe("search/x");
  });

  test("a link that was just clicked has priority over a loaded page and over a URL change by the previous page", async () => {
    const KIV = await startApp();
    // Loads the code in advance, so that the page change below has nothing to wait for and
    // competes directly with the link.
    await KIV.pageLoader(KIV, "login");
    KIV.changePage("login", "x");
    // `changePage` would open its page after 1 ms, before the browser fires the event for the clicked link.
    const events = delayEvent("hashchange");
    window.location.hash = "login/y/5";
    // Replacing without `trigger` is how a page saves its state in the URL. `navigate` must drop
    // this call, because the hash already holds a link that the router has not handled.
    KIV.navigate("search/x", { replace: true });
    await new Promise((resolve) => setTimeout(resolve, 20));
    // Neither the saved state nor the pending page change has overwritten the link, even though
    // its event is still held back.
    expect(window.location.hash).toBe("#login/y/5");
    events.release();
    await waitForRoute("login/y 5");
    expect(shownRoutes).toEqual(["search", "login/y 5"]);
  });

  test("opening another page stops waiting for the one that is loading", async () => {
    const KIV = await startApp();
    // The returned function is ignored on purpose: this page never finishes loading, so the flag
    // can only be cleared by the other page.
    addSlowPage();
    KIV.changePage("slow");
    expect(KIV.isPageOpening).toBe(true);
    window.location.hash = "search/x";
    await waitForRoute("search/x");
    expect(KIV.isPageOpening).toBe(false);
  });

  test("a URL change by the shown page does not undo a link whose page is still loading", async () => {
    const KIV = await startApp();
    const finishLoading = addSlowPage();
    window.location.hash = "slow/x";
    await vi.waitFor(() => expect(KIV.isPageOpening).toBe(true));
    // The URL asks for "slow", while the running app and the route to be saved both belong to
    // "search". `hasNavigatedElsewhere` is therefore true and the URL stays.
    KIV.navigate("search/x", { replace: true });
    finishLoading();
    await waitForRoute("slow/x");
  });

  // In the first two rows the redirect comes while the route is being handled. In the third it
  // comes later and is recognised by the loading mask that is still shown.
  test.each<[string, (KIV: Kiv) => unknown]>([
    ["at once", (KIV) => KIV.navigate("search/x", { trigger: true })],
    ["at once to another page", (KIV) => KIV.changePage("search", "x")],
    [
      "after a response",
      async (KIV) => {
        KIV.mainRegion.show(Object.assign(new View(), { placeholderKind: "loading" }), "never ages");
        // Lets the route's handler return first, so that the router no longer counts as
        // redirecting.
        await new Promise((resolve) => setTimeout(resolve, 5));
        KIV.changePage("search", "x");
      },
    ],
  ])("a route that redirects %s leaves no history entry", async (_when, redirect) => {
    const KIV = await startApp();
    addRoutes({ "search/old": () => KIV.executeAction("search", () => redirect(KIV)) });
    const initialHistoryLength = window.history.length;
    window.location.hash = "search/old";
    await waitForRoute("search/x");
    // "search/old" and "search/x" share one entry.
    expect(window.history.length).toBe(initialHistoryLength + 1);
    // A page that the user has seen keeps its history entry.
    KIV.changePage("search", "y/5", { force: true });
    await waitForRoute("search/y 5");
    // "search/x" was really shown, so the next page gets an entry of its own.
    expect(window.history.length).toBe(initialHistoryLength + 2);
  });

  test("the steps of the sign-in do not replace the saved last page", async () => {
    const KIV = await startApp();
    KIV.changePage("login");
    await waitForRoute("login");
    KIV.changePage("login", "x");
    await waitForRoute("login/x");
    KIV.changePage("login");
    await waitForRoute("login");
    // Moving from "login" to "login/x" and back would otherwise save "login" as the last page, and
    // the user would return to the sign-in after signing in.
    expect(KIV.getLastPage()).toBe("search");
  });

  test("a page that cannot be loaded offers to try again, and keeps drafts and the alert", async () => {
    const KIV = await startApp();
    const alert = { type: "success", msg: "Booked" } as const;
    // A draft with this prefix is held in memory, so a reload would lose it unless it is copied to
    // the session storage first.
    saveDraft(KIV, `${MEMORY_ONLY_DRAFT_PREFIX}support`, { message: "It hurts" });
    pages.home = { load: () => Promise.reject(new Error("offline")) };
    vi.useFakeTimers();
    KIV.changePage("home", null, { alert });
    // Loading is tried three times with a second in between. Fake timers skip these pauses, and
    // 4000 ms cover them.
    await vi.advanceTimersByTimeAsync(4000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(getProblemTitle()).toBe("Page Failed Title"));
    // Nobody has seen the alert yet, so it has to outlast the reload.
    expect(KIV.localStorage.get("alert")).toEqual(alert);
    clickButton("Retry");
    await vi.waitFor(() => expect(reloadPage).toHaveBeenCalledOnce());
    // The hash already names the failed page, so the reloaded app opens it.
    expect(window.location.hash).toBe("#home");
    // Searches all stored entries, so the test does not depend on the key.
    expect(JSON.stringify({ ...sessionStorage })).toContain("It hurts");
  });

  test("an offline phone app stays on its page unless the user has just signed out", async () => {
    const KIV = await startApp();
    pages.home = { load: createPageImport("home") };
    const confirm = vi.fn(async () => 1);
    KIV.config.isMobileApp = () => true;
    KIV.state.networkReachability = false;
    Object.assign(KIV, { bridge: { dialogs: { confirm } } });
    KIV.changePage("home");
    await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
    // The app has asked the user and stayed on its page.
    expect(shownRoutes).not.toContain("home");
    // After a sign-out the old page must not stay visible, so the change goes ahead although the
    // phone is still offline.
    KIV.vent.trigger("session:reset");
    KIV.changePage("home");
    await vi.waitFor(() => expect(shownRoutes).toContain("home"));
  });

  test("a replaced page leaves no history entry, even if the next page does not exist", async () => {
    const KIV = await startApp();
    const initialHistoryLength = window.history.length;
    KIV.changePage("prices", null, { replace: true });
    await vi.waitFor(() => expect(getProblemTitle()).toBe("Page Unknown Title"));
    // `replace` also holds for the error page: it takes over the entry of "search".
    expect(window.history.length).toBe(initialHistoryLength);
  });

  test("an unknown page shows an error, and the user can open another one", async () => {
    const KIV = await startApp();
    KIV.changePage("prices", "list");
    await vi.waitFor(() => expect(getProblemTitle()).toBe("Page Unknown Title"));
    // The URL keeps the unknown route, and the error does not block the next page change.
    expect(window.location.hash).toBe("#prices/list");
    KIV.changePage("search");
    await vi.waitFor(() => expect(shownRoutes).toEqual(["search", "search"]));
  });

  test("a typed route loads its page", async () => {
    const KIV = await startApp();
    window.location.hash = "login/x";
    await waitForRoute("login/x");
    expect([KIV.getLastPage(), KIV.getLastPageRoute()]).toEqual(["search", ""]);
    // The code for "login" is loaded by now, but none of its routes matches. The result is the
    // same error as for an unknown page.
    window.location.hash = "login/nowhere";
    await vi.waitFor(() => expect(getProblemTitle()).toBe("Page Unknown Title"));
  });

  // The tenth argument of `changePage` decides about the old query: "areaid=2" stays in the first
  // row and is gone in the second.
  test.each<[string, AppOptions, Parameters<Kiv["changePage"]>, string]>([
    [
      "another language restarts the app with the current query",
      { isLoggedIn: true },
      ["login", "x", null, null, null, "it"],
      "https://clinic.example/kiv/index.php?areaid=2&lang=it#login/x",
    ],
    [
      "another clinic restarts the app without the old query",
      {},
      ["search", null, null, null, null, null, { dbName: "other" }, null, false, true],
      "https://clinic.example/kiv/index.php?dbName=other#search",
    ],
    [
      "the sign-in opens the clinic's own sign-in page",
      { settings: { kivLoginLandingPage: "https://sso.example/" } },
      ["login"],
      "https://sso.example/",
    ],
  ])("%s", async (_case, appOptions, changeParameters, expected) => {
    const KIV = await startApp(appOptions);
    // Adds a parameter to the running app's address and keeps the hash, so that the current route
    // does not change.
    window.history.replaceState(null, "", `?areaid=2${window.location.hash}`);
    KIV.changePage(...changeParameters);
    await vi.waitFor(() => expect(vi.mocked(openUrlInThisWindow).mock.lastCall).toEqual([expected]));
  });

  test("a restart in the user's language after the sign-in keeps drafts and leaves no history entry for the sign-in", async () => {
    const KIV = await startApp({ isLoggedIn: true });
    KIV.changePage("login", "x");
    await waitForRoute("login/x");
    // The restart starts from the sign-in, so it replaces the current entry; the restarts in the
    // table above open their URL as a new step.
    KIV.changePage("search", null, { language: "it" });
    const expectedUrl = "https://clinic.example/kiv/index.php?lang=it#search";
    // Saved after `changePage` but before the window is left. The drafts therefore have to be
    // collected at the moment of leaving, not at the call.
    saveDraft(KIV, `${MEMORY_ONLY_DRAFT_PREFIX}support`, { message: "It hurts" });
    await vi.waitFor(() => expect(replaceWithUrl).toHaveBeenCalledWith(expectedUrl));
    expect(JSON.stringify({ ...sessionStorage })).toContain("It hurts");
  });

  test("while the app restarts, a new alert is saved instead of shown", async () => {
    const KIV = await startApp();
    const onPageOpening = vi.fn();
    KIV.on("page:opening", onPageOpening);
    KIV.changePage("search", null, { language: "it" });
    const alert = { type: "info", msg: "You were signed out" } as const;
    // Comes while the restart for "it" is still pending. Opening "login" now would use up an alert
    // that vanishes with the restart.
    KIV.changePage("login", null, { alert });
    await vi.waitFor(() => expect(openUrlInThisWindow).toHaveBeenCalled());
    expect(onPageOpening).not.toHaveBeenCalled();
    // The alert remains stored for the restarted app to show.
    expect(KIV.localStorage.get("alert")).toEqual(alert);
  });

  test("after a page was opened in another browser, the app hides its loading mask", async () => {
    const openInSystem = vi.fn();
    const KIV = await startApp({ members: { bridge: { openInSystem } } });
    // The seventh argument holds parameters and the ninth asks for another browser. "50%" has to
    // become "50%25", because a bare percent sign is no valid encoding.
    KIV.changePage("login", "x", null, null, null, null, { a: "50%" }, null, true);
    expect(openInSystem).toHaveBeenCalledWith("https://clinic.example/kiv/index.php?a=50%25#login/x");
    const [block, unblock] = [KIV.TM.blockLoading, KIV.TM.unblockLoading].map((mask) => vi.mocked(mask).mock);
    // Vitest numbers calls across all mocks, so the two can be compared: the last unblocking must
    // come after the last blocking, or the mask would stay over an app that has not changed its
    // page.
    expect(unblock?.invocationCallOrder.at(-1)).toBeGreaterThan(block?.invocationCallOrder.at(-1) ?? 0);
  });

  test("the page for a login code opens in the app even if the clinic has its own sign-in page", async () => {
    // The mock is shared by the whole module, so calls from earlier tests would break the last
    // expectation.
    vi.mocked(openUrlInThisWindow).mockClear();
    const KIV = await startApp({ isLoggedIn: true, settings: { kivLoginLandingPage: "https://sso.example/" } });
    // The route makes the difference: "login" without one goes to the clinic's address in the
    // table above.
    KIV.changePage("login", "otp");
    await vi.waitFor(() => expect(KIV.getCurrentRoute()).toBe("login/otp"));
    expect(openUrlInThisWindow).not.toHaveBeenCalled();
  });
});

test("runs an action only if the router's guard allows it, and starts each page once", () => {
  const KIV = createApp();
  const events: string[] = [];
  KIV.on("subapp:start", (name) => events.push(`start ${name}`)).on("subapp:stop", (name) =>
    events.push(`stop ${name}`),
  );
  KIV.registerSubApp({ name: "HomeApp", page: "home" });
  KIV.registerSubApp({ name: "BlogApp", page: "blog" });
  const action = vi.fn();
  KIV.executeAction("HomeApp", action, ["a"]);
  KIV.executeAction("HomeApp", action, ["b"]);
  // A refused action must not stop the running page either, so "HomeApp" is still active after
  // this line.
  KIV.executeAction("BlogApp", action, ["c"], () => false);
  KIV.executeAction("BlogApp", action, ["d"], () => true);
  expect(action.mock.calls).toEqual([["a"], ["b"], ["d"]]);
  // Events carry the page and not the app's name. The second action of "HomeApp" starts nothing,
  // because its page is already running.
  expect(events).toEqual(["start home", "stop home", "start blog"]);
  expect(getPageGlobals().page).toBe("blog");
  // Each page change has removed the loading mask of the previous page.
  expect(KIV.TM.unblockLoading).toHaveBeenCalledTimes(3);
});

describe("functions that open pages", () => {
  // The last two columns are the routes for a single appointment and for the list. The role and
  // the setting choose between three forms for the same ids, 5 and 7.
  test.each<[string, AppOptions["members"], Record<string, unknown>, string, string]>([
    ["a patient", {}, {}, "userid/7/print/5/force/true/fromPage/home", "cancel/userid/7/force/true"],
    ["an operator", { isAdminLoggedIn: () => true }, {}, "query/%26userid%3D7/print/5", "query/%26userid%3D7"],
    [
      "an operator with the newer console",
      { isAdminLoggedIn: () => true },
      { enableBetaKivPage: { patients: 1 } },
      "user/7/print/5",
      "user/7",
    ],
  ])(
    "open an appointment and the list of appointments for %s",
    (_case, members, settings, appointmentRoute, listRoute) => {
      // Takes the place of the real `changePage`, so the routes can be read without a running
      // router.
      const changePage = vi.fn();
      const KIV = createApp({ settings, members: { ...members, changePage } });
      KIV.goToPrintReservation(5, 7, null, true, "home");
      KIV.goToMyReservations(7, null, 1, true);
      expect(changePage.mock.calls.map(([, route]) => route)).toEqual([appointmentRoute, listRoute]);
    },
  );

  // The first column says what is hidden, the second lists the menu keys that remain visible. If
  // one view is hidden the other one opens, and if both are, the first active page does.
  test.each([
    ["the view for cancelling", ["myReservations"], ["reservations", "userid/7"]],
    ["the ordinary list", ["cancelReservations"], ["reservations", "cancel/userid/7"]],
    ["both", [], ["search", ""]],
  ])("if the clinic hides %s, another page opens and shows the alert", (_, visibleKeys, expected) => {
    const changePage = vi.fn();
    const isMenuPageVisibileForUserRole = (key: string) => visibleKeys.includes(key);
    const getFirstActivePage = () => ({ page: "search", route: "" });
    const KIV = createApp({ members: { changePage, TM: { isMenuPageVisibileForUserRole }, getFirstActivePage } });
    const alert = { type: "success", msg: "Booked" } as const;
    // Asks for the view for cancelling only in the first row, which is where it is hidden. The
    // second row asks for the hidden ordinary list.
    KIV.goToMyReservations(7, alert, visibleKeys.length === 1 && visibleKeys[0] === "myReservations");
    expect(changePage.mock.calls).toEqual([[...expected, { alert, force: false }]]);
  });

  test("escape ids from links in the route", () => {
    const changePage = vi.fn();
    const KIV = createApp({ members: { changePage } });
    KIV.goToPrintReservation("5@clinic/force", "../7");
    // A slash in an id becomes "%2F". Unescaped, "5@clinic/force" would add a part "force" to the
    // route, and "../7" would split into two parts.
    expect(changePage.mock.calls[0]?.[1]).toBe("userid/..%2F7/print/5@clinic%2Fforce");
  });

  test("a link to the search resets the search that is shown", () => {
    const changePage = vi.fn();
    const KIV = createApp({ members: { changePage, getCurrentPage: () => "search" } });
    const restart = vi.fn();
    KIV.on("search:change", restart);
    document.body.innerHTML =
      "<a data-page-linked='search'></a><p data-page-linked='home' data-page-route='a'><i></i></p>";
    const { goToPage } = commonViewModule(KIV);
    const click = new Event("click");
    // The second element is the `i` inside the paragraph, so the page has to be found on a
    // surrounding element.
    for (const link of document.querySelectorAll<HTMLElement>("a, i")) goToPage(click, link);
    expect(restart).toHaveBeenCalledOnce();
    // The link to the search is missing here: that page is already shown, so it was told to start
    // afresh instead of being opened.
    expect(changePage.mock.calls).toEqual([["home", "a"]]);
  });
});

test("tries up to three times to load code, with a second in between", async () => {
  vi.useFakeTimers();
  const load = vi.fn().mockRejectedValueOnce(0).mockRejectedValueOnce(0).mockResolvedValue("code");
  // Not awaited yet, because the pauses between the tries end only when the fake clock is moved.
  const loadPromise = retryLoad(load);
  // Two failures mean two pauses of 1000 ms, after which the third try succeeds.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await loadPromise).toBe("code");

  const failedLoad = retryLoad(() => Promise.reject(new Error("gone")));
  // Attached before the clock moves. Otherwise the promise would be rejected with nobody
  // listening, which Vitest reports as an error.
  const rejection = expect(failedLoad).rejects.toThrow("gone");
  await vi.advanceTimersByTimeAsync(3000);
  await rejection;
  vi.useRealTimers();
});
