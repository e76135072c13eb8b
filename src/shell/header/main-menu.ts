import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../translations/translator.ts";
import { canChooseLanguage } from "./languages.ts";
import { createMenuItem, logoutFromMenu, type MenuItem, omitHiddenItems } from "./menu-item.ts";
import { getPageMenuItems } from "./page-menu-items.ts";

const INFORMATION_PAGE_KEYS = ["talkToDoctor", "blog", "price", "community"];

/**
 * Whether the information pages are grouped in a dropdown. Only large screens have it, and only for two or more pages.
 * Otherwise the main menu contains these pages.
 */
export function hasAdditionalMenu(KIV: Kiv): boolean {
  const isLargeScreen = !KIV.config.isMobile() && (KIV.config.isDesktop() || KIV.config.isIpad());
  return isLargeScreen && INFORMATION_PAGE_KEYS.filter((key) => KIV.TM.isMenuPageVisibileForUserRole(key)).length > 1;
}

function findLogoutItem(KIV: Kiv): MenuItem | false {
  if (!KIV.isLoggedIn()) return false;
  if (KIV.isOneTimeUser()) {
    return createMenuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-otu-button",
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return (
    KIV.TM.isMenuPageVisibileForUserRole("logout") &&
    createMenuItem({
      config: "logout",
      label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-button",
      onClick: () => logoutFromMenu(KIV),
    })
  );
}

/**
 * Returns the items for language and sign-out. The desktop layout shows them on the right side instead of in the main
 * menu.
 */
const getLanguageAndSignOutItems = (KIV: Kiv): MenuItem[] =>
  omitHiddenItems([
    canChooseLanguage(KIV) &&
      createMenuItem({
        config: "languageChoice",
        label: t("KIV Select Language Menu Item"),
        icon: "qv-icon-globe-light qv-customer-icon-language",
        e2eid: "side-menu-language",
      }),
    findLogoutItem(KIV),
  ]);

/** Returns the items of the desktop navbar, or all items of the phone's bottom bar and side menu. */
export function buildMainMenu(KIV: Kiv): MenuItem[] {
  const informationMenu = KIV.config.isMobileApp() || !hasAdditionalMenu(KIV) ? (["information"] as const) : [];
  return KIV.config.isMobile()
    ? [...getPageMenuItems(KIV, "main", ...informationMenu, "phone"), ...getLanguageAndSignOutItems(KIV)]
    : getPageMenuItems(KIV, "main", ...informationMenu);
}
