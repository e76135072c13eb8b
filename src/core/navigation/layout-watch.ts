import type { Kiv } from "../kiv.ts";

/**
 * Tells when a browser window crosses the border between the phone and the desktop layout. The app starts anew then, so
 * while something typed stands on the page, the new layout waits for the next page.
 */
export function watchLayout(KIV: Kiv): void {
  let isTyped = false;

  const follow = () => {
    const { config } = KIV;
    if (!config || isTyped || config.isMobile() === config.from_mobile) return;
    config.from_mobile = config.isMobile();
    const layout = config.from_mobile ? "mobile" : "desktop";
    KIV.vent.trigger(`view:${layout}`);
    KIV.log(layout);
  };

  window.addEventListener("resize", follow);
  document.addEventListener("input", () => {
    isTyped = true;
  });
  KIV.on("subapp:start", () => {
    isTyped = false;
    follow();
  });
}
