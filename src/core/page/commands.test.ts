/*
 * Runs the page commands against a fake KIV and checks which views reach its regions. Each test
 * calls `setUp`, which registers the commands, then executes them or triggers session, route and
 * browser events. Ordinary alerts and banners are recorded and inspected through `model` or
 * `data()`, while alerts from a previous page and secondary alerts are looked up in the document.
 * Members of KIV that are replaced after registration take effect where the commands read them at
 * call time.
 */
import { expect, test, vi } from "vitest";
import { appRouter, View } from "../../framework/index.ts";
import { registerTemplate } from "../../framework/templates.ts";
import { extendPhrases } from "../../translations/translator.ts";
import { createOfflineAlert, notifyIfOffline } from "../device/offline-dialog.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { type AlertOptions, registerCommands } from "./commands.ts";

/**
 * One `region` object serves as alert, banner and header region, so alerts and banners land in the
 * same `shownViews`. Nothing is rendered: `show` only records the view and `reset` empties the
 * list, so an empty list means that no view is shown.
 */
function setUp(page = "search", urlBanner?: string, clinicBanner = "") {
  const shownViews: { model?: AlertOptions; data(): unknown }[] = [];
  class Alert {
    readonly model: AlertOptions;
    constructor(options: { model: AlertOptions }) {
      this.model = options.model;
    }
  }
  const region = {
    el: document.body,
    show: (view: View) => shownViews.push(view),
    reset: () => shownViews.splice(0),
    closeAlert() {},
  };
  const KIV = fakeKiv({
    Common: { Views: { Alert } },
    alertRegion: region,
    mainRegion: {},
    bannerRegion: region,
    headerRegion: region,
    config: { isMobile: () => false, get: () => urlBanner, getInstanceConfig: () => clinicBanner },
    getCurrentPage: () => page,
    isSearchPage: (name: string) => name.includes("search"),
  });
  vi.spyOn(window, "scrollTo").mockImplementation(() => {});
  registerCommands(KIV);
  return { KIV, shownViews };
}

test("an alert without a message gets the default text of its type, and the options are not modified", () => {
  extendPhrases({ "Your request was processed successfully.": "Done", "Kiv not allowed": "Not possible" });
  const { KIV, shownViews } = setUp();
  const options: AlertOptions = { type: "info", msg: "" };
  KIV.execute("KIV:alert:success", options);
  // The same object is passed twice: the command's type must win over `info`, and each empty `msg`
  // gets its own default, without either being written back to the object.
  KIV.execute("KIV:alert:danger", options);
  KIV.execute("KIV:alert", { type: "warning", msg: "Mind" });
  // Without options nothing is shown and the page only scrolls, so four commands give three views.
  KIV.execute("KIV:alert");
  expect(shownViews.map(({ model }) => [model?.type, model?.msg])).toEqual([
    ["success", "Done"],
    ["danger", "Not possible"],
    ["warning", "Mind"],
  ]);
  expect(options).toEqual({ type: "info", msg: "" });
});

test.each([
  [
    "both banners on a search page, with escaped HTML from the URL",
    "search",
    "<img src=x>",
    "<b>Closed</b>",
    "&lt;img src&#x3D;x&gt;<br /> <b>Closed</b>",
  ],
  ["the URL's banner on a search page if the clinic has none", "search", "Hello", "", "Hello"],
  ["only the clinic's banner on other pages", "reservations", "Hello", "<b>Closed</b>", "<b>Closed</b>"],
  ["no banner on the home page", "home", undefined, "<b>Closed</b>", undefined],
  ["no banner if there is no text", "search", undefined, "", undefined],
])("shows %s", (_, page, urlBanner, clinicBanner, text) => {
  registerTemplate("banner", () => "");
  const { KIV, shownViews } = setUp(page, urlBanner, clinicBanner);
  KIV.execute("KIV:banner:show");
  // In the first case only the URL's text is escaped, and the clinic's markup follows it unchanged
  // after a line break. Without any text the updater returns early, so the list stays empty.
  expect(shownViews.map((view) => view.data())).toEqual(text === undefined ? [] : [{ kivBanner: text }]);
});

test("the banner appears with the first page, and shows the texts that belong to each page", () => {
  registerTemplate("banner", () => "");
  let page: string | undefined;
  const { KIV, shownViews } = setUp("search", "Hello", "Closed");
  Object.assign(KIV, { getCurrentPage: () => page });
  KIV.execute("KIV:banner:show");
  // The first entry triggers no event and shows that no banner appears before a page is known.
  // `search` then joins both texts, `home` resets the region, which empties `shownViews`, and
  // `login` is no search page, so only the clinic's text is left.
  const texts = [undefined, "search", "home", "login"].map((next) => {
    page = next;
    if (next) KIV.trigger("subapp:start", next);
    return shownViews.map((view) => view.data()).at(-1);
  });
  expect(texts).toEqual([undefined, { kivBanner: "Hello<br /> Closed" }, undefined, { kivBanner: "Closed" }]);
});

test("an offline alert disappears when the network is back, or says that the change was not made", () => {
  const { KIV, shownViews } = setUp();
  const closeAlert = vi.spyOn(KIV.alertRegion, "closeAlert");
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  KIV.execute("KIV:alert", createOfflineAlert());
  KIV.execute("KIV:alert", { type: "danger", msg: "Refused" });
  expect(notifyIfOffline(KIV)).toBe(true);
  online.mockRestore();
  // Makes each of the three alerts in turn the shown one and sends `online`. The offline alert is
  // closed and the refusal stays. The alert of `notifyIfOffline` has a text in `untilOnline`, so a
  // fourth view replaces it and `closeAlert` is not called.
  const closeCallCounts = [...shownViews].map((view) => {
    Object.assign(KIV.alertRegion, { currentView: view });
    closeAlert.mockClear();
    window.dispatchEvent(new Event("online"));
    return closeAlert.mock.calls.length;
  });
  expect([closeCallCounts, shownViews.slice(3).map(({ model }) => model?.msg)]).toEqual([
    [1, 0, 0],
    ["Kiv Change Not Made"],
  ]);
});

test("an alert is cleared when a link or the browser's buttons change the page", async () => {
  const { KIV } = setUp();
  const closeAlert = vi.fn();
  Object.assign(KIV.alertRegion, { closeAlert });
  // Call this before the navigation, so that its listener is in place when the event fires.
  const waitForHashChange = () =>
    new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  appRouter.start("/");
  const hashChangeByApp = waitForHashChange();
  // The router handles this URL itself, so `hasUnhandledUrl` is false when the event arrives and
  // the listener returns early.
  appRouter.navigate("reservations/print/5", { trigger: true });
  await hashChangeByApp;
  // A page change by the app keeps the alert, because the app may have shown it for the new page.
  expect(closeAlert).not.toHaveBeenCalled();
  const hashChangeByUser = waitForHashChange();
  // Sets the hash without the router, as a link would, so the listener finds an unhandled URL and
  // clears the alert.
  window.location.hash = "reservations";
  await hashChangeByUser;
  expect(closeAlert).toHaveBeenCalledOnce();
  appRouter.stop();
});

test("an alert from a previous page stays until it is closed or another user signs in", () => {
  class Alert extends View {
    override template = () => "<button></button>";
    override events() {
      return { "click button": () => this.trigger("alert:close") };
    }
  }
  let loggedUserid: number | undefined = 1001;
  const { KIV, shownViews } = setUp();
  const localStorage = createTestWindowStore({}, "1001");
  Object.assign(KIV, { getLoggedUserId: () => loggedUserid, localStorage, Common: { Views: { Alert } } });
  const getPreviousPageAlerts = () => [...document.querySelectorAll<HTMLElement>(".qv-late-alert button")];
  const showAlertFromPreviousPage = (msg: string) =>
    KIV.execute("KIV:alert", { type: "danger", msg, isFromPreviousPage: true });
  showAlertFromPreviousPage("Not booked");
  showAlertFromPreviousPage("Not moved");
  KIV.execute("KIV:alert", { type: "success", msg: "Saved" });
  KIV.execute("KIV:clearAlert");
  KIV.vent.trigger("session:set");
  KIV.trigger("route:action");
  // Clearing, a session of the same user and a route change leave both late alerts in place. Only
  // `Saved` went through the alert region.
  expect([getPreviousPageAlerts().length, shownViews.length]).toEqual([2, 1]);
  getPreviousPageAlerts()[0]?.click();
  expect(getPreviousPageAlerts()).toHaveLength(1);
  // Only `Saved` scrolls the page, because `showAlert` returns before `scrollToAlert` for alerts
  // from a previous page.
  expect(window.scrollTo).toHaveBeenCalledOnce();
  loggedUserid = undefined;
  KIV.vent.trigger("session:reset");
  expect(getPreviousPageAlerts()).toEqual([]);

  // After an expired session the alert stays for the same user.
  localStorage.switchOwner("", true);
  showAlertFromPreviousPage("Not cancelled");
  // User 1001 keeps the alert, and the switch to 1002 removes it.
  const alertCounts = [1001, 1002].map((userid) => {
    loggedUserid = userid;
    KIV.vent.trigger("session:set");
    return getPreviousPageAlerts().length;
  });
  expect(alertCounts).toEqual([1, 0]);

  loggedUserid = undefined;
  // On a kiosk, `session:reset` removes the alert even though no user was signed in when it
  // appeared.
  KIV.isKioskKiv = () => "7";
  showAlertFromPreviousPage("Vera Sartori: not registered");
  KIV.vent.trigger("session:reset");
  expect(getPreviousPageAlerts()).toEqual([]);
});

test("an alert from a previous page covers no alert of the current page", () => {
  class Alert extends View {
    override template = () => "";
  }
  const { KIV } = setUp();
  const main = document.createElement("main");
  main.innerHTML = '<div id="alert-region"><p class="qv-alert"></p></div>';
  document.body.append(main);
  Object.assign(KIV, { getLoggedUserId: () => 1001, Common: { Views: { Alert } } });
  Object.assign(KIV.alertRegion, { el: main.firstChild });
  const message = main.querySelector(".qv-alert") as Element;
  // Puts the bottom edge of the current page's message at 240 px, which is where the late alerts
  // may begin.
  vi.spyOn(message, "getBoundingClientRect").mockReturnValue({ bottom: 240 } as DOMRect);
  const showAlertAndGetBottomOfPageAlerts = () => {
    KIV.execute("KIV:alert", { type: "danger", msg: "Not moved", isFromPreviousPage: true });
    const containerElement = [...document.querySelectorAll<HTMLElement>(".qv-late-alerts")].at(-1);
    return containerElement?.style.getPropertyValue("--messages-end");
  };
  expect(showAlertAndGetBottomOfPageAlerts()).toBe("240px");
  // A message that is fading out needs no room any more, so the offset falls from 240 to 0.
  Object.assign(KIV.alertRegion, { isFadingOut: true });
  expect(showAlertAndGetBottomOfPageAlerts()).toBe("0px");
  main.remove();
});

test("a secondary alert replaces no other alert, and disappears with its page unless the next page repeats it", async () => {
  class Alert extends View {
    readonly model: AlertOptions;
    constructor(options: { model: AlertOptions }) {
      super();
      this.model = options.model;
    }
    override template = () => String(this.model.msg);
  }
  const { KIV, shownViews } = setUp();
  const main = document.createElement("main");
  main.innerHTML = "<div></div>";
  document.body.append(main);
  Object.assign(KIV, { Common: { Views: { Alert } } });
  Object.assign(KIV.alertRegion, { el: main.firstChild });
  const showSecondaryAlert = (secondaryAlertName: string, msg: string) =>
    KIV.execute("KIV:alert", { type: "warning", msg, secondaryAlertName });
  KIV.execute("KIV:alert:success", { msg: "Booked" });
  showSecondaryAlert("contact", "Confirm your number");
  showSecondaryAlert("relative", "Bring the card");
  // The newer secondary alert stands above the older one. The success alert only reaches the
  // recording region, so it adds no text here.
  expect([shownViews.length, main.textContent]).toEqual([1, "Bring the cardConfirm your number"]);
  // Lets pending microtasks run. An alert shown in the same turn as the following `route:action`
  // survives it as part of the next page, while one from an earlier turn is removed.
  await Promise.resolve();

  const shownAlert = main.querySelector("#secondary-alert-contact")?.firstChild;
  showSecondaryAlert("contact", "Confirm your number");
  KIV.trigger("route:action");
  expect(main.textContent).toBe("Confirm your number");
  // The node must be the same one: a repeated alert is kept, not rendered anew.
  expect(main.querySelector("#secondary-alert-contact")?.firstChild).toBe(shownAlert);
  await Promise.resolve();
  KIV.trigger("route:action");
  expect(main.textContent).toBe("");
  main.remove();
});
