import type { Kiv } from "../../core/kiv.ts";
import { formatPageRoute } from "../../core/navigation/page-route.ts";
import type { ViewEventHandler } from "../../screen/index.ts";
import { isForNewWindow } from "../../utilities/page-elements.ts";
import { type ActivePage, isActive } from "./active-page.ts";
import { type MenuItem, openMenuItem } from "./menu-item.ts";

/** What a template needs to draw a menu item. */
export interface MenuEntry extends Omit<MenuItem, "onClick"> {
  /** By this number the entry is found again when it is clicked. */
  index: number;
  /** Lets a person open the page in a new tab; entries with an action of their own are buttons. */
  address: string | null;
  active: boolean;
  hasNews: boolean;
}

/** Messages stand in the profile, or in the menu itself where the clinic hides the profile. */
export const leadsToMessages = ({ page, route }: MenuItem): boolean =>
  page === "notifications" || (page === "profile" && !route);

/** The items that a view has drawn, and the way back from a click to the item. */
export function menuEntries(KIV: Kiv) {
  let items: MenuItem[] = [];
  return {
    /** To be called before the view draws anew. */
    forget() {
      items = [];
    },
    entry(item: MenuItem, activePage: ActivePage, unread = 0): MenuEntry {
      const { onClick, ...shown } = item;
      items.push(item);
      return {
        ...shown,
        index: items.length - 1,
        address: onClick || !item.page ? null : `#${formatPageRoute(KIV, item.page, item.route).route}`,
        active: isActive(item, activePage),
        hasNews: unread > 0 && leadsToMessages(item),
      };
    },
    /** Handler of a click on an element with `data-item`. */
    onClick:
      (open: (item: MenuItem) => void = (item) => void openMenuItem(KIV, item)): ViewEventHandler =>
      (event, target) => {
        if (target.matches("a[href]") && isForNewWindow(event as MouseEvent)) return;
        event.preventDefault();
        const item = items[Number(target.dataset.item)];
        if (item && !target.closest(".qv-pointer-disabled, .disabled")) open(item);
      },
  };
}
