/*
 * Answers questions about a clinic's menu settings: whether a page is visible, its title, its URL
 * and whether it needs a login. Every getter goes through `getMenuPageConfig`, which reads the
 * settings again on each call, so a changed configuration or device type takes effect without
 * creating the getters anew.
 */
import type { Kiv } from "../core/kiv.ts";
import { type Flag, isFlagOn } from "../core/platform-data.ts";
import { canOpenAgenda } from "../core/session/staff-rights.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/index.ts";

/** A clinic's settings for one page of the menu. */
export interface MenuPageConfig {
  visible?: Flag;
  visibleForOperator?: Flag;
  visibleForBaseResource?: Flag;
  title?: string;
  url?: string;
  /** Other settings by name, for example how the blog is opened. */
  custom?: Record<string, unknown>;
  login_required?: Flag;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    menuConfiguration: Record<string, MenuPageConfig | undefined>;
    desktopMenuConfiguration: Record<string, MenuPageConfig | undefined>;
  }
}

export interface MenuPageHelpers {
  isMenuPageVisibileForUserRole(key: string): boolean;
  getMenuPageTitle(key: string, defaultKey: string): string;
  getMenuPageUrl(key: string): string;
  getMenuPageCustomValue(key: string, name: string): unknown;
  isMenuPageKeySet(key: string, field: string): boolean;
  isMenuPageLoginRequired(key: string): boolean;
}

export function createMenuSettingGetters(KIV: Kiv): MenuPageHelpers {
  const getMenuPageConfig = (key: string): MenuPageConfig | undefined => {
    // Mobile and desktop have separate settings without a fallback between them, so a page
    // configured for only one is missing in the other.
    const settingName = KIV.config.isMobile() ? "menuConfiguration" : "desktopMenuConfiguration";
    return KIV.config.getInstanceConfig(settingName)?.[key];
  };

  const getVisibilityField = (key: string) => {
    // This check comes before the one for admins and so takes precedence. For "talkToDoctor" any
    // signed-in resource uses the base resource's field; for other keys such a user falls through
    // to the checks below.
    if (KIV.isBaseResourceLoggedIn() || (key === "talkToDoctor" && KIV.isResourceLoggedIn())) {
      return "visibleForBaseResource";
    }
    return KIV.isAdminLoggedIn() ? "visibleForOperator" : "visible";
  };

  return {
    isMenuPageVisibileForUserRole(key) {
      const entry = getMenuPageConfig(key);
      if (!entry) return false;
      // For admins, the appointments page needs the right to open the agenda in addition to its
      // visibility flag.
      const isAppointmentsPageForbidden = key === "myReservations" && KIV.isAdminLoggedIn() && !canOpenAgenda(KIV);
      return !isAppointmentsPageForbidden && !empty(entry[getVisibilityField(key)]);
    },
    // An empty title counts as missing, too, and gives the translated default.
    getMenuPageTitle: (key, defaultKey) => getMenuPageConfig(key)?.title || t(defaultKey),
    getMenuPageUrl: (key) => getMenuPageConfig(key)?.url || "",
    getMenuPageCustomValue(key, name) {
      const custom = getMenuPageConfig(key)?.custom;
      // Returns false if the page has no custom settings at all, but undefined if only this name
      // is missing.
      return custom ? custom[name] : false;
    },
    isMenuPageKeySet: (key, field) => !empty(getMenuPageConfig(key)?.[field as keyof MenuPageConfig]),
    isMenuPageLoginRequired: (key) => isFlagOn(getMenuPageConfig(key)?.login_required),
  };
}
