/*
 * Tests the home page through its registered route, and its store, requests and widget settings
 * directly. A fake KIV reads the variables below at each call, so a test changes the user,
 * settings or stored values simply by assigning them. The views are replaced by plain values,
 * which makes it possible to compare what was shown with `toBe`.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import type { SubApp } from "../../framework/index.ts";
import { getReservations } from "./requests.ts";
import { createHomeStore, type HomeStore, type NextAppointment } from "./store.ts";

/**
 * Filled by the mocked `addRoutes`, so that tests can call a route's handler without a router.
 */
const routes: Record<string, () => void> = {};
vi.mock("../../framework/index.ts", async (original) => ({
  ...(await original<object>()),
  addRoutes: (table: typeof routes) => Object.assign(routes, table),
}));
/**
 * The home view is replaced by its store, so two equal results mean that the data was reused. The
 * carousel is replaced by its image names joined with commas.
 */
const viewMocks = {
  homeView: (_: unknown, store: HomeStore) => store,
  carouselView: (_: unknown, images: string[]) => images.join(),
};
vi.mock("./page/home.tsx", () => ({ createHomeView: viewMocks.homeView }));
vi.mock("./carousel/carousel.tsx", async (original) => ({
  ...(await original<object>()),
  createCarouselView: viewMocks.carouselView,
}));

/**
 * Imported only here, because the mock factories read `viewMocks` when the mocked modules load.
 * Static imports would run before that constant is set.
 */
const { register } = await import("./index.ts");
const { getVisibleWidgetKinds } = await import("./settings.ts");

const storedValues = new Map<string, unknown>();
let settings: Record<string, unknown> = {};
let userId: string | undefined;
const shownViews: unknown[] = [];

const KIV = fakeKiv({
  constants,
  config: { getInstanceConfig: (name: string) => settings[name] },
  mainRegion: { show: (view: unknown) => shownViews.push(view) },
  permanentLocalStorage: {
    get: (key: string) => storedValues.get(key),
    set: (key: string, value: unknown) => void storedValues.set(key, value),
  },
  isLoggedIn: () => userId !== undefined,
  getLoggedUserId: () => userId,
  navigate: () => {},
  executeAction: (_: string, action: () => void) => action(),
  registerSubApp: (app: SubApp) => app,
  localStorage: createTestWindowStore(),
  // Runs initializers at once, so the routes are known as soon as `register` returns.
  addInitializer: (action: () => void) => action(),
});
// Registered once for all tests. `beforeEach` resets the variables of this file, but not what the
// registered app itself remembers.
register(KIV);

beforeEach(() => {
  storedValues.clear();
  shownViews.length = 0;
  settings = { typeOfCarousel: 0 };
  userId = "1001";
  window.KIV_globals = {};
});

const openHomePage = () => {
  routes.home?.();
  return shownViews.at(-1);
};

// Covers the change from visitor to user and from one user to another. The storage owner is
// switched along with the user id each time.
it("reuses the home page's data only for the same user", () => {
  userId = undefined;
  const visitorPage = openHomePage();
  userId = "1001";
  KIV.localStorage.switchOwner(userId);
  const annasPage = openHomePage();
  expect(annasPage).not.toBe(visitorPage);
  expect(openHomePage()).toBe(annasPage);
  userId = "1004";
  KIV.localStorage.switchOwner(userId);
  expect(openHomePage()).not.toBe(annasPage);
});

it("keeps the loaded appointments if a refresh fails", async () => {
  const store = createHomeStore();
  const appointment = { id: 1 } as unknown as NextAppointment;
  store.dispatch({ type: "RECEIVE_RESERVATIONS", reservations: [appointment] } as never);
  // Used up one per fetch: first a failure, then a success with an empty list. Only the second may
  // clear the appointment.
  const responses = [{ result: "ERROR", exception: "NO_ANSWER" }, { result: "OK" }];
  const kivWithResponses = fakeKiv({ constants, config: { getInstanceConfig: () => undefined } });
  kivWithResponses.reqres.setHandlers({
    "reservation:entities:new": () => ({ fetch: async () => responses.shift(), toJSON: () => [] }) as never,
  });
  const refreshReservations = async () => {
    await getReservations(kivWithResponses, store.dispatch as never);
    return store.getState().reservations;
  };
  expect(await refreshReservations()).toEqual({ requesting: false, isLoaded: true, data: [appointment] });
  expect((await refreshReservations()).data).toEqual([]);
});

it.each([
  ["the short name", { start_date_day_abbr_week: "Mon", start_date_day_week: "Monday" }, "Mon 16 February"],
  ["the full name if there is no short one", { start_date_day_week: "Monday" }, "Monday 16 February"],
])("shows the weekday of the next appointment: %s", async (_, weekday, expectedDate) => {
  const store = createHomeStore();
  const config = { getInstanceConfig: () => undefined, isSearchWidgetEnabled: () => false };
  const kivWithAppointment = fakeKiv({ constants, config });
  const appointment = { resid: 1, start_date: "16/02/2026", start_date_month: "February", ...weekday };
  kivWithAppointment.reqres.setHandlers({
    "reservation:entities:new": () => ({ fetch: async () => ({ result: "OK" }), toJSON: () => [appointment] }) as never,
  });
  await getReservations(kivWithAppointment, store.dispatch as never);
  expect(store.getState().reservations.data[0]?.date).toBe(expectedDate);
});

// The blank image name must be filtered out: if it stayed, the joined result would be "welcome,"
// and not "welcome".
it("shows the carousel once after the first start and once after an update of the phone app", () => {
  settings = {
    typeOfCarousel: 1,
    firstTimeUserCarouselImages: ["welcome", ""],
    firstAccessLatestVersionCarouselImages: ["news"],
  };
  const homePage = openHomePage();
  // Outside the phone app the carousel is neither shown nor recorded as seen, so the first start
  // below still counts as the first.
  expect(storedValues.size).toBe(0);

  // The order matters, because stored values carry over from one start to the next: each carousel
  // appears once, and repeating the same start gives the home page.
  const appStarts: [version: string | undefined, expectedView: unknown][] = [
    [undefined, "welcome"],
    [undefined, homePage],
    ["1.1", "news"],
    ["1.1", homePage],
  ];
  for (const [appVersion, expectedView] of appStarts) {
    window.KIV_globals = { fromMobileApp: true, customerConfig: { appVersion } };
    expect(openHomePage()).toBe(expectedView);
  }
  // A new version without any news images must open the home page and not an empty carousel.
  settings.firstAccessLatestVersionCarouselImages = undefined;
  window.KIV_globals = { fromMobileApp: true, customerConfig: { appVersion: "1.2" } };
  expect(openHomePage()).toBe(homePage);
});

it("sorts widgets by position and hides personal ones from visitors", () => {
  const widget = (position: unknown, enabled: unknown = 1) => ({ position, enabled });
  // Positions are texts but must sort as numbers: 2, 3, 10. Sorted as text, "10" would come first.
  // `other` has the lowest position but is left out, because "0" counts as disabled.
  const widgets = {
    campaings: widget("2"),
    next_appointments: widget("10"),
    search: widget("3"),
    other: widget("1", "0"),
  };
  settings = { kivHomeConfigs: { widgets } };
  expect(getVisibleWidgetKinds(KIV)).toEqual(["campaings", "search", "next_appointments"]);
  userId = undefined;
  expect(getVisibleWidgetKinds(KIV)).toEqual(["campaings", "search"]);
});
