import type { Flag } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { empty, wholeNumber } from "../../utilities/index.ts";
import { buildAdditionalMenu, hasAdditionalMenu } from "./information-pages.ts";
import { logoutFromMenu, type MenuItem, menuItem, present } from "./menu-item.ts";

export interface RightMenu {
  profile: MenuItem | MenuItem[] | null;
  support: MenuItem | null;
  /** Language code to label markup. */
  languages: Record<string, string> | null;
  additionalMenu?: MenuItem[];
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    disableLogin: Flag;
  }
}

const PORTAL = "qv_portal_orvessa";
const TEST_PORTAL = "qv_portal_orvessa_test";

/** The back office has a menu of its own around the app. */
export const isInsideBackOffice = (KIV: Kiv): boolean => KIV.isAdminLoggedIn() && KIV.config.isInternalKiv();

const logout = (KIV: Kiv, e2eid: string) =>
  menuItem({
    config: "logout",
    label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
    e2eid,
    onClick: () => logoutFromMenu(KIV),
  });

function managesPrivacyHere(KIV: Kiv): boolean {
  const database = KIV.getDbName();
  if (KIV.isAdminLoggedIn()) return false;
  return database === TEST_PORTAL ? !KIV.isOrvessaUser() : database !== PORTAL;
}

function accountPages(KIV: Kiv): MenuItem[] {
  const visible = KIV.TM.isMenuPageVisibileForUserRole;
  const hasRelatives =
    !KIV.isAdminLoggedIn() && KIV.config.allowFamilies() && !empty(KIV.getLoggedUserDataField("parents"));
  const page = { config: "profile", page: "profile" };
  return present([
    visible("profile") &&
      menuItem({
        ...page,
        label: KIV.TM.getMenuPageTitle("profile", "Change My Profile Information/Password"),
        e2eid: "goto-profile",
      }),
    visible("profile") && menuItem({ ...page, page: "notifications", label: t("Messages") }),
    hasRelatives && menuItem({ ...page, route: "profile/family/list", label: t("Family Members") }),
    managesPrivacyHere(KIV) &&
      menuItem({ ...page, route: "profile/advanced_options", label: t("Kiv Profile Privacy") }),
    visible("logout") && logout(KIV, "logout-button"),
  ]);
}

function profile(KIV: Kiv): RightMenu["profile"] {
  if (!KIV.isLoggedIn()) {
    if (wholeNumber(KIV.config.getInstanceConfig("disableLogin")) !== 0) return null;
    return menuItem({ config: "login", page: "login", label: t("Start Session"), e2eid: "goto-login" });
  }
  if (KIV.getCurrentRoute() === "login/otp") return logout(KIV, "logout-button");
  if (KIV.isOneTimeUser()) {
    return menuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return KIV.isSamlUser() ? logout(KIV, "logout-sso-button") : accountPages(KIV);
}

export function buildRightMenu(KIV: Kiv): RightMenu | null {
  if (isInsideBackOffice(KIV)) return null;
  const isLanguageFixed = Boolean(wholeNumber(KIV.config.getInstanceConfig("disableKivLanguageChoice")));
  return {
    profile: profile(KIV),
    support: KIV.TM.isMenuPageVisibileForUserRole("support")
      ? menuItem({ config: "support", page: "contactus", icon: "qv-icon-question-circle" })
      : null,
    languages: isLanguageFixed ? null : (KIV.config.get("langs") ?? null),
    ...(hasAdditionalMenu(KIV) && { additionalMenu: buildAdditionalMenu(KIV) }),
  };
}
