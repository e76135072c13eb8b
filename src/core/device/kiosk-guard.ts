import type { Kiv } from "../kiv.ts";
import { reloadPage } from "../navigation/leave-page.ts";
import { readItem, writeItem } from "../session/web-storage.ts";

/** Number of the person whose turn it is. */
const VISIT = "KIV-kiosk-visit";

const visit = () => Number(readItem("sessionStorage", VISIT));

/** Notes whose page of the history this is, unless it is the page of a person before. */
function mark(): void {
  const { state } = window.history;
  const isOthers = typeof state?.visit === "number" && state.visit !== visit();
  window.history.replaceState({ visit: visit() }, "", isOthers ? "#search" : undefined);
}

/**
 * One person after another uses a kiosk, all in one window. The browser's buttons lead to no page of the person before,
 * and its forms suggest nothing that was typed.
 */
export function guardKiosk(KIV: Kiv): void {
  mark();
  // Raised for each new page of the history too, which has no mark yet.
  window.addEventListener("popstate", mark);
  // Browsers keep a page that the app has left for another language as it stood.
  window.addEventListener("pageshow", ({ persisted }) => persisted && reloadPage());
  KIV.vent.on("session:reset", () => writeItem("sessionStorage", VISIT, String(visit() + 1)));
  document.addEventListener("focusin", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.autocomplete !== "new-password") target.autocomplete = "off";
  });
}
