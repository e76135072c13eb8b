import type { Kiv } from "../kiv.ts";

/** Tells when a browser window crosses the border between the phone and the desktop layout. */
export function watchLayout(KIV: Kiv): void {
  window.addEventListener("resize", () => {
    const { config } = KIV;
    if (!config || config.isMobile() === config.from_mobile) return;
    config.from_mobile = config.isMobile();
    const layout = config.from_mobile ? "mobile" : "desktop";
    KIV.vent.trigger(`view:${layout}`);
    KIV.log(layout);
  });
}
