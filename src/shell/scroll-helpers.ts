import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import { type ElementOrSelector, getElements } from "./element-helpers.ts";

export interface ScrollHelpers {
  scrollTo(x: number, y: number, smooth?: boolean | number): void;
  scrollTop(smooth?: boolean): void;
  scrollTopAnimated(): void;
  scrollToElement(target: ElementOrSelector, offset?: number): void;
  /** Sends the app's height to the parent page, which resizes the iframe. */
  resizeThisFrame(extra?: number): void;
  /**
   * Like `resizeThisFrame`, but `lock` keeps the height until a call with `unlock`, for example while a list extends
   * beyond the end of the page.
   */
  oldResizeThisFrame(extra?: number, lock?: boolean, unlock?: boolean): void;
  /**
   * Sends the app's height to the parent page, from either version of the search page. In the older version, a height
   * that `oldResizeThisFrame` has locked stays unchanged.
   */
  resizeFrameForSearch(): void;
  getScrollPosition(): number;
  /** Scrolls the app itself, never the parent page. */
  setScrollPosition(y: number): void;
  getMainRegionHeight(): number;
  getMainRegionHeightWithoutFooter(): number;
  addScreenCss(): void;
}

const FOOTER_HEIGHT_PX = 60;

function animateScroll(targetY: number, duration: number): void {
  const startY = window.scrollY;
  const startTime = performance.now();
  const step = (currentTime: number) => {
    const progress = Math.min(1, Math.max(0, (currentTime - startTime) / duration));
    window.scrollTo(0, startY + (targetY - startY) * (0.5 - Math.cos(progress * Math.PI) / 2));
    if (progress < 1) requestAnimationFrame(step);
  };
  requestAnimationFrame(step);
}

export function createScrollHelpers(KIV: Kiv): ScrollHelpers {
  let isHeightLocked = false;

  const isLauncher = () => KIV.config.isOldLauncher(KIV) || KIV.config.isNewLauncher();
  const findPhoneScrollElement = () => {
    const page = KIV.config.isMobile() ? document.getElementById("main-wrapper-content-region") : null;
    // Returns null in a low window, because the whole app scrolls there, including its header and footer.
    return page && getComputedStyle(page).position === "fixed" ? page : null;
  };
  const getScrollElement = () => findPhoneScrollElement() ?? window;

  const sendHeight = (extraHeight: number) => {
    if (isLauncher()) return;
    KIV.sendMessageToParentFrame({ fn: "updateIframeKivHeight", value: document.body.offsetHeight + extraHeight });
  };

  const resizeThisFrame = (extra = 0) => sendHeight(extra);

  const oldResizeThisFrame = (extra = 0, lock = false, unlock = false) => {
    if (unlock) isHeightLocked = false;
    if (isHeightLocked) return;
    if (lock) isHeightLocked = true;
    sendHeight(extra || 2);
  };

  const scrollTo: ScrollHelpers["scrollTo"] = (x, y, smooth) => {
    if (typeof x !== "number" || typeof y !== "number") return;
    const isSmooth = smooth === true || smooth === 1;
    if (KIV.config.isInIFrame() && !isLauncher()) {
      const offset = KIV.config.getInstanceConfig("kivScrollTopOffset");
      import("./parent-scroll-script.ts").then(({ createParentScrollScript }) => {
        const value = createParentScrollScript(x, y, isSmooth, offset);
        KIV.sendMessageToParentFrame({ fn: "evalFunction", value, resp: { x, y } });
      }, KIV.log);
      return;
    }
    if (isSmooth) getScrollElement().scrollTo({ top: y, behavior: "smooth" });
    else getScrollElement().scrollTo(x, y);
  };

  return {
    scrollTo,
    scrollTop: (smooth = false) => scrollTo(0, 0, smooth),
    scrollTopAnimated: () => animateScroll(0, 600),
    scrollToElement(target, offset = 0) {
      const [element] = getElements(target);
      if (element) animateScroll(element.getBoundingClientRect().top + window.scrollY - offset, 500);
    },
    resizeThisFrame,
    oldResizeThisFrame,
    resizeFrameForSearch: () => (usesNewerPage(KIV, "search") ? resizeThisFrame() : oldResizeThisFrame()),
    getScrollPosition: () => findPhoneScrollElement()?.scrollTop ?? window.scrollY,
    setScrollPosition: (y) => getScrollElement().scrollTo(0, y),
    getMainRegionHeight: () => window.innerHeight,
    getMainRegionHeightWithoutFooter: () => window.innerHeight - FOOTER_HEIGHT_PX,
    addScreenCss() {
      const height = window.innerHeight;
      const parts = { total: 1, half: 2, third: 3, fourth: 4, fifth: 5, sixth: 6 };
      const rules = Object.entries(parts).map(([name, part]) => `.screen_${name} { height: ${height / part}px; }`);
      rules.push(`.screen_total_footer { min-height: ${height - FOOTER_HEIGHT_PX}px; }`);
      const style = document.createElement("style");
      style.textContent = rules.join("\n");
      document.head.append(style);
    },
  };
}
