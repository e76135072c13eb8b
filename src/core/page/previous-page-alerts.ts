import type { View } from "../../framework/index.ts";
import { measureVisibleArea } from "../../utilities/visible-area.ts";
import type { Kiv } from "../kiv.ts";
import { toOwnerId } from "../storage/window-store.ts";
import { AlertRegion, getShownAlertOptions } from "./regions.ts";

/**
 * Returns the lower edge of the header and of the alerts in the page, below which further alerts are placed. Ignores an
 * alert that is fading out, because it leaves an empty space.
 */
function getHeaderAndAlertsBottom({ alertRegion }: Kiv, previousPageRegions: readonly AlertRegion[]): number {
  const fadingRegions = [alertRegion, ...previousPageRegions].filter(({ isFadingOut }) => isFadingOut);
  const shownElements = document.querySelectorAll("#header-region, :is(#alert-region, .qv-late-alert) .qv-alert");
  const remainingElements = Array.from(shownElements).filter(
    (element) => !fadingRegions.some(({ el }) => el.contains(element)),
  );
  return Math.max(0, ...remainingElements.map((element) => element.getBoundingClientRect().bottom));
}

/**
 * Shows alerts about changes whose page the user has left. An alert first covers the current page, because moving the
 * content could make the user tap something else. On the next page it gets its own place above the content. Only
 * success alerts close automatically. All alerts are removed when another user signs in.
 */
export function createPreviousPageAlerts(KIV: Kiv): { show(alert: View): void; regions: AlertRegion[] } {
  const containerElement = document.createElement("div");
  containerElement.className = "qv-late-alerts";
  // Firefox 115 does not know the property `ariaLive`.
  containerElement.setAttribute("aria-live", "polite");
  // Keeps the container readable while a dialog is open. Screen readers only announce a new alert if its container was
  // already readable.
  containerElement.dataset.liveAnnouncer = "true";
  document.body.append(containerElement);
  const regions: AlertRegion[] = [];
  let alertOwner = "";
  const removeForNextUser = () => {
    // Removes the alerts at a kiosk even if no user was signed in, because each new session there belongs to the next
    // visitor.
    const isNextUser = toOwnerId(KIV.getLoggedUserId()) !== alertOwner || (!alertOwner && KIV.isKioskKiv());
    if (isNextUser) for (const region of regions) region.reset();
  };
  KIV.vent.on("session:set", removeForNextUser).on("session:reset", removeForNextUser);
  KIV.on("route:action", () => {
    // Removes the role, so that a message that moves into the page is not announced again.
    for (const message of containerElement.querySelectorAll("[role]")) message.removeAttribute("role");
    if (containerElement.firstChild) KIV.alertRegion.el.before(...containerElement.children);
  });

  // Saves the alerts that are still shown, because a change of the language reloads the app. Leaves out alerts with an
  // action, because a function cannot be stored.
  window.addEventListener("pagehide", () => {
    const unreadAlerts = regions.flatMap((region) => getShownAlertOptions(region) ?? []);
    KIV.localStorage.set(
      "unreadAlerts",
      unreadAlerts.filter(({ action }) => !action),
    );
  });

  const show = (alert: View) => {
    // If no user is signed in, the alert belongs to the owner of the expired session, because that user may return.
    alertOwner = toOwnerId(KIV.getLoggedUserId()) || KIV.localStorage.expiredOwner;
    const alertElement = document.createElement("div");
    alertElement.id = `late-alert-${regions.length}`;
    alertElement.className = "qv-late-alert";
    alertElement.dataset.at = String(Date.now());
    if (!containerElement.querySelector(".qv-alert"))
      containerElement.style.setProperty("--messages-end", `${getHeaderAndAlertsBottom(KIV, regions)}px`);
    containerElement.append(alertElement);
    const region = new AlertRegion(`#${alertElement.id}`, () => {});
    regions.push(region);
    region.show(alert);
    if (window.parent === window) return;
    // Moves the alert to the visible part of the frame. A frame that is as tall as its content is mostly outside the
    // window.
    measureVisibleArea((visibleArea) => {
      containerElement.style.setProperty("--seen-from", visibleArea ? `${visibleArea.top}px` : "");
    });
  };
  return { show, regions };
}
