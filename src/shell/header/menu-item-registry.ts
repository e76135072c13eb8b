import type { Kiv } from "../../core/kiv.ts";
import { formatPageRoute } from "../../core/navigation/page-route.ts";
import type { ViewEventHandler } from "../../framework/index.ts";
import { isNewWindowClick } from "../../utilities/page-elements.ts";
import { type ActivePage, isActiveMenuItem } from "./active-page.ts";
import { type MenuItem, openMenuItem } from "./menu-item.ts";

export interface MenuItemTemplateData extends Omit<MenuItem, "onClick"> {
  /** Value of the element's `data-item`, by which a click finds the item. */
  index: number;
  /** Link with which users can open the page in a new tab. Null for items that run an action. */
  url: string | null;
  active: boolean;
  hasUnreadMessages: boolean;
}

/**
 * Whether the item opens the user's messages. They are in the profile, or have their own item if the clinic hides the
 * profile.
 */
export const isLinkToMessages = ({ page, route }: MenuItem): boolean =>
  page === "notifications" || (page === "profile" && !route);

/**
 * Creates a registry of the rendered menu items, which returns each item's template data and finds the item that was
 * clicked.
 */
export function createRenderedMenuItemRegistry(KIV: Kiv) {
  let items: MenuItem[] = [];
  return {
    /** Removes all items. Call this before the menu is rendered again. */
    clear() {
      items = [];
    },
    add(item: MenuItem, activePage: ActivePage, unread = 0): MenuItemTemplateData {
      const { onClick, ...shown } = item;
      items.push(item);
      return {
        ...shown,
        index: items.length - 1,
        url: onClick || !item.page ? null : `#${formatPageRoute(KIV, item.page, item.route).route}`,
        active: isActiveMenuItem(item, activePage),
        hasUnreadMessages: unread > 0 && isLinkToMessages(item),
      };
    },
    /** Returns the handler for clicks on elements with `data-item`. */
    onClick:
      (open: (item: MenuItem) => void = (item) => void openMenuItem(KIV, item)): ViewEventHandler =>
      (event, target) => {
        if (target.matches("a[href]") && isNewWindowClick(event as MouseEvent)) return;
        event.preventDefault();
        const item = items[Number(target.dataset.item)];
        if (item && !target.closest(".qv-pointer-disabled, .disabled")) open(item);
      },
  };
}
