import type { Kiv } from "../../core/kiv.ts";
import { type Flag, isFlagOn } from "../../core/platform-data.ts";
import { empty } from "../../utilities/index.ts";
import { isIconMissing } from "../icon-classes.ts";
import { buildMainMenu } from "./main-menu.ts";
import type { MenuItem } from "./menu-item.ts";

/**
 * A clinic's setting for one page of the bottom bar. The last setting in the list has no page and belongs to the menu
 * button.
 */
export interface BottomBarSetting {
  /** Key in the menu settings. */
  page?: string;
  enabled?: number | string;
  icon?: string;
}

export interface MobileMenus {
  bottomBar: MenuItem[];
  sideMenu: MenuItem[];
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivPatientBottomBar: BottomBarSetting[];
    whiteKiv: Flag;
  }
}

const getRawBottomBarSettings = (KIV: Kiv) => KIV.config.getInstanceConfig("kivPatientBottomBar") ?? [];

/** Returns the icon that the clinic has chosen, or the default icon if the app does not have the clinic's. */
const getAvailableIcon = (icon: string | undefined, defaultIcon: string): string =>
  icon && !isIconMissing(icon) ? icon : defaultIcon;

export const getMenuButtonIcon = (KIV: Kiv): string =>
  getAvailableIcon(getRawBottomBarSettings(KIV).at(-1)?.icon, "qv-icon-ellipsis-v");

export function getBottomBarConfig(KIV: Kiv): BottomBarSetting[] {
  const entries = getRawBottomBarSettings(KIV).slice(0, -1);
  const isPhoneBrowser = KIV.config.isMobile() && !KIV.config.isMobileApp();
  // Removes the home page in phone browsers, because only the phone app has one. The URL parameter `forceHomeBottomBar`
  // keeps the home page.
  return isPhoneBrowser && empty(KIV.querystring.forceHomeBottomBar)
    ? entries.filter(({ page }) => page !== "home")
    : entries;
}

export function splitBottomBar(entries: readonly BottomBarSetting[], items: readonly MenuItem[]): MobileMenus {
  const isInBar = ({ config }: MenuItem) =>
    config !== null &&
    config !== "languageChoice" &&
    entries.some(({ page, enabled }) => page === config && isFlagOn(enabled));
  const pages = [...new Set(entries.map(({ page }) => page))];
  const getIcon = (item: MenuItem) =>
    getAvailableIcon(entries.findLast(({ page }) => page === item.config)?.icon, item.icon);
  return {
    bottomBar: pages
      .flatMap((page) => items.filter((item) => item.config === page && isInBar(item)))
      .map((item) => ({ ...item, icon: getIcon(item), e2eid: `goto-${item.config}` })),
    sideMenu: items.filter((item) => !isInBar(item)),
  };
}

export const getMobileMenus = (KIV: Kiv): MobileMenus => splitBottomBar(getBottomBarConfig(KIV), buildMainMenu(KIV));
