/*
 * Answers what the clinic's settings say of a menu page: who sees it, its title, URL, sign-in rule
 * and further values. Each call looks the entry up again by its key, in the table of the current
 * layout, so a new layout or sign-in counts from the next call. A page without an entry is hidden
 * and needs no sign-in.
 */
import { type Flag, isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/index.ts";

/** What a clinic says of one page of its menu. */
export interface MenuPageConfig {
  visible?: Flag;
  visibleForOperator?: Flag;
  visibleForBaseResource?: Flag;
  title?: string;
  url?: string;
  /** Further named values, for example how the blog opens. */
  custom?: Record<string, unknown>;
  login_required?: Flag;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    menuConfiguration: Record<string, MenuPageConfig | undefined>;
    desktopMenuConfiguration: Record<string, MenuPageConfig | undefined>;
  }
}

export interface MenuPages {
  isMenuPageVisibileForUserRole(key: string): boolean;
  getMenuPageTitle(key: string, defaultKey: string): string;
  getMenuPageUrl(key: string): string;
  getMenuPageCustomValue(key: string, name: string): unknown;
  isMenuPageKeySet(key: string, field: string): boolean;
  isMenuPageLoginRequired(key: string): boolean;
}

export function menuPages(KIV: Kiv): MenuPages {
  const page = (key: string): MenuPageConfig | undefined => {
    const table = KIV.config.isMobile() ? "menuConfiguration" : "desktopMenuConfiguration";
    return KIV.config.getInstanceConfig(table)?.[key];
  };

  const roleFlag = (key: string) => {
    // Must come before the admin check, because a doctor may count as an admin too. Someone with
    // only the resource sign-in gets this flag for talkToDoctor alone.
    if (KIV.isBaseResourceLoggedIn() || (key === "talkToDoctor" && KIV.isResourceLoggedIn())) {
      return "visibleForBaseResource";
    }
    return KIV.isAdminLoggedIn() ? "visibleForOperator" : "visible";
  };

  return {
    isMenuPageVisibileForUserRole(key) {
      const entry = page(key);
      if (!entry) return false;
      const mayNotSeeAppointments =
        key === "myReservations" &&
        KIV.isAdminLoggedIn() &&
        empty(KIV.getLoggedUserDataField("is_allowed_to_access_my_reservations_page"));
      // A flag of "0" hides the page just as 0 or a missing flag does.
      return !mayNotSeeAppointments && !empty(entry[roleFlag(key)]);
    },
    // An empty title also falls back to the translated default.
    getMenuPageTitle: (key, defaultKey) => page(key)?.title || t(defaultKey),
    getMenuPageUrl: (key) => page(key)?.url || "",
    getMenuPageCustomValue(key, name) {
      const custom = page(key)?.custom;
      // Without custom values the answer is false, but a name missing among existing ones gives
      // undefined.
      return custom ? custom[name] : false;
    },
    isMenuPageKeySet: (key, field) => !empty(page(key)?.[field as keyof MenuPageConfig]),
    isMenuPageLoginRequired: (key) => isOn(page(key)?.login_required),
  };
}
