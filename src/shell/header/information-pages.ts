/*
 * Builds the menu items of the clinic's information pages and decides where they appear. Large
 * screens with at least two visible pages get a drop-down without icons; otherwise, and in the
 * mobile app, the pages are entries of the main menu. Hidden pages stand in the lists as `false`
 * until `present` drops them.
 */
import type { Kiv } from "../../core/kiv.ts";
import { type MenuItem, menuItem, present } from "./menu-item.ts";

const keys = ["talkToDoctor", "blog", "price", "community"];

/** On large screens the information pages share one drop-down. The phone layout has none, so there they stay in the menu. */
export function hasAdditionalMenu(KIV: Kiv): boolean {
  const isLargeScreen = !KIV.config.isMobile() && (KIV.config.isDesktop() || KIV.config.isIpad());
  // If talkToDoctor and blog are visible, 2 > 1 groups them; blog alone gives 1 and stays in the
  // main menu.
  return isLargeScreen && keys.filter((key) => KIV.TM.isMenuPageVisibileForUserRole(key)).length > 1;
}

const isOffered = (KIV: Kiv, key: string) =>
  KIV.TM.isMenuPageVisibileForUserRole(key) && KIV.TM.isMenuPageKeySet(key, "url");

/**
 * With null the item has no action of its own and stays a link to its page.
 */
function openBlogOutside(KIV: Kiv): MenuItem["onClick"] {
  if (!KIV.TM.getMenuPageCustomValue("blog", "blogOpenExternal")) return null;
  return () => window.open(KIV.TM.getMenuPageUrl("blog"), "_system", "noopener");
}

const talkToDoctor = (KIV: Kiv) =>
  KIV.TM.isMenuPageVisibileForUserRole("talkToDoctor") &&
  menuItem({
    config: "talkToDoctor",
    page: "talk_doctor",
    label: KIV.TM.getMenuPageTitle("talkToDoctor", "App Talk Doctor"),
    icon: "qv-icon-user-md-chat",
  });

/** The pages that the clinic keeps elsewhere and names by their address. */
const outsidePages = (KIV: Kiv) => [
  isOffered(KIV, "blog") &&
    menuItem({
      config: "blog",
      page: "blog",
      label: KIV.TM.getMenuPageTitle("blog", "App Menu Blog"),
      icon: "qv-icon-comments-alt qv-customer-icon-blog",
      onClick: openBlogOutside(KIV),
    }),
  isOffered(KIV, "price") &&
    menuItem({
      config: "price",
      page: "prices",
      label: KIV.TM.getMenuPageTitle("price", "App Menu Prices"),
      icon: "qv-icon-money-bill-wave qv-customer-icon-prices",
    }),
  isOffered(KIV, "community") &&
    menuItem({
      config: "community",
      page: "community",
      label: KIV.TM.getMenuPageTitle("community", "App Menu Community"),
      icon: "qv-icon-users qv-customer-icon-community",
    }),
];

/**
 * The empty icon comes after the spread, so it replaces the item's own.
 */
export const buildAdditionalMenu = (KIV: Kiv): MenuItem[] =>
  present([talkToDoctor(KIV), ...outsidePages(KIV)]).map((item) => ({ ...item, icon: "" }));

/** The same pages as entries of the main menu. */
export function informationPages(KIV: Kiv): MenuItem[] {
  // Tested before the screen size, so the app keeps these pages in the main menu even on a large
  // screen. The in-app action also replaces the blog's own one, while talkToDoctor is not wrapped.
  if (KIV.config.isMobileApp()) {
    const openInApp = (item: MenuItem): MenuItem => ({
      ...item,
      onClick: () => KIV.bridge.inAppBrowser.open(KIV.TM.getMenuPageUrl(item.config ?? ""), "_blank", "location=no"),
    });
    return present([talkToDoctor(KIV), ...present(outsidePages(KIV)).map(openInApp)]);
  }
  // The empty list keeps the pages from appearing both here and in the drop-down.
  return hasAdditionalMenu(KIV) ? [] : present([talkToDoctor(KIV), ...outsidePages(KIV)]);
}
