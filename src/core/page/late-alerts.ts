import type { View } from "../../screen/index.ts";
import { findSeenPart } from "../../utilities/seen-part.ts";
import type { Kiv } from "../kiv.ts";
import { ownerName } from "../memory/window-store.ts";
import { AlertRegion, alertOf } from "./regions.ts";

/**
 * How far down the header reaches, and the messages that have their place on the page: what comes later hides none of
 * them. Below one that is just going, such as the last word on the same matter, it would lie over the page for nothing.
 */
function endOfMessages({ alertRegion }: Kiv, late: readonly AlertRegion[]): number {
  const going = [alertRegion, ...late].filter(({ isGoing }) => isGoing);
  const standing = document.querySelectorAll("#header-region, :is(#alert-region, .qv-late-alert) .qv-alert");
  const staying = Array.from(standing).filter((one) => !going.some(({ el }) => el.contains(one)));
  return Math.max(0, ...staying.map((one) => one.getBoundingClientRect().bottom));
}

/**
 * Shows messages about changes whose page was left. They lie over the page that stands by then, so that nothing moves
 * under the person's hands; the next page makes room for them. Successes go by themselves as everywhere, the others stay
 * until they are closed, and nobody else reads them.
 */
export function lateAlerts(KIV: Kiv): { show(alert: View): void; shown: AlertRegion[] } {
  const above = document.createElement("div");
  above.className = "qv-late-alerts";
  // Firefox 115 knows no property for it.
  above.setAttribute("aria-live", "polite");
  // A screen reader hears only what comes into a place that it knows, and past an open dialog only this one.
  above.dataset.liveAnnouncer = "true";
  document.body.append(above);
  const shown: AlertRegion[] = [];
  let reader = "";
  const forget = () => {
    // At a kiosk one visitor comes after another, and neither has a name.
    const isNext = ownerName(KIV.getLoggedUserId()) !== reader || (!reader && KIV.isKioskKiv());
    if (isNext) for (const region of shown) region.reset();
  };
  KIV.vent.on("session:set", forget).on("session:reset", forget);
  KIV.on("route:action", () => {
    // What has been read out is not to be read again for its new place.
    for (const message of above.querySelectorAll("[role]")) message.removeAttribute("role");
    if (above.firstChild) KIV.alertRegion.el.before(...above.children);
  });

  // Another language starts the app anew, and what nobody has closed is still to be read.
  window.addEventListener("pagehide", () => {
    const unread = shown.flatMap((region) => alertOf(region) ?? []);
    KIV.localStorage.set(
      "unread",
      unread.filter(({ action }) => !action),
    );
  });

  const show = (alert: View) => {
    // Whoever is signed out by the clinic in the middle of a change has yet to read what became of it.
    reader = ownerName(KIV.getLoggedUserId()) || KIV.localStorage.awaits;
    const place = document.createElement("div");
    place.id = `late-alert-${shown.length}`;
    place.className = "qv-late-alert";
    place.dataset.at = String(Date.now());
    if (!above.querySelector(".qv-alert")) above.style.setProperty("--messages-end", `${endOfMessages(KIV, shown)}px`);
    above.append(place);
    const region = new AlertRegion(`#${place.id}`, () => {});
    shown.push(region);
    region.show(alert);
    if (window.parent === window) return;
    // A frame as tall as its content has most of itself outside the window.
    findSeenPart((seen) => {
      above.style.setProperty("--seen-from", seen ? `${seen.top}px` : "");
    });
  };
  return { show, shown };
}
