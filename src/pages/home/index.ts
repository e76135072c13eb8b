import type { Kiv } from "../../core/kiv.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { addRoutes } from "../../screen/index.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { carouselImages, carouselType, carouselView } from "./carousel/carousel.tsx";
import { firstAccessView, isFirstAccessAccepted, pageAfterFirstAccess } from "./first-access.tsx";
import { homeView } from "./page/home.tsx";
import { createHomeStore } from "./store.ts";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    home: [];
  }
}

const LAST_VERSION = "userLastAccessVersion";

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({ name: "HomeApp", page: "home" });

  const showHome = () => {
    const { memory } = KIV.localStorage;
    const homePage = memory.get("homePage") ?? createHomeStore();
    // What a visitor sees says nothing of whoever signs in.
    if (KIV.isLoggedIn()) memory.set({ homePage });
    KIV.mainRegion.show(homeView(KIV, homePage), "by its parts");
  };
  const home = () => KIV.executeAction(app.name, showHome);

  const carousel = (isFirstRun: boolean, isNewVersion: boolean) => {
    const images = isFirstRun || isNewVersion ? carouselImages(KIV, isFirstRun) : [];
    if (images.length === 0) KIV.trigger("home");
    else KIV.executeAction(app.name, () => KIV.mainRegion.show(carouselView(KIV, images), "never ages"));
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
      KIV.executeAction(app.name, () => KIV.mainRegion.show(firstAccessView(KIV), "never ages"));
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
