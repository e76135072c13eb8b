import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../translations/translator.ts";
import { hasAdditionalMenu } from "./main-menu.ts";
import { createMenuItem, logoutFromMenu, type MenuItem } from "./menu-item.ts";
import { getPageMenuItems } from "./page-menu-items.ts";

export interface RightMenu {
  profile: MenuItem | MenuItem[] | null;
  /** Separate sign-out button of a kiosk, which must always be visible. Elsewhere the button is in the account menu. */
  leave: MenuItem | null;
  support: MenuItem | null;
  /** HTML of each language's label, by language code. */
  languages: Record<string, string> | null;
  additionalMenu?: MenuItem[];
}

/** Whether the app runs inside the clinic's back office, which has its own menu. */
export const isInsideBackOffice = (KIV: Kiv): boolean => KIV.isAdminLoggedIn() && KIV.config.isInternalKiv();

const createLogoutItem = (KIV: Kiv, e2eid: string) =>
  createMenuItem({
    config: "logout",
    label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
    e2eid,
    onClick: () => logoutFromMenu(KIV),
  });

const getAccountMenu = (KIV: Kiv): MenuItem[] => [
  ...getPageMenuItems(KIV, "account"),
  ...(!KIV.isKioskKiv() && KIV.TM.isMenuPageVisibileForUserRole("logout")
    ? [createLogoutItem(KIV, "logout-button")]
    : []),
];

function getSignInOrAccountMenu(KIV: Kiv, canOnlySignOut: boolean): RightMenu["profile"] {
  if (!KIV.isLoggedIn()) {
    if (KIV.config.isSettingOn("disableLogin", true)) return null;
    return createMenuItem({ config: "login", page: "login", label: t("Start Session"), e2eid: "goto-login" });
  }
  if (KIV.getCurrentRoute() === "login/otp") return createLogoutItem(KIV, "logout-button");
  if (canOnlySignOut && !KIV.isOneTimeUser()) return createLogoutItem(KIV, "logout-button");
  if (KIV.isOneTimeUser()) {
    return createMenuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return KIV.isSamlUser() ? createLogoutItem(KIV, "logout-sso-button") : getAccountMenu(KIV);
}

/**
 * Returns null inside the back office. `canOnlySignOut` is true while the user has to complete another step first, such
 * as a new password.
 */
export function buildRightMenu(KIV: Kiv, canOnlySignOut = false): RightMenu | null {
  if (isInsideBackOffice(KIV)) return null;
  const isLanguageFixed = KIV.config.isSettingOn("disableKivLanguageChoice");
  // Hides the support page from visitors who have to register as one-time users first.
  const isOneTimeRegistration = !KIV.isLoggedIn() && KIV.config.isOtuFirst(KIV);
  const profileMenu = getSignInOrAccountMenu(KIV, canOnlySignOut);
  return {
    profile: profileMenu,
    leave: KIV.isKioskKiv() && Array.isArray(profileMenu) ? createLogoutItem(KIV, "logout-button") : null,
    support:
      KIV.TM.isMenuPageVisibileForUserRole("support") && !isOneTimeRegistration
        ? createMenuItem({ config: "support", page: "contactus", icon: "qv-icon-question-circle", resetsPage: true })
        : null,
    languages: isLanguageFixed ? null : (KIV.config.get("langs") ?? null),
    ...(hasAdditionalMenu(KIV) && {
      additionalMenu: getPageMenuItems(KIV, "information").map((item) => ({ ...item, icon: "" })),
    }),
  };
}
