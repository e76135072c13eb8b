import { reloadPage } from "../navigation/leave-page.ts";

/**
 * One person after another uses a kiosk, all in one window. The browser's buttons lead to no page of the person before,
 * and its forms suggest nothing that was typed. After a while without a touch it starts afresh
 * (`shell/timeouts/kiosk-visitor.ts`).
 */
export function guardKiosk(): void {
  // Browsers keep a page that the app has left, as for another language, as it stood.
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
