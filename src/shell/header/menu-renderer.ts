import type { Kiv } from "../../core/kiv.ts";
import { formatPageRoute } from "../../core/navigation/page-route.ts";
import type { ViewEventHandler } from "../../screen/index.ts";
import { opensNewWindow } from "../../utilities/page-elements.ts";
import { type ActivePage, isActive } from "./active-page.ts";
import { type MenuItem, openMenuItem } from "./menu-item.ts";

/** A menu item as the templates need it. */
export interface RenderedMenuItem extends Omit<MenuItem, "onClick"> {
  /** Value of the element's `data-item`, by which a click finds the item. */
  index: number;
  /** Lets users open the page in a new tab. Null for items that run an action. */
  address: string | null;
  active: boolean;
  hasNews: boolean;
}

/** Messages are in the profile, or in the menu if the clinic hides the profile. */
export const opensMessages = ({ page, route }: MenuItem): boolean =>
  page === "notifications" || (page === "profile" && !route);

/** Converts menu items for a template, and finds the clicked item. */
export function createMenuRenderer(KIV: Kiv) {
  let items: MenuItem[] = [];
  return {
    /** Call this before the menu is rendered again. */
    clear() {
      items = [];
    },
    entry(item: MenuItem, activePage: ActivePage, unread = 0): RenderedMenuItem {
      const { onClick, ...shown } = item;
      items.push(item);
      return {
        ...shown,
        index: items.length - 1,
        address: onClick || !item.page ? null : `#${formatPageRoute(KIV, item.page, item.route).route}`,
        active: isActive(item, activePage),
        hasNews: unread > 0 && opensMessages(item),
      };
    },
    /** Returns the handler for clicks on elements with `data-item`. */
    onClick:
      (open: (item: MenuItem) => void = (item) => void openMenuItem(KIV, item)): ViewEventHandler =>
      (event, target) => {
        if (target.matches("a[href]") && opensNewWindow(event as MouseEvent)) return;
        event.preventDefault();
        const item = items[Number(target.dataset.item)];
        if (item && !target.closest(".qv-pointer-disabled, .disabled")) open(item);
      },
  };
}
