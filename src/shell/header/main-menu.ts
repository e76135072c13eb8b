import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { offersLanguages } from "./languages.ts";
import { logoutFromMenu, type MenuItem, menuItem, present } from "./menu-item.ts";
import { pageLinks } from "./page-links.ts";

const informationKeys = ["talkToDoctor", "blog", "price", "community"];

/** On large screens the information pages share one drop-down. The phone layout has none, so there they stay in the menu. */
export function hasAdditionalMenu(KIV: Kiv): boolean {
  const isLargeScreen = !KIV.config.isMobile() && (KIV.config.isDesktop() || KIV.config.isIpad());
  return isLargeScreen && informationKeys.filter((key) => KIV.TM.isMenuPageVisibileForUserRole(key)).length > 1;
}

function logout(KIV: Kiv): MenuItem | false {
  if (!KIV.isLoggedIn()) return false;
  if (KIV.isOneTimeUser()) {
    return menuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-otu-button",
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return (
    KIV.TM.isMenuPageVisibileForUserRole("logout") &&
    menuItem({
      config: "logout",
      label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-button",
      onClick: () => logoutFromMenu(KIV),
    })
  );
}

/** What the desktop keeps on its right side and what is no page. */
const phoneActions = (KIV: Kiv): MenuItem[] =>
  present([
    offersLanguages(KIV) &&
      menuItem({
        config: "languageChoice",
        label: t("KIV Select Language Menu Item"),
        icon: "qv-icon-globe-light qv-customer-icon-language",
        e2eid: "side-menu-language",
      }),
    logout(KIV),
  ]);

/** The navbar's entries on a desktop; on a phone those of the bottom bar and the side menu together. */
export function buildMainMenu(KIV: Kiv): MenuItem[] {
  const informationHere = KIV.config.isMobileApp() || !hasAdditionalMenu(KIV) ? (["information"] as const) : [];
  return KIV.config.isMobile()
    ? [...pageLinks(KIV, "main", ...informationHere, "phone"), ...phoneActions(KIV)]
    : pageLinks(KIV, "main", ...informationHere);
}
