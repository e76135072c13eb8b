import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import type { SubApp } from "../../screen/index.ts";
import { getReservations } from "./requests.ts";
import { createHomeStore, type HomeStore, type NextAppointment } from "./store.ts";

const routes: Record<string, () => void> = {};
vi.mock("../../screen/index.ts", async (original) => ({
  ...(await original<object>()),
  addRoutes: (table: typeof routes) => Object.assign(routes, table),
}));
const screens = {
  homeView: (_: unknown, store: HomeStore) => store,
  carouselView: (_: unknown, images: string[]) => images.join(),
};
vi.mock("./page/home.tsx", () => ({ homeView: screens.homeView }));
vi.mock("./carousel/carousel.tsx", async (original) => ({
  ...(await original<object>()),
  carouselView: screens.carouselView,
}));

const { register } = await import("./index.ts");
const { shownWidgets } = await import("./settings.ts");

const stored = new Map<string, unknown>();
let settings: Record<string, unknown> = {};
let user: string | undefined;
const shown: unknown[] = [];

const KIV = fakeKiv({
  constants,
  config: { getInstanceConfig: (name: string) => settings[name] },
  mainRegion: { show: (view: unknown) => shown.push(view) },
  permanentLocalStorage: {
    get: (key: string) => stored.get(key),
    set: (key: string, value: unknown) => void stored.set(key, value),
  },
  isLoggedIn: () => user !== undefined,
  getLoggedUserId: () => user,
  navigate: () => {},
  executeAction: (_: string, action: () => void) => action(),
  registerSubApp: (app: SubApp) => app,
  localStorage: windowStore(),
  addInitializer: (action: () => void) => action(),
});
register(KIV);

beforeEach(() => {
  stored.clear();
  shown.length = 0;
  settings = { typeOfCarousel: 0 };
  user = "1001";
  window.KIV_globals = {};
});

const open = () => {
  routes.home?.();
  return shown.at(-1);
};

it("keeps what it has shown for the same person only", () => {
  user = undefined;
  const visitors = open();
  user = "1001";
  KIV.localStorage.passOn(user);
  const annas = open();
  expect(annas).not.toBe(visitors);
  expect(open()).toBe(annas);
  user = "1004";
  KIV.localStorage.passOn(user);
  expect(open()).not.toBe(annas);
});

it("keeps the appointments that it knows when they cannot be read again", async () => {
  const store = createHomeStore();
  const one = { id: 1 } as unknown as NextAppointment;
  store.dispatch({ type: "RECEIVE_RESERVATIONS", reservations: [one] } as never);
  const answers = [{ result: "ERROR", exception: "NO_ANSWER" }, { result: "OK" }];
  const reader = fakeKiv({ constants, config: { getInstanceConfig: () => undefined } });
  reader.reqres.setHandlers({
    "reservation:entities:new": () => ({ fetch: async () => answers.shift(), toJSON: () => [] }) as never,
  });
  const read = async () => {
    await getReservations(reader, store.dispatch as never);
    return store.getState().reservations;
  };
  expect(await read()).toEqual({ requesting: false, isKnown: true, data: [one] });
  expect((await read()).data).toEqual([]);
});

it("shows the phone app's slides at the first run and after an update, each once", () => {
  settings = {
    typeOfCarousel: 1,
    firstTimeUserCarouselImages: ["welcome", ""],
    firstAccessLatestVersionCarouselImages: ["news"],
  };
  const home = open();
  expect(stored.size).toBe(0);

  const runs: [version: string | undefined, screen: unknown][] = [
    [undefined, "welcome"],
    [undefined, home],
    ["1.1", "news"],
    ["1.1", home],
  ];
  for (const [appVersion, screen] of runs) {
    window.KIV_globals = { fromMobileApp: true, customerConfig: { appVersion } };
    expect(open()).toBe(screen);
  }
  settings.firstAccessLatestVersionCarouselImages = undefined;
  window.KIV_globals = { fromMobileApp: true, customerConfig: { appVersion: "1.2" } };
  expect(open()).toBe(home);
});

it("orders the widgets by their positions, and keeps personal ones from visitors", () => {
  const widget = (position: unknown, enabled: unknown = 1) => ({ position, enabled });
  const widgets = {
    campaings: widget("2"),
    next_appointments: widget("10"),
    search: widget("3"),
    other: widget("1", "0"),
  };
  settings = { kivHomeConfigs: { widgets } };
  expect(shownWidgets(KIV)).toEqual(["campaings", "search", "next_appointments"]);
  user = undefined;
  expect(shownWidgets(KIV)).toEqual(["campaings", "search"]);
});
