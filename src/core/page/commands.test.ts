import { expect, test, vi } from "vitest";
import { extendPhrases } from "../../phrases/translator.ts";
import { history, View } from "../../screen/index.ts";
import { registerTemplate } from "../../screen/templates.ts";
import { isOffline, offlineAlert } from "../device/offline-dialog.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { type AlertOptions, registerCommands } from "./commands.ts";

function setUp(page = "search", banner?: string, kivBanner = "") {
  const shown: { model?: AlertOptions; data(): unknown }[] = [];
  class Alert {
    readonly model: AlertOptions;
    constructor(options: { model: AlertOptions }) {
      this.model = options.model;
    }
  }
  const region = {
    el: document.body,
    show: (view: View) => shown.push(view),
    reset: () => shown.splice(0),
    closeAlert() {},
  };
  const KIV = fakeKiv({
    Common: { Views: { Alert } },
    alertRegion: region,
    mainRegion: {},
    bannerRegion: region,
    headerRegion: region,
    config: { isMobile: () => false, get: () => banner, getInstanceConfig: () => kivBanner },
    getCurrentPage: () => page,
    isSearchPage: (name: string) => name.includes("search"),
  });
  vi.spyOn(window, "scrollTo").mockImplementation(() => {});
  registerCommands(KIV);
  return { KIV, shown };
}

test("an alert without a message gets the text of its kind, and the caller's record stays as it was", () => {
  extendPhrases({ "Your request was processed successfully.": "Done", "Kiv not allowed": "Not possible" });
  const { KIV, shown } = setUp();
  const options: AlertOptions = { type: "info", msg: "" };
  KIV.execute("KIV:alert:success", options);
  KIV.execute("KIV:alert:danger", options);
  KIV.execute("KIV:alert", { type: "warning", msg: "Mind" });
  KIV.execute("KIV:alert");
  expect(shown.map(({ model }) => [model?.type, model?.msg])).toEqual([
    ["success", "Done"],
    ["danger", "Not possible"],
    ["warning", "Mind"],
  ]);
  expect(options).toEqual({ type: "info", msg: "" });
});

test.each([
  ["search", "<img src=x>", "<b>Closed</b>", "&lt;img src&#x3D;x&gt;<br /> <b>Closed</b>"],
  ["search", "Hello", "", "Hello"],
  ["reservations", "Hello", "<b>Closed</b>", "<b>Closed</b>"],
  ["home", undefined, "<b>Closed</b>", undefined],
  ["search", undefined, "", undefined],
])("on %s the address's banner %s and the clinic's %s show %s", (page, added, configured, text) => {
  registerTemplate("banner", () => "");
  const { KIV, shown } = setUp(page, added, configured);
  KIV.execute("KIV:banner:show");
  expect(shown.map((view) => view.data())).toEqual(text === undefined ? [] : [{ kivBanner: text }]);
});

test("the banner waits for the first page and follows the page changes", () => {
  registerTemplate("banner", () => "");
  let page: string | undefined;
  const { KIV, shown } = setUp("search", "Hello", "Closed");
  Object.assign(KIV, { getCurrentPage: () => page });
  KIV.execute("KIV:banner:show");
  const texts = [undefined, "search", "home", "login"].map((next) => {
    page = next;
    if (next) KIV.trigger("subapp:start", next);
    return shown.map((view) => view.data()).at(-1);
  });
  expect(texts).toEqual([undefined, { kivBanner: "Hello<br /> Closed" }, undefined, { kivBanner: "Closed" }]);
});

test("what was said of a missing connection goes when it is back, and what was not done then says so", () => {
  const { KIV, shown } = setUp();
  const closeAlert = vi.spyOn(KIV.alertRegion, "closeAlert");
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  KIV.execute("KIV:alert", offlineAlert());
  KIV.execute("KIV:alert", { type: "danger", msg: "Refused" });
  expect(isOffline(KIV)).toBe(true);
  online.mockRestore();
  const after = [...shown].map((view) => {
    Object.assign(KIV.alertRegion, { currentView: view });
    closeAlert.mockClear();
    window.dispatchEvent(new Event("online"));
    return closeAlert.mock.calls.length;
  });
  expect([after, shown.slice(3).map(({ model }) => model?.msg)]).toEqual([[1, 0, 0], ["Kiv Change Not Made"]]);
});

test("a message goes with the page on which it was given when a link or the browser's button leads on", async () => {
  const { KIV } = setUp();
  const closeAlert = vi.fn();
  Object.assign(KIV.alertRegion, { closeAlert });
  const moved = () => new Promise((resolve) => window.addEventListener("hashchange", resolve, { once: true }));
  history.start("/");
  const byApp = moved();
  history.navigate("reservations/print/5", { trigger: true });
  await byApp;
  // Whatever led here on the app's own account may have shown it.
  expect(closeAlert).not.toHaveBeenCalled();
  const byPerson = moved();
  window.location.hash = "reservations";
  await byPerson;
  expect(closeAlert).toHaveBeenCalledOnce();
  history.stop();
});

test("what became of a change whose page was left stays over the next pages until it is closed, or somebody else comes", () => {
  class Alert extends View {
    override template = () => "<button></button>";
    override events() {
      return { "click button": () => this.trigger("alert:close") };
    }
  }
  let reader: number | undefined = 1001;
  const { KIV, shown } = setUp();
  const localStorage = windowStore({}, "1001");
  Object.assign(KIV, { getLoggedUserId: () => reader, localStorage, Common: { Views: { Alert } } });
  const late = () => [...document.querySelectorAll<HTMLElement>(".qv-late-alert button")];
  const tell = (msg: string) => KIV.execute("KIV:alert", { type: "danger", msg, isOfLeftPage: true });
  tell("Not booked");
  tell("Not moved");
  KIV.execute("KIV:alert", { type: "success", msg: "Saved" });
  KIV.execute("KIV:clearAlert");
  KIV.vent.trigger("session:set");
  KIV.trigger("route:action");
  expect([late().length, shown.length]).toEqual([2, 1]);
  late()[0]?.click();
  expect(late()).toHaveLength(1);
  expect(window.scrollTo).toHaveBeenCalledOnce();
  reader = undefined;
  KIV.vent.trigger("session:reset");
  expect(late()).toEqual([]);

  // Signed out by the clinic in the middle of it, its person reads it after signing in again.
  localStorage.passOn("", true);
  tell("Not cancelled");
  const staysFor = [1001, 1002].map((userid) => {
    reader = userid;
    KIV.vent.trigger("session:set");
    return late().length;
  });
  expect(staysFor).toEqual([1, 0]);

  reader = undefined;
  KIV.isKioskKiv = () => "7";
  tell("Vera Sartori: not registered");
  KIV.vent.trigger("session:reset");
  expect(late()).toEqual([]);
});

test("what became of a change whose page was left hides no message that stands on the page", () => {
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
  vi.spyOn(message, "getBoundingClientRect").mockReturnValue({ bottom: 240 } as DOMRect);
  const messagesEnd = () => {
    KIV.execute("KIV:alert", { type: "danger", msg: "Not moved", isOfLeftPage: true });
    const late = [...document.querySelectorAll<HTMLElement>(".qv-late-alerts")].at(-1);
    return late?.style.getPropertyValue("--messages-end");
  };
  expect(messagesEnd()).toBe("240px");
  Object.assign(KIV.alertRegion, { isGoing: true });
  expect(messagesEnd()).toBe("0px");
  main.remove();
});

test("a reminder takes the place of no message, and goes with its page unless the next one repeats it", async () => {
  class Alert extends View {
    readonly model: AlertOptions;
    constructor(options: { model: AlertOptions }) {
      super();
      this.model = options.model;
    }
    override template = () => String(this.model.msg);
  }
  const { KIV, shown } = setUp();
  const main = document.createElement("main");
  main.innerHTML = "<div></div>";
  document.body.append(main);
  Object.assign(KIV, { Common: { Views: { Alert } } });
  Object.assign(KIV.alertRegion, { el: main.firstChild });
  const remind = (reminder: string, msg: string) => KIV.execute("KIV:alert", { type: "warning", msg, reminder });
  KIV.execute("KIV:alert:success", { msg: "Booked" });
  remind("contact", "Confirm your number");
  remind("relative", "Bring the card");
  expect([shown.length, main.textContent]).toEqual([1, "Bring the cardConfirm your number"]);
  await Promise.resolve();

  const standing = main.querySelector("#reminder-contact")?.firstChild;
  remind("contact", "Confirm your number");
  KIV.trigger("route:action");
  expect(main.textContent).toBe("Confirm your number");
  expect(main.querySelector("#reminder-contact")?.firstChild).toBe(standing);
  await Promise.resolve();
  KIV.trigger("route:action");
  expect(main.textContent).toBe("");
  main.remove();
});
