/*
 * Collects the links that pages declare for the requested menus and turns the visible ones into
 * menu items. A link that belongs to two requested menus still gives one item, and links with
 * equal `position` keep the order of `KIV.pages`.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { PageLink } from "../../core/navigation/page-table.ts";
import { t } from "../../translations/translator.ts";
import { createMenuItem, type MenuItem } from "./menu-item.ts";

type MenuName = PageLink["menus"][number];

function isPageLinkVisible(KIV: Kiv, { config, ignoresClinicMenu, isExternalPage, isLinkShown }: PageLink): boolean {
  if (config && !ignoresClinicMenu && !KIV.TM.isMenuPageVisibileForUserRole(config)) return false;
  // `ignoresClinicMenu` does not help here: an external page with a `config` key still needs its
  // URL in the menu settings.
  if (config && isExternalPage && !KIV.TM.isMenuPageKeySet(config, "url")) return false;
  // Asked only after the settings allow the link. A link without its own condition is visible.
  return isLinkShown?.(KIV) ?? true;
}

function createPageMenuItem(KIV: Kiv, page: string, link: PageLink): MenuItem {
  const {
    config = null,
    ignoresClinicLabel,
    label,
    icon = "",
    marker = "",
    route = null,
    resetsPage = false,
    isExternalPage,
    open,
  } = link;
  const openInApp = () => KIV.bridge.inAppBrowser.open(KIV.TM.getMenuPageUrl(config ?? ""), "_blank", "location=no");
  // In the mobile app an external page opens through the bridge, and its `open` is not called at
  // all.
  return createMenuItem({
    config,
    page,
    route,
    resetsPage,
    label: config && !ignoresClinicLabel ? KIV.TM.getMenuPageTitle(config, label) : t(label),
    icon,
    e2eid: marker,
    onClick: isExternalPage && KIV.config.isMobileApp() ? openInApp : (open?.(KIV) ?? null),
  });
}

/** Returns the items that the pages define for these menus. */
export const getPageMenuItems = (KIV: Kiv, ...menus: MenuName[]): MenuItem[] =>
  Object.entries(KIV.pages)
    .flatMap(([page, { links = [] }]) => links.map((link) => ({ page, link })))
    .filter(({ link }) => link.menus.some((menu) => menus.includes(menu)) && isPageLinkVisible(KIV, link))
    .sort((first, second) => first.link.position - second.link.position)
    .map(({ page, link }) => createPageMenuItem(KIV, page, link));
