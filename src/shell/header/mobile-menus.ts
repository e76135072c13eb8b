import { type Flag, isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/index.ts";
import { isIconMissing } from "../icons.ts";
import { buildMainMenu } from "./main-menu.ts";
import type { MenuItem } from "./menu-item.ts";

/** A page of the bottom bar as the clinic sets it. The last of the list names no page: it is the menu button. */
export interface BottomBarEntry {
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
    kivPatientBottomBar: BottomBarEntry[];
    whiteKiv: Flag;
  }
}

const configured = (KIV: Kiv) => KIV.config.getInstanceConfig("kivPatientBottomBar") ?? [];

/** The clinic's icon, unless the app does not have it. */
const drawable = (icon: string | undefined, own: string): string => (icon && !isIconMissing(icon) ? icon : own);

export const menuButtonIcon = (KIV: Kiv): string => drawable(configured(KIV).at(-1)?.icon, "qv-icon-ellipsis-v");

export function getBottomBarConfig(KIV: Kiv): BottomBarEntry[] {
  const entries = configured(KIV).slice(0, -1);
  const isPhoneBrowser = KIV.config.isMobile() && !KIV.config.isMobileApp();
  // The home page belongs to the phone app; a browser begins at the search.
  return isPhoneBrowser && empty(KIV.querystring.forceHomeBottomBar)
    ? entries.filter(({ page }) => page !== "home")
    : entries;
}

export function splitBottomBar(entries: readonly BottomBarEntry[], items: readonly MenuItem[]): MobileMenus {
  const isInBar = ({ config }: MenuItem) =>
    config !== null &&
    config !== "languageChoice" &&
    entries.some(({ page, enabled }) => page === config && isOn(enabled));
  const pages = [...new Set(entries.map(({ page }) => page))];
  const iconOf = (item: MenuItem) => drawable(entries.findLast(({ page }) => page === item.config)?.icon, item.icon);
  return {
    bottomBar: pages
      .flatMap((page) => items.filter((item) => item.config === page && isInBar(item)))
      .map((item) => ({ ...item, icon: iconOf(item), e2eid: `goto-${item.config}` })),
    sideMenu: items.filter((item) => !isInBar(item)),
  };
}

export const getMobileMenus = (KIV: Kiv): MobileMenus => splitBottomBar(getBottomBarConfig(KIV), buildMainMenu(KIV));
