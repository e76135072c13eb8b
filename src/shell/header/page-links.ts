/*
 * Builds menu items from the links that the pages declare in `KIV.pages`. Links are filtered by
 * menu and by `isOffered`, sorted by `place` and only then turned into items, so hidden links cost
 * no label lookup.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { PageLink } from "../../core/navigation/page-table.ts";
import { t } from "../../phrases/translator.ts";
import { type MenuItem, menuItem } from "./menu-item.ts";

type Menu = PageLink["menus"][number];

function isOffered(KIV: Kiv, { config, isAlwaysOffered, isOutside, isDue }: PageLink): boolean {
  // Links without a `config` key skip both menu checks and depend on `isDue` alone.
  if (config && !isAlwaysOffered && !KIV.TM.isMenuPageVisibileForUserRole(config)) return false;
  if (config && isOutside && !KIV.TM.isMenuPageKeySet(config, "url")) return false;
  return isDue?.(KIV) ?? true;
}

function itemOf(KIV: Kiv, page: string, link: PageLink): MenuItem {
  const {
    config = null,
    keepsLabel,
    label,
    icon = "",
    marker = "",
    route = null,
    beginsAnew = false,
    isOutside,
    open,
  } = link;
  // The address is looked up at the tap, not while the menu is built.
  const openInApp = () => KIV.bridge.inAppBrowser.open(KIV.TM.getMenuPageUrl(config ?? ""), "_blank", "location=no");
  // `open` runs here, while the item is built, and what it returns becomes the click handler.
  return menuItem({
    config,
    page,
    route,
    beginsAnew,
    label: config && !keepsLabel ? KIV.TM.getMenuPageTitle(config, label) : t(label),
    icon,
    e2eid: marker,
    onClick: isOutside && KIV.config.isMobileApp() ? openInApp : (open?.(KIV) ?? null),
  });
}

/** What the pages offer in these menus, in the menus' order. */
export const pageLinks = (KIV: Kiv, ...menus: Menu[]): MenuItem[] =>
  Object.entries(KIV.pages)
    .flatMap(([page, { links = [] }]) => links.map((link) => ({ page, link })))
    .filter(({ link }) => link.menus.some((menu) => menus.includes(menu)) && isOffered(KIV, link))
    .sort((one, other) => one.link.place - other.link.place)
    .map(({ page, link }) => itemOf(KIV, page, link));
