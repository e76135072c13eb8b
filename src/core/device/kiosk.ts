import type { Kiv } from "../kiv.ts";
import { readItem, writeItem } from "../session/web-storage.ts";

/** Number of the person whose turn it is. */
const VISIT = "KIV-kiosk-visit";

const visit = () => Number(readItem("sessionStorage", VISIT));
const mark = (address?: string) => window.history.replaceState({ visit: visit() }, "", address);

/**
 * One person after another uses a kiosk, all in one window. The browser's buttons lead to no page of the person before,
 * and its forms suggest nothing that was typed.
 */
export function guardKiosk(KIV: Kiv): void {
  if (!KIV.isKioskKiv()) return;
  mark();
  // Raised for each new page of the history too, which has no mark yet.
  window.addEventListener("popstate", ({ state }) => {
    const isOthers = typeof state?.visit === "number" && state.visit !== visit();
    mark(isOthers ? "#search" : undefined);
  });
  KIV.vent.on("session:reset", () => writeItem("sessionStorage", VISIT, String(visit() + 1)));
  document.addEventListener("focusin", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.autocomplete !== "new-password") target.autocomplete = "off";
  });
}
