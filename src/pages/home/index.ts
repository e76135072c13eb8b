import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { carouselImages, carouselType, carouselView } from "./carousel/carousel.tsx";
import { firstAccessView, isFirstAccessAccepted, pageAfterFirstAccess } from "./first-access.tsx";
import { homeView } from "./page/home.tsx";
import { getReservations } from "./requests.ts";
import { createHomeStore, type HomeStore } from "./store.ts";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    home: [];
  }
}

interface HomeApp extends SubApp {
  store?: HomeStore;
}

const LAST_VERSION = "userLastAccessVersion";

export function register(KIV: Kiv): void {
  const app: HomeApp = { name: "HomeApp", page: "home" };
  KIV.registerSubApp(app);

  // An answer that comes late reaches only the store of the person who asked.
  let owner: Id | undefined;
  KIV.vent.on("session:reset", () => {
    app.store = undefined;
  });

  KIV.on("data:changed", (data) => {
    const isShown = KIV.getCurrentPage() === app.page && app.store?.getState().reservations.isKnown;
    if (app.store && isShown && data === "appointments") void getReservations(KIV, app.store.dispatch);
  });

  const showHome = () => {
    if (owner !== KIV.getLoggedUserId()) app.store = undefined;
    owner = KIV.getLoggedUserId();
    app.store ??= createHomeStore();
    KIV.mainRegion.show(homeView(KIV, app.store));
  };
  const home = () => KIV.executeAction(app.name, showHome);

  const carousel = (isFirstRun: boolean, isNewVersion: boolean) => {
    const images = isFirstRun || isNewVersion ? carouselImages(KIV, isFirstRun) : [];
    if (images.length === 0) KIV.trigger("home");
    else KIV.executeAction(app.name, () => KIV.mainRegion.show(carouselView(KIV, images)));
  };

  const index = () => {
    const current = pageGlobals().customerConfig?.appVersion || "0";
    const last = KIV.permanentLocalStorage.get(LAST_VERSION);
    const hasSlides = isMobileApp() && carouselType(KIV) !== KIV.constants.NO_CAROUSEL;
    if (!hasSlides || last === current) return home();
    // Decided before the slides show, so that they never come back, however a person leaves them.
    KIV.permanentLocalStorage.set(LAST_VERSION, current);
    carousel(last === undefined, last !== undefined);
  };

  const firstAccess = () => {
    if (!isFirstAccessAccepted(KIV)) {
      KIV.executeAction(app.name, () => KIV.mainRegion.show(firstAccessView(KIV)));
    } else if (pageAfterFirstAccess()) {
      KIV.changePage(pageAfterFirstAccess());
    } else {
      KIV.trigger("home");
    }
  };

  KIV.on("home", () => {
    KIV.navigate("home");
    home();
  });
  KIV.addInitializer(() => addRoutes({ home: index, "home/first_access": firstAccess }));
}
