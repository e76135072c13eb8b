/*
 * Provides the app's scrolling and tells the embedding page how tall the app is. Inside an iframe,
 * scrollTo sends the parent page a script, except in a launcher; otherwise it moves the app's own
 * scroller, which is a fixed element on phones or else the window. The height messages share one
 * lock, which only oldResizeThisFrame sets and obeys.
 */
import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Kiv } from "../core/kiv.ts";
import { elementsOf, type Target } from "./elements.ts";

export interface ScrollHelpers {
  scrollTo(x: number, y: number, smooth?: boolean | number): void;
  scrollTop(smooth?: boolean): void;
  scrollTopAnimated(): void;
  scrollToElement(target: Target, offset?: number): void;
  /** Tells the embedding page how tall the app is. */
  resizeThisFrame(extra?: number): void;
  /** The same with a latch, for lists that are drawn over the end of the page. */
  oldResizeThisFrame(extra?: number, lock?: boolean, unlock?: boolean): void;
  /** The form of the height message that the search in use wants. */
  resizeFrameForSearch(): void;
  getScrollPosition(): number;
  /** Puts the app's own scroller back, whatever embeds the app. */
  setScrollPosition(y: number): void;
  getMainRegionHeight(): number;
  getMainRegionHeightWithoutFooter(): number;
  addScreenCss(): void;
}

const FOOTER_HEIGHT = 60;

function animateScroll(to: number, duration: number): void {
  const from = window.scrollY;
  const begin = performance.now();
  const step = (now: number) => {
    // Kept between 0 and 1, because a frame's timestamp can be earlier than the start time and the
    // last frame must land exactly on the target.
    const progress = Math.min(1, Math.max(0, (now - begin) / duration));
    // Starts and ends slowly: from 1000 to 0, a quarter of the time gives about 854 and half gives
    // 500.
    window.scrollTo(0, from + (to - from) * (0.5 - Math.cos(progress * Math.PI) / 2));
    if (progress < 1) requestAnimationFrame(step);
  };
  requestAnimationFrame(step);
}

export function scrollHelpers(KIV: Kiv): ScrollHelpers {
  let locked = false;

  const isLauncher = () => KIV.config.isOldLauncher(KIV) || KIV.config.isNewLauncher();
  const phoneScroller = () => {
    const page = KIV.config.isMobile() ? document.getElementById("main-wrapper-content-region") : null;
    // In a low window the whole app scrolls, with its bars.
    return page && getComputedStyle(page).position === "fixed" ? page : null;
  };
  const scroller = () => phoneScroller() ?? window;

  const sendHeight = (extra: number) => {
    if (isLauncher()) return;
    KIV.sendMessageToParentFrame({ fn: "updateIframeKivHeight", value: document.body.offsetHeight + extra });
  };

  const resizeThisFrame = (extra = 0) => sendHeight(extra);

  const oldResizeThisFrame = (extra = 0, lock = false, unlock = false) => {
    // Unlocking comes first, so the same call can send a new height and even lock again.
    if (unlock) locked = false;
    if (locked) return;
    if (lock) locked = true;
    // An extra of 0 becomes 2, so a body of 800 px is reported as 802.
    sendHeight(extra || 2);
  };

  const scrollTo: ScrollHelpers["scrollTo"] = (x, y, smooth) => {
    if (typeof x !== "number" || typeof y !== "number") return;
    // Other numbers, such as 300, do not count as smooth.
    const isSmooth = smooth === true || smooth === 1;
    if (KIV.config.isInIFrame() && !isLauncher()) {
      const offset = KIV.config.getInstanceConfig("kivScrollTopOffset");
      // The script loads asynchronously, so the message leaves after scrollTo has returned. The
      // script reads resp and may replace its y before scrolling.
      import("./parent-scroll.ts").then(({ parentScrollScript }) => {
        const value = parentScrollScript(x, y, isSmooth, offset);
        KIV.sendMessageToParentFrame({ fn: "evalFunction", value, resp: { x, y } });
      }, KIV.log);
      return;
    }
    if (isSmooth) scroller().scrollTo({ top: y, behavior: "smooth" });
    else scroller().scrollTo(x, y);
  };

  return {
    scrollTo,
    scrollTop: (smooth = false) => scrollTo(0, 0, smooth),
    scrollTopAnimated: () => animateScroll(0, 600),
    scrollToElement(target, offset = 0) {
      const [element] = elementsOf(target);
      // The element's top is relative to the viewport, so the scroll position is added: 300 + 500
      // - 80 gives 720.
      if (element) animateScroll(element.getBoundingClientRect().top + window.scrollY - offset, 500);
    },
    resizeThisFrame,
    oldResizeThisFrame,
    resizeFrameForSearch: () => (usesNewerPage(KIV, "search") ? resizeThisFrame() : oldResizeThisFrame()),
    getScrollPosition: () => phoneScroller()?.scrollTop ?? window.scrollY,
    setScrollPosition: (y) => scroller().scrollTo(0, y),
    getMainRegionHeight: () => window.innerHeight,
    getMainRegionHeightWithoutFooter: () => window.innerHeight - FOOTER_HEIGHT,
    addScreenCss() {
      const height = window.innerHeight;
      const parts = { total: 1, half: 2, third: 3, fourth: 4, fifth: 5, sixth: 6 };
      // The heights are fixed at the time of the call: a window of 900 px gives 450 for half and
      // 300 for third.
      const rules = Object.entries(parts).map(([name, part]) => `.screen_${name} { height: ${height / part}px; }`);
      rules.push(`.screen_total_footer { min-height: ${height - FOOTER_HEIGHT}px; }`);
      const style = document.createElement("style");
      style.textContent = rules.join("\n");
      document.head.append(style);
    },
  };
}
