/*
 * Connects the home page, its carousel and the first-access page to the app's routes and events.
 * The `home` route goes through `index`, which shows the carousel in the mobile app when the
 * stored version differs from the current one, and otherwise opens the home page directly. The
 * carousel and first-access paths can fall back to the `home` event, whose handler navigates and
 * then opens the page.
 */
import type { Kiv } from "../../core/kiv.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { addRoutes } from "../../framework/index.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { createCarouselView, getCarouselImages, getCarouselType } from "./carousel/carousel.tsx";
import { createFirstAccessView, getPageAfterFirstAccess, isFirstAccessAccepted } from "./first-access.tsx";
import { createHomeView } from "./page/home.tsx";
import { createHomeStore } from "./store.ts";

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    home: [];
  }
}

const PREVIOUS_VERSION_STORAGE_KEY = "userLastAccessVersion";

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({ name: "HomeApp", page: "home" });

  const showHome = () => {
    const { memory } = KIV.localStorage;
    // A store kept in memory is used again, so a signed-in user who returns to the page starts
    // from the data loaded before.
    const homePage = memory.get("homePage") ?? createHomeStore();
    // Saves the page's data only for signed-in users. Data of a visitor's home page are of no use after the sign-in.
    if (KIV.isLoggedIn()) memory.set({ homePage });
    KIV.mainRegion.show(createHomeView(KIV, homePage), "by its parts");
  };
  const openHome = () => KIV.executeAction(app.name, showHome);

  const openCarousel = (isFirstRun: boolean, isNewVersion: boolean) => {
    const images = isFirstRun || isNewVersion ? getCarouselImages(KIV, isFirstRun) : [];
    if (images.length === 0) KIV.trigger("home");
    else KIV.executeAction(app.name, () => KIV.mainRegion.show(createCarouselView(KIV, images), "never ages"));
  };

  const index = () => {
    const currentVersion = getPageGlobals().customerConfig?.appVersion || "0";
    const lastVersion = KIV.permanentLocalStorage.get(PREVIOUS_VERSION_STORAGE_KEY);
    const hasCarousel = isMobileApp() && getCarouselType(KIV) !== KIV.constants.NO_CAROUSEL;
    // The version isn't saved on this path, so a carousel that is turned on later can still appear
    // for it.
    if (!hasCarousel || lastVersion === currentVersion) return openHome();
    // Saves the version before the carousel is shown. Otherwise the carousel would appear again if the user closes the
    // app meanwhile.
    KIV.permanentLocalStorage.set(PREVIOUS_VERSION_STORAGE_KEY, currentVersion);
    // Exactly one flag is true: with nothing stored the call is (true, false), with "1" stored and
    // "2" current it is (false, true).
    openCarousel(lastVersion === undefined, lastVersion !== undefined);
  };

  const openFirstAccess = () => {
    if (!isFirstAccessAccepted(KIV)) {
      KIV.executeAction(app.name, () => KIV.mainRegion.show(createFirstAccessView(KIV), "never ages"));
    } else if (getPageAfterFirstAccess()) {
      KIV.changePage(getPageAfterFirstAccess());
    } else {
      KIV.trigger("home");
    }
  };

  KIV.on("home", () => {
    KIV.navigate("home");
    openHome();
  });
  KIV.addInitializer(() => addRoutes({ home: index, "home/first_access": openFirstAccess }));
}
