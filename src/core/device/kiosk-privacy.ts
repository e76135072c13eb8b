import { reloadPage } from "../navigation/leave-page.ts";

/**
 * Protects the visitors of a kiosk, who all use the same window. Going back does not show a previous visitor's page,
 * and fields suggest no earlier input. `kiosk-presence-check.ts` restarts the kiosk when it has not been used for a
 * while.
 */
export function hidePreviousVisitorData(): void {
  // Hides and reloads a page that the browser restores from its back/forward cache.
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted) return;
    document.body.hidden = true;
    reloadPage();
  });
  document.addEventListener("focusin", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.autocomplete !== "new-password") target.autocomplete = "off";
  });
}
