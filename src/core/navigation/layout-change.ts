import type { Kiv } from "../kiv.ts";

const INTERACTION_EVENTS = ["pointerdown", "keydown", "wheel", "input"];

/**
 * Restarts the app when the window changes between the phone and the desktop layout. If the user has already used the
 * page, a restart would lose input. The old layout then stays until the next page change.
 */
export function restartOnLayoutChange(KIV: Kiv): void {
  let hasInteraction = false;

  const wouldLoseContent = () =>
    hasInteraction ||
    // A focused frame counts as used, because clicks inside a frame, such as a bank's form, cause no events here.
    document.activeElement instanceof HTMLIFrameElement ||
    // Current alerts and calls count as content too, because a restart would end them.
    Boolean(KIV.alertRegion.currentView || document.querySelector(".qv-late-alert .qv-alert") || KIV.VoipWidget);

  window.addEventListener("resize", () => {
    const { config } = KIV;
    if (!config || config.isMobile() === config.from_mobile) return;
    if (wouldLoseContent()) {
      config.isLayoutLocked = true;
      return;
    }
    config.from_mobile = config.isMobile();
    const layout = config.from_mobile ? "mobile" : "desktop";
    KIV.vent.trigger(`view:${layout}`);
    KIV.log(layout);
  });

  const markAsUsed = () => {
    hasInteraction = true;
  };
  for (const eventName of INTERACTION_EVENTS)
    document.addEventListener(eventName, markAsUsed, { capture: true, passive: true });
  KIV.on("subapp:start", () => {
    hasInteraction = false;
  });
  KIV.on("route:action", () => {
    const { config } = KIV;
    if (!config.isLayoutLocked) return;
    config.isLayoutLocked = false;
    if (config.isMobile() === config.from_mobile) return;
    config.from_mobile = config.isMobile();
    KIV.trigger("header:show");
  });
}
