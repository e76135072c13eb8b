import { useLayoutEffect, useRef } from "react";
import type { Kiv } from "../core/kiv.ts";
import type { PageChangeOptions } from "../core/navigation/page-change.ts";
import { lastUsed } from "../core/page/focus.ts";

interface ListPlace {
  /** Pixels. */
  y: number;
  typed: string;
  /** The element of the entry that was opened. */
  entry?: string;
}

/** What stands above an opened entry is worth seeing too. */
const LEAD = 160;

/** A frame as tall as its content does not scroll: there the entry that was opened tells the place. */
const isTallFrame = ({ config }: Kiv) => config.isInIFrame() && !config.isNewLauncher();

function placeOf(KIV: Kiv): number {
  if (!isTallFrame(KIV)) return KIV.TM.getScrollPosition();
  const entry = document.activeElement;
  if (!entry || entry === document.body) return 0;
  return Math.max(0, entry.getBoundingClientRect().top + window.scrollY - LEAD);
}

/**
 * Notes where a list stands as one of its entries is opened. The note belongs to this step of the browser's history, so
 * that every way back finds it and a new visit does not.
 */
export function keepListPlace(KIV: Kiv, typed = ""): void {
  const listPlace: ListPlace = { y: placeOf(KIV), typed, entry: lastUsed.part?.closest(":is(li, article)[id]")?.id };
  window.history.replaceState({ ...window.history.state, listPlace }, "");
}

export const keptListPlace = (): ListPlace => window.history.state?.listPlace ?? { y: 0, typed: "" };

/**
 * Goes on where the list stood that has just been drawn. Where entries are only thought to be so tall until they are on
 * the screen, the one that was opened tells the place.
 */
export function goToKeptPlace(KIV: Kiv, isByEntry = false): void {
  const { y, entry } = keptListPlace();
  if (y <= 0) return;
  if (!isTallFrame(KIV)) {
    const opened = isByEntry && entry && document.getElementById(entry);
    if (opened) opened.scrollIntoView({ block: "center" });
    else KIV.TM.setScrollPosition(y);
    return;
  }
  // The page around the frame can go no further down than the frame reaches.
  KIV.TM.resizeThisFrame();
  KIV.TM.scrollTo(0, y);
}

/** The same for a list that may have drawn too little at first. */
export function useKeptPlace(KIV: Kiv, isDrawn = true, isByEntry = false): void {
  const isFound = useRef(false);
  useLayoutEffect(() => {
    if (!isDrawn || isFound.current) return;
    isFound.current = true;
    goToKeptPlace(KIV, isByEntry);
  }, [KIV, isDrawn, isByEntry]);
}

/** Brings a part of a list that was drawn anew back to where it stood in the window, so many pixels from its top. */
export function keepInPlace(KIV: Kiv, part: Element, top: number): void {
  const now = part.getBoundingClientRect().top;
  if (!isTallFrame(KIV)) {
    KIV.TM.setScrollPosition(KIV.TM.getScrollPosition() + now - top);
    return;
  }
  KIV.TM.resizeThisFrame();
  KIV.TM.scrollTo(0, Math.max(1, now + window.scrollY - LEAD));
}

/** For the page that was just opened from the list. */
export const noteOrigin = (): void => window.history.replaceState({ ...window.history.state, isFromList: true }, "");

/** Opens a page from the list; `goBackToList` then leads to where the list stood. */
export function openFromList(KIV: Kiv, open: () => void): void {
  keepListPlace(KIV);
  open();
  noteOrigin();
}

/** The same for a page whose code may have to come first. */
export async function changePageFromList(
  KIV: Kiv,
  page: string,
  route: string,
  options?: PageChangeOptions,
): Promise<void> {
  keepListPlace(KIV);
  const list = KIV.getCurrentRoute();
  KIV.changePage(page, route, options);
  await KIV.pageOpening;
  if (KIV.getCurrentRoute() !== list) noteOrigin();
}
