import { useLayoutEffect, useRef } from "react";
import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import { lastInteraction } from "../core/page/focus.ts";

interface ListPosition {
  /** Scroll position in pixels. */
  y: number;
  searchText: string;
  /** Element id of the item that the user opened. */
  openedItemId?: string;
}

/** Space above an opened item, so that the items before it are visible, too. */
const SPACE_ABOVE_ITEM_PX = 160;

/** Whether the app is in an iframe that is as tall as its content and therefore does not scroll. */
const isInFullHeightFrame = ({ config }: Kiv) => config.isInIFrame() && !config.isNewLauncher();

function getListScrollPosition(KIV: Kiv): number {
  if (!isInFullHeightFrame(KIV)) return KIV.TM.getScrollPosition();
  const focusedItem = document.activeElement;
  if (!focusedItem || focusedItem === document.body) return 0;
  return Math.max(0, focusedItem.getBoundingClientRect().top + window.scrollY - SPACE_ABOVE_ITEM_PX);
}

/**
 * Saves a list's scroll position before an item is opened. The position is saved in the current history entry, so it is
 * restored only when the user goes back.
 */
export function saveListPosition(KIV: Kiv, searchText = ""): void {
  const listPosition: ListPosition = {
    y: getListScrollPosition(KIV),
    searchText,
    openedItemId: lastInteraction.element?.closest(":is(li, article)[id]")?.id,
  };
  window.history.replaceState({ ...window.history.state, listPosition }, "");
}

export const getSavedListPosition = (): ListPosition => window.history.state?.listPosition ?? { y: 0, searchText: "" };

/**
 * Scrolls to the item, also in the next frames. The browser only estimates the heights of rows outside the window, and
 * in large text the rendered rows are higher and move the item away.
 */
function scrollToItem(item: HTMLElement, repetitions = 6): void {
  item.scrollIntoView({ block: "center" });
  if (repetitions > 0) requestAnimationFrame(() => scrollToItem(item, repetitions - 1));
}

/**
 * Restores a list's scroll position after it has been rendered. With `scrollsToItem`, scrolls to the opened item,
 * because the heights of other items are only estimated.
 */
export function restoreListPosition(KIV: Kiv, scrollsToItem = false): void {
  const { y, openedItemId } = getSavedListPosition();
  if (y <= 0) return;
  if (!isInFullHeightFrame(KIV)) {
    const openedItem = scrollsToItem && openedItemId && document.getElementById(openedItemId);
    if (openedItem) scrollToItem(openedItem);
    else KIV.TM.setScrollPosition(y);
    return;
  }
  // Resizes the iframe first, because the parent page can scroll only as far as the iframe reaches.
  KIV.TM.resizeThisFrame();
  KIV.TM.scrollTo(0, y);
}

/** Restores the scroll position one time, as soon as the list has been rendered completely. */
export function useRestoredListPosition(KIV: Kiv, isRendered = true, scrollsToItem = false): void {
  const isRestored = useRef(false);
  useLayoutEffect(() => {
    if (!isRendered || isRestored.current) return;
    isRestored.current = true;
    restoreListPosition(KIV, scrollsToItem);
  }, [KIV, isRendered, scrollsToItem]);
}

/**
 * Scrolls so that an element of a newly rendered list stays where it was. `previousTop` is its old distance from the
 * window's top. If the parent page scrolls instead of the app, the element moves near the top.
 */
export function keepElementPosition(KIV: Kiv, element: Element, previousTop: number): void {
  const currentTop = element.getBoundingClientRect().top;
  if (!isInFullHeightFrame(KIV)) {
    KIV.TM.setScrollPosition(KIV.TM.getScrollPosition() + currentTop - previousTop);
    return;
  }
  KIV.TM.resizeThisFrame();
  KIV.TM.scrollTo(0, Math.max(1, currentTop + window.scrollY - SPACE_ABOVE_ITEM_PX));
}

/**
 * Marks the current page as opened from the list, so that its back button returns there. Call this after the page has
 * been opened.
 */
export const markAsOpenedFromList = (): void =>
  window.history.replaceState({ ...window.history.state, isFromList: true }, "");

/** Saves the list's position and opens a page. `goBackToList` returns to this position. */
export function openFromList(KIV: Kiv, openPage: () => void): void {
  saveListPosition(KIV);
  openPage();
  markAsOpenedFromList();
}

/** Like `openFromList`, for a page whose code may have to be loaded first. Resolves when the page is open. */
export async function openLazyPageFromList(
  KIV: Kiv,
  page: string,
  route: string,
  options?: PageChangeOptions,
): Promise<void> {
  saveListPosition(KIV);
  const listRoute = KIV.getCurrentRoute();
  KIV.changePage(page, route, options);
  await KIV.pageOpening;
  if (KIV.getCurrentRoute() !== listRoute) markAsOpenedFromList();
}
