import type { Kiv } from "../kiv.ts";

const signsOfUse = ["pointerdown", "keydown", "wheel", "input"];

/**
 * Follows a browser window over the border between the phone and the desktop layout. The app starts anew then. On a page
 * that the person already uses, this would take away what is typed, chosen, open or half read: there the layout stays as
 * it is, and the next step brings the new one without a new start.
 */
export function watchLayout(KIV: Kiv): void {
  let isUsed = false;

  const wouldLose = () =>
    isUsed ||
    // What is pressed inside a frame, such as a bank's, is heard of in no other way.
    document.activeElement instanceof HTMLIFrameElement ||
    // An outcome is told only once.
    Boolean(KIV.alertRegion.currentView || document.querySelector(".qv-late-alert .qv-alert") || KIV.VoipWidget);

  window.addEventListener("resize", () => {
    const { config } = KIV;
    if (!config || config.isMobile() === config.from_mobile) return;
    if (wouldLose()) {
      config.keepsLayout = true;
      return;
    }
    config.from_mobile = config.isMobile();
    const layout = config.from_mobile ? "mobile" : "desktop";
    KIV.vent.trigger(`view:${layout}`);
    KIV.log(layout);
  });

  const noteUse = () => {
    isUsed = true;
  };
  for (const sign of signsOfUse) document.addEventListener(sign, noteUse, { capture: true, passive: true });
  KIV.on("subapp:start", () => {
    isUsed = false;
  });
  KIV.on("route:action", () => {
    const { config } = KIV;
    if (!config.keepsLayout) return;
    config.keepsLayout = false;
    if (config.isMobile() === config.from_mobile) return;
    config.from_mobile = config.isMobile();
    KIV.trigger("header:show");
  });
}
