import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { hasAdditionalMenu } from "./main-menu.ts";
import { logoutFromMenu, type MenuItem, menuItem } from "./menu-item.ts";
import { pageLinks } from "./page-links.ts";

export interface RightMenu {
  profile: MenuItem | MenuItem[] | null;
  /** Whoever leaves a kiosk early has to see the way out. */
  leave: MenuItem | null;
  support: MenuItem | null;
  /** Language code to label markup. */
  languages: Record<string, string> | null;
  additionalMenu?: MenuItem[];
}

/** The back office has a menu of its own around the app. */
export const isInsideBackOffice = (KIV: Kiv): boolean => KIV.isAdminLoggedIn() && KIV.config.isInternalKiv();

const logout = (KIV: Kiv, e2eid: string) =>
  menuItem({
    config: "logout",
    label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
    e2eid,
    onClick: () => logoutFromMenu(KIV),
  });

const accountMenu = (KIV: Kiv): MenuItem[] => [
  ...pageLinks(KIV, "account"),
  ...(!KIV.isKioskKiv() && KIV.TM.isMenuPageVisibileForUserRole("logout") ? [logout(KIV, "logout-button")] : []),
];

function profile(KIV: Kiv, isHeld: boolean): RightMenu["profile"] {
  if (!KIV.isLoggedIn()) {
    if (KIV.config.isSettingOn("disableLogin", true)) return null;
    return menuItem({ config: "login", page: "login", label: t("Start Session"), e2eid: "goto-login" });
  }
  if (KIV.getCurrentRoute() === "login/otp") return logout(KIV, "logout-button");
  if (isHeld && !KIV.isOneTimeUser()) return logout(KIV, "logout-button");
  if (KIV.isOneTimeUser()) {
    return menuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return KIV.isSamlUser() ? logout(KIV, "logout-sso-button") : accountMenu(KIV);
}

/** Whoever is held by something that is due first can do nothing but leave. */
export function buildRightMenu(KIV: Kiv, isHeld = false): RightMenu | null {
  if (isInsideBackOffice(KIV)) return null;
  const isLanguageFixed = KIV.config.isSettingOn("disableKivLanguageChoice");
  // Every page but the sign-in leads back to the form for a single visit.
  const seesOnlyForm = !KIV.isLoggedIn() && KIV.config.isOtuFirst(KIV);
  const own = profile(KIV, isHeld);
  return {
    profile: own,
    leave: KIV.isKioskKiv() && Array.isArray(own) ? logout(KIV, "logout-button") : null,
    support:
      KIV.TM.isMenuPageVisibileForUserRole("support") && !seesOnlyForm
        ? menuItem({ config: "support", page: "contactus", icon: "qv-icon-question-circle", beginsAnew: true })
        : null,
    languages: isLanguageFixed ? null : (KIV.config.get("langs") ?? null),
    ...(hasAdditionalMenu(KIV) && {
      additionalMenu: pageLinks(KIV, "information").map((item) => ({ ...item, icon: "" })),
    }),
  };
}
